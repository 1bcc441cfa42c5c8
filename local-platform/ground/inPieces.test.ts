/*
 * Checks that a newcomer's work finishes while another person's fifty jobs are still under way.
 */
import { expect, it } from 'vitest'
import { Effort } from './effort'
import { inPieces } from './inPieces'

it('keeps nobody’s long work waiting for all that one person has begun', async () => {
  let done = 0
  const begin = (person: Effort) =>
    person.count(() =>
      inPieces([1, 2, 3], 1, (piece) => {
        done += 1
        return piece
      }).then((all) => inPieces(all, 1, (piece) => piece)),
    )
  const busy = new Effort()
  const flood = Array.from({ length: 50 }, () => begin(busy))
  expect(await begin(new Effort())).toEqual([1, 2, 3])
  // All jobs together count 51 × 3 = 153 pieces, so under 15 means the newcomer hardly waited.
  expect(done).toBeLessThan(15)
  await Promise.all(flood)
})
