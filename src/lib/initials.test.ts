/*
 * Pins what counts as an initial when names hold accents, emoji or blanks.
 */
import { expect, it } from 'vitest'
import { initialsOf } from './initials'

it.each([
  ['ada de la Cruz', 'AD'],
  ['🎉 Émile (guest)', 'ÉG'],
  [' Cher ', 'C'],
  ['🎉', '?'],
  [' ', '?'],
])('%j stands as %j', (name, initials) => {
  expect(initialsOf(name)).toBe(initials)
})
