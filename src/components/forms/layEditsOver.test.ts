/*
 * Checks how three states of a record are merged: as it was opened, as a colleague saved it, and
 * as it was edited here. Rows give only the differences from `opened`.
 */
import { expect, it } from 'vitest'
import { layEditsOver } from './layEditsOver'

const opened = { name: 'Spring', colors: { primary: '#111', text: '#222' }, lists: ['a'], note: null }

it.each([
  ['another field', { name: 'Summer' }, { lists: ['b'] }, { name: 'Summer', lists: ['b'] }],
  [
    'another field of the same group',
    { colors: { primary: '#999', text: '#222' } },
    { colors: { primary: '#111', text: '#fff' } },
    { colors: { primary: '#999', text: '#fff' } },
  ],
  ['the same field, which keeps the edit', { name: 'Summer' }, { name: 'Winter' }, { name: 'Summer' }],
  ['the same list, which is one value', { lists: ['a', 'x'] }, { lists: ['y'] }, { lists: ['a', 'x'] }],
  ['a field that was emptied here', { name: '' }, { note: 'Hi' }, { name: '', note: 'Hi' }],
])('keeps what a colleague has saved meanwhile: %s', (_, edits, saved, outcome) => {
  // The order is newest, edited, initial. In `colors`, only `primary` was edited, so `text` comes
  // from the newest values as `#fff`.
  expect(layEditsOver({ ...opened, ...saved }, { ...opened, ...edits }, opened)).toEqual({
    ...opened,
    ...outcome,
  })
})
