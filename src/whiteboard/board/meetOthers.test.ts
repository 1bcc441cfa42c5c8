/*
 * Checks how meetOthers adapts a person's changes when the stored marks differ from those the
 * person has seen, so that nothing unseen gets lost.
 */
import { expect, it } from 'vitest'
import type { BoardChange, Line, Mark, Point, TextBox } from '@protocol/whiteboard'
import { meetOthers } from './meetOthers'

/**
 * Ink runs down at x 100, an eraser runs across in steps of 20, so the two cross in the middle of
 * the eraser's line.
 */
const line = (id: string, kind: Line['kind'], y: number): Line => ({
  id,
  kind,
  color: [0, 0, 0],
  size: 10,
  points: Array.from({ length: 11 }, (_, step): Point => (kind === 'rub' ? [step * 20, y] : [100, y + step])),
})
const words = (text: string): TextBox => ({
  id: 'w',
  kind: 'text',
  color: [0, 0, 0],
  size: 8,
  at: [0, 0],
  text,
})
const mapOf = (marks: Mark[]) => new Map(marks.map((mark) => [mark.id, mark]))

/**
 * `seen` is the board as the person knew it, `stored` the board that the changes now meet.
 */
function meet(changes: BoardChange[], seen: Mark[], stored: Mark[]) {
  const made = changes.map((change, order) => ({ change, order, madeAt: 0 }))
  return meetOthers(made, mapOf(seen), mapOf(stored)).map(({ change }) => change)
}

it('erases nothing that its person has not seen', () => {
  const [seen, unseen] = [line('seen', 'ink', 5), line('unseen', 'ink', 5)]
  const rub = line('rub', 'rub', 10)
  expect(meet([{ put: rub }], [seen], [seen])).toEqual([{ put: rub }])
  // By the reckoning in partsBeside, a point needs more than 5 + 5 + 20 = 30 units of distance to
  // stay: those at 80, 100 and 120 go, and the line splits in two.
  const parts = meet([{ put: rub }], [seen], [seen, unseen])
  const xs = parts.map((change) =>
    ('put' in change && 'points' in change.put ? change.put.points : []).map(([x]) => x),
  )
  expect(xs).toEqual([
    [0, 20, 40, 60],
    [140, 160, 180, 200],
  ])
  // A line of this person that was stored without a confirmation is not a line of others.
  expect(meet([{ put: unseen }, { put: rub }], [seen], [seen, unseen])).toEqual([
    { put: unseen },
    { put: rub },
  ])
})

it('keeps both when two have written into one text, and removes no words that its person has not read', () => {
  const [before, theirs, own] = [words('Monday'), words('Monday at 9'), words('Tuesday')]
  expect(meet([{ put: own }], [before], [before])).toEqual([{ put: own }])
  expect(meet([{ put: own }], [before], [own])).toEqual([{ put: own }])
  // Their single row is 45 units high, so the own box lands at y 45. The second change must follow
  // it there under the same new id, or it would overwrite their text.
  const [beside, last] = meet([{ put: own }, { put: words('Friday') }], [before], [theirs])
  expect([beside, last]).toMatchObject([
    { put: { text: 'Tuesday', at: [0, 45] } },
    { put: { text: 'Friday' } },
  ])
  const idOf = (change?: BoardChange) => (change && 'put' in change ? change.put.id : null)
  expect([idOf(last), idOf(last) === 'w']).toEqual([idOf(beside), false])
  // The changed box stays, while the other id is still removed.
  expect(meet([{ remove: ['w', 'x'] }], [before], [theirs])).toEqual([{ remove: ['x'] }])
})
