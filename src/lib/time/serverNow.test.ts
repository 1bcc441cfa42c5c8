/*
 * Feeds answers to `noteServerTime` and reads the correction back from `serverNow`; the learned
 * offset outlives a case, so each one first sets it anew.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { noteServerTime, serverNow } from './serverNow'

const answerOf = (time: number) => new Response('', { headers: { Date: new Date(time).toUTCString() } })

it.each([
  ['three hours fast', -180, true],
  ['a year slow', 525_600, true],
  ['about right, or the answer was kept for a while', -3, false],
])('goes by the server where the device is %s', (_, serverIsAheadMinutes, isCorrected) => {
  noteServerTime(answerOf(Date.now() + serverIsAheadMinutes * MINUTE_MS))
  // Without a Date header the time parses to NaN, which must leave the learned offset alone.
  noteServerTime(new Response(''))
  const corrected = Math.round((serverNow() - Date.now()) / MINUTE_MS)
  expect(corrected).toBe(isCorrected ? serverIsAheadMinutes : 0)
})

it('learns nothing from an answer that waited while the device slept', () => {
  const lastNight = Date.now() - 600 * MINUTE_MS
  noteServerTime(answerOf(Date.now()))
  // Asked 600 minutes ago, past the limit of ten, so its old time is ignored.
  noteServerTime(answerOf(lastNight), lastNight)
  expect(Math.abs(serverNow() - Date.now())).toBeLessThan(MINUTE_MS)
})
