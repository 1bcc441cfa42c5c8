/*
 * Searches two names with a null between them, varying letter case, accents, the apostrophe and a
 * trailing space.
 */
import { expect, it } from 'vitest'
import { matchesSearch } from './matchesSearch'

it.each([
  ['gutierrez', true],
  ['GUTIÉRREZ ', true],
  ["d'arcy", true],
  ['D’Arcy', true],
  ['peña', false],
])('finds people however their names are typed: %s', (search, isFound) => {
  expect(matchesSearch(search, 'Lucía Gutiérrez', null, 'Walt D’Arcy')).toBe(isFound)
})
