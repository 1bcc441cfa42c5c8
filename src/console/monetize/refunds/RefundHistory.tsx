/*
 * Renders an order's refunds as a list, one row per refund with its state, amount, buyer email
 * note and date. `RefundHistory` takes the totals from `orderMoneySummary`, filters the order's
 * refund entries, and compares what they add up to with what the order says was refunded. A
 * difference becomes an extra "Earlier refund" row, so the rows account for the whole sum. Amounts
 * stay in minor units until `formatMinorAmount` prints them.
 */
import { CircleCheck, CircleX, Clock, type LucideIcon, Mail, MailWarning } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CommerceOrder, OrderRefund } from '@/elements/records/selling/commerce'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMinorAmount } from '@/lib/money'
import { formatMoment } from '@/lib/time/formats'
import { describeRefunded, isPayPalPartial, orderMoneySummary } from './refundRules'

/**
 * The fallback for a status that `STATES` lacks, so an unfamiliar one reads as pending and never
 * as refunded or failed.
 */
const PENDING = { icon: Clock, ink: 'text-warning', label: text('Pending') }
const STATES = new Map<string, { icon: LucideIcon; ink: string; label: string }>([
  ['succeeded', { icon: CircleCheck, ink: 'text-success', label: text('Refunded') }],
  ['failed', { icon: CircleX, ink: 'text-destructive', label: text('Failed') }],
])

/**
 * A recorded `buyerEmail` outcome decides first. Without a recognised one, only a succeeded refund
 * of an order with a customer email shows the mail as pending. Null leaves the note out of the
 * row.
 */
function mailStateOf({ buyerEmail, status, provider }: OrderRefund, { customerEmail }: CommerceOrder) {
  if (buyerEmail === 'sent') return { icon: Mail, label: text('Buyer emailed') }
  if (buyerEmail === 'failed') return { icon: MailWarning, label: text('Email not sent') }
  if (buyerEmail === 'unconfirmed') return { icon: MailWarning, label: text('Email delivery unconfirmed') }
  if (buyerEmail === 'not_owed')
    return provider === 'manual' ? null : { icon: Mail, label: text('No Studio email') }
  return status === 'succeeded' && customerEmail ? { icon: Clock, label: text('Buyer email pending') } : null
}

function Line({ status, amount, children }: { status: string; amount: string; children: ReactNode }) {
  const t = useTranslation()
  const { icon: Icon, ink, label } = STATES.get(status) ?? PENDING
  return (
    <li className="flex flex-wrap items-center gap-x-2 gap-y-1 px-3 py-2">
      <Icon aria-hidden className={cn('size-4', ink)} />
      <span className="font-medium tabular-nums">{amount}</span>
      <span className={ink}>{t(label)}</span>
      <span className="ml-auto flex flex-wrap items-center gap-x-3 text-xs text-muted-foreground">
        {children}
      </span>
    </li>
  )
}

/** The refunds of an order, and what they leave of it; nothing when it has none. */
export function RefundHistory({ order }: { order: CommerceOrder }) {
  const t = useTranslation()
  const { currency, refundedMinor } = orderMoneySummary(order)
  // A pending PayPal entry is dropped once the order itself counts as refunded, since the row
  // would contradict the order.
  const entries = (order.refunds ?? []).filter(
    ({ status, provider }) =>
      status !== 'pending' || provider !== 'paypal' || order.paymentStatus !== 'refunded',
  )
  // Only succeeded entries count. With 5000 refunded on the order, one succeeded entry of 2000 and
  // a failed one of 1000, this is 2000, and the "Earlier refund" row shows 3000.
  const listedMinor = entries.reduce(
    (sum, { status, amountMinor }) => sum + (status === 'succeeded' ? amountMinor : 0),
    0,
  )
  // For a partial PayPal refund the order's figures can't be relied on, so both the closing
  // sentence and the "Earlier refund" row are left out.
  const hasSummary = !isPayPalPartial(order)
  // An order without entries still renders if it has a refunded amount: that whole amount then
  // appears as the earlier refund.
  if (entries.length === 0 && (!hasSummary || refundedMinor === 0)) return null
  return (
    <section className="flex flex-col gap-2 text-sm">
      <h4 className="text-xs font-medium text-muted-foreground">{t('Refunds')}</h4>
      <ul className="divide-y rounded-lg border">
        {hasSummary && refundedMinor > listedMinor && (
          <Line status="succeeded" amount={formatMinorAmount(refundedMinor - listedMinor, currency)}>
            {t('Earlier refund')}
          </Line>
        )}
        {entries.map((refund) => {
          const mail = mailStateOf(refund, order)
          return (
            <Line
              key={refund.refundId}
              status={refund.status}
              amount={formatMinorAmount(refund.amountMinor, currency)}
            >
              {mail && (
                <span className="flex items-center gap-1">
                  <mail.icon aria-hidden className="size-3.5" />
                  {t(mail.label)}
                </span>
              )}
              {refund.provider === 'manual' && <span>{t('Recorded by you')}</span>}
              {refund.createdAt && <time>{formatMoment(refund.createdAt, { english: 'en-US' })}</time>}
            </Line>
          )
        })}
      </ul>
      {hasSummary && <p className="text-muted-foreground">{describeRefunded(t, order)}</p>}
    </section>
  )
}
