/*
 * Runs one stay on fake timers, from arrival to abort, and compares the bodies of all requests in
 * order.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { EngagementTracker } from './EngagementTracker'

afterEach(() => void vi.useRealTimers())

it('reports each count once, also one whose first report failed', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setAuthToken(tokenOf('hana'))
  // The arrival succeeds and the first flush fails. A 500 leaves the token usable, where a 401
  // would stop further reports with it.
  const answers = [{}, refusal(500)]
  const sent = fakeApi({ 'POST /functions/trackEngagement': () => answers.shift() ?? {} })
  const stay = new AbortController()
  const tracker = new EngagementTracker('a'.repeat(24))
  let isMuted = false
  tracker.start(() => isMuted, stay.signal)

  tracker.count('chat_messages')
  // Five whole seconds pass unmuted, which gives speaker_seconds 5.
  await vi.advanceTimersByTimeAsync(5_500)
  isMuted = true
  await vi.advanceTimersByTimeAsync(50_000)
  expect(sent, 'a crowd reports once a minute').toHaveLength(1)
  // The clock reaches 125.5 seconds, past the flushes at 60 and 120.
  await vi.advanceTimersByTimeAsync(70_000)
  stay.abort()
  await vi.advanceTimersByTimeAsync(0)

  // Expected twice: the refused flush puts its counts back, and the next one sends them again
  // unchanged. The final report then carries zeros.
  const counts = { speaker_seconds: 5, chat_messages: 1, is_final: false }
  expect(sent.map(({ body }) => body)).toMatchObject([
    { speaker_seconds: 0, join_time: expect.any(String) },
    counts,
    counts,
    { speaker_seconds: 0, chat_messages: 0, is_final: true },
  ])
})
