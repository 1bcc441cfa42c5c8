/*
 * Shows the saved outbound webhooks, a form for adding or reconnecting one, and an example payload
 * with its signature rule. All server data, locks and saves come from the outbound object passed
 * in; this code holds only the form's inputs and which webhook is being reconnected. Pressing
 * reconnect on a row restarts the form for that webhook. After a save the form is reset and the
 * page scrolls back up to the rows, where the issued secret is displayed.
 */
import { useRef, useState } from 'react'
import { type OutboundWebhook, WEBHOOK_EVENT_IDS, type WebhookEventId } from '@protocol/webhooks'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Switch } from '@/components/ui/Switch'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { Code, CodeBlock, fillIn } from '../../pieces/literals'
import { OutboundWebhookRow } from './OutboundWebhookRow'
import { PausedFormWebhooks } from './PausedFormWebhooks'
import type { OutboundWebhooks } from './useOutboundWebhooks'
import { validateWebhookUrl, WEBHOOK_EVENTS, WEBHOOK_PAYLOAD_EXAMPLE } from './webhookEvents'

interface EventSwitchesProps {
  events: readonly WebhookEventId[]
  /**
   * Receives the complete new selection and not just the event that changed.
   */
  onChange: (events: WebhookEventId[]) => void
}

/**
 * One switch per known event, drawn from WEBHOOK_EVENT_IDS. The selection belongs to the caller;
 * this only computes the next one.
 */
function EventSwitches({ events, onChange }: EventSwitchesProps) {
  const t = useTranslation()
  // Filters the full id list instead of editing the selection, so the result follows that list's
  // order and has no duplicates. With ids a, b, c and only c selected, turning on a gives a, c. A
  // selected id that isn't in the list drops out on the first change.
  const set = (changed: WebhookEventId, isOn: boolean) =>
    onChange(WEBHOOK_EVENT_IDS.filter((id) => (id === changed ? isOn : events.includes(id))))
  return (
    <fieldset className="grid gap-2 sm:grid-cols-2">
      <legend className="mb-2 text-sm font-medium">{t('Events to Subscribe')}</legend>
      {WEBHOOK_EVENT_IDS.map((id) => {
        // The event name is shown as it is, while the description and badge are translated.
        const { name, description, badge } = WEBHOOK_EVENTS[id]
        return (
          <div
            key={id}
            className={cn(
              'flex items-center gap-3 rounded-lg bg-foreground/4 px-3 py-2',
              badge && 'ring-1 ring-input ring-inset',
            )}
          >
            <div className="min-w-0 flex-1">
              <p className="flex flex-wrap items-center gap-x-2 text-sm">
                {name}
                {badge && <Badge variant={badge === 'NEW' ? 'success' : 'default'}>{t(badge)}</Badge>}
              </p>
              <p className="text-xs text-muted-foreground">{t(description)}</p>
            </div>
            <Switch
              aria-label={t('Subscribe to {name} webhook event', { name })}
              checked={events.includes(id)}
              onCheckedChange={(isOn) => set(id, isOn)}
            />
          </div>
        )
      })}
    </fieldset>
  )
}

interface WebhookFormProps {
  outbound: OutboundWebhooks
  /** The webhook that gets a new endpoint; none for a new webhook. */
  reconnected: OutboundWebhook | null
  /**
   * Called by the outbound object after a save and not by the form, which only passes it on.
   */
  onSaved: () => void
  onCancel: () => void
}

/**
 * Collects an address and a set of events, for a new webhook or for one being reconnected. Its
 * state is filled from the props only when it mounts, so the parent has to change its key to begin
 * with another webhook.
 */
function WebhookForm({ outbound, reconnected, onSaved, onCancel }: WebhookFormProps) {
  const t = useTranslation()
  const form = useForm()
  // Starts empty for a reconnection as well, because the webhook is to get a new endpoint and the
  // former address would only be in the way.
  const [url, setUrl] = useState('')
  // A reconnected webhook keeps its own subscriptions as the starting point; a new one begins with
  // every event switched on.
  const [events, setEvents] = useState<readonly WebhookEventId[]>(reconnected?.events ?? WEBHOOK_EVENT_IDS)

  // Checks the address first and saves only if there is no fault. The fault is reported under the
  // name "url", the same one that errorOf reads for the text field.
  function submit() {
    const fault = validateWebhookUrl(url)
    // Validation sees the address as typed, while the saved one is trimmed. The id is undefined
    // for a new webhook, which is how save can tell adding from reconnecting.
    if (fault) form.report({ field: 'url', message: fault })
    else outbound.save({ url: url.trim(), events }, reconnected?.id, onSaved)
  }

  // For a reconnection this serves as heading and button label; a new webhook has a separate
  // heading.
  const saveLabel = reconnected ? t('Reconnect webhook') : t('Add Webhook')
  // The fieldset disables all inputs at once while outbound is locked. Cancel exists only for a
  // reconnection, where it returns to the empty form for a new webhook. The submit button merely
  // needs some text in the address; whether it is valid is decided in submit.
  return (
    <Form form={form} onSubmit={submit}>
      <fieldset disabled={outbound.isLocked} className="flex min-w-0 flex-col gap-4">
        <h3 className="font-semibold">{reconnected ? saveLabel : t('Add New Webhook')}</h3>
        <TextField
          label={t('Endpoint URL *')}
          error={form.errorOf('url')}
          help={
            reconnected &&
            t('The webhook stays disabled until you install the new signing secret and enable it.')
          }
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- a press on "Reconnect" has just led here
          autoFocus={reconnected !== null}
          name="url"
          inputMode="url"
          placeholder="https://example.com/webhooks/halvo"
          value={url}
          onChange={setUrl}
        />
        <EventSwitches events={events} onChange={setEvents} />
        <div className="flex justify-end gap-2">
          {reconnected && (
            <Button type="button" variant="ghost" onClick={onCancel}>
              {t('Cancel')}
            </Button>
          )}
          <Button type="submit" disabled={!url}>
            {outbound.isSaving ? t('Saving…') : saveLabel}
          </Button>
        </div>
      </fieldset>
    </Form>
  )
}

/** The webhooks by which other systems hear what happens in the workspace. */
export function OutboundWebhooksPanel({ outbound }: { outbound: OutboundWebhooks }) {
  const t = useTranslation()
  // Marks the top of the panel as the target for scrolling after a save.
  const top = useRef<HTMLDivElement>(null)
  // The defaults keep the panel usable before the list has loaded or when reading it failed: no
  // rows, no notice, but still a working form.
  const { data: { data: webhooks = [], notice = '' } = {}, isError, isFetching, refetch } = outbound.list
  // The key counts the forms started so far, and reconnected says which webhook the current one is
  // for, with null meaning a new webhook.
  const [form, setForm] = useState<{ key: number; reconnected: OutboundWebhook | null }>({
    key: 0,
    reconnected: null,
  })
  // Raising the key makes React discard the old form and mount a fresh one, which clears typed
  // text and errors. Pressing reconnect twice on the same webhook goes from key 0 to 1 to 2, so
  // the second press also starts over, although the webhook is unchanged.
  const startForm = (reconnected: OutboundWebhook | null) =>
    setForm(({ key }) => ({ key: key + 1, reconnected }))
  // Runs after a save. The rows stand above the form, so without scrolling up the user could miss
  // the secret that now has to be copied.
  const showSecret = () => {
    startForm(null)
    top.current?.scrollIntoView({ block: 'start' })
  }
  // Rows are listed in the reverse of the order received. toReversed makes a new array, whereas
  // reverse would alter the list held by the query and flip it again on each render. The reconnect
  // form takes focus as it mounts, which brings the user from the row down to the address field.
  return (
    <div ref={top} className="flex scroll-mt-20 flex-col gap-6">
      {notice && (
        <Alert severity="info" role="note">
          {t(notice)}
        </Alert>
      )}
      {isError && (
        <ReadFailure
          message={t('Could not load webhooks.')}
          onRetry={refetch}
          isRetrying={isFetching}
          retryLabel={t('Retry')}
        />
      )}
      <PausedFormWebhooks />
      {webhooks.length > 0 && (
        <section>
          <h3 className="mb-2 font-semibold">{t('Saved Webhooks')}</h3>
          <ul className="flex flex-col gap-2">
            {webhooks.toReversed().map((webhook) => (
              <OutboundWebhookRow
                key={webhook.id}
                {...{ webhook, outbound }}
                onReconnect={() => startForm(webhook)}
              />
            ))}
          </ul>
        </section>
      )}
      <WebhookForm
        key={form.key}
        outbound={outbound}
        reconnected={form.reconnected}
        onSaved={showSecret}
        onCancel={() => startForm(null)}
      />
      <section className="flex flex-col gap-2 text-sm">
        <h3 className="font-semibold">{t('Webhook Payload Example:')}</h3>
        <CodeBlock label={t('Webhook Payload Example:')}>
          {JSON.stringify(WEBHOOK_PAYLOAD_EXAMPLE, null, 2)}
        </CodeBlock>
        <p className="text-xs/5 text-muted-foreground">
          {fillIn(t('Verify that {formula} matches the {header} header.'), {
            formula: <Code>HMAC-SHA256(secret, body)</Code>,
            header: <Code>X-Halvo-Signature</Code>,
          })}
        </p>
      </section>
    </div>
  )
}
