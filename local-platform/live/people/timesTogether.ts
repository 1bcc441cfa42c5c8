import type { Stay } from './stays'

/** People who meet at the door, as one says goodbye to the hosts. Who is there for longer takes part. */
export const GOODBYE_MS = 3 * 60_000

/** How much earlier than the others somebody of a group may come. */
export const EARLY_MS = 10 * 60_000

export const lengthOf = (stays: readonly Stay[]): number =>
  stays.reduce((sum, { from, to = from }) => sum + to.at - from.at, 0)

/** How long two people were there at the same time. */
export function overlapOf(ofOne: readonly Stay[], ofOther: readonly Stay[]): number {
  const endOf = ({ to }: Stay) => to?.at ?? Infinity
  const overlaps = ofOne.flatMap((one) =>
    ofOther.map((other) => Math.min(endOf(one), endOf(other)) - Math.max(one.from.at, other.from.at)),
  )
  return overlaps.filter((ms) => ms > 0).reduce((sum, ms) => sum + ms, 0)
}
