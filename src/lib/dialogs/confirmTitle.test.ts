import { expect, it } from 'vitest'
import { formatConfirmTitle } from './confirmTitle'

it.each([
  ['Delete "Intro"?', 'Intro', 'Delete this item?'],
  ['Delete folder "Archive"?', 'Archive', 'Delete this folder?'],
  ['REMOVE clip “archive” ?', 'Archive', 'REMOVE this clip?'],
  ['Remove "Ada" from the "Team" list?', 'Ada', 'Remove from the “Team” list?'],
  ['Move "a" and "b" out?', 'B', 'Move “a” and out?'],
  ['Delete "Monitor 27" (new)"?', 'Monitor 27" (new)', 'Delete this item?'],
  ['Delete "Intro"?', 'Outro', 'Delete “Intro”?'],
  [' Delete folder "Archive"? ', '', 'Delete folder “Archive”?'],
  ['End the meeting?', 'Standup', 'End the meeting?'],
])('reads %j about %j as %j', (title, subject, expected) => {
  expect(formatConfirmTitle(title, subject)).toBe(expected)
})
