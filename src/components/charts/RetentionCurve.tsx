import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { Area, CHART_VIOLET, Line, type Point } from './drawing'
import { NoChartData } from './NoChartData'

const WIDTH = 360
const HEIGHT = 140
const MARGIN = 8

export interface RetentionCurveProps {
  /** How many were there, at even steps through the session. */
  data?: readonly number[] | null
  /** Stands beside the marker; `findPeakDrop` says where that is. */
  peakDropLabel?: string
  ariaLabel?: string
}

/** The index of the value that lies furthest below the one before it; null when the audience never shrank. */
export function findPeakDrop(data: readonly number[]): number | null {
  const drops = data.map((value, index) => (data[index - 1] ?? value) - value)
  const steepest = Math.max(...drops)
  return steepest > 0 ? drops.indexOf(steepest) : null
}

/** How an audience grew and shrank over a session, with a marker where most people left. */
export function RetentionCurve({ data, peakDropLabel, ariaLabel }: RetentionCurveProps) {
  const t = useTranslation()
  if (!data || data.length < 2) return <NoChartData height={HEIGHT} />
  const most = Math.max(...data, 1)
  const xOf = (index: number) => MARGIN + (index / (data.length - 1)) * (WIDTH - 2 * MARGIN)
  const points = data.map((value, index): Point => [
    xOf(index),
    MARGIN + (1 - value / most) * (HEIGHT - 2 * MARGIN),
  ])
  const drop = findPeakDrop(data)
  const label = ariaLabel ?? t('Audience retention curve')
  return (
    <div role="img" aria-label={label} title={label} className="relative w-full">
      <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} preserveAspectRatio="none" height={HEIGHT} className="w-full">
        <Area points={points} color={CHART_VIOLET} bottom={HEIGHT - MARGIN} />
        <Line points={points} color={CHART_VIOLET} />
      </svg>
      {drop !== null && (
        <div
          style={{ left: `${(xOf(drop) / WIDTH) * 100}%` }}
          className="absolute inset-y-2 border-l border-dashed border-destructive"
        >
          <span
            className={cn(
              'absolute top-1.5 text-[11px] whitespace-nowrap text-destructive',
              xOf(drop) > 0.7 * WIDTH ? 'right-1.5' : 'left-1.5',
            )}
          >
            {peakDropLabel ?? t('peak drop')}
          </span>
        </div>
      )}
    </div>
  )
}
