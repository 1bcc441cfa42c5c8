import type { Ref } from 'react'
import { cutText } from '@protocol/fields'
import { inkFor, normalizeHexColor } from '@/lib/look/hexColors'
import { SPIN_WHEEL_PRIMARY_COLOR } from '../../records/spinWheelPresets'
import type { SpinWheelSegment } from '../../records/wheel/spinWheel'
import { sliceAngles } from '../../records/wheel/wheelSpin'
import { resolveCssColor } from './resolveCssColor'

const RADIUS = 100
/** The room that a label has between the hub and the rim. */
const LABEL_LENGTH = 68
const LETTER_WIDTH_EM = 0.58
const NARROWEST_LABELLED_DEG = 6

function pointAt(degrees: number): string {
  const radians = (degrees * Math.PI) / 180
  return `${(RADIUS * Math.sin(radians)).toFixed(2)} ${(-RADIUS * Math.cos(radians)).toFixed(2)}`
}

/** Two arcs, since one cannot draw a whole circle. */
function slicePath(from: number, to: number): string {
  const arcTo = (degrees: number) => `A${RADIUS} ${RADIUS} 0 0 1 ${pointAt(degrees)}`
  return `M0 0L${pointAt(from)}${arcTo((from + to) / 2)}${arcTo(to)}Z`
}

/** A label shrinks to its slice, and is cut where it would become too small to read. */
function fitLabel(label: string, degrees: number) {
  const size = Math.min(11, degrees * 0.6, Math.max(7, LABEL_LENGTH / LETTER_WIDTH_EM / label.length))
  const letters = Math.round(LABEL_LENGTH / LETTER_WIDTH_EM / size)
  return { size, words: label.length > letters ? `${cutText(label, letters - 1).trimEnd()}…` : label }
}

interface SliceProps {
  segment: SpinWheelSegment
  from: number
  to: number
  hasLabel: boolean
  isDimmed: boolean
}

function Slice({ segment, from, to, hasLabel, isDimmed }: SliceProps) {
  const fill = resolveCssColor(segment.color) ?? SPIN_WHEEL_PRIMARY_COLOR
  const { size, words } = fitLabel(segment.label.trim(), to - from)
  return (
    <g className="spin-wheel-slice" data-dimmed={isDimmed || undefined}>
      <path d={slicePath(from, to)} fill={fill} />
      {hasLabel && to - from >= NARROWEST_LABELLED_DEG && (
        <text
          x={RADIUS - 12}
          fontSize={size}
          fill={inkFor(normalizeHexColor(fill, '#000000'))}
          transform={`rotate(${(from + to) / 2 - 90})`}
        >
          {words}
        </text>
      )}
    </g>
  )
}

interface WheelDiscProps {
  segments: readonly SpinWheelSegment[]
  winner: SpinWheelSegment | null
  hasLabels: boolean
  /** Gets the part that turns. */
  ref: Ref<HTMLDivElement>
}

/** The wheel with its pointer. It turns by its element's transform, so React draws nothing during a spin. */
export function WheelDisc({ segments, winner, hasLabels, ref }: WheelDiscProps) {
  const angles = sliceAngles(segments)
  return (
    <div role="img" aria-label={segments.map(({ label }) => label).join(', ')} className="spin-wheel-frame">
      <div ref={ref} className="spin-wheel-disc">
        <svg viewBox="-100 -100 200 200">
          {segments.map((segment, index) => (
            <Slice
              key={index}
              segment={segment}
              {...angles[index]!}
              hasLabel={hasLabels}
              isDimmed={winner !== null && winner !== segment}
            />
          ))}
        </svg>
      </div>
      <span className="spin-wheel-hub" />
      <svg viewBox="0 0 24 30" className="spin-wheel-pointer">
        <path d="M12 29 2.6 12.5A10 10 0 0 1 12 1a10 10 0 0 1 9.4 11.5Z" />
      </svg>
    </div>
  )
}
