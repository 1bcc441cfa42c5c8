/*
 * Checks the star and the column layout of the bench table, which `tableOf` returns as text.
 */
import { expect, it } from 'vitest'
import { tableOf } from './figures'

it('marks figures above their aim, or different from an exact one', () => {
  const rows = tableOf([
    { what: 'first load', measured: 1234.5, aim: 150, unit: 'kB' },
    { what: 'seats given', measured: 899, aim: 900, isExact: true, unit: 'people' },
    { what: 'never shown', measured: NaN, aim: 5, unit: 'ms' },
    { what: 'left open', measured: 0, aim: 0, unit: 'tracks' },
    { what: 'beside it', measured: 2.25, unit: 's' },
  ]).split('\n')
  // `NaN <= 5` is false and `misses` negates it, so a figure without a number gets a star.
  expect(rows.map((row) => row[0])).toEqual(['*', '*', '*', ' ', ' '])
  expect(rows[0]).toBe('* first load   1,235 kB      ≤ 150')
})
