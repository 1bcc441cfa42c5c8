export type TakeTurn = <Result>(run: () => Promise<Result>) => Promise<Result>

/**
 * Lets pictures and sizes of all pages wait for each other: two pictures at once can keep the browser from ever
 * finishing either, and a page gets its former size back after each.
 */
export function createTurns(): TakeTurn {
  let last: Promise<unknown> = Promise.resolve()
  return (run) => {
    const turn = last.then(run)
    last = turn.catch(() => {})
    return turn
  }
}
