import { expect, it } from 'vitest'
import { firstTwoInitials, initialsOf } from './initials'

it.each([
  ['ada de la Cruz', 'AC', 'AD'],
  ['🎉 Émile (guest)', 'ÉG', '🎉É'],
  [' Cher ', 'C', 'C'],
  ['🎉', '?', '🎉'],
  [' ', '?', ''],
])('%j stands as %j, or as %j by its first two words', (name, firstAndLast, firstTwo) => {
  expect([initialsOf(name), firstTwoInitials(name)]).toEqual([firstAndLast, firstTwo])
})
