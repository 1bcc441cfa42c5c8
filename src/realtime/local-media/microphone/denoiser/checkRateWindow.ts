/** At least `max` events within `withinMs` are too many. */
interface RateLimit {
  max: number
  withinMs: number
}

/** Adds an event at `now`, forgets those that no limit looks at any more, and says whether a limit is reached. */
export function checkRateWindow(
  before: readonly number[],
  now: number,
  limits: readonly RateLimit[],
): { stamps: number[]; tripped: boolean } {
  const within = (ms: number) => [...before.filter((stamp) => stamp > now - ms), now]
  return {
    stamps: within(Math.max(...limits.map(({ withinMs }) => withinMs))),
    tripped: limits.some(({ max, withinMs }) => within(withinMs).length >= max),
  }
}
