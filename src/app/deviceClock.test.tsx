/*
 * Checks that signing, recording expiry, event planning and two clock hooks follow the server's
 * time when the device's clock is an hour off. A made-up response with a `Date` header tells
 * `noteServerTime` what the server's time is. The moments under test are then counted from
 * `serverNow`, so the expected answers are the same for a fast and a slow clock.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, describe, expect, it } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { useNowUntil } from '@/auth/second-factor/shared/useNowUntil'
import { canRecipientSign } from '@/contracts/signing/session/viewRules'
import { viewOf } from '@/contracts/signing/testing/fakeSigning'
import { newEventDefaults } from '@/dashboard/events/new-event/eventFormState'
import { findEventFault } from '@/dashboard/events/new-event/saveNewEvent'
import { noteServerTime, serverNow } from '@/lib/time/serverNow'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { isPastExpiry } from '@/recordings/record/recording'

const answerAt = (timeMs: number) => new Response('', { headers: { Date: new Date(timeMs).toUTCString() } })
// The noted time outlives a test, so it is set back to the device's own.
afterEach(() => noteServerTime(answerAt(Date.now())))

/** An event that is planned for a moment, in UTC. */
function planAt(moment: string) {
  // `2030-01-02T03:04:05.000Z` gives the date `2030-01-02` and the time `03:04`.
  const [date = '', time = ''] = moment.split('T')
  return { ...newEventDefaults('UTC'), name: 'Talk', date, start_time: time.slice(0, 5) }
}

describe.each([
  ['fast', 1],
  ['slow', -1],
])('on a device whose clock is an hour %s', (_, hours) => {
  const inMinutes = (minutes: number) => new Date(serverNow() + minutes * MINUTE_MS).toISOString()

  it('decides by the server’s time what is open, over and to come', () => {
    noteServerTime(answerAt(Date.now() - hours * HOUR_MS))
    // Half an hour is less than the clock's error, so the device's own time would give wrong
    // answers. On the fast device both moments lie in its past, by 30 and 90 minutes; on the slow
    // one both lie ahead.
    const [soon, lately] = [inMinutes(30), inMinutes(-30)]
    const canSignUntil = (expiresAt: string) => canRecipientSign(viewOf({ expiresAt }))
    expect([canSignUntil(soon), canSignUntil(lately)]).toEqual([true, false])
    expect([isPastExpiry(soon), isPastExpiry(lately)]).toEqual([false, true])
    expect(findEventFault(planAt(soon), { isNew: true })).toBeNull()
    expect(findEventFault(planAt(lately), { isNew: true })).toMatchObject({ field: 'start' })
    // Two minutes leave room for a clock that moves in whole minutes, yet are far below the hour
    // by which the device is wrong.
    for (const useNow of [() => Number(useMinuteBoundaryClock()), () => useNowUntil(0)])
      expect(Math.abs(renderHook(useNow).result.current - serverNow())).toBeLessThan(2 * MINUTE_MS)
  })
})
