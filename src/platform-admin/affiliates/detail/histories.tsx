/*
 * Renders the three histories on an affiliate's page: conversions, commission events and type
 * changes. Each passes its rows, its texts and a function for drawing one row to the same card,
 * which handles the title count, the note on a shortened list and the empty state. Commission
 * events also offer an action: a pending commission can be taken back after a reason is typed and
 * a dialog confirmed. The request for that belongs to the list, while each row holds its own
 * reason.
 */
import { type FormEvent, type ReactNode, useState } from 'react'
import {
  type AffiliateDetailRecord,
  type CommissionEvent,
  type HistoryMeta,
  LONGEST_REASON,
} from '@protocol/partners/affiliateAdmin'
import { formatSubscriptionTier } from '@protocol/partners/referrals'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { formatZonedDayTime } from '@/lib/time/formats'
import { AdminSection } from '../../kit/cards'
import { TwoLines } from '../../kit/lists'
import { AdminEmptyState } from '../../kit/states'
import { affiliatesApi } from '../affiliatesApi'
import { MessageLine } from '../panelParts'
import { typeLabel } from '../table/affiliateColumns'
import { useAffiliateChange } from '../useAffiliateChange'

interface HistoryProps {
  detail: AffiliateDetailRecord
}

/**
 * One table for two sets of states, those of conversions and those of commission payouts. A label
 * or color changed here changes in both lists.
 */
const STATUS_LOOKS = new Map<string, [label: string, variant: BadgeProps['variant']]>([
  ['active', [text('Active'), 'success']],
  ['churned', [text('Churned'), 'destructive']],
  ['pending', [text('Pending'), 'warning']],
  ['paid', [text('Paid'), 'success']],
  ['clawed_back', [text('Clawed back'), 'destructive']],
  ['requested', [text('Requested'), 'secondary']],
  ['refunded', [text('Refunded'), 'secondary']],
  ['not_earned', [text('Not earned'), 'secondary']],
  ['awaiting_orvane', [text('Awaiting Orvane'), 'secondary']],
  ['paid_by_orvane', [text('Paid by Orvane'), 'secondary']],
])

function StatusChip({ status }: { status: string }) {
  // An unknown status appears under its raw name in the secondary style instead of failing.
  const [label, variant] = STATUS_LOOKS.get(status) ?? [status, 'secondary']
  return <Badge variant={variant}>{useTranslation()(label)}</Badge>
}

/**
 * The row type is left open, so each history gets its own row fields typed in the children
 * function.
 */
interface HistoryCardProps<Row> {
  /** To be translated: the title with `{count}`, and the note on a cut list with `{returned}` and `{total}`. */
  words: { title: string; truncated: string; empty: string }
  /**
   * Undefined counts as an empty list, so a detail record without this history shows the empty
   * text.
   */
  rows?: readonly Row[]
  /**
   * Says how many rows exist and how many were sent. Without it the card counts the rows it has.
   */
  meta?: HistoryMeta
  /**
   * An error from an action on the rows, shown above them; only the commission events pass one.
   */
  message?: string
  children: (row: Row) => ReactNode
}

/**
 * Rows need an _id because it serves as their React key. This matters for commission events, where
 * a row holds typed text that must stay with its own event when the list changes.
 */
function HistoryCard<Row extends { _id: string }>({
  words,
  rows = [],
  meta = {},
  message = '',
  children,
}: HistoryCardProps<Row>) {
  const t = useTranslation()
  // The title gives the total, not the rows on screen. With 50 rows, a total of 120 and the
  // truncated flag set, the title says 120 and the note says 50 of 120. With no meta, both numbers
  // are the row count and there is no note. This flag is separate from words.truncated, which is
  // the note's text.
  const { total = rows.length, returned = rows.length, truncated } = meta
  return (
    <AdminSection title={t(words.title, { count: total })}>
      {truncated && (
        <p className="-mt-2 text-xs text-muted-foreground">{t(words.truncated, { returned, total })}</p>
      )}
      <MessageLine message={message} />
      {rows.length === 0 ? (
        <AdminEmptyState compact label={t(words.empty)} />
      ) : (
        <ul className="-mx-2 max-h-96 divide-y overflow-y-auto px-2 text-sm">
          {rows.map((row) => (
            <li key={row._id} className="flex flex-wrap items-center gap-x-3 gap-y-2 py-2.5 *:first:flex-1">
              {children(row)}
            </li>
          ))}
        </ul>
      )}
    </AdminSection>
  )
}

/** The referred customers who have paid. */
export function Conversions({ detail }: HistoryProps) {
  const t = useTranslation()
  // Marked for translation but not yet translated, since the numbers to fill in are known only
  // inside HistoryCard.
  const words = {
    title: text('Conversions ({count})'),
    truncated: text('Showing the most recent {returned} of {total} conversions.'),
    empty: text('No conversions recorded.'),
  }
  // A tier label sent with the row wins over the one formatted from the tier. One month has a
  // sentence of its own, and any other number, 0 included, takes the plural.
  return (
    <HistoryCard words={words} rows={detail.conversions} meta={detail.historyMeta?.conversions}>
      {({ subscriptionTier, subscriptionTierLabel, status, monthsPaid }) => (
        <>
          <span className="font-medium">
            {subscriptionTierLabel || formatSubscriptionTier(subscriptionTier)}
          </span>
          <StatusChip status={status} />
          <span className="text-muted-foreground tabular-nums">
            {monthsPaid === 1 ? t('1 month paid') : t('{count} months paid', { count: monthsPaid })}
          </span>
        </>
      )}
    </HistoryCard>
  )
}

/**
 * The busy flag comes from the parent, as one request state serves all rows: while one commission
 * is being taken back, no other row can be submitted.
 */
interface ClawbackProps {
  event: CommissionEvent
  isBusy: boolean
  send: (eventId: string, reason: string) => void
}

/** Takes one pending commission back, for a reason of its own. */
function Clawback({ event, isBusy, send }: ClawbackProps) {
  const t = useTranslation()
  const [reason, setReason] = useState('')
  // The parameter is called submit because event already names the commission event here.
  async function ask(submit: FormEvent) {
    // Must come before the await. The browser decides on its own form submission during the event,
    // so after the dialog it would be too late.
    submit.preventDefault()
    // The dialog repeats the amount, the customer and the reason, so that the person can check
    // that it is the right row. A missing customer leaves only the reason as the subject.
    const isSure = await confirmDialog({
      title: t('Take back this commission of {amount}?', {
        amount: formatCentsAsUsd(event.commissionAmountCents),
      }),
      description: t(
        'It leaves the affiliate’s balance for good, and they read your reason. This cannot be undone.',
      ),
      subject: [event.customer, reason.trim()].filter(Boolean).join(' · '),
      confirmLabel: t('Take it back'),
      cancelLabel: t('Cancel'),
      icon: 'warning',
    })
    // Sends the reason as it was at submit, the same text that the dialog showed. After a refusal
    // nothing is sent and the typed reason stays in the field.
    if (isSure) send(event._id, reason.trim())
  }
  // The button is disabled for a blank reason, which also stops the Enter key from submitting the
  // form.
  return (
    <form className="flex w-full gap-2 @2xl:w-60" onSubmit={(submit) => void ask(submit)}>
      <Input
        className="h-8"
        aria-label={t('Reason')}
        placeholder={t('reason')}
        maxLength={LONGEST_REASON}
        value={reason}
        onChange={({ target }) => setReason(target.value)}
      />
      <Button type="submit" variant="outline" size="sm" disabled={!reason.trim() || isBusy}>
        {t('Clawback')}
      </Button>
    </form>
  )
}

/** The commission of each payment; a pending one can be clawed back. */
export function CommissionEvents({ detail, affiliateId }: HistoryProps & { affiliateId: string }) {
  const t = useTranslation()
  // Held here and not in the rows, so its error can be shown above the list and its busy flag
  // reaches every clawback form.
  const clawback = useAffiliateChange(affiliatesApi.clawBackCommission)
  const words = {
    title: text('Commission Events ({count})'),
    truncated: text('Showing the most recent {returned} of {total} commission events.'),
    empty: text('No commission events recorded.'),
  }
  // Only a pending payout gets the form; for any other status the row is read-only. The row
  // supplies the event id and the reason, and the affiliate's id is added here.
  return (
    <HistoryCard
      words={words}
      rows={detail.commissionEvents}
      meta={detail.historyMeta?.commissionEvents}
      message={clawback.error}
    >
      {(event) => (
        <>
          <TwoLines
            isTitle
            first={t('Month {monthNumber}', { monthNumber: event.monthNumber })}
            second={event.customer || t('Referred customer')}
          />
          <StatusChip status={event.payoutStatus} />
          <span className="min-w-14 text-right font-medium tabular-nums">
            {formatCentsAsUsd(event.commissionAmountCents)}
          </span>
          {event.payoutStatus === 'pending' && (
            <Clawback
              event={event}
              isBusy={clawback.isBusy}
              send={(id, reason) => void clawback.run(affiliateId, id, reason)}
            />
          )}
        </>
      )}
    </HistoryCard>
  )
}

/** The changes of an affiliate's type, with their reasons. */
export function TypeHistory({ detail }: HistoryProps) {
  const t = useTranslation()
  const words = {
    title: text('Type History ({count})'),
    truncated: text('Showing the most recent {returned} of {total} type changes.'),
    empty: text('No type changes recorded.'),
  }
  // The type names are translated first and then put into the sentence, which is translated
  // itself, so its word order can differ by language. A date that formats to nothing is replaced
  // by a fixed text.
  return (
    <HistoryCard words={words} rows={detail.typeChanges} meta={detail.historyMeta?.typeChanges}>
      {({ oldType, newType, reason, createdAt }) => (
        <>
          <TwoLines
            isTitle
            first={t('{from} to {to}', { from: t(typeLabel(oldType)), to: t(typeLabel(newType)) })}
            second={reason}
          />
          <span className="w-full text-xs text-muted-foreground">
            {formatZonedDayTime(createdAt) || t('Unknown date')}
          </span>
        </>
      )}
    </HistoryCard>
  )
}
