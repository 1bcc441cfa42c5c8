import { cutText } from '@protocol/fields'
import { cn } from '@/lib/look/classNames'

const BULBS = 16
const LONGEST_LABEL = 12

function pointAt(degrees: number, radius: number) {
  const angle = (degrees * Math.PI) / 180
  return { x: (50 + radius * Math.cos(angle)).toFixed(2), y: (50 + radius * Math.sin(angle)).toFixed(2) }
}

/** Which of the three colors a segment takes; the last never takes that of the first, its neighbor. */
export const segmentSlot = (index: number, count: number): number =>
  count > 1 && count % 3 === 1 && index === count - 1 ? 1 : index % 3

const shorten = (label: string) =>
  cutText(label, LONGEST_LABEL) === label ? label : `${cutText(label, LONGEST_LABEL - 1)}…`

/** The drawing of a wheel. Segment 0 begins at the top, and they follow each other clockwise. */
export function WheelFace({ labels, winner }: { labels: readonly string[]; winner: number }) {
  const angleOf = (index: number) => (index / labels.length) * 360 - 90
  const segments = labels.map((label, index) => {
    const [start, end] = [pointAt(angleOf(index), 45), pointAt(angleOf(index + 1), 45)]
    const path = `M50 50L${start.x} ${start.y}A45 45 0 0 1 ${end.x} ${end.y}Z`
    return { label, index, path, slot: segmentSlot(index, labels.length) }
  })
  // The winner is drawn last, so that no neighbor covers its outline.
  const slices = segments.toSorted(
    (one, other) => Number(one.index === winner) - Number(other.index === winner),
  )
  return (
    <svg viewBox="0 0 100 100" focusable="false">
      <circle className="hve-wheel-rim" cx={50} cy={50} r={47.5} />
      {slices.map(({ index, path, slot }) => (
        <path key={index} d={path} className={cn(`hve-ws hve-ws--${slot}`, index === winner && 'is-win')} />
      ))}
      {segments.map(({ label, index, slot }) => (
        <text
          key={index}
          className={`hve-wl hve-wl--${slot}`}
          x={91}
          y={50}
          transform={`rotate(${angleOf(index + 0.5).toFixed(1)} 50 50)`}
        >
          {shorten(label)}
        </text>
      ))}
      <g>
        {Array.from({ length: BULBS }, (_, index) => {
          const { x, y } = pointAt((index / BULBS) * 360, 47.5)
          return <circle key={index} className="hve-bulb" cx={x} cy={y} r={1.15} />
        })}
      </g>
    </svg>
  )
}
