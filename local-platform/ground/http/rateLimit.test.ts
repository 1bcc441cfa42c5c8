/*
 * Checks that a limit stays small in memory after many invented keys, comparing the heap after
 * forced collections, and that it still counts correctly.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, it } from 'vitest'
import { RateLimit } from './rateLimit'

// The flag comes first, because only contexts created after it have `gc`.
setFlagsFromString('--expose_gc')
const collectGarbage = runInNewContext('gc') as () => void
const heldMegabytes = () => {
  collectGarbage()
  return process.memoryUsage().heapUsed / 2 ** 20
}

it.each([
  ['long ones', { keys: 500, length: 100_000 }],
  ['ones that no longer count', { keys: 100_000, length: 20 }],
])('needs little memory for keys that strangers invent: %s', (_, { keys, length }) => {
  let now = 0
  const limit = new RateLimit(() => now, { allowed: 3, windowMs: 1_000 })
  const before = heldMegabytes()
  for (let at = 0; at < keys; at += 1) {
    now += 1
    limit.count(`${at}`.padEnd(length, 'x'))
  }
  expect(heldMegabytes() - before).toBeLessThan(5)
  const last = `${keys - 1}`.padEnd(length, 'x')
  // The loop counted this key once, so two more reach the 3 allowed, all at the same moment: 1,000
  // ms to wait.
  for (let tries = 0; tries < 2; tries += 1) limit.count(last)
  expect([limit.waitSeconds(last), limit.waitSeconds('another')]).toEqual([1, 0])
})
