/*
 * Draws a dated plan as two columns side by side: labels on the left, and bars, day lines,
 * dependency arrows and a marker for today on the right. `layOutTimeline` supplies the positions,
 * across in percent and down in pixels, so the chart stretches with its width without being
 * measured. Both columns go through the same `marks` with the same row height and margins, which
 * is what keeps a label level with its bar.
 */
import { Flag } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { layOutTimeline, type PlanRow, type PlanTimeline } from './planTimeline'
import '../workspace.css'

/**
 * Heights are in pixels. `divisor` is the largest number of day lines: a ten-day plan gets one
 * every ceil(10 / 4) = 3 days in the panel, and every ceil(10 / 8) = 2 days on the stage.
 */
const MEASURES = {
  panel: { rowHeight: 38, barHeight: 12, divisor: 4 },
  stage: { rowHeight: 52, barHeight: 16, divisor: 8 },
}
/**
 * Used by both columns, so that their rows start at the same height. The space above holds the
 * dates of the day lines, the space below the label for today.
 */
const MARGINS = { paddingTop: 22, paddingBottom: 18 }
/** Further right a date would not fit. */
const LAST_LABEL_PERCENT = 86
const STAGGER_MS = 40

interface OxaPlanTimelineProps {
  timeline: PlanTimeline
  big: boolean
  formatDay: (day: number) => string
}

/**
 * The chart is hidden from screen readers, so the dates must be in the text here. The stage shows
 * them after the owner; the panel has them for screen readers only.
 */
function RowLabel({ row, range, big }: { row: PlanRow; range: string; big: boolean }) {
  return (
    <>
      <p
        className={cn('flex items-center gap-1.5 font-medium', big ? 'text-base' : 'text-xs')}
        title={row.title}
      >
        {row.milestone && <Flag aria-hidden className="size-[1em] shrink-0 text-warning" />}
        <span className="truncate">{row.title}</span>
      </p>
      <p className={cn('truncate text-muted-foreground', big ? 'text-sm' : 'text-xs')}>
        {[row.owner, big && range].filter(Boolean).join(' · ')}
        {!big && <span className="sr-only"> {range}</span>}
      </p>
    </>
  )
}

/** A dated plan as bars over days, with its milestones, its dependencies and today. */
export function OxaPlanTimeline({ timeline, big, formatDay }: OxaPlanTimelineProps) {
  const t = useTranslation()
  // Read once, when the component mounts, so later renders place today by the same moment.
  const [now] = useState(Date.now)
  const { rowHeight, barHeight, divisor } = MEASURES[big ? 'stage' : 'panel']
  const { marks, arrows, ticks, today } = layOutTimeline(timeline, { rowHeight, divisor, now })
  // The arrows' `viewBox` is 100 wide and this high, so their x values are percentages and one
  // unit down is one pixel. Three rows in the panel make 3 × 38 = 114; any other height would pull
  // the arrows off the row middles.
  const height = marks.length * rowHeight
  // `to` is the last day itself, not the day after it, so it can be shown as it is. A plan step of
  // one day gets a single date.
  const rangeOf = ({ from, to }: PlanRow) =>
    from === to ? formatDay(from) : `${formatDay(from)} – ${formatDay(to)}`
  return (
    <div className="flex gap-2">
      <ul className="relative w-[clamp(7rem,38%,18rem)] shrink-0" style={MARGINS}>
        {marks.map(({ row }, index) => (
          <li key={index} className="flex flex-col justify-center" style={{ height: rowHeight }}>
            <RowLabel row={row} range={rangeOf(row)} big={big} />
          </li>
        ))}
      </ul>
      <div
        aria-hidden
        className={cn(
          'relative min-w-0 flex-1 whitespace-nowrap text-muted-foreground',
          big ? 'text-xs' : 'text-[0.625rem]',
        )}
        style={MARGINS}
      >
        {ticks.map(({ day, left }) => (
          <span
            key={day}
            className="absolute inset-y-0 border-l border-foreground/8 pl-1"
            style={{ left: `${left}%` }}
          >
            {left < LAST_LABEL_PERCENT && formatDay(day)}
          </span>
        ))}
        {arrows.length > 0 && (
          <svg
            className="absolute w-full overflow-visible fill-none stroke-cyan-600/60 dark:stroke-[#67e8f9]/50"
            height={height}
            viewBox={`0 0 100 ${height}`}
            preserveAspectRatio="none"
          >
            {arrows.map((path, index) => (
              <path
                key={index}
                d={path}
                strokeWidth={1.5}
                strokeDasharray="3 3"
                vectorEffect="non-scaling-stroke"
              />
            ))}
          </svg>
        )}
        {marks.map(({ row, left, right }, index) => (
          <div
            key={index}
            className={cn('relative flex items-center', index % 2 === 1 && 'bg-foreground/3')}
            style={{ height: rowHeight }}
          >
            <span
              title={`${row.title} · ${rangeOf(row)}`}
              className={cn('absolute', row.milestone ? 'oxa-plan-milestone' : 'oxa-plan-bar')}
              style={{
                left: `${left}%`,
                animationDelay: `${index * STAGGER_MS}ms`,
                ...(!row.milestone && { width: `${right - left}%`, height: barHeight }),
              }}
            />
          </div>
        ))}
        {today !== null && (
          <span
            className="absolute bottom-0 flex w-0 flex-col items-center"
            style={{ left: `${today}%`, top: MARGINS.paddingTop - 4 }}
          >
            <span className="w-px flex-1 bg-foreground/60" />
            <span className="rounded-full bg-foreground px-1.5 leading-4 font-semibold text-background">
              {t('Today')}
            </span>
          </span>
        )}
      </div>
    </div>
  )
}
