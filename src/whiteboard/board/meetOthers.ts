import type { BoardChange, Line, Mark } from '@protocol/whiteboard'
import { isLine, isTextBox, partsBeside, placeBelow } from './marks'

type Marks = ReadonlyMap<string, Mark>

/** Something that was done on this page, until the service confirms it. */
export interface Unconfirmed {
  change: BoardChange
  order: number
  madeAt: number
}

const wordsOf = (mark: Mark | undefined) => (mark && isTextBox(mark) ? mark.text : undefined)

/**
 * Adapts changes made while disconnected, so that they destroy nothing that others did meanwhile:
 * erasers spare new lines of others, and if both changed the same text, both texts stay.
 */
export function meetOthers(made: readonly Unconfirmed[], seen: Marks, stored: Marks): Unconfirmed[] {
  const own = made.flatMap(({ change }) => ('put' in change ? change.put : []))
  const ownIds = new Set(own.map(({ id }) => id))
  const isNewInk = (line: Line) => line.kind === 'ink' && !seen.has(line.id) && !ownIds.has(line.id)
  const newInk = [...stored.values()].filter(isLine).filter(isNewInk)
  const isRewritten = (id: string) => {
    const known = [seen.get(id), ...own.filter((mark) => mark.id === id)].map(wordsOf)
    return seen.has(id) && stored.has(id) && !known.includes(wordsOf(stored.get(id)))
  }
  const moved = new Map<string, string>()

  function meet(change: BoardChange): BoardChange[] {
    if ('remove' in change) {
      const remove = change.remove.flatMap((id) => moved.get(id) ?? (isRewritten(id) ? [] : id))
      return remove.length > 0 ? [{ remove }] : []
    }
    const { put } = change
    if (put.kind === 'rub' && !stored.has(put.id))
      return partsBeside(put, newInk).map((part) => ({ put: part }))
    const theirs = stored.get(put.id)
    if (!isTextBox(put) || !isRewritten(put.id) || !theirs || !isTextBox(theirs)) return [change]
    const box = placeBelow(theirs, put)
    const id = moved.get(put.id) ?? box.id
    moved.set(put.id, id)
    return [{ put: { ...box, id } }]
  }

  // The parts of a change keep its place in the order.
  return made.flatMap((one) =>
    meet(one.change).map((change, part) => ({ ...one, change, order: one.order + part / 1_000 })),
  )
}
