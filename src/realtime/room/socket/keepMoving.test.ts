/*
 * Drives `moveOnRelease` on a fake clock and counts the tries: growing gaps until success, the
 * fallback after the deadline, the end by cancelling, and a move forbidden before its first try.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHandoffSocket } from './createHandoffSocket'
import { startTestRoomServer } from './testing/startTestRoomServer'

// Each random share becomes half its range: the first try comes after 100 + 200 = 300 ms, later
// gaps grow by 375, and the fallback is due at 10,000 + 1,000 ms.
beforeEach(() => void vi.spyOn(Math, 'random').mockReturnValue(0.5))
afterEach(() => void vi.useRealTimers())

/** Moves happen by the clock; the connection itself does not matter here. */
async function makeSocket() {
  const server = await startTestRoomServer()
  vi.useFakeTimers()
  return createHandoffSocket(() => server.open())
}

test('tries until it has moved, less and less often', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const socket = await makeSocket()
  const startedAt = Date.now()
  const triedAt: number[] = []
  const attempt = vi.fn(async () => {
    triedAt.push(Date.now() - startedAt)
    if (triedAt.length === 2) throw new Error('A try that breaks')
    return triedAt.length === 4
  })

  expect(socket.moveOnRelease({ allowed: () => true, attempt })).toBe(true)
  // A move is already under way, so this one is answered with true but its attempt is never
  // called.
  expect(
    socket.moveOnRelease({ allowed: () => true, attempt: () => Promise.reject(new Error('Never')) }),
  ).toBe(true)
  await vi.advanceTimersByTimeAsync(60_000)
  // The gaps after the first try are 1000, 2000 and 4000 ms, each plus 375. The throw at 1675
  // counts as an ordinary failure.
  expect(triedAt).toEqual([300, 1_675, 4_050, 8_425])

  // Done: the next release starts afresh.
  socket.moveOnRelease({ allowed: () => true, attempt })
  await vi.advanceTimersByTimeAsync(300)
  expect(attempt).toHaveBeenCalledTimes(5)
})

test('takes the fallback after 11 seconds without success, once and for all', async () => {
  const socket = await makeSocket()
  const attempt = vi.fn(async () => false)
  const fallback = vi.fn()
  socket.moveOnRelease({ allowed: () => true, attempt, fallback })

  await vi.advanceTimersByTimeAsync(10_900)
  expect(fallback).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  // The fallback's turn aborts the signal first, so no try may follow it.
  const tries = attempt.mock.calls.length
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fallback).toHaveBeenCalledTimes(1)
  expect(attempt).toHaveBeenCalledTimes(tries)
})

test.each(['cancelHandoff', 'disconnect'] as const)('%s ends the tries', async (end) => {
  const socket = await makeSocket()
  const attempt = vi.fn(async () => false)
  const fallback = vi.fn()
  socket.moveOnRelease({ allowed: () => true, attempt, fallback })
  // Comes before the first try is due at 300 ms, and ends the wait for the fallback too.
  socket[end]()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(attempt).not.toHaveBeenCalled()
  expect(fallback).not.toHaveBeenCalled()
})

test('a move that was forbidden meanwhile leaves the way free for the next one', async () => {
  const socket = await makeSocket()
  let isAllowed = true
  const attempt = vi.fn(async () => true)
  const move = { allowed: () => isAllowed, attempt }
  socket.moveOnRelease(move)
  isAllowed = false
  await vi.advanceTimersByTimeAsync(1_000)
  // The check at 300 ms found the move forbidden and, without a fallback, ended it. Otherwise the
  // move allowed below would count as already running.
  expect(socket.moveOnRelease(move)).toBe(false)

  isAllowed = true
  expect(socket.moveOnRelease(move)).toBe(true)
  await vi.advanceTimersByTimeAsync(1_000)
  expect(attempt).toHaveBeenCalledTimes(1)
})
