/*
 * Measures the heap around a hundred large entries to show that the log keeps little of each, and
 * none until `isKept` is set.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, it } from 'vitest'
import { ActivityLog } from './activityLog'

setFlagsFromString('--expose_gc')
/**
 * The flag is set after Node has started, so `gc` exists only in a context created later.
 */
const collectGarbage = runInNewContext('gc') as () => void
const heldMegabytes = () => {
  collectGarbage()
  return process.memoryUsage().heapUsed / 2 ** 20
}

it('stores little of the megabytes that strangers send, and nothing if nobody can read the log', () => {
  const log = new ActivityLog()
  // Each entry needs its own text, as in real requests.
  const add = () =>
    log.add({ at: '', on: 'event', content: Buffer.alloc(1_000_000, 'some words ').toString() })
  add()
  expect(log.list()).toEqual([])
  log.isKept = true
  const before = heldMegabytes()
  for (let count = 0; count < 100; count += 1) add()
  // Kept whole, 100 entries of a million one-byte characters would take about 95 of these
  // megabytes.
  expect(heldMegabytes() - before).toBeLessThan(10)
  expect(log.list()).toHaveLength(100)
})
