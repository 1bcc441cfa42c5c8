/*
 * Provides the number and money texts and the small display parts from which the report is built.
 * The text helpers return finished strings in the format of the active locale, and the components
 * only place what they are given. BarRow puts a label and a number above a Bar and hands the
 * remaining props on to it. Cards and bars take an index that staggers their entrance.
 * StatsSection is the only part here that holds state, namely whether it is open.
 */
import { ChevronRight, type LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { AnimatedCounter } from '@/components/charts/AnimatedCounter'
import { Badge } from '@/components/ui/Badge'
import { Card, CardTitle } from '@/components/ui/Card'
import { getIntlLocale } from '@/lib/language/activeLocale'
import type { Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { toMajorUnits, toMinorUnits } from '@/lib/minorUnits'
import type { Revenue } from './webinarStats'

/** A number with the digit grouping of the interface's language. */
export const grouped = (value = 0): string => value.toLocaleString(getIntlLocale())

/** An amount of money. Cents are shown only if there are any. */
const amountText = (value: number, currency: string): string =>
  value.toLocaleString(getIntlLocale('en-US'), {
    style: 'currency',
    currency,
    trailingZeroDisplay: 'stripIfInteger',
  })

/** What was sold, each currency by itself: "$74.27 + €19.20". */
export function revenueText(
  t: Translate,
  { total = 0, byCurrency = [], isUpperBound }: Revenue = {},
): string {
  // Currencies are formatted side by side and not added, since no exchange rate is at hand.
  const amounts = byCurrency.map(([currency, amount]) => amountText(amount, currency))
  // Without any currency the joined text is empty and therefore falsy, so the total is shown
  // instead, as US dollars.
  const amount = amounts.join(' + ') || amountText(total, 'USD')
  return isUpperBound ? t('Up to {amount}', { amount }) : amount
}

/** The average order. Over several currencies there is none. */
export function averageOrderText({ total = 0, byCurrency = [], count = 0 }: Revenue): string {
  // Takes the code of the first currency, or USD for an empty list; `another` is set only if there
  // is a second entry.
  const [[currency] = ['USD'], another] = byCurrency
  // No orders give an average of 0, as dividing by 0 would yield NaN or Infinity. The conversions
  // need the currency because the number of decimals depends on it; yen, for one, has none.
  const average = count > 0 ? toMajorUnits(toMinorUnits(total / count, currency), currency) : 0
  // The total mixes currencies unconverted, so its average would mean nothing once there are two.
  return another ? '—' : amountText(average, currency)
}

interface StatCardProps {
  icon: LucideIcon
  label: string
  /** Shown as a dash when it is not known. */
  value: number | undefined
  /**
   * Prefix and suffix are drawn only around a known value; the dash stands alone.
   */
  prefix?: string
  suffix?: string
  format?: (value: number) => string
  subtext?: string
  /**
   * Each step delays the entrance by 40 ms, so the card with index 3 starts after 120 ms.
   */
  index?: number
}

/** One figure of the report. */
export function AnalyticsStatCard({
  icon: Icon,
  label,
  value,
  prefix,
  suffix,
  format,
  subtext,
  index = 0,
}: StatCardProps) {
  // The backwards fill applies the first frame of the animation during the delay; otherwise a
  // waiting card would be visible first and then jump. Number.isFinite sends undefined, NaN and
  // Infinity alike to the dash.
  return (
    <Card
      className="min-w-0 p-4 motion-safe:animate-rise"
      style={{ animationDelay: `${index * 40}ms`, animationFillMode: 'backwards' }}
    >
      <p className="flex items-center gap-1.5 text-xs text-muted-foreground">
        <Icon aria-hidden className="size-3.5 shrink-0 text-highlight" />
        {label}
      </p>
      <p className="mt-2 text-2xl font-semibold tracking-tight">
        {Number.isFinite(value) ? (
          <>
            {prefix}
            <AnimatedCounter value={value} format={format} />
            {suffix}
          </>
        ) : (
          '—'
        )}
      </p>
      {subtext && <p className="text-xs text-muted-foreground">{subtext}</p>}
    </Card>
  )
}

/** A bar that grows to a share of its track; `index` delays it behind those above. */
export function Bar({
  percent,
  color = 'bg-highlight',
  index = 0,
}: {
  /**
   * Anything above 100 fills the track and goes no further.
   */
  percent: number
  color?: string
  index?: number
}) {
  // The width holds the share, while the bar scales up from its left edge when it first appears.
  // Only the scale is in the transition, so a later change of width takes effect at once. The bar
  // is hidden from screen readers, so the number has to be given as text nearby.
  return (
    <div aria-hidden className="mt-1.5 h-2 overflow-hidden rounded-full bg-muted">
      <div
        className={cn(
          'h-full origin-left rounded-full duration-600 motion-safe:transition-[scale] starting:scale-x-0',
          color,
        )}
        style={{ width: `${Math.min(100, percent)}%`, transitionDelay: `${index * 80}ms` }}
      />
    </div>
  )
}

/**
 * Built on the props of Bar, so a prop added there can be passed through here without further
 * changes.
 */
interface BarRowProps extends React.ComponentProps<typeof Bar> {
  label: ReactNode
  value: string
  note?: string
}

/** A label and its number above a bar. */
export function BarRow({ label, value, note, ...bar }: BarRowProps) {
  // A color left undefined still gets the default of Bar, since defaults in destructuring apply to
  // undefined.
  return (
    <div className="text-sm">
      <div className="flex items-baseline gap-1.5 tabular-nums">
        <span className="mr-auto flex min-w-0 items-center gap-2 wrap-anywhere">{label}</span>
        <span className="font-semibold">{value}</span>
        {note && <span className="text-xs text-muted-foreground">{note}</span>}
      </div>
      <Bar {...bar} />
    </div>
  )
}

/** A titled card of the report. */
export function ReportCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card className="grid content-start gap-4 p-4 sm:p-5">
      <CardTitle>{title}</CardTitle>
      {children}
    </Card>
  )
}

/** A few figures side by side, each above its label. */
export function Figures({ entries }: { entries: readonly (readonly [label: string, value: ReactNode])[] }) {
  // The markup has the label before its value, as a description list requires, and the reversed
  // column puts the value on top. In a reversed column, justify-end packs towards the top, so the
  // values line up even if a label wraps. Labels are the keys and must be unique.
  return (
    <dl className="grid grid-cols-2 gap-4 sm:auto-cols-fr sm:grid-flow-col sm:grid-cols-none">
      {entries.map(([label, value]) => (
        <div key={label} className="flex flex-col-reverse justify-end">
          <dt className="text-xs text-muted-foreground">{label}</dt>
          <dd className="text-2xl font-semibold tracking-tight tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

interface StatsSectionProps {
  title: string
  icon: LucideIcon
  /**
   * Read on the first render only; changing it later neither opens nor closes the section.
   */
  defaultOpen?: boolean
  /**
   * Compared with undefined, so a badge of 0 is still shown.
   */
  badge?: ReactNode
  children: ReactNode
}

/** A part of the report that folds away. */
export function StatsSection({ title, icon: Icon, defaultOpen = false, badge, children }: StatsSectionProps) {
  const [isOpen, setIsOpen] = useState(defaultOpen)
  // The children are mounted only while the section is open. One that fetches data starts when it
  // is first opened, and local state inside is lost on closing.
  return (
    <Card>
      <button
        type="button"
        aria-expanded={isOpen}
        className="focus-ring flex w-full items-center gap-2 rounded-xl p-4 text-left font-semibold sm:px-5"
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon aria-hidden className="size-4 text-highlight" />
        {title}
        {badge !== undefined && <Badge variant="secondary">{badge}</Badge>}
        <ChevronRight
          aria-hidden
          className={cn('ml-auto size-4 text-muted-foreground transition-transform', isOpen && 'rotate-90')}
        />
      </button>
      {isOpen && (
        <div className="grid grid-cols-1 gap-4 px-4 pb-4 motion-safe:animate-rise sm:px-5 sm:pb-5">
          {children}
        </div>
      )}
    </Card>
  )
}
