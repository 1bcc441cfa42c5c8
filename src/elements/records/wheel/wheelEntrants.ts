import { cutText, listOf } from '@protocol/fields'
import { MAX_WHEEL_SEGMENTS, readWheelSegments, type SpinWheelSegment } from './spinWheel'

const LONGEST_NAME = 40

/** The people who are on the wheel for one spin. Of a larger audience everybody has the same chance to be there. */
export const drawEntrants = (names: readonly string[], random = Math.random): string[] =>
  names
    .map((name) => ({ name, lot: random() }))
    .toSorted((one, other) => one.lot - other.lot)
    .slice(0, MAX_WHEEL_SEGMENTS)
    .map(({ name }) => cutText(name, LONGEST_NAME))

/** A spin's entrants as segments in the colors of the wheel's own; null when they are too few to spin. */
export function segmentsOfEntrants(
  entrants: unknown,
  own: readonly SpinWheelSegment[],
): SpinWheelSegment[] | null {
  const names = listOf(entrants).slice(0, MAX_WHEEL_SEGMENTS)
  if (names.length < 2) return null
  return readWheelSegments(
    names.map((label, index) => ({ label, type: 'entry', color: own[index % own.length]?.color })),
  )
}
