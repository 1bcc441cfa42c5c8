/**
 * Starts at most `most` things in each turn, so that many requests from one sender don't delay
 * others.
 */
export function openTurns(most: number, onIdle = () => {}) {
  const waiting: (() => void)[] = []
  let taken = 0
  const nextTurn = () => {
    const due = waiting.splice(0, most)
    taken = due.length
    if (taken > 0) setImmediate(nextTurn)
    else onIdle()
    for (const begin of due) begin()
  }
  return (begin: () => void) => {
    if (taken === 0) setImmediate(nextTurn)
    if (taken === most) return void waiting.push(begin)
    taken += 1
    begin()
  }
}
