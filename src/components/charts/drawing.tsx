import { useId } from 'react'

export const CHART_VIOLET = '#a78bfa'

export type Point = readonly [x: number, y: number]

const pathThrough = (points: readonly Point[]): string =>
  points.map(([x, y], index) => `${index === 0 ? 'M' : 'L'}${x.toFixed(1)},${y.toFixed(1)}`).join('')

/** Charts are stretched to their box; their strokes keep their width all the same. */
const STROKE = {
  fill: 'none',
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
  vectorEffect: 'non-scaling-stroke',
} as const

interface ShapeProps {
  points: readonly Point[]
  color: string
}

/** A line through points. */
export function Line({ points, color, width = 2 }: ShapeProps & { width?: number }) {
  return <path d={pathThrough(points)} stroke={color} strokeWidth={width} {...STROKE} />
}

/** A dot on each point: a stroke without length, which stays round in a stretched chart. */
export function Dots({ points, color }: ShapeProps) {
  return (
    <path
      d={points.map((point) => `${pathThrough([point])}h0`).join('')}
      stroke={color}
      strokeWidth={5}
      {...STROKE}
    />
  )
}

/** The area under a line, which fades out towards `bottom`. */
export function Area({
  points,
  color,
  bottom,
  opacity = 0.45,
}: ShapeProps & { bottom: number; opacity?: number }) {
  const id = useId()
  return (
    <>
      <linearGradient id={id} x2="0" y2="1">
        <stop stopColor={color} stopOpacity={opacity} />
        <stop offset="1" stopColor={color} stopOpacity={0} />
      </linearGradient>
      <path d={`${pathThrough(points)}V${bottom}H${points[0]?.[0] ?? 0}Z`} fill={`url(#${id})`} />
    </>
  )
}
