/*
 * Checks exact counting below a hundred and the growing random steps above it.
 */
import { expect, it } from 'vitest'
import { nextNumber } from './nextNumber'

it('counts through the first equal names, and finds a free number after a million others with few queries', () => {
  expect([1, 2, 99].map(nextNumber)).toEqual([2, 3, 100])
  let [number, looks] = [1, 0]
  for (; number < 1_000_000; looks += 1) number = nextNumber(number)
  // Counting from 1 to 100 takes 99 looks, which leaves at most 50 for the random steps.
  expect(looks).toBeLessThan(150)
})
