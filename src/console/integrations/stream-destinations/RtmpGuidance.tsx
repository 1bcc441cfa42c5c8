/*
 * Renders the guidance around the editor's fields: a heading for the destination on screen, the
 * platform's setup steps and the list of what blocks saving. None of it holds state. The steps
 * come from `RTMP_SETUP_GUIDES` and the blockers from `checkRtmpForm`, the check that the submit
 * button uses as well, so list and button agree. Pressing a blocker moves the focus to its field
 * through `focusRtmpField`.
 */
import { ArrowUp, CircleCheck, ExternalLink } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { type RtmpPlatform, STREAM_DASHBOARD_URLS, streamPlatformOf } from '@/lib/streamPlatforms'
import { focusRtmpField } from './RtmpFields'
import { checkRtmpForm, type RtmpDestinationForm } from './rtmpForm'
import { RTMP_SETUP_GUIDES } from './rtmpSetupGuides'

/** Says which destination the editor shows, and what to do with it. */
export function RtmpEditorHead({
  provider,
  form,
  savedLabel,
  isFirst,
}: {
  provider: RtmpPlatform
  form: RtmpDestinationForm
  /**
   * The name as it was last saved; a draft has none.
   */
  savedLabel?: string
  /**
   * True when the platform's list is empty. A read-only destination counts as one, so it makes
   * this false.
   */
  isFirst: boolean
}) {
  const t = useTranslation()
  const platform = t(streamPlatformOf(provider).name)
  const source = t(RTMP_SETUP_GUIDES[provider].source)
  // Shown only for a draft. The first one gets the whole procedure, later ones a short reminder.
  const adviceForDraft = isFirst
    ? t(
        'Your first {platform} destination. Copy two values from {source}, paste them below, then press Add Destination.',
        { platform, source },
      )
    : t('Not saved yet. Fill it in, then press Add Destination.')
  // The heading of a saved destination keeps its saved name while the field is edited, so it stays
  // clear which one is open. A draft's heading follows the typing. A blank name, such as two
  // spaces, gives way to the platform's name.
  return (
    <div>
      <p className="text-xs font-medium text-primary">{form.id ? t('Editing') : t('New destination')}</p>
      <h3 className="truncate text-base font-semibold">{(savedLabel ?? form.label).trim() || platform}</h3>
      <p className="text-sm text-muted-foreground">
        {form.id ? t('Change anything below, then press Save Destination.') : adviceForDraft}
      </p>
    </div>
  )
}

/** The steps that lead to the two values on a platform. */
export function RtmpFastSetup({ provider }: { provider: RtmpPlatform }) {
  const t = useTranslation()
  const { source, steps, defaultNote } = RTMP_SETUP_GUIDES[provider]
  // A platform without an address here gets no link.
  const dashboard = STREAM_DASHBOARD_URLS[provider]
  // The link opens in a new tab, so the dialog and what was typed stay as they are. The text of a
  // step is also its React key, so the steps of one guide have to differ.
  return (
    <section className="flex flex-col gap-2 rounded-xl bg-foreground/4 p-4 text-sm">
      <div className="flex flex-wrap items-baseline justify-between gap-x-3">
        <h4 className="font-medium">
          {t('Fast setup')}{' '}
          <span className="font-normal text-muted-foreground">· {t(streamPlatformOf(provider).name)}</span>
        </h4>
        {dashboard && (
          <a
            href={dashboard}
            target="_blank"
            rel="noopener noreferrer"
            className="focus-ring flex items-center gap-1.5 rounded font-medium text-primary hover:underline"
          >
            {t('Open {source}', { source: t(source) })}
            <ExternalLink aria-hidden className="size-3.5" />
          </a>
        )}
      </div>
      <p className="text-muted-foreground">
        {t('Copy the RTMP Server URL and Stream Key from the platform, then paste them below.')}
      </p>
      <ol className="list-decimal space-y-0.5 pl-5 marker:text-muted-foreground">
        {steps.map((step) => (
          <li key={step}>{t(step)}</li>
        ))}
      </ol>
      {defaultNote && <p className="text-xs text-muted-foreground">{t(defaultNote)}</p>}
    </section>
  )
}

/** What is still missing before the form can be saved; each item leads to its field. */
export function RtmpSaveStatus({
  id,
  form,
  source,
}: {
  /**
   * The submit button's `aria-describedby` points to it.
   */
  id: string
  form: RtmpDestinationForm
  /**
   * Already translated, so it is put into the sentences as it is.
   */
  source: string
}) {
  const t = useTranslation()
  const { states, isReady } = checkRtmpForm(form)
  const missing = [
    states.rtmpUrl === 'needed' &&
      (['rtmpUrl', t('Paste the RTMP Server URL from {source}', { source })] as const),
    states.rtmpUrl === 'check' &&
      (['rtmpUrl', t('Fix the RTMP Server URL: it starts with rtmp:// or rtmps://')] as const),
    states.streamKey === 'needed' &&
      (['streamKey', t('Paste the Stream Key from {source}', { source })] as const),
  ].filter((item) => item !== false)
  // The polite live region has changes read out without interrupting the host. The items stand
  // inside the editor's form, so they need `type="button"`; a plain button would submit it.
  return (
    <div id={id} aria-live="polite" className="flex flex-col items-start gap-1 text-sm">
      {isReady ? (
        <p className="flex items-center gap-2 text-success">
          <CircleCheck aria-hidden className="size-4 shrink-0" />
          {form.id ? t('Ready to save.') : t('All set. Press Add Destination to save it.')}
        </p>
      ) : (
        <p className="font-medium">
          {form.id ? t('Before you can save:') : t('Before you can add this destination:')}
        </p>
      )}
      {missing.map(([field, words]) => (
        <button
          key={field}
          type="button"
          className="focus-ring flex items-center gap-2 rounded text-left text-warning hover:underline pointer-coarse:min-h-11"
          onClick={() => focusRtmpField(field)}
        >
          <ArrowUp aria-hidden className="size-4 shrink-0" />
          {words}
        </button>
      ))}
    </div>
  )
}
