import { openTurns } from './openTurns'

const takeTurn = openTurns(1)

/** The next piece of a long work: there is one in each round of the event loop, with everybody else's work in between. */
export const nextPiece = (): Promise<void> => new Promise((begin) => takeTurn(begin))

/** Works through a long list a few at a time. `work` finds everything as it stands by then, and stores its own changes. */
export async function inPieces<Item, Result>(
  items: readonly Item[],
  size: number,
  work: (piece: readonly Item[], from: number) => readonly Result[],
): Promise<Result[]> {
  const results: Result[] = []
  for (let from = 0; from < items.length; from += size) {
    await nextPiece()
    results.push(...work(items.slice(from, from + size), from))
  }
  return results
}
