/*
 * Holds the building blocks the commerce tabs share: wording for money, rates and ages, and small
 * pieces such as cards, bars and purchase rows. The money helpers take the whole summary and not
 * just an amount, because the currencies in it and its PayPal flag decide how an amount may be
 * worded. Nothing here loads data or keeps state.
 */
import { ArrowDown, ArrowUp, DollarSign, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney, formatMoneyByCurrency } from '@/lib/money'
import { serverNow } from '@/lib/time/serverNow'
import type { CommercePurchase, CommerceSummary } from './commerceSummary'

/** What each tab is given. Without verified data the summary is the empty one. */
export interface CommerceTabProps {
  summary: CommerceSummary
  /**
   * Needed beside the summary, since the empty summary looks the same as a room with no sales.
   */
  hasData: boolean
}

export const CARD = 'rounded-xl border bg-card p-3'

/** A rate without its sign, to one decimal. */
export const formatRate = (percent = 0): string =>
  percent.toLocaleString(getIntlLocale('en-US'), { maximumFractionDigits: 1 })

/** Marks revenue as an upper bound while refunds may be missing. */
const bounded = (t: Translate, summary: CommerceSummary, amount: string) =>
  summary.paypalBalanceUnconfirmed ? t('Up to {amount}', { amount }) : amount

/** An average or a share of the revenue. Over several currencies there is none. */
export function formatRevenue(t: Translate, summary: CommerceSummary, amount: number): string {
  // Just the first two keys matter. With USD alone the amount is formatted in USD; with USD and
  // EUR there is a second key and the result is "--", as one number cannot stand for both. With no
  // keys the currency is undefined and `formatMoney` gets the amount alone.
  const [currency, another] = Object.keys(summary.revenueByCurrency)
  return another ? '--' : bounded(t, summary, formatMoney(amount, currency))
}

/**
 * Prefers the amounts by currency and falls back to the plain total when they give an empty text.
 * A total of 80 without currencies, with refunds unconfirmed, reads "Up to $80.00".
 */
export const formatTotalRevenue = (t: Translate, summary: CommerceSummary): string =>
  bounded(t, summary, formatMoneyByCurrency(summary.revenueByCurrency) || formatMoney(summary.totalRevenue))

export function formatTimeAgo(t: Translate, time: string | undefined, nowMs = serverNow()): string {
  const thenMs = Date.parse(time ?? '')
  // A missing or unreadable time parses to NaN, which ends here before any arithmetic.
  if (!thenMs) return t('time unavailable')
  // Rounds down: 59 seconds give 0 minutes and 60 give 1. A time slightly in the future gives a
  // negative number and also reads "just now".
  const minutes = Math.floor((nowMs - thenMs) / 60_000)
  if (minutes < 1) return t('just now')
  if (minutes < 60) return t('{count}m ago', { count: minutes })
  // Rounded down again, so 1,439 minutes are 23 hours and 1,440 minutes become 1 day.
  const hours = Math.floor(minutes / 60)
  return hours < 24
    ? t('{count}h ago', { count: hours })
    : t('{count}d ago', { count: Math.floor(hours / 24) })
}

export function Section({
  title,
  subtitle,
  children,
}: {
  title: string
  subtitle?: string
  children: ReactNode
}) {
  return (
    <section className="flex flex-col gap-2">
      <header>
        <h4 className="text-sm font-semibold">{title}</h4>
        {subtitle && <p className="text-xs text-muted-foreground">{subtitle}</p>}
      </header>
      {children}
    </section>
  )
}

type Words = readonly [title: string, body: string]

interface NothingProps {
  hasData: boolean
  yet: Words
  unavailable: string
}

/**
 * A section with nothing to show. It says `yet` if there are no figures so far, and `unavailable`
 * if they could not be read. Both are English.
 */
export function Nothing({ hasData, yet, unavailable }: NothingProps) {
  const t = useTranslation()
  // `unavailable` has a title but no body, so the second paragraph is left out in that case.
  const [title, body] = hasData ? yet : [unavailable]
  return (
    <div className="rounded-xl border border-dashed p-4 text-center">
      <p className="text-sm font-medium">{t(title)}</p>
      {body && <p className="mt-1 text-xs text-balance text-muted-foreground">{t(body)}</p>}
    </div>
  )
}

/**
 * Explains the "Up to" that the same flag puts before revenue.
 */
export function PayPalNote({ summary }: { summary: CommerceSummary }) {
  const t = useTranslation()
  if (!summary.paypalBalanceUnconfirmed) return null
  return <p className="text-xs text-warning">{t('Check PayPal for refunds made there.')}</p>
}

/** A share of the viewers; the bars of a funnel grow one after the other. */
export function Bar({ percent, index = 0 }: { percent: number; index?: number }) {
  return (
    <span className="block h-1.5 flex-1 overflow-hidden rounded-full bg-foreground/10">
      <span
        style={{ width: `${Math.min(100, Math.max(0, percent))}%`, transitionDelay: `${index * 100}ms` }}
        className="block h-full origin-left rounded-full bg-primary duration-500 motion-safe:transition-transform starting:scale-x-0"
      />
    </span>
  )
}

interface StatProps {
  icon: LucideIcon
  label: string
  value: string
  /**
   * In percent. Null leaves the line out, while 0 is shown with an upward arrow.
   */
  trend?: number | null
}

export function CommerceStatCard({ icon: Icon, label, value, trend = null }: StatProps) {
  const Arrow = (trend ?? 0) < 0 ? ArrowDown : ArrowUp
  return (
    <div className={CARD}>
      <dt className="flex items-center gap-1.5 text-xs text-muted-foreground">
        <Icon aria-hidden className="size-3.5" />
        {label}
      </dt>
      <dd className="mt-1 text-lg font-semibold tracking-tight wrap-anywhere tabular-nums">{value}</dd>
      {trend !== null && (
        <dd className={cn('flex items-center text-xs', trend < 0 ? 'text-destructive' : 'text-success')}>
          <Arrow aria-hidden className="size-3" />
          {`${formatRate(Math.abs(trend))}%`}
        </dd>
      )}
    </div>
  )
}

export function PurchaseRow({
  purchase,
  hasSentence,
}: {
  purchase: CommercePurchase
  hasSentence?: boolean
}) {
  const t = useTranslation()
  const { userName, productName: product, timestamp, amount, currency } = purchase
  // A marker that will not occur in ordinary text takes the buyer's place in the translated
  // sentence. Splitting at it lets the name have its own style wherever a language puts it.
  const buyer = '\u0000'
  const sentence = product
    ? t('{buyer} purchased {product}', { buyer, product })
    : t('{buyer} purchased an item', { buyer })
  // "{buyer} purchased Mug" splits into an empty text and " purchased Mug". Without `hasSentence`
  // both parts are undefined and the name stands alone.
  const [before, after] = hasSentence ? sentence.split(buyer) : []
  return (
    <div className="flex items-center gap-2.5 py-1">
      <span className="grid size-8 shrink-0 place-items-center rounded-full bg-success/12 text-success">
        <DollarSign aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 flex-1 text-muted-foreground">
        <p className="text-sm wrap-anywhere">
          {before}
          <span className="font-medium text-foreground">{userName || t('Unknown buyer')}</span>
          {after}
        </p>
        <p className="text-xs">{formatTimeAgo(t, timestamp)}</p>
      </div>
      <span className="text-sm font-semibold tabular-nums">{formatMoney(amount, currency)}</span>
    </div>
  )
}
