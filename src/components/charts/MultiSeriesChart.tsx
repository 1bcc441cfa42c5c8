/*
 * Draws series as lines over evenly spaced points, with a scale on the left and a second one on
 * the right when a series asks for it. Values become shares of their scale's end, then coordinates
 * in a stretched SVG, while labels and the read-out are HTML placed by percentages. One function
 * turns a point's index into its horizontal share, which keeps lines, labels and read-out aligned.
 * The hovered index is the only state.
 */
import { useState, type PointerEvent } from 'react'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { Area, Dots, Line, type Point } from './drawing'
import { NoChartData } from './NoChartData'

/** The lines are drawn in a square of this size and stretched; texts stand beside the drawing and keep their shape. */
const PLOT = 1_000
/**
 * Runs from top to bottom, the order in which the scale stacks its numbers.
 */
const GRID = [1, 0.75, 0.5, 0.25, 0]
const MAX_X_LABELS = 12

/**
 * The name is also the React key, so names must differ within one chart.
 */
export interface ChartSeries {
  name: string
  color: string
  values: readonly number[]
  axis?: 'left' | 'right'
}

export interface MultiSeriesChartProps {
  /** The length of the first one decides the number of points. */
  series?: readonly ChartSeries[]
  height?: number
  /** One for each point; without them the points are the months up to this one. */
  xLabels?: readonly string[]
  ariaLabel?: string
  /**
   * Used as given, without the rounding that a computed scale end gets.
   */
  rightAxisMax?: number
}

/**
 * The default covers a series shorter than the first one, which has no value at some points.
 */
const formatCount = (value = 0) => Math.round(value).toLocaleString(getIntlLocale())
const isOnRight = ({ axis }: ChartSeries) => axis === 'right'

/** The end of a scale for these series. It lets each grid line stand at a whole number. */
function scaleEndOf(series: readonly ChartSeries[]) {
  const steps = GRID.length - 1
  // With a highest value of 10, ceil(10 / 4) * 4 gives 12 and grid lines at 12, 9, 6, 3 and 0. The
  // 1 keeps the end above zero for no series or only zeros, so dividing by it stays possible.
  return Math.ceil(Math.max(...series.flatMap(({ values }) => values), 1) / steps) * steps
}

/**
 * Ends with the current month. `Date` carries negative months into the year before: three labels
 * in January start at month -2, which is November. Leaving out the day means the 1st, so no short
 * month is skipped.
 */
function lastMonths(count: number): string[] {
  const today = new Date()
  return Array.from({ length: count }, (_, index) =>
    new Date(today.getFullYear(), today.getMonth() - count + 1 + index).toLocaleString(
      getIntlLocale('en-US'),
      { month: 'short' },
    ),
  )
}

/** Several lines over one time axis, with a read-out under the pointer and, where asked for, a second scale. */
export function MultiSeriesChart({
  series = [],
  height = 240,
  xLabels,
  ariaLabel,
  rightAxisMax,
}: MultiSeriesChartProps) {
  const t = useTranslation()
  const [hovered, setHovered] = useState<number | null>(null)
  const count = series[0]?.values.length ?? 0
  // Must stay below the hooks, which have to run in every render.
  if (count === 0) return <NoChartData height={height} />

  const right = series.filter(isOnRight)
  const leftMax = scaleEndOf(series.filter((one) => !isOnRight(one)))
  const rightMax = rightAxisMax ?? scaleEndOf(right)
  // Labels of a different length can't be matched to the points, so the months replace them.
  const labels = xLabels?.length === count ? xLabels : lastMonths(count)
  // A single point would divide by zero; the minimum of 1 puts it at the left edge.
  const shareOf = (index: number) => index / Math.max(1, count - 1)
  const hover = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    // Picks the nearest point: with 12 points on 500 pixels, a pointer 130 pixels in gives 0.26 *
    // 11 = 2.86, so index 3. Clamping keeps the index within the points.
    if (width > 0) setHovered(Math.round(Math.min(Math.max((clientX - left) / width, 0), 1) * (count - 1)))
  }
  return (
    <div
      role="img"
      aria-label={ariaLabel ?? t('Multi-series chart')}
      style={{ height }}
      className="@container flex w-full gap-2 pt-4 pb-6.5 text-[11px] text-muted-foreground tabular-nums"
    >
      <Scale max={leftMax} className="text-right" />
      <div
        className="relative min-w-0 flex-1 touch-pan-y"
        onPointerDown={hover}
        onPointerMove={hover}
        onPointerLeave={() => setHovered(null)}
      >
        {GRID.map((share) => (
          <div
            key={share}
            style={{ bottom: `${share * 100}%` }}
            className="absolute inset-x-0 border-t border-dashed"
          />
        ))}
        <svg
          viewBox={`0 0 ${PLOT} ${PLOT}`}
          preserveAspectRatio="none"
          className="absolute size-full overflow-visible"
        >
          {series.map((one) => (
            <SeriesDrawing
              key={one.name}
              series={one}
              max={isOnRight(one) ? rightMax : leftMax}
              shareOf={shareOf}
            />
          ))}
        </svg>
        <XLabels labels={labels} shareOf={shareOf} />
        {hovered !== null && (
          <ReadOut series={series} index={hovered} label={labels[hovered]} share={shareOf(hovered)} />
        )}
      </div>
      {right.length > 0 ? (
        <Scale max={rightMax} color={right.length === 1 ? right[0]?.color : undefined} />
      ) : (
        <div className="w-2" />
      )}
    </div>
  )
}

type ShareOf = (index: number) => number

function SeriesDrawing({ series, max, shareOf }: { series: ChartSeries; max: number; shareOf: ShareOf }) {
  const { color, values } = series
  // SVG's y axis points down, hence the `1 -`: a value of 9 on a scale to 12 lies at 250 of 1000.
  const points = values.map((value, index): Point => [shareOf(index) * PLOT, (1 - value / max) * PLOT])
  return (
    <g>
      {!isOnRight(series) && <Area points={points} color={color} bottom={PLOT} opacity={0.25} />}
      <Line points={points} color={color} />
      <Dots points={points} color={color} />
    </g>
  )
}

/**
 * Zero line height gives the numbers no height of their own, so `justify-between` centers each on
 * its grid line.
 */
function Scale({ max, color, className }: { max: number; color?: string; className?: string }) {
  return (
    <div style={{ color }} className={cn('flex flex-col justify-between leading-0', className)}>
      {GRID.map((share) => (
        <span key={share}>{formatCount(max * share)}</span>
      ))}
    </div>
  )
}

/** As many as have room: every second one goes in a narrow chart. */
function XLabels({ labels, shareOf }: { labels: readonly string[]; shareOf: ShareOf }) {
  // 30 labels give a step of 3 and leave 10, at indexes 0, 3, 6 and so on. A narrow chart then
  // hides every second one of those left.
  const step = Math.ceil(labels.length / MAX_X_LABELS)
  const isCrowded = labels.length > MAX_X_LABELS / 2
  return labels.map(
    (label, index) =>
      index % step === 0 && (
        <span
          key={index}
          style={{ left: `${shareOf(index) * 100}%` }}
          className={cn(
            'absolute top-full mt-2 -translate-x-1/2 whitespace-nowrap',
            isCrowded && (index / step) % 2 === 1 && '@max-xl:hidden',
          )}
        >
          {label}
        </span>
      ),
  )
}

interface ReadOutProps {
  series: readonly ChartSeries[]
  index: number
  label: string | undefined
  share: number
}

/**
 * Past 70% of the width the box moves to the left of its line, away from the chart's edge. It
 * ignores the pointer, so it can't interrupt the hovering that shows it.
 */
function ReadOut({ series, index, label, share }: ReadOutProps) {
  const t = useTranslation()
  return (
    <div
      style={{ left: `${share * 100}%` }}
      className="pointer-events-none absolute inset-y-0 z-10 border-l border-foreground/30"
    >
      <div
        className={cn(
          'absolute grid w-max min-w-35 gap-1 rounded-lg border bg-popover p-2.5 text-xs shadow-float',
          share > 0.7 ? 'right-2' : 'left-2',
        )}
      >
        <p className="font-medium text-foreground">{label}</p>
        {series.map((one) => (
          <p key={one.name} className="flex items-center gap-1.5">
            <span style={{ background: one.color }} className="size-2 rounded-xs" />
            {isOnRight(one) ? `${one.name} ${t('(right axis)')}` : one.name}
            <span className="ml-auto pl-3 font-medium text-foreground">{formatCount(one.values[index])}</span>
          </p>
        ))}
      </div>
    </div>
  )
}
