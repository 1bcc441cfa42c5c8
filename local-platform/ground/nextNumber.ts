import { randomInt } from 'node:crypto'

const MAX_COUNTED = 100

/**
 * The next number to try when a name is taken: 2, 3, 4 and so on. After the first hundred the steps
 * grow. Somebody may have taken a hundred thousand names on purpose, and each search takes time.
 */
export const nextNumber = (number: number): number =>
  number < MAX_COUNTED ? number + 1 : randomInt(number + 1, number * 10)
