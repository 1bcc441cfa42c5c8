/*
 * Follows a personal registration link through a refusal: the token leaves the address for the
 * exit page, waits in sessionStorage and returns on the way back to the room. After that come
 * tables for the plain mappings from a reply to a screen and to a name, then the look-up hook
 * against scripted server answers. The clock is fake throughout, because the token's expiry and
 * the repeated look-ups both depend on time.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { openPage } from '@/lib/testing/openPage'
import { WithQueries } from '@/lib/testing/WithQueries'
import { restoreExitRegistrationToken } from './exitRegistrationToken'
import { buildRefusalExitUrl } from './refusalExitUrl'
import {
  registrantDisplayName,
  registrationLinkRefusal,
  useRegistrationLinkRefusal,
} from './useRegistrationLink'

beforeEach(() => {
  // A record left by one test would be found by the next, since the storage key is built from the
  // room alone and r1 is used repeatedly.
  sessionStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

describe('a registration whose seat is taken', () => {
  const leave = () => {
    openPage('http://localhost:3000/Viewer?room=r1&r=secret&switch=1')
    // This reads window.location and stores the token as a side effect, so it has to run between
    // the two page openings. The parameter switch=1 is not among the names it copies, and is gone
    // from the way back.
    const address = buildRefusalExitUrl()
    openPage(`http://localhost:3000${address}`)
    return new URLSearchParams(window.location.search)
  }

  it('goes to the exit page without its token, and back with it while it is fresh', () => {
    const exit = leave()
    expect(Object.fromEntries(exit)).toEqual({
      reason: 'seat-in-use',
      inviteUrl: '/Viewer?room=r1',
      room: 'r1',
    })
    expect(restoreExitRegistrationToken('r1', '/Viewer?room=r1')).toBe('/Viewer?room=r1&r=secret')
    // A different path gets no token, but the record stays. It must, because the last step of this
    // test needs it to be still there to see it expire.
    expect(restoreExitRegistrationToken('r1', '/Viewer?room=r2')).toBe('/Viewer?room=r2')
    expect(restoreExitRegistrationToken('r2', '/Viewer?room=r1')).toBe('/Viewer?room=r1')
    // Sixteen minutes exceed the token's fifteen. The next call finds the record expired, removes
    // it and returns the path unchanged, which is why storage is empty afterwards.
    vi.advanceTimersByTime(16 * 60_000)
    expect(restoreExitRegistrationToken('r1', '/Viewer?room=r1')).toBe('/Viewer?room=r1')
    expect(sessionStorage).toHaveLength(0)
  })

  it('tells the exit page all that the address knew', () => {
    openPage('http://localhost:3000/Viewer?meetingId=m1&type=webinar&webinar_id=w1&registrationToken=secret')
    // The given room r1 becomes the key and the exit page's room, yet stays out of the way back,
    // because that already names meeting m1. The alternative spellings meetingId and webinar_id
    // come out as meeting and webinarId.
    const url = buildRefusalExitUrl({ roomId: 'r1', reason: 'full', isMeeting: true })
    expect(Object.fromEntries(new URL(url, 'http://x').searchParams)).toEqual({
      reason: 'full',
      inviteUrl: '/Viewer?meeting=m1&type=webinar&webinarId=w1',
      room: 'r1',
      session: 'meeting',
      webinar: 'w1',
    })
  })
})

// The rows with two facts fix the order of the checks: a cancelled event outranks a pending
// registration, and a rejection outranks a cancellation.
it.each([
  [{ code: 'WEBINAR_CANCELLED', pending: true }, 'event-cancelled'],
  [{ code: 'REGISTRATION_NOT_ON_LIST' }, 'link-invalid'],
  [{ rejected: true, cancelled: true }, 'not-approved'],
  [{ cancelled: true }, 'registration-cancelled'],
  [{ waitlisted: true }, 'registration-waitlisted'],
  [{ success: true }, ''],
  [null, ''],
])('the answer %j calls for the screen "%s"', (reply, screen) => {
  expect(registrationLinkRefusal(reply)).toBe(screen)
})

it.each([
  [{ name: ' Ada Byron ' }, 'Ada Byron'],
  [{ firstName: 'Ada', lastName: 'Byron' }, 'Ada Byron'],
  [{ lastName: 'Byron' }, 'Byron'],
  [undefined, ''],
])('%j is called "%s"', (registrant, name) => {
  expect(registrantDisplayName(registrant)).toBe(name)
})

describe('the look-up of a personal link', () => {
  const link = { apiBase: '/api', roomId: 'r 1', webinarId: 'w1', token: 'a.b' }
  const PATH = 'GET /auth/registration-by-token/r%201/a.b'
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

  function show(params = link) {
    const { result } = renderHook(() => useRegistrationLinkRefusal(params), { wrapper: WithQueries })
    return {
      get refusal() {
        return result.current.refusal
      },
    }
  }

  it('asks again every 15 s while somebody waits for approval, and keeps what it knows through failures', async () => {
    // Once these three are used up, shift() gives undefined and the server answers with success.
    // The failure in the middle must leave the earlier pending reply in place, or the polling
    // would stop there.
    const answers = [{ pending: true }, refusal(500), { pending: true }]
    const sent = fakeApi({ [PATH]: () => answers.shift() ?? { success: true } })
    const registration = show()
    expect(registration.refusal).toBeNull()
    await wait(10)
    expect(sent[0]?.path).toBe('/auth/registration-by-token/r%201/a.b?webinarId=w1')
    expect(sent[0]?.headers.has('Authorization')).toBe(false)
    for (const count of [1, 2, 3]) {
      expect([registration.refusal, sent.length]).toEqual(['registration-pending', count])
      await wait(15_000)
    }
    expect(registration.refusal).toBe('')
    // A reply that is neither pending nor waitlisted turns the interval off, so a further minute
    // adds no fifth request.
    await wait(60_000)
    expect(sent).toHaveLength(4)
  })

  it('refuses nobody when nothing can be learnt, and asks nothing without a token', async () => {
    const sent = fakeApi({ [PATH]: () => new Promise<never>(() => {}) })
    // Without a token the query is disabled and therefore not loading, so the answer is '' at once
    // instead of null.
    expect(show({ ...link, token: '' }).refusal).toBe('')
    expect(sent).toHaveLength(0)
    fakeApi({ [PATH]: () => refusal(404) })
    const registration = show()
    await wait(10)
    expect(registration.refusal).toBe('')
  })
})
