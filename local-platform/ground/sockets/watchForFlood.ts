/** Far more than a page sends whose pointer moves and draws while it answers for its people. */
const MOST_EVENTS = 3_000
const WITHIN_MS = 10_000

/** Counts the events of one connection, and says whether they are too many. */
export function watchForFlood(): () => boolean {
  let count = 0
  let since = performance.now()
  return () => {
    if (performance.now() - since > WITHIN_MS) {
      count = 0
      since = performance.now()
    }
    count += 1
    return count > MOST_EVENTS
  }
}
