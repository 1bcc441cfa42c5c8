import { MINUTE_MS } from '@protocol/durations'
import type { Registration } from '../registrations/registration'

/** From somebody's first entry to their last exit, in milliseconds. */
type Stay = readonly [from: number, to: number]

const MAX_STEPS = 60

/** The stay of somebody who has joined; whoever has not left since their last entry is there now. */
export function stayOf(
  { firstJoinedAt, lastJoinedAt, lastLeftAt }: Registration,
  nowMs: number,
): Stay | null {
  if (!firstJoinedAt) return null
  const hasLeft = lastLeftAt !== undefined && lastLeftAt >= (lastJoinedAt ?? firstJoinedAt)
  return [Date.parse(firstJoinedAt), hasLeft ? Date.parse(lastLeftAt) : nowMs]
}

/** The most people who were there at once. */
export function findPeak(stays: readonly Stay[]): number {
  const moves = stays
    .flatMap(([from, to]) => [
      { at: from, by: 1 },
      { at: to, by: -1 },
    ])
    .toSorted((one, other) => one.at - other.at || other.by - one.by)
  let [present, peak] = [0, 0]
  for (const { by } of moves) peak = Math.max(peak, (present += by))
  return peak
}

/** How many were there, at even steps from the first entry to the last exit. */
export function measureRetention(stays: readonly Stay[]) {
  const startMs = stays.reduce((first, [from]) => Math.min(first, from), Infinity)
  const lengthMs = stays.reduce((last, [, to]) => Math.max(last, to), -Infinity) - startMs
  const steps = Math.min(MAX_STEPS, Math.floor(lengthMs / MINUTE_MS))
  if (steps < 2) return { unavailable: true, values: [] }
  const stepMs = lengthMs / steps
  // Counted in the middle of each step. At its end, the session's end would look like people
  // leaving.
  const values = Array.from({ length: steps }, (_, step) => {
    const at = startMs + (step + 0.5) * stepMs
    return stays.filter(([from, to]) => from <= at && at < to).length
  })
  const drops = values.map((value, step) => (values[step - 1] ?? value) - value)
  const steepest = drops.indexOf(Math.max(...drops))
  const peakDropLabel =
    steepest > 0 ? `−${drops[steepest]} · ${Math.round((steepest * stepMs) / MINUTE_MS)} min` : undefined
  return { unavailable: false, values, peakDropLabel }
}
