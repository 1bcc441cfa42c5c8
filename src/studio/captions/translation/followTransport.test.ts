/*
 * Checks how `followTransport` retries a refused request, which news makes it ask again, and what
 * a lost connection leaves of the known transport.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { followTransport } from './followTransport'
import { createTestLink, SPANISH_LISTENER } from './testing/createTestLink'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['not_joined', 3],
  ['unavailable', 1],
])('after "%s" it has asked %i times, and rests until the room has news', async (reason, times) => {
  const { link, sentOf, answers, tell } = createTestLink({ ok: false, reason })
  const mode = followTransport(link)
  // Three requests are over after the pauses of 1 and 2 seconds; the rest of the minute shows that
  // no fourth one follows.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([sentOf('translation:get-state').length, mode.get()]).toEqual([times, null])
  answers['translation:get-state'] = SPANISH_LISTENER
  // News about another meeting must not cause a request.
  tell('translation:policy-changed', { meetingId: 'another' })
  expect(sentOf('translation:get-state')).toHaveLength(times)
  tell('translation:viewer-ready')
  await vi.advanceTimersByTimeAsync(0)
  expect(mode.get()?.transport).toBe('native')
})

it.each([
  ['native-agora', 'native'],
  ['legacy-socket', undefined],
] as const)('a lost connection leaves of "%s": %s', async (transport, left) => {
  const { link, tell } = createTestLink({ ...SPANISH_LISTENER, transport })
  const mode = followTransport(link)
  await vi.advanceTimersByTimeAsync(0)
  // The native mode survives a disconnect, while the legacy one is dropped until the room answers
  // again.
  tell('disconnect')
  expect(mode.get()?.transport).toBe(left)
})
