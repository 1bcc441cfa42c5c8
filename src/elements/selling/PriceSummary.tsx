/*
 * Lists the lines of a price, from subtotal to total, and below them a notice if the prices bring
 * one. The amounts are shown as they come: nothing is added up or compared here, so the caller
 * must pass lines that fit together.
 */
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import type { PriceLines } from '../records/selling/commerce'

interface PriceSummaryProps {
  prices: Partial<PriceLines>
  currency: string
  /** The host's own word for the tax. */
  taxLabel?: string
  /** The way of shipping that was chosen. */
  shippingName?: string
  showsSubtotal?: boolean
  className?: string
}

/** How a total comes about. Discount, tax and shipping stand there only when there is any. */
export function PriceSummary({
  prices,
  currency,
  taxLabel,
  shippingName,
  showsSubtotal = true,
  className,
}: PriceSummaryProps) {
  const t = useTranslation()
  // Only undefined lines get a default. With nothing but a total of 20, the subtotal reads 20 as
  // well.
  const { total = 0, subtotal = total, discountAmount = 0, taxAmount = 0, shippingAmount = 0 } = prices
  // The total must stay last, since the styles make the last row larger and bolder. A discount
  // arrives as a positive number and is shown negative: 5 becomes -5. Shipping that costs 0 still
  // gets a row if it has a name.
  const rows = [
    { label: t('Subtotal'), amount: subtotal, isShown: showsSubtotal },
    { label: t('Discount'), amount: -discountAmount, isShown: discountAmount > 0 },
    { label: t(taxLabel || 'Tax'), amount: taxAmount, isShown: taxAmount > 0 },
    {
      label: shippingName ? `${t('Shipping')} (${shippingName})` : t('Shipping'),
      amount: shippingAmount,
      isShown: shippingAmount > 0 || Boolean(shippingName),
    },
    { label: t('Total'), amount: total, isShown: true },
  ]
  return (
    <>
      <dl className={cn('flex flex-col gap-1 text-sm tabular-nums', className)}>
        {rows
          .filter(({ isShown }) => isShown)
          .map(({ label, amount }, index) => (
            <div
              key={index}
              className="flex justify-between gap-4 text-muted-foreground last:text-base last:font-semibold last:text-foreground"
            >
              <dt>{label}</dt>
              <dd className="shrink-0">{formatMoney(amount, currency)}</dd>
            </div>
          ))}
      </dl>
      {prices.notice && <p className="text-xs text-muted-foreground">{t(prices.notice)}</p>}
    </>
  )
}
