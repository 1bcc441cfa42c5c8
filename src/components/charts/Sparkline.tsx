import { Area, CHART_VIOLET, Dots, Line, type Point } from './drawing'

export interface SparklineProps {
  data?: readonly number[]
  color?: string
  w?: number
  h?: number
  fill?: boolean
}

/** The course of a number in a small line beside it. Decoration: the number itself must stand there too. */
export function Sparkline({ data = [], color = CHART_VIOLET, w = 120, h = 36, fill = true }: SparklineProps) {
  const least = Math.min(...data)
  const range = Math.max(...data) - least || 1
  const points = data.map((value, index): Point => [
    (index / Math.max(1, data.length - 1)) * w,
    h - ((value - least) / range) * h,
  ])
  return (
    <svg aria-hidden width={w} height={h} viewBox={`0 0 ${w} ${h}`} className="max-w-full overflow-visible">
      {fill && points.length > 1 && <Area points={points} color={color} bottom={h} />}
      <Line points={points} color={color} width={1.6} />
      <Dots points={points.slice(-1)} color={color} />
    </svg>
  )
}
