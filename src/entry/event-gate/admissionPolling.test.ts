/*
 * Pins down the waiting times of an attendee's page and the statuses that count as over.
 */
import { expect, it } from 'vitest'
import { admissionPollInterval, admissionRetryDelay, isEndedWebinarStatus } from './admissionPolling'

// Random values 0 and 1 give the factors 0.75 and 1.25. Attempt 5 would be 64,000 ms, is capped at
// 30,000 and so spans 22,500 to 37,500.
it.each([
  [{ retryAfterMs: 500 }, 1_500, 2_500],
  [{ retryAfterMs: 20_000 }, 15_000, 25_000],
  [{ retryAfterMs: 60_000 }, 1_500, 2_500],
  [{ attempt: 2 }, 6_000, 10_000],
  [{ attempt: 5 }, 22_500, 37_500],
])('after %j an attendee asks again in %i to %i ms', (retry, least, most) => {
  expect([admissionRetryDelay(retry, () => 0), admissionRetryDelay(retry, () => 1)]).toEqual([least, most])
})

// Pending wins over any heartbeat, and 4 seconds are raised to the minimum of 10.
it.each([
  [{ pending: true, heartbeatSeconds: 45 }, 5_000],
  [{ heartbeatSeconds: 4 }, 10_000],
  [{ heartbeatSeconds: 45 }, 45_000],
  [{ heartbeatSeconds: NaN }, 30_000],
  [{}, 30_000],
])('with %j a seat is confirmed every %i ms', (state, interval) => {
  expect(admissionPollInterval(state)).toBe(interval)
})

it('knows a webinar that is over', () => {
  expect([' Completed ', 'ended', 'canceled', null].map(isEndedWebinarStatus)).toEqual([
    true,
    true,
    false,
    false,
  ])
})
