/*
 * Checks which change TextLayer reports when typing ends, depending on what others did to the box
 * meanwhile.
 */
import { expect, it } from 'vitest'
import type { BoardChange, TextBox } from '@protocol/whiteboard'
import { TextLayer } from './TextLayer'

const words = (text: string): TextBox => ({
  id: 'w',
  kind: 'text',
  color: [0, 0, 0],
  size: 8,
  at: [0, 0],
  text,
})

/**
 * Opens a box that says "Ideas", types `own`, then shows the texts in `theirs` before committing;
 * an empty list means that the box was removed.
 */
function write(own: string, theirs: string[]) {
  const changes: BoardChange[] = []
  const layer = new TextLayer('', (change) => changes.push(change))
  const before = words('Ideas')
  layer.show([before])
  layer.edit(before)
  const field = layer.element.querySelector('textarea')
  if (field) field.value = own
  layer.show(theirs.map(words))
  layer.commit()
  return changes
}

it('keeps both texts when two people type in one box at once', () => {
  expect(write('Ideas: tea', ['Ideas'])).toEqual([{ put: words('Ideas: tea') }])
  expect(write('Ideas: tea', [])).toEqual([{ put: words('Ideas: tea') }])
  // Their two rows take 2 * 36 * 1.25 = 90 units, so the own text moves to y 90.
  expect(write('Ideas: tea', ['Ideas:\nmilk'])).toEqual([
    { put: { ...words('Ideas: tea'), id: expect.not.stringMatching(/^w$/), at: [0, 90] } },
  ])
  expect(write('', ['Ideas'])).toEqual([{ remove: ['w'] }])
  expect(write('', ['Ideas: milk'])).toEqual([])
})
