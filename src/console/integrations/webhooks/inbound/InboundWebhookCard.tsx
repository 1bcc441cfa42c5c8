/*
 * Renders one saved inbound webhook as a list item with its switch, test, rotate and delete
 * buttons, its URL and secret, and a webinar picker when the current webinar is gone or no longer
 * open. The server calls live in useRowActions, which sends them all through a single useAction
 * runner, so one isBusy flag disables every control of the card. After an action succeeds,
 * onChanged lets the parent read the list again, and the card then redraws from the new props.
 * Only the last test result is kept here; issued secrets go up to the parent through onIssued and
 * come back as the secret prop.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { InboundRegistrationWebhook, InboundTestResult, IntakeWebinar } from '@protocol/webhooks'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect, type ChoiceSelectProps } from '@/components/ui/ChoiceSelect'
import { Switch } from '@/components/ui/Switch'
import { inboundWebhooksApi } from '@/lib/api/resources/inboundWebhooksApi'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { toast } from '@/lib/toasts/toast'
import { failingAs } from '../../pieces/failingAs'
import { StatusBox } from '../../pieces/IntegrationDialog'
import { CopyValueCard, SecretRow } from '../../pieces/literals'
import {
  describeInboundTestResult,
  formatWebinarStart,
  inboundRequestCountText,
  toastInboundTestResult,
  webinarOptionLabel,
  webinarTitle,
} from './inboundTexts'

/**
 * The choices prop is taken out because WebinarSelect builds the choices itself from webinars.
 */
interface WebinarSelectProps extends Omit<ChoiceSelectProps<string>, 'choices'> {
  webinars: readonly IntakeWebinar[]
}

/**
 * Maps each webinar to a pair of id and label, so value and onChange deal in webinar ids. An empty
 * list disables the select whatever the caller passes, which leaves the placeholder to explain
 * why.
 */
export function WebinarSelect({ webinars, disabled, ...select }: WebinarSelectProps) {
  const t = useTranslation()
  return (
    <ChoiceSelect
      {...select}
      disabled={disabled || webinars.length === 0}
      choices={webinars.map((webinar) => [webinar.id, webinarOptionLabel(t, webinar)])}
    />
  )
}

/**
 * The keys have to match the tones that describeInboundTestResult returns, since TestResult looks
 * the classes up by tone.
 */
const RESULT_LOOKS = {
  ok: 'border-success/30 bg-success/8 text-success',
  pending: 'border-warning/35 bg-warning/8 text-warning',
  error: 'border-destructive/40 bg-destructive/10 text-destructive',
}

/**
 * Shows the outcome of the last test. An error comes with an empty link, so the join_link line is
 * left out; a pending registration still gets the line, with a "null" text in place of the link.
 */
function TestResult({ result }: { result: InboundTestResult }) {
  const { tone, title, link } = describeInboundTestResult(useTranslation(), result)
  return (
    <div role="status" className={cn('rounded-lg border p-3 text-xs wrap-anywhere', RESULT_LOOKS[tone])}>
      <p className="font-medium">{title}</p>
      {link && <code className="mt-1 block text-foreground/80">join_link: {link}</code>}
    </div>
  )
}

interface InboundWebhookCardProps {
  webhook: InboundRegistrationWebhook
  webinars: readonly IntakeWebinar[]
  /** In the clear, when this dialog has issued it. */
  secret: string | undefined
  /**
   * Receives the webhook as the server returned it after a rotation, so the parent can store its
   * new secret under the webhook's id.
   */
  onIssued: (webhook: InboundRegistrationWebhook) => void
  /**
   * Runs after each successful action, and its promise is chained into the action itself.
   */
  onChanged: () => Promise<unknown>
}

/**
 * Holds the server calls of one card and the last test result. Switching, testing and picking a
 * webinar start at once, while rotating and deleting ask for confirmation first.
 */
function useRowActions({ webhook: { id, enabled }, onIssued, onChanged }: InboundWebhookCardProps) {
  const t = useTranslation()
  const [result, setResult] = useState<InboundTestResult | null>(null)
  // The caller passes its own failure text along with the work. Because onChanged is chained with
  // then, it is skipped when the promise from failingAs rejects, and the action's promise settles
  // only once the re-read has settled too.
  const { run, isBusy } = useAction((failure: string, work: () => Promise<unknown>) =>
    failingAs(failure, work).then(onChanged),
  )
  return {
    result,
    isBusy,
    // Sends the opposite of the enabled value in the props and ignores the value the switch
    // reports. The switch is drawn from the same prop, so it moves only when the re-read list
    // arrives.
    toggle: () =>
      void run(text('Failed to update: {error}'), () => inboundWebhooksApi.update(id, { enabled: !enabled })),
    test: () =>
      void run(text('Failed to send test: {error}'), async () => {
        const answer = await inboundWebhooksApi.test<InboundTestResult>(id)
        // Kept in state so that the answer stays on the card after the toast has gone, until
        // another test replaces it or a new webinar is picked.
        setResult(answer)
        toastInboundTestResult(t, answer)
      }),
    // Moves this webhook to another webinar by updating it under the same id, so it need not be
    // deleted and created again.
    pointAt: (webinarId: string) =>
      void run(text('Failed to update: {error}'), async () => {
        // The title in the toast comes from this answer, because the webhook in the props still
        // carries the former webinar at this point.
        const { webinar } = await inboundWebhooksApi.update<InboundRegistrationWebhook>(id, {
          webinar_id: webinarId,
        })
        // The stored result describes a test against the former webinar, so it is dropped as soon
        // as the update has succeeded.
        setResult(null)
        toast.success(
          t('This webhook now registers people for {title}.', { title: webinarTitle(t, webinar) }),
        )
      }),
    // Confirmation happens outside run, so the card doesn't count as busy while the dialog is open
    // and a refusal sends nothing.
    async askToRotate() {
      const isConfirmed = await confirmDialog({
        title: text('Rotate inbound webhook secret?'),
        description: text(
          'Requests with the current secret are refused from now on. Put the new secret in GHL. It is shown once after rotation.',
        ),
        confirmLabel: text('Rotate'),
        tone: 'danger',
        icon: 'shield',
      })
      if (!isConfirmed) return
      await run(text('Failed to rotate secret: {error}'), async () => {
        // The new secret reaches the parent before run goes on to onChanged, so the parent already
        // holds it when the list is read again.
        onIssued(await inboundWebhooksApi.rotateSecret(id))
        toast.success(t('New secret created. Update it in GHL.'))
      })
    },
    async askToDelete() {
      const isConfirmed = await confirmDialog({
        title: text('Delete inbound webhook?'),
        description: text(
          'Its URL stops working right away, so anything still sending to it (like a GHL workflow) will get an error.',
        ),
        confirmLabel: text('Delete'),
        tone: 'danger',
        icon: 'trash',
      })
      if (!isConfirmed) return
      await run(text('Failed to delete: {error}'), async () => {
        // The card isn't removed here. It disappears when onChanged brings a list without this id.
        await inboundWebhooksApi.remove(id)
        toast.success(t('Webhook deleted. Its URL stops working.'))
      })
    },
  }
}

/**
 * Draws the card from props and wires the controls to useRowActions. The picker appears unless
 * webinar.ended is exactly false, so it also shows when the webinar is absent, and its text then
 * says deleted instead of over or cancelled. The test button needs an enabled webhook, while the
 * other controls work on a disabled one too.
 */
export function InboundWebhookCard(props: InboundWebhookCardProps) {
  const t = useTranslation()
  const { webhook, webinars, secret } = props
  const { webinar, enabled, url } = webhook
  // What remains after result and isBusy is the set of action functions, which is why they are
  // called through actions.
  const { result, isBusy, ...actions } = useRowActions(props)
  // A webhook can outlive its webinar, so a missing one gets its own title here; webinarTitle
  // alone would call it untitled.
  const title = webinar ? webinarTitle(t, webinar) : t('Deleted webinar')
  return (
    <li className="flex flex-col gap-3 rounded-xl border p-3">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <div className={cn('min-w-48 flex-1', !enabled && 'opacity-70')}>
          <p className="text-sm font-medium wrap-anywhere">{title}</p>
          <p className="text-xs text-muted-foreground">
            {[webinar && formatWebinarStart(webinar), inboundRequestCountText(t, webhook)]
              .filter(Boolean)
              .join(' · ')}
            {webinar?.approval_required && <span className="text-warning"> · {t('Approval required')}</span>}
          </p>
        </div>
        <fieldset disabled={isBusy} className="flex items-center gap-1">
          <Switch
            className="mr-2"
            aria-label={t('Inbound webhook for {title}', { title })}
            checked={enabled}
            onCheckedChange={actions.toggle}
          />
          <Button
            variant="ghost"
            size="sm"
            title={t('Register the sample person and show the response')}
            disabled={!enabled}
            onClick={actions.test}
          >
            {t('Test')}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            aria-label={t('Rotate secret for {title}', { title })}
            onClick={() => void actions.askToRotate()}
          >
            {t('Rotate')}
          </Button>
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Delete inbound webhook for {title}', { title })}
            onClick={() => void actions.askToDelete()}
          >
            <Trash2 aria-hidden />
          </Button>
        </fieldset>
      </div>
      <CopyValueCard label="URL" value={url} copyLabel={t('Copy URL for {title}', { title })} />
      <SecretRow
        secret={secret}
        masked={webhook.secret_masked}
        copyLabel={t('Copy secret for {title}', { title })}
      />
      {webinar?.ended !== false && (
        <StatusBox
          isWell={false}
          title={
            webinar
              ? t('This webinar is over or cancelled. Pick the next one.')
              : t('This webinar was deleted. Pick the next one.')
          }
        >
          <WebinarSelect
            value=""
            aria-label={t('Pick a webinar')}
            placeholder={webinars.length > 0 ? t('Pick a webinar') : t('No upcoming webinars')}
            webinars={webinars}
            disabled={isBusy}
            onChange={actions.pointAt}
          />
        </StatusBox>
      )}
      {result && <TestResult result={result} />}
    </li>
  )
}
