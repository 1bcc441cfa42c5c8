/*
 * Draws the figures and titled panels that staff tabs are built from. The components keep no
 * state, and the grid and list frames only arrange what is put in them. The cards print values
 * that the caller has already formatted, while `AdminMetricRow` takes a number and formats it
 * itself. The grid's columns follow the width of the surrounding container, so it needs one, such
 * as the layout's, to get beyond a single column.
 */
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Card, CardTitle } from '@/components/ui/Card'
import { cn } from '@/lib/look/classNames'
import { formatAdminNumber } from './formats'

/** The colors of an icon's tile. */
export const ICON_TINTS = {
  violet: 'bg-primary/15 text-highlight',
  green: 'bg-success/12 text-success',
  cyan: 'bg-cyan-500/12 text-cyan-700 dark:text-cyan-300',
  amber: 'bg-warning/12 text-warning',
  red: 'bg-destructive/15 text-destructive',
} as const

/**
 * Taken from the keys of `ICON_TINTS`, so a new color there is a valid tone at once.
 */
export type Tone = keyof typeof ICON_TINTS

interface PlatformMetricCardProps {
  icon: LucideIcon
  label: string
  /**
   * Printed as it is; units and separators must already be in it.
   */
  value: string
  sublabel?: string
  tone?: Tone
  /**
   * Its presence alone turns the card into a button.
   */
  onClick?: () => void
}

/** One of the few figures that a tab is opened for. */
export function PlatformMetricCard(props: PlatformMetricCardProps) {
  const { icon: Icon, label, value, sublabel, tone = 'violet', onClick } = props
  // A real button can be reached and pressed by keyboard. The card's content is made of spans
  // because a button may not contain block elements such as `div` or `p`.
  const Frame = onClick ? 'button' : 'div'
  return (
    <Frame
      onClick={onClick}
      className={cn(
        'grid grid-cols-[minmax(0,1fr)_auto] content-start gap-x-3 gap-y-1 rounded-xl border bg-card p-4 text-left sm:p-5',
        onClick && 'focus-ring transition-colors hover:border-highlight/45',
      )}
    >
      <span className="text-xs font-medium tracking-wider text-muted-foreground uppercase">{label}</span>
      <span
        className={cn('row-span-2 grid size-9 place-items-center rounded-xl sm:size-10', ICON_TINTS[tone])}
      >
        <Icon aria-hidden className="size-5" />
      </span>
      <span className="text-3xl font-semibold tracking-tight tabular-nums">{value}</span>
      {sublabel && <span className="col-span-2 text-sm text-muted-foreground">{sublabel}</span>}
    </Frame>
  )
}

/** The frame of four `PlatformMetricCard`s. */
export const PlatformMetrics = ({ children }: { children: ReactNode }) => (
  <div className="grid gap-4 @lg:grid-cols-2 @6xl:grid-cols-4">{children}</div>
)

/** A lesser figure. */
export const AdminStatCard = ({ label, value, note }: { label: ReactNode; value: string; note?: string }) => (
  <Card className="flex flex-col gap-1 p-4">
    <span className="flex items-center gap-1.5 text-sm text-muted-foreground">{label}</span>
    <span className="text-2xl font-semibold tracking-tight tabular-nums">{value}</span>
    {note && <span className="text-xs text-muted-foreground">{note}</span>}
  </Card>
)

/** A titled panel. */
export function AdminSection({ title, children }: { title: string; children: ReactNode }) {
  // An id for each panel ties the section to its title for screen readers, even when two panels
  // have the same title.
  const id = useId()
  return (
    <section aria-labelledby={id} className="flex min-w-0 flex-col gap-4 rounded-xl border bg-card p-5">
      <CardTitle id={id}>{title}</CardTitle>
      {children}
    </section>
  )
}

/** The frame of `AdminMetricRow`s. */
export const AdminMetrics = ({ children }: { children: ReactNode }) => (
  <dl className="-my-2 divide-y">{children}</dl>
)

/** A label and its count, which may be missing. */
export const AdminMetricRow = ({
  label,
  value,
  suffix,
}: {
  label: string
  /**
   * Passed on to `formatAdminNumber` even when undefined, so that function decides how a missing
   * count looks.
   */
  value?: number
  /**
   * Follows the number without a gap, so any space between them must be part of the suffix. An
   * empty one draws nothing.
   */
  suffix?: string
}) => (
  <div className="flex items-baseline justify-between gap-4 py-2.5 text-sm">
    <dt className="text-muted-foreground">{label}</dt>
    <dd className="font-semibold whitespace-nowrap tabular-nums">
      {formatAdminNumber(value)}
      {suffix && <span className="font-normal text-muted-foreground">{suffix}</span>}
    </dd>
  </div>
)
