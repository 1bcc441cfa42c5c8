import { randomInt } from 'node:crypto'

const MOST_COUNTED = 100

/**
 * The number with which a name is tried once it is taken with the last one: 2, 3, 4 … Somebody may have taken a hundred
 * thousand on purpose, and everybody waits for each look: after the first hundred the steps grow.
 */
export const nextNumber = (number: number): number =>
  number < MOST_COUNTED ? number + 1 : randomInt(number + 1, number * 10)
