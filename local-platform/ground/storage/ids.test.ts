/*
 * Checks with preset clocks that ids keep growing when time stands still, runs backwards or
 * restarts before the latest id.
 */
import { expect, it } from 'vitest'
import { createIds, isId } from './ids'

it('makes ids that sort by age, even in bursts and when the clock is set back', () => {
  // Seconds 1000, 1000, 1000, 900 and 1000 all give ids of second 1000, with counts 0 to 4; 1001
  // starts again at 0.
  const times = [1_000_000, 1_000_000, 1_000_000, 900_000, 1_000_400, 1_001_000, 4_000_000_000_000]
  const nextId = createIds(() => times.shift() ?? 0)
  const ids = Array.from({ length: 7 }, nextId)
  expect(ids.every(isId)).toBe(true)
  expect(ids.toSorted()).toEqual(ids)
  expect(new Set(ids).size).toBe(ids.length)
})

it('continues after the latest id when the clock was set back before a start', () => {
  const latest = createIds(() => 2_000_000)()
  const nextId = createIds(() => 1_000_000, latest)
  const ids = [latest, nextId(), nextId()]
  expect(ids.toSorted()).toEqual(ids)
})
