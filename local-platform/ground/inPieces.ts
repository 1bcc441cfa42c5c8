import { openTurns } from './openTurns'
import type { Match } from './storage/conditions'
import type { Listing, RecordsOf, Stored } from './storage/records'

const takeTurn = openTurns(1)

/**
 * Waits for the next round of the event loop. Call it between the pieces of long work, so that
 * other work isn't delayed.
 */
export const letOthersWork = (): Promise<void> => new Promise((begin) => takeTurn(begin))

/**
 * Works through a long list, a few items at a time. Data may change in between, so `work` has to
 * read everything again and store its own changes.
 */
export async function inPieces<Item, Result>(
  items: readonly Item[],
  size: number,
  work: (piece: readonly Item[], from: number) => readonly Result[],
): Promise<Result[]> {
  const results: Result[] = []
  for (let from = 0; from < items.length; from += size) {
    await letOthersWork()
    results.push(...work(items.slice(from, from + size), from))
  }
  return results
}

/** Like `list`, but for lists of any length. It is read in pieces, with other work in between. */
export async function listInPieces<T extends object>(
  records: RecordsOf<T>,
  match: Match<Stored<T>>,
  listing?: Listing<T>,
): Promise<Stored<T>[]> {
  const [first = [], ...rest] = records.listPieces(match, listing)
  return [...records.getAll(first), ...(await inPieces(rest, 1, ([ids = []]) => records.getAll(ids)))]
}

/** The same with each record as `show` makes it, one piece after the other. */
export async function showInPieces<T extends object, Shown>(
  records: RecordsOf<T>,
  match: Match<Stored<T>>,
  show: (record: Stored<T>) => Shown,
  listing?: Listing<T>,
): Promise<Shown[]> {
  const [first = [], ...rest] = records.listPieces(match, listing)
  const showPiece = ([ids = []]: readonly string[][]) => records.getAll(ids).map(show)
  return [...showPiece([first]), ...(await inPieces(rest, 1, showPiece))]
}

/**
 * Counts in its own round of the event loop. Several counts over all accounts would block it for
 * too long together.
 */
export async function countInTurn<T extends object>(
  records: RecordsOf<T>,
  match: Match<Stored<T>>,
): Promise<number> {
  await letOthersWork()
  return records.count(match)
}
