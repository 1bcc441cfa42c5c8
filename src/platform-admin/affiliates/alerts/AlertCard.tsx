/*
 * Draws one system alert as a list item: its kind and status as badges, its message and times,
 * and, once it is resolved, the notes on how. Everything comes from the alert passed in, and the
 * card keeps no state and sends no requests. The caller supplies the action buttons as children,
 * which the card shows until the status is resolved. Kinds that concern a deletion get an extra
 * box about whether the operators were notified and which records are involved.
 */
import type { ReactNode } from 'react'
import { type AnyRecord, idText, textOf } from '@protocol/fields'
import type { SystemAlert } from '@protocol/partners/affiliateAdmin'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { formatAdminDateTime } from '../../kit/formats'

/** Shown as they stand, in every language. */
const ALERT_KIND_LABELS = new Map([
  ['account_deletion_stalled', 'Account deletion needs attention'],
  ['storage_deletion_blocked', 'File store refused deletion'],
  ['recording_deletion_incomplete', 'Recording files still need removal'],
  ['ghl_purchase_refused', 'GHL purchase needs attention'],
  ['potential_duplicate_affiliate', 'Potential duplicate'],
  ['upgrade_blocked_payout_in_progress', 'Upgrade blocked'],
  ['upgrade_blocked_no_payout_info', 'Missing payout info'],
  ['upgrade_deferred_pending_payout', 'Upgrade deferred'],
  ['small_balance_cleared', 'Small balance cleared'],
  ['payout_failed', 'Payout failed'],
  ['payout_unconfirmed', 'Payout unconfirmed'],
  ['payout_late', 'Payout overdue'],
  ['clawback_after_payout', 'Clawback after payout'],
  ['self_referral_attempt', 'Self referral'],
  ['duplicate_conversion_attempt', 'Duplicate conversion'],
  ['orphan_auth_user', 'Orphan auth user'],
  ['suspicious_affiliate_click_activity', 'Suspicious clicks'],
])

/**
 * The kinds for which the card adds DeliveryDetails. A kind missing here still gets a normal card,
 * but its notification state, subject ids and error text stay hidden.
 */
const DELETION_ALERT_KINDS = [
  'account_deletion_stalled',
  'storage_deletion_blocked',
  'recording_deletion_incomplete',
]
/**
 * Keys looked up in an alert's data, in the order in which they are shown. Data with only a
 * cleanupId and a userId gives two lines, userId first.
 */
const SUBJECT_KEYS = ['userId', 'accountId', 'recordingId', 'cleanupId']

/** The states of an alert, with their labels, to be translated. */
const STATUS_LOOKS = new Map<string, { label: string; variant: BadgeProps['variant'] }>([
  ['new', { label: text('New{#alert}'), variant: 'destructive' }],
  ['acknowledged', { label: text('Acknowledged{#alert}'), variant: 'warning' }],
  ['resolved', { label: text('Resolved{#alert}'), variant: 'success' }],
])

/**
 * A recorded notificationSentAt decides first: it gives the success line whether or not the alert
 * is open. Without it, an open alert shows the pending notice with the retry text, and a resolved
 * one shows neither, since isOpen is false by then.
 */
function DeliveryDetails({ data, isOpen }: { data: AnyRecord; isOpen: boolean }) {
  const t = useTranslation()
  // One particular error code means that there is nowhere to send to, so the text asks for a
  // destination. Any other value, or none, gets the general retry text.
  const retry =
    data.notificationError === 'admin_notification_not_configured'
      ? t('No notification destination is configured. Delivery will retry after one is set.')
      : t('Delivery has not been confirmed. It will retry automatically.')
  // The error paragraph is rendered in every case and hidden by CSS when it has no text, so a
  // missing error leaves no gap in the column.
  return (
    <div className="flex flex-col gap-1 rounded-lg bg-foreground/4 p-3 text-xs text-muted-foreground">
      {Boolean(data.notificationSentAt) && (
        <p className="font-medium text-success">{t('Notification accepted by the delivery service')}</p>
      )}
      {isOpen && !data.notificationSentAt && (
        <>
          <p className="font-medium text-warning">{t('Operator notification pending')}</p>
          <p>{retry}</p>
        </>
      )}
      {SUBJECT_KEYS.filter((key) => data[key]).map((key) => (
        <p key={key} className="font-mono">{`${key}: ${idText(data[key])}`}</p>
      ))}
      <p className="font-mono empty:hidden">{textOf(data.error)}</p>
    </div>
  )
}

/** What happened and what was done about it; the children are its actions. */
export function AlertCard({ alert, children }: { alert: SystemAlert; children: ReactNode }) {
  const t = useTranslation()
  // The defaults stand in for undefined fields only. An alert without a status is treated as new,
  // so it keeps its actions, and one without data can still be passed to DeliveryDetails.
  const { type = '', status = 'new', message, data = {}, createdAt, acknowledgedAt, resolvedAt } = alert
  // A status that the map doesn't know is shown under its own name with a neutral outline, so a
  // new one needs no change here to be displayed.
  const { label, variant } = STATUS_LOOKS.get(status) ?? { label: status, variant: 'outline' }
  // The kind badge falls back from the known label to the raw type, then to a general word when
  // the type is empty. Acknowledgement depends on its time and not on the status, so that line
  // remains after the alert is resolved. Resolution depends on the status: without resolvedAt the
  // label stands alone, and blank notes give way to a fixed sentence. Line breaks typed in the
  // notes are kept.
  return (
    <li className="flex flex-wrap items-start justify-between gap-4 rounded-xl border bg-card p-4 text-sm sm:p-5">
      <div className="flex min-w-0 flex-1 basis-72 flex-col gap-2 wrap-anywhere">
        <div className="flex flex-wrap gap-2">
          <Badge variant="secondary">{ALERT_KIND_LABELS.get(type) ?? (type || t('Alert'))}</Badge>
          <Badge variant={variant} className="capitalize">
            {t(label)}
          </Badge>
        </div>
        <p className="font-medium">{message || type}</p>
        <p className="text-xs text-muted-foreground">
          {t('Created{#alert}')} {createdAt ? formatAdminDateTime(createdAt) : t('unknown')}
        </p>
        {DELETION_ALERT_KINDS.includes(type) && (
          <DeliveryDetails data={data} isOpen={status !== 'resolved'} />
        )}
        {acknowledgedAt && (
          <p className="text-xs text-muted-foreground">
            {t('Acknowledged {value}', { value: formatAdminDateTime(acknowledgedAt) })}
          </p>
        )}
        {status === 'resolved' && (
          <div className="border-l-2 border-success/50 pl-3">
            <p className="text-xs text-success">
              {t('Resolved{#alert}')} {resolvedAt && formatAdminDateTime(resolvedAt)}
            </p>
            <p className="mt-1 whitespace-pre-line">
              {alert.resolutionNotes?.trim() || t('No resolution notes recorded.')}
            </p>
          </div>
        )}
      </div>
      {status !== 'resolved' && <div className="flex flex-wrap gap-2">{children}</div>}
    </li>
  )
}
