/*
 * Draws one lead as a row that opens to its details. The card is controlled from outside: the
 * parent says whether it is open and hands down the lead, the lookup for form and session names,
 * and the shared retry action. The closed row shows contact, badges and score; opening it mounts
 * `LeadDetails`, which adds figures, answers and origin, and for leads without a webinar the
 * `Delivery` section. Labels kept outside components are marked with `text` and translated with
 * `t` when drawn.
 */
import { Building2, ChevronDown, Clock, Mail, MapPin, Phone } from 'lucide-react'
import type { Action } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoment } from '@/lib/time/formats'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { answerText, describeDelivery, labelOf, type Lead, type OriginOf, scoreBandOf } from './lead'

/**
 * Has a key for each band that `scoreBandOf` can return, plus `replay`, which is chosen by how the
 * person signed up and not by score.
 */
const BANDS = {
  replay: { label: text('Replay'), variant: 'success' },
  hot: { label: text('Hot'), variant: 'destructive' },
  warm: { label: text('Warm'), variant: 'warning' },
  cold: { label: text('Cold'), variant: 'outline' },
} as const

const Line = ({ label, value }: { label: string; value: string }) => (
  <p>
    <span className="text-muted-foreground">{label}</span> {value}
  </p>
)

interface LeadDetailsProps {
  lead: Lead
  /**
   * Finds the names of the form and the session, which the card cannot tell from the lead alone.
   */
  originOf: OriginOf
  /**
   * One action serves all cards of the list, so its busy state has to be matched to a lead by id.
   */
  retry: Action<[leadId: string]>
}

function Delivery({ lead, retry }: Omit<LeadDetailsProps, 'originOf'>) {
  const t = useTranslation()
  // The states come back as untranslated texts, hence the `t` around each below.
  const { webhook, ghl, reason, canRetry } = describeDelivery(lead)
  // While a retry runs, the button is disabled in each open card, but only the card whose id
  // matches the action's first argument says "Requesting…".
  return (
    <section className="flex flex-col items-start gap-1">
      <h4 className="font-semibold">{t('Delivery')}</h4>
      <Line label={`${t('Webhook')}:`} value={t(webhook)} />
      <Line label="GoHighLevel:" value={t(ghl)} />
      {reason && <p className="text-warning">{t(reason)}</p>}
      {canRetry && (
        <Button
          variant="outline"
          size="sm"
          className="mt-1"
          disabled={retry.isBusy}
          onClick={() => void retry.run(lead.id)}
        >
          {retry.busyWith?.[0] === lead.id ? t('Requesting…') : t('Retry GoHighLevel delivery')}
        </Button>
      )}
    </section>
  )
}

function LeadDetails({ lead, originOf, retry }: LeadDetailsProps) {
  const t = useTranslation()
  const { consent, engagement, webinar, crm } = lead
  // The form name is used just for leads without a webinar, and the session name just where there
  // is engagement.
  const { form, session } = originOf(lead)
  // Without engagement there are no figures and the grid is left out, so somebody who never took
  // part is not shown as a row of zeros. Minutes are rounded down: 150 seconds read "2m" and 59
  // seconds "0m". An unknown number of reactions shows a dash, while a real 0 stays 0. The labels
  // double as React keys and must differ.
  const figures = engagement && [
    [t('Score'), Math.round(lead.score)],
    [t('Time{#spent}'), `${Math.floor(engagement.seconds / 60)}m`],
    [t('Reactions'), engagement.reactions ?? '—'],
    [t('Questions'), engagement.questions],
  ]
  // Consent comes after the answers, under the wording the person was shown if that is known. It
  // appears for a refusal too, since the check is for the consent record and not for `isGiven`.
  return (
    <div className="grid gap-5 px-4 pb-4 text-sm wrap-anywhere motion-safe:animate-fade-in md:grid-cols-2">
      {figures && (
        <dl className="col-span-full grid grid-cols-2 gap-2 sm:grid-cols-4">
          {figures.map(([label, value]) => (
            <div key={label} className="rounded-lg bg-muted px-3 py-2">
              <dt className="text-xs text-muted-foreground">{label}</dt>
              <dd className="text-xl font-semibold tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
      )}
      <section className="flex flex-col gap-1">
        <h4 className="font-semibold">{t('Form Data')}</h4>
        {Object.entries(lead.answers).map(([key, answer]) => (
          <Line key={key} label={`${t(labelOf(key))}:`} value={answerText(answer)} />
        ))}
        {consent && (
          <Line
            label={`${consent.text || t('Consent')}:`}
            value={consent.isGiven ? t('Agreed') : t('Not agreed')}
          />
        )}
      </section>
      {!webinar && <Delivery lead={lead} retry={retry} />}
      <footer className="col-span-full flex flex-wrap items-center gap-x-5 gap-y-2 border-t pt-3 text-xs">
        {webinar ? (
          <Line label={webinar.isMeeting ? t('Meeting:') : t('Webinar:')} value={webinar.title} />
        ) : (
          <Line label={t('Form:')} value={form} />
        )}
        {engagement && <Line label={t('Session:')} value={session} />}
        {lead.place && (
          <p className="flex items-center gap-1">
            <MapPin aria-hidden className="size-3.5 text-muted-foreground" />
            {lead.place}
          </p>
        )}
        {crm && (
          <Badge variant="success" className="sm:ml-auto">
            {t('Synced to CRM')} {formatMoment(crm.syncedAt, { english: 'en-US' })}
          </Badge>
        )}
      </footer>
    </div>
  )
}

/**
 * Returns a marked text; the caller translates it.
 */
function sourceWord({ webinar }: Lead): string {
  if (!webinar) return text('Lead')
  return webinar.isMeeting ? text('Meeting') : text('Webinar')
}

/** One lead; it opens to all that is known of the person. */
export function LeadCard({
  isOpen,
  onToggle,
  ...details
}: LeadDetailsProps & { isOpen: boolean; onToggle: () => void }) {
  const t = useTranslation()
  // `details` is kept whole so that it can be handed on to `LeadDetails` unchanged.
  const { lead } = details
  const { name, email, phone, company } = lead.contact
  // Replay is tested first, so a replay sign-up with a score of 90 carries the Replay badge and no
  // score band.
  const band = BANDS[lead.webinar?.isReplay ? 'replay' : scoreBandOf(lead)]
  // Empty facts are skipped when drawn. The index may serve as key there because the four places
  // never change their order.
  const facts = [
    [Mail, email],
    [Phone, phone],
    [Building2, company],
    [Clock, formatTimeAgo(lead.createdMs, getUiLocale())],
  ] as const
  // The heading falls back from name to email to "Anonymous", so an email may appear both there
  // and among the facts. The score is rounded for display, but its emphasis goes by the exact
  // value: 0.3 reads "0" and is still emphasized. Details exist only while the card is open, which
  // keeps a long list light.
  return (
    <li>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex w-full items-center gap-3 p-4 text-left -outline-offset-2 transition-colors hover:bg-muted/50"
      >
        <span className="grid min-w-0 flex-1 gap-1.5 wrap-anywhere">
          <span className="flex flex-wrap items-center gap-1.5">
            <span className="mr-1 font-semibold">{name || email || t('Anonymous')}</span>
            <Badge variant="secondary">{t(sourceWord(lead))}</Badge>
            <Badge variant={band.variant}>{t(band.label)}</Badge>
            {lead.tags.map((tag) => (
              <Badge key={tag} variant="outline">
                {tag}
              </Badge>
            ))}
          </span>
          <span className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground">
            {facts.map(
              ([Icon, fact], index) =>
                fact && (
                  <span key={index} className="flex items-center gap-1.5">
                    <Icon aria-hidden className="size-3.5 shrink-0" />
                    {fact}
                  </span>
                ),
            )}
          </span>
        </span>
        <span className="grid text-center text-xs text-muted-foreground">
          <span className={cn('text-xl font-semibold tabular-nums', lead.score > 0 && 'text-foreground')}>
            {Math.round(lead.score)}
          </span>
          {t('score')}
        </span>
        <ChevronDown
          aria-hidden
          className={cn('size-4 shrink-0 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
        />
      </button>
      {isOpen && <LeadDetails {...details} />}
    </li>
  )
}
