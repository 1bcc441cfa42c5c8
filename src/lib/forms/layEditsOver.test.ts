/*
 * Checks the three-way merge of a form: the newest saved record, the edited one, and the one the
 * form was opened with. An edit shows as a difference between edited and opened, a colleague's
 * change as one between newest and opened. The cases run from single fields to lists matched by
 * key and to values tied to a unit.
 */
import { expect, it } from 'vitest'
import { layEditsOver } from './layEditsOver'

const opened = { name: 'Spring', colors: { primary: '#111', text: '#222' }, lists: ['a'], note: null }

// Edits and saved values are each spread over `opened`, so a row names only what differs. In the
// row with ['a', 'x'] and ['y'], "a" goes because the colleague removed it, "x" stays as a new
// entry, and "y" is appended.
it.each([
  ['another field', { name: 'Summer' }, { lists: ['b'] }, { name: 'Summer', lists: ['b'] }],
  [
    'another field of the same group',
    { colors: { primary: '#999', text: '#222' } },
    { colors: { primary: '#111', text: '#fff' } },
    { colors: { primary: '#999', text: '#fff' } },
  ],
  ['the same field, which keeps the edit', { name: 'Summer' }, { name: 'Winter' }, { name: 'Summer' }],
  ['another entry of the same list', { lists: ['a', 'x'] }, { lists: ['y'] }, { lists: ['x', 'y'] }],
  ['a list whose entries have no names', { lists: [1, 2] }, { lists: [3] }, { lists: [1, 2] }],
  ['a field that was emptied here', { name: '' }, { note: 'Hi' }, { name: '', note: 'Hi' }],
])('keeps what a colleague has saved meanwhile: %s', (_, edits, saved, outcome) => {
  expect(layEditsOver({ ...opened, ...saved }, { ...opened, ...edits }, opened)).toEqual({
    ...opened,
    ...outcome,
  })
})

it('invites nobody again whom a colleague has taken off the list meanwhile', () => {
  const invitee = (name: string, status = 'pending') => ({ email: `${name}@x.org`, status })
  const opened = { invitees: [invitee('ada'), invitee('bob')] }
  const edited = { invitees: [...opened.invitees, invitee('cem')] }
  // Ada was in the opened list and is missing here, which counts as a removal; Cem was never in
  // the opened list, so his absence does not.
  const newest = { invitees: [invitee('bob', 'accepted')] }
  expect(layEditsOver(newest, edited, opened)).toEqual({
    invitees: [invitee('bob', 'accepted'), invitee('cem')],
  })
})

it('leaves a price in the currency in which it was edited', () => {
  const opened = { name: 'Course', price: 49, currency: 'USD' }
  const newest = { ...opened, price: 7_000, currency: 'JPY' }
  // The edited price brings its currency along: 59 USD, not 59 JPY. With only the name edited, the
  // colleague's 7,000 JPY stays.
  expect(layEditsOver(newest, { ...opened, price: 59 }, opened)).toEqual({ ...opened, price: 59 })
  expect(layEditsOver(newest, { ...opened, name: 'Class' }, opened)).toEqual({ ...newest, name: 'Class' })
})

it.each([
  ['a discount', (code: string, value: number) => ({ code, type: 'percent', value })],
  ['a question of a page', (question: string, answer: number) => ({ question, answer })],
])('keeps %s that a colleague has added while another one was edited', (_, entry) => {
  const [opened, edited, newest] = [[entry('A', 1)], [entry('A', 2)], [entry('A', 1), entry('B', 5)]]
  expect(layEditsOver<object[]>(newest, edited, opened)).toEqual([entry('A', 2), entry('B', 5)])
})
