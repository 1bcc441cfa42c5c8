/*
 * Checks readSendWindow at one fixed moment with a row for each rule, and formatWait at its
 * rounding edges.
 */
import { expect, it } from 'vitest'
import { formatWait, readSendWindow, type SendTimes } from './sendWindow'

const NOW = 1_000_000
const LATER = NOW + 30_000
const BEFORE = NOW - 1

it.each<[string, Partial<SendTimes>, string]>([
  ['the first text can be asked for at once', {}, 'open'],
  ['the first text ignores the wait for a second one', { resendAfter: LATER }, 'open'],
  ['a rate limit holds back the first text too', { sendAfter: LATER }, 'waiting'],
  ['another text waits for its time', { isSent: true, resendAfter: LATER }, 'waiting'],
  ['another text after its time', { isSent: true, resendAfter: BEFORE }, 'open'],
  ['a rate limit outlasts that time', { isSent: true, resendAfter: BEFORE, sendAfter: LATER }, 'waiting'],
  ['each time allows one text', { isSent: true, resendAfter: BEFORE, usedResendTime: BEFORE }, 'closed'],
  ['a later time allows the next', { isSent: true, resendAfter: BEFORE, usedResendTime: BEFORE - 1 }, 'open'],
  ['no time, no further text', { isSent: true }, 'closed'],
  ['a time that is none', { isSent: true, resendAfter: Number.NaN }, 'closed'],
])('%s', (_, times, at) => {
  // A row names just the times it is about, and 0 means nothing is known. A resend time equal to
  // the used one closes the window, while a used time one millisecond earlier leaves it open.
  const known = { resendAfter: 0, sendAfter: 0, usedResendTime: 0, isSent: false, ...times }
  expect(readSendWindow(known, NOW).at).toBe(at)
})

it('tells a wait as a clock that never shows zero early', () => {
  // One millisecond rounds up to a full second, and an hour shows as 60:00 because minutes do not
  // turn into hours.
  expect([1, 45_000, 60_000, 3_600_000].map(formatWait)).toEqual(['0:01', '0:45', '1:00', '60:00'])
})
