import { isRecord, numberOf, textOf } from '@protocol/fields'
import { clamp } from '@/lib/numbers'
import type { SpinWheelModel, SpinWheelSegment } from './spinWheel'

/** A spin counts as just begun this long after its start, and as over this long before its end. */
const SPIN_SYNC_SLACK_MS = 400
/** The travel of the longest spin. */
const MAX_CATCH_UP_TRAVEL_DEG = 2520
const MAX_SPIN_ROTATION_DEG = 10_000_000
const SETTLE_MS = 350
const TURN = 360

/** One spin: made by the host's wheel, carried by the room, shown by every wheel. */
export interface WheelSpinState {
  spinId: string
  winnerId: string
  winnerIndex: number
  targetRotation: number
  startRotation: number | null
  durationSeconds: number
  /** By the server's clock. */
  startedAt: number
  /** The id of the spin before. The room refuses a spin that doesn't follow the one it holds. */
  baseSpinId: string | null
  segmentsSig: string
  phase: 'spinning'
  /** The names on a wheel that draws among the audience. */
  entrants?: string[]
}

type Weighted = Pick<SpinWheelSegment, 'weight'>

const withinTurn = (degrees: number) => ((degrees % TURN) + TURN) % TURN
const totalWeight = (segments: readonly Weighted[]) => segments.reduce((sum, { weight }) => sum + weight, 0)

/** Draws a segment by weight. A draw on a boundary goes to the earlier one. */
export function pickWeightedSegment<Segment extends Weighted>(
  segments: readonly Segment[],
  random = Math.random,
): { segment: Segment | null; index: number } {
  const at = (index: number) => ({ segment: segments[index] ?? null, index })
  const total = totalWeight(segments)
  const last = segments.length - 1
  if (total <= 0 || !Number.isFinite(total)) return at(Math.min(last, Math.floor(random() * segments.length)))
  let draw = random() * total
  for (const [index, { weight }] of segments.entries()) {
    draw -= weight
    if (draw <= 0 && weight > 0) return at(index)
  }
  return at(last)
}

/** Where each slice lies, clockwise from the pointer at the top. Its width shows its chance. */
export function sliceAngles(segments: readonly Weighted[]): { from: number; to: number }[] {
  const total = totalWeight(segments)
  let to = 0
  return segments.map(({ weight }) => {
    const from = to
    to += TURN * (Number.isFinite(total) ? weight / total : 1 / segments.length)
    return { from, to }
  })
}

/** The angle of a slice's middle. */
function segmentLandingAngle(segments: readonly Weighted[], index: number): number {
  const { from = 0, to = 0 } = sliceAngles(segments)[index] ?? {}
  return (from + to) / 2
}

/** The rotation, whole turns ahead of the current one, that brings an angle of the disc under the pointer. */
const targetRotationFor = (current: number, landingAngle: number, turns: number): number =>
  current + turns * TURN + withinTurn(-landingAngle - current)

/** A short text that changes with the list. */
export function segmentsSignature(segments: readonly SpinWheelSegment[]): string {
  let hash = 0
  for (const letter of JSON.stringify(segments.map(({ id, label, weight }) => [id, label, weight])))
    hash = (Math.imul(hash, 31) + letter.codePointAt(0)!) >>> 0
  return `${segments.length}:${hash.toString(36)}`
}

/** Checks a spin that came from the room; null for one that cannot be shown. */
export function normalizeSpinState(value: unknown): WheelSpinState | null {
  if (!isRecord(value) || !textOf(value.spinId)) return null
  const rotationOf = (field: unknown) => {
    const degrees = numberOf(field, NaN)
    return Math.abs(degrees) <= MAX_SPIN_ROTATION_DEG ? degrees : null
  }
  const targetRotation = rotationOf(value.targetRotation)
  const seconds = numberOf(value.durationSeconds, NaN)
  const startedAt = numberOf(value.startedAt, NaN)
  if (targetRotation === null || Number.isNaN(seconds) || Number.isNaN(startedAt)) return null
  return {
    ...(value as unknown as WheelSpinState),
    targetRotation,
    startRotation: rotationOf(value.startRotation),
    durationSeconds: clamp(seconds, 0.3, 10),
    startedAt,
  }
}

/** Draws a winner and says how the wheel gets there; null for a wheel that cannot spin. */
export function createSpin(
  { segments, display, spinState }: Pick<SpinWheelModel, 'segments' | 'display' | 'spinState'>,
  rotation: number,
  now: number,
  random = Math.random,
): WheelSpinState | null {
  const { segment, index } = pickWeightedSegment(segments, random)
  if (!segment || segments.length < 2) return null
  const turns = 4 + Math.floor(random() * 3)
  return {
    spinId: `spin-${Math.round(now)}-${random().toString(36).slice(2, 10)}`,
    winnerId: segment.id,
    winnerIndex: index,
    targetRotation: targetRotationFor(rotation, segmentLandingAngle(segments, index), turns),
    startRotation: rotation,
    durationSeconds: clamp(display.spinDurationSeconds || 3.2, 1.2, 6),
    startedAt: now,
    baseSpinId: (isRecord(spinState) && textOf(spinState.spinId)) || null,
    segmentsSig: segmentsSignature(segments),
    phase: 'spinning',
  }
}

/** The segment that a spin lands on. The place decides between two segments with one id. */
export function winnerOf({ winnerId, winnerIndex }: WheelSpinState, segments: readonly SpinWheelSegment[]) {
  const placed = segments[winnerIndex]
  return placed?.id === winnerId ? placed : (segments.find(({ id }) => id === winnerId) ?? placed ?? null)
}

/** The upright position nearest to a rotation. */
export const nearestRest = (rotation: number): number => rotation + withinTurn(180 - rotation) - 180

/** How a disc travels. */
export interface WheelMove {
  from: number
  to: number
  ms: number
}

/** How this page shows a spin, so that it lands with all others however late it heard of it. */
export function planSpinMove(
  { targetRotation: to, startRotation, durationSeconds, startedAt }: WheelSpinState,
  rotation: number,
  now: number,
): WheelMove & { isSpinning: boolean } {
  const total = durationSeconds * 1000
  const ms = clamp(startedAt + total - now, 0, total)
  if (ms <= SPIN_SYNC_SLACK_MS) return { from: to - 90, to, ms: SETTLE_MS, isSpinning: false }
  const travel = startRotation === null ? MAX_CATCH_UP_TRAVEL_DEG : Math.max(TURN, to - startRotation)
  const back = (degrees: number) => to - clamp(degrees, TURN, MAX_CATCH_UP_TRAVEL_DEG)
  if (total - ms > SPIN_SYNC_SLACK_MS) return { from: back((travel * ms) / total), to, ms, isSpinning: true }
  const isFarOff = startRotation !== null && Math.abs(rotation - startRotation) > 2 * TURN
  return { from: isFarOff ? back(travel) : rotation, to, ms, isSpinning: true }
}
