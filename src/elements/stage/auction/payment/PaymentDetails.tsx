/*
 * Lists the facts of one payment as label and value pairs. All rows are built first, and those
 * without a value are dropped before drawing, so a missing card, charge or address leaves no empty
 * line.
 */
import type { AuctionPayment, AuctionShippingAddress } from '@protocol/room/auctions'
import { useTranslation } from '@/lib/language/translate'
import { formatMoney } from '@/lib/money'

/**
 * Gives three lines: the name, the street with the second line after a comma if there is one, then
 * city, state and postal code. The line breaks show because the value is drawn with
 * `whitespace-pre-line`.
 */
const addressLines = ({ name, line1, line2, city, state, postal_code }: AuctionShippingAddress) =>
  [name, [line1, line2].filter(Boolean).join(', '), `${city}, ${state} ${postal_code}`].join('\n')

/** Who pays what, for which item, and where it goes. */
export function PaymentDetails({ payment }: { payment: AuctionPayment }) {
  const t = useTranslation()
  const { amount, processing_fee: fee, tax_amount: tax, shipping_amount: shipping } = payment
  const { refunded_amount: refunded = 0 } = payment
  const { payment_method_brand: brand = '', payment_method_last4: last4, shipping_address: address } = payment
  // The bid is not stored apart but worked out from the total: 11,500 less a fee of 300, tax of
  // 700 and shipping of 500 leaves 10,000.
  const parts = [
    [t('Bid Amount'), amount - fee - tax - shipping],
    [t('Processing'), fee],
    [t('Tax'), tax],
    [t('Shipping'), shipping],
  ] as const
  // Parts of zero are left out, so an untaxed item has no tax line.
  const breakdown = parts.flatMap(([label, part]) => (part > 0 ? `${label} ${formatMoney(part)}` : []))
  const rows = [
    [t('Item'), payment.item_name],
    [t('Winner'), `${payment.winner_name}\n${payment.winner_email}`],
    [t('Payment Method'), last4 && `${brand.toUpperCase()} •••• ${last4}`],
    [t('Breakdown'), breakdown.join('\n')],
    [t('Refunded'), refunded > 0 && formatMoney(refunded)],
    [t('Transaction ID'), payment.stripe_charge_id],
    [t('Shipping Address'), address && addressLines(address)],
  ] as const
  return (
    <dl className="flex flex-col gap-2 border-t p-3 text-sm">
      {rows
        .filter(([, value]) => value)
        .map(([label, value]) => (
          <div key={label} className="flex justify-between gap-4">
            <dt className="shrink-0 text-muted-foreground">{label}</dt>
            <dd className="text-right whitespace-pre-line wrap-anywhere">{value}</dd>
          </div>
        ))}
    </dl>
  )
}
