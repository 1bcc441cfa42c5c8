/*
 * Shows how the payment for a sold item stands and offers the actions that fit the state and the
 * viewer. Without a payment there is only a waiting notice, with a pay button if the parent gave a
 * callback. With one, a header that folds out the details sits above a row of actions: receipt,
 * reminder, refund or checkout. Reminder and refund ask the room through `bidding`; the payment
 * itself is read from `standing` and never changed here, so a new state shows when the parent
 * passes a new standing.
 */
import { ChevronDown, CircleCheck, Clock, LoaderCircle, Undo2 } from 'lucide-react'
import { useState } from 'react'
import type { AuctionPayment, BidderView } from '@protocol/room/auctions'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { formatDay } from '@/lib/time/formats'
import type { AuctionBidding } from '../AuctionBidding'
import { PaymentDetails } from './PaymentDetails'

/**
 * Kept apart from the table because it is also the look for a status the table doesn't know.
 */
const PENDING = { label: text('Payment pending'), Icon: Clock, tone: 'warning', ink: 'text-warning' } as const
/**
 * `tone` colours the badge of the chip, `ink` styles the icon in the panel header. That is why the
 * processing icon spins in the panel but not in the chip.
 */
const LOOKS = {
  pending: PENDING,
  processing: { label: text('Processing'), Icon: LoaderCircle, tone: 'secondary', ink: 'animate-spin' },
  completed: { label: text('Paid'), Icon: CircleCheck, tone: 'success', ink: 'text-success' },
  refunded: { label: text('Refunded'), Icon: Undo2, tone: 'outline', ink: 'text-muted-foreground' },
} as const

/**
 * A completed payment with some money returned keeps its icon and colours and changes only its
 * label: completed with 500 refunded reads "Partially refunded", with 0 or no amount "Paid". The
 * own-key check sends an unknown status to the pending look, where a plain lookup would give
 * undefined and break the destructuring in the callers.
 */
function lookOf({ status, refunded_amount: refunded = 0 }: AuctionPayment) {
  if (status === 'completed' && refunded > 0) return { ...LOOKS.completed, label: text('Partially refunded') }
  return Object.hasOwn(LOOKS, status) ? LOOKS[status] : PENDING
}

/**
 * The description is missing here because it depends on how the winner paid; it is added when the
 * question is asked.
 */
const REFUND_QUESTION = {
  title: text('Are you sure you want to refund this payment?'),
  badge: text('Payment refund'),
  confirmLabel: text('Issue refund'),
  cancelLabel: text('Cancel'),
  tone: 'warning',
  icon: 'warning',
} as const

/** If the winner paid the host directly, only the host can return the money. */
const describeRefund = ({ payment_method_type: method }: AuctionPayment) =>
  method === 'manual'
    ? text('Studio records this refund. Return the money to the buyer yourself, the way they paid.')
    : text('The money goes back to the winner. This action cannot be undone.')

interface PanelProps {
  bidding: AuctionBidding
  standing: BidderView
  isHost: boolean
  /** For the winner. */
  onInitiatePayment?: () => void
}

/** The state of a payment in one chip. */
export function PaymentStatusChip({ payment }: { payment: AuctionPayment }) {
  const t = useTranslation()
  const { label, Icon, tone } = lookOf(payment)
  return (
    <Badge variant={tone}>
      <Icon aria-hidden className="size-3" />
      {t(label)}
    </Badge>
  )
}

/**
 * Picks the buttons by status. Pending gives the host a reminder and the winner a checkout;
 * completed gives a refund to those who may; a receipt shows in any state that has one. If nothing
 * applies, the row has no children and the `empty:hidden` class removes it with its padding.
 */
function PaymentActions(props: PanelProps & { payment: AuctionPayment }) {
  const { bidding, standing, isHost, payment, onInitiatePayment } = props
  const t = useTranslation()
  async function sendAuctionPaymentReminder() {
    if (!(await bidding.ask('auction:remind', {})).ok)
      throw new Error(text('Failed to send reminder. Please try again.'))
  }
  async function refundAuctionPayment() {
    // Declining ends the action quietly: no request goes out and no error is shown.
    if (!(await confirmDialog({ ...REFUND_QUESTION, description: describeRefund(payment) }))) return
    const { ok, reason } = await bidding.ask('auction:refund', {})
    if (ok) return
    // A reason means that the room refused, so no money moved. Without one the outcome is unknown,
    // and the text must not claim that the refund failed.
    throw new Error(
      reason
        ? text('The refund was refused. No money was paid back.')
        : text('The refund is not confirmed yet. Trying again will not refund twice.'),
    )
  }
  const remind = useAction(sendAuctionPaymentReminder, { done: t('Reminder sent successfully!') })
  // Shown in the panel and not in passing, since the host has to know whether the money went back.
  // The alert takes the place of the notice about an unconfirmed refund, so the two don't appear
  // together.
  const refund = useAction(refundAuctionPayment, { showsErrorInPlace: true })
  const isPending = payment.status === 'pending'
  // A partly refunded payment still has the status 'completed', so its refund button stays for
  // those who may refund.
  const isPaid = payment.status === 'completed'
  return (
    <div className="flex flex-wrap gap-2 px-3 pb-3 *:grow empty:hidden">
      {isPaid && refund.error && <Alert className="w-full">{refund.error}</Alert>}
      {isPaid && payment.refund_pending && !refund.error && (
        <Alert severity="info" className="w-full">
          {t('The refund is not confirmed yet.')}
        </Alert>
      )}
      {payment.receipt_url && (
        <Button variant="outline" onClick={() => openLinkInNewWindow(payment.receipt_url)}>
          {t('Receipt')}
        </Button>
      )}
      {isPending && isHost && (
        <Button variant="outline" disabled={remind.isBusy} onClick={() => void remind.run()}>
          {remind.isBusy ? t('Sending...') : t('Send Reminder')}
        </Button>
      )}
      {isPaid && standing.mayRefund && (
        <Button variant="outline" disabled={refund.isBusy} onClick={() => void refund.run()}>
          {t('Refund')}
        </Button>
      )}
      {isPending && onInitiatePayment && <Button onClick={onInitiatePayment}>{t('Complete Payment')}</Button>}
    </div>
  )
}

/** The payment of a sold item, for its winner and for those who run the room. */
export function AuctionPaymentStatusPanel(props: PanelProps) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const { payment } = props.standing
  // No payment record exists until the winner has begun to pay, so there is no amount, status or
  // detail to show yet.
  if (!payment)
    return (
      <div className="flex items-center gap-3 rounded-xl border border-warning/30 bg-warning/10 p-3">
        <Clock aria-hidden className="size-5 shrink-0 text-warning" />
        <div className="min-w-0 flex-1">
          <p className="text-sm font-semibold">{t('Awaiting Payment')}</p>
          <p className="text-xs text-muted-foreground">{t('Winner needs to complete checkout')}</p>
        </div>
        {props.onInitiatePayment && <Button onClick={props.onInitiatePayment}>{t('Pay Now')}</Button>}
      </div>
    )
  const { label, Icon, ink } = lookOf(payment)
  // Decides the second line of the header: the day of payment once paid, the amount in every other
  // state, refunded included.
  const isPaid = payment.status === 'completed'
  const amount = formatMoney(payment.amount)
  return (
    <div className="rounded-xl border bg-card">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="focus-ring flex w-full items-center gap-3 rounded-xl p-3 text-left"
      >
        <Icon aria-hidden className={cn('size-5 shrink-0', ink)} />
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2 text-sm font-semibold">
            <span>{t(label)}</span>
            {isPaid && <Badge variant="success">{t('Verified')}</Badge>}
          </span>
          <span className="block text-xs text-muted-foreground">
            {isPaid
              ? t('Paid on {date}', { date: formatDay(payment.paid_at) })
              : t('Amount: {amount}', { amount })}
          </span>
        </span>
        <span className="font-semibold tabular-nums">{amount}</span>
        <ChevronDown aria-hidden className={cn('size-4 text-muted-foreground', isOpen && 'rotate-180')} />
      </button>
      {isOpen && <PaymentDetails payment={payment} />}
      <PaymentActions {...props} payment={payment} />
    </div>
  )
}
