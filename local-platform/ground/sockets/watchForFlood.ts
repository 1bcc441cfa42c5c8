const WITHIN_MS = 10_000

/** Adds up what one connection sends, and says whether it is more than `most` within ten seconds. */
export function watchForFlood(most: number): (amount?: number) => boolean {
  let sum = 0
  let since = performance.now()
  return (amount = 1) => {
    if (performance.now() - since > WITHIN_MS) {
      sum = 0
      since = performance.now()
    }
    sum += amount
    return sum > most
  }
}
