import { continueFor, whoseWork } from './effort'
import { FairQueue } from './fairQueue'
import type { Match } from './storage/conditions'
import type { Listing, RecordsOf, Stored } from './storage/records'

const pieces = new FairQueue()
let isGoingOn = false

/** Begins one piece in each round of the event loop. */
function takeTurns() {
  isGoingOn = pieces.beginNext()
  if (isGoingOn) setImmediate(takeTurns)
}

/**
 * Waits for a later round of the event loop. Call it between the pieces of long work, so that other
 * work isn't delayed. Name `person` if their request may no longer be running.
 */
export function letOthersWork(person = whoseWork()): Promise<void> {
  if (!isGoingOn) setImmediate(takeTurns)
  isGoingOn = true
  return new Promise((begin) => pieces.add(person, () => continueFor(person, begin)))
}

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
