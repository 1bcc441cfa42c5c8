export type TakeTurn = <Result>(run: () => Promise<Result>) => Promise<Result>

/**
 * Runs screenshots and changes of size one after another, for all pages. Two screenshots at once
 * can block the browser forever, and after each one a page gets its old size back.
 */
export function createTurns(): TakeTurn {
  let last: Promise<unknown> = Promise.resolve()
  return (run) => {
    const turn = last.then(run)
    last = turn.catch(() => {})
    return turn
  }
}
