/*
 * Renders one saved outbound webhook with its address, event count, failure count, controls and
 * secret. A webhook that must be reconnected gets only a warning with a button instead of the
 * normal row. The row keeps no state of its own: it reads the lock and the issued secrets from the
 * outbound object and hands every change back to it, while reconnecting goes to the parent through
 * onReconnect.
 */
import { Send, Trash2 } from 'lucide-react'
import type { OutboundWebhook } from '@protocol/webhooks'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { SecretRow } from '../../pieces/literals'
import type { OutboundWebhooks } from './useOutboundWebhooks'
import { needsRegistrationApprovedEvent } from './webhookEvents'

/**
 * Shared by the row and its two helpers, so the row can pass its props on unchanged.
 */
interface RowProps {
  webhook: OutboundWebhook
  outbound: OutboundWebhooks
}

/**
 * The switch and buttons of a row. Updating and testing are called directly, whereas rotating and
 * deleting go through functions named as questions, whose returned value is dropped with void.
 * Each label contains the URL, so that screen readers can tell the same button in different rows
 * apart.
 */
function Controls({ webhook: { id, url, enabled }, outbound }: RowProps) {
  const t = useTranslation()
  // The lock belongs to the outbound object and not to this row, so every row given the same
  // object is disabled together. Sending a test also requires the webhook to be enabled; rotating
  // and deleting don't.
  const disabled = outbound.isLocked
  return (
    <div className="flex shrink-0 items-center gap-1">
      <Switch
        className="mr-2"
        aria-label={t(enabled ? 'Disable webhook {url}' : 'Enable webhook {url}', { url })}
        checked={enabled}
        disabled={disabled}
        onCheckedChange={(isOn) => outbound.update(id, { enabled: isOn })}
      />
      <Button
        variant="ghost"
        size="icon"
        title={t('Send test event')}
        aria-label={t('Send test event to {url}', { url })}
        disabled={disabled || !enabled}
        onClick={() => outbound.test(id)}
      >
        <Send aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="sm"
        title={t('Rotate secret')}
        aria-label={t('Rotate secret for {url}', { url })}
        disabled={disabled}
        onClick={() => void outbound.askToRotate(id)}
      >
        {t('Rotate')}
      </Button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Delete webhook {url}', { url })}
        disabled={disabled}
        onClick={() => void outbound.askToDelete(id)}
      >
        <Trash2 aria-hidden />
      </Button>
    </div>
  )
}

/**
 * Offers to add the registration.approved event to a webhook. The update carries the existing
 * events followed by the new one, so the current subscriptions are kept. It adds without looking
 * for a duplicate, and relies on the row showing it only when needsRegistrationApprovedEvent says
 * so.
 */
function ApprovalOffer({ webhook: { id, url, events }, outbound }: RowProps) {
  const t = useTranslation()
  return (
    <div className="flex flex-wrap items-center gap-2 text-xs">
      <Badge variant="success">{t('NEW')}</Badge>
      <p className="min-w-48 flex-1">
        {t(
          'Registration Approved sends the join link when you approve someone. This webhook does not get it yet.',
        )}
      </p>
      <Button
        variant="outline"
        size="sm"
        aria-label={t('Send Registration Approved to {url}', { url })}
        disabled={outbound.isLocked}
        onClick={() => outbound.update(id, { events: [...events, 'registration.approved'] })}
      >
        {t('Turn on')}
      </Button>
    </div>
  )
}

/**
 * Takes onReconnect out of the props, so what is spread into Controls and ApprovalOffer is exactly
 * webhook and outbound.
 */
export function OutboundWebhookRow({ onReconnect, ...props }: RowProps & { onReconnect: () => void }) {
  const t = useTranslation()
  const { webhook, outbound } = props
  const { id, url, events, enabled, consecutive_failures } = webhook
  // Returns before the normal row, so such a webhook offers no switch, test, rotation, deletion or
  // secret. The only way on from here is the reconnect button, which opens the form in the parent.
  if (webhook.disabled_reason === 'reconnect_required') {
    return (
      <li>
        <Alert severity="warning" title={t('Webhook needs a new endpoint and signing secret.')}>
          <Button
            variant="outline"
            size="sm"
            className="mt-1"
            disabled={outbound.isLocked}
            onClick={onReconnect}
          >
            {t('Reconnect webhook')}
          </Button>
        </Alert>
      </li>
    )
  }
  // The failure count appears only above zero, with its own wording for exactly 1. A webhook with
  // the reason "unconfirmed" keeps its full controls, because the user is meant to switch it on
  // here. SecretRow receives the secret stored under this id, which is undefined if there is none,
  // along with the masked form from the list.
  return (
    <li className="flex flex-col gap-3 rounded-xl border p-3">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <div className="min-w-48 flex-1">
          <p className="text-sm font-medium wrap-anywhere">{url}</p>
          <p className="text-xs text-muted-foreground">
            {events.length === 1
              ? t('1 event subscribed')
              : t('{count} events subscribed', { count: events.length })}
            {!enabled && ` ${t('(disabled)')}`}
            {consecutive_failures > 0 && (
              <span className="ml-2 text-warning">
                {consecutive_failures === 1
                  ? t('1 failure')
                  : t('{consecutive_failures} consecutive failures', { consecutive_failures })}
              </span>
            )}
          </p>
        </div>
        <Controls {...props} />
      </div>
      {webhook.disabled_reason === 'unconfirmed' && (
        <p className="text-xs text-warning">
          {t(
            'We know of nobody here who added this webhook, so it is off. Switch it on if it may learn who visits the clinic.',
          )}
        </p>
      )}
      <SecretRow
        secret={outbound.secrets[id]}
        masked={webhook.secret_masked}
        copyLabel={t('Copy webhook secret for {url}', { url })}
      />
      {needsRegistrationApprovedEvent(webhook) && <ApprovalOffer {...props} />}
    </li>
  )
}
