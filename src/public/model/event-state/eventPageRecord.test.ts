/*
 * Checks how a landing page finds its session, takes over that session's state, and decides where
 * registrations go and when to load again. The merged and overlaid records are mostly judged
 * through `computeEventPageState`, so these tests also fail if the two modules stop agreeing on
 * field names. That call uses the current server time here, which is why the end dates lie well in
 * the past.
 */
import { describe, expect, it } from 'vitest'
import { computeEventPageState } from './computeEventPageState'
import { eventPageRefetchInterval, retryEventPageQuery } from './eventPageQuery'
import {
  findLinkedSession,
  mergeEventPageWithSession,
  overlaySessionState,
  registrationTargetId,
} from './eventPageRecord'

describe('the session behind a landing page', () => {
  const session = (id: string, start: string, room = 'r1') => ({ id, room_id: room, scheduled_start: start })
  // Both share a room, so the room alone can't decide between them. The first starts 20 seconds
  // past the minute, which shows that starts are compared by whole minutes.
  const [first, second] = [session('s1', '2025-06-11T10:00:20Z'), session('s2', '2025-06-12T10:00Z')]
  const page = (linked_meeting_id: string, date_time_start?: string) => ({
    linked_meeting_id,
    date_time_start,
  })

  // In the third case a copy of the first session shares its room and minute, so the result is
  // null, not a guess. In the fourth no start matches 2030, but only one session is in the room,
  // and that is enough.
  it.each([
    ['named by its id', page('s2'), [first, second], 's2'],
    ['named by its room and minute', page('r1', '2025-06-11T10:00Z'), [first, second], 's1'],
    [
      'two in that minute',
      page('r1', first.scheduled_start),
      [first, { ...second, ...first, id: 's3' }],
      null,
    ],
    ['the only one of its room', page('r1', '2030-01-01T00:00Z'), [first, session('s4', '', 'r2')], 's1'],
    ['not linked', page(''), [first], null],
  ])('%s', (_, eventPage, sessions, expected) => {
    expect(findLinkedSession(eventPage, sessions)?.id ?? null).toBe(expected)
  })
})

describe('a landing page with its session', () => {
  const stateOf = (page: object, session: object) =>
    computeEventPageState(mergeEventPageWithSession(page, session))

  // The session's state replaces an old end on the page. A draft page stays unavailable even if
  // its session is live, but a cancelled session shows through.
  it.each([
    [{ status: 'published' }, { status: 'live' }, 'Live'],
    [{ status: 'published', ended_at: '2025-01-01' }, { status: 'scheduled' }, 'Published'],
    [{ status: 'published' }, { status: 'completed', ended_at: '2025-01-01' }, 'Ended'],
    [{ status: 'draft' }, { status: 'live' }, 'Page unavailable'],
    [{ status: 'draft' }, { status: 'cancelled' }, 'Cancelled'],
  ])('%j with %j reads %s', (page, session, label) => {
    expect(stateOf(page, session).label).toBe(label)
  })

  // The later opening wins, 2 January over 1 January. The page's empty closing time counts as no
  // limit, so the session's 5 January stands.
  it('takes the narrower window of both', () => {
    const page = {
      status: 'published',
      registration_opens_at: '2025-01-02T00:00Z',
      registration_closes_at: '',
    }
    const session = {
      registration_opens_at: '2025-01-01T00:00Z',
      registration_closes_at: '2025-01-05T00:00Z',
    }
    const merged = mergeEventPageWithSession(page, session)
    expect(merged).toMatchObject({
      registration_opens_at: '2025-01-02T00:00:00.000Z',
      registration_closes_at: '2025-01-05T00:00:00.000Z',
    })
    // Neither record limits the replay, so the key must be absent altogether.
    expect(merged).not.toHaveProperty('replay_available_until')
  })

  it('follows the state that the server computed, empty values included', () => {
    // The old `ended_at` must be cleared by the overlay, or the page would read as ended although
    // the server says live.
    const page = { status: 'published', replay_share_token: 'old', title: 'Tour', ended_at: '2025-01-01' }
    const shown = overlaySessionState(page, { status: 'live', replay_share_token: '' })
    expect(shown).toMatchObject({ title: 'Tour', replay_share_token: '', page_status: 'published' })
    expect(computeEventPageState(shown).is_live).toBe(true)
  })
})

// A blank id is skipped, a number becomes text, and the webinar id comes before the room id.
it.each([
  [{ linkedMeetingId: ' ', webinar_id: 7, room_id: 'r' }, '7'],
  [{ registration_target_id: 'a', session_unavailable: true }, ''],
  [['a'], ''],
  [null, ''],
])('a registration for %j is filed under %j', (event, id) => {
  expect(registrationTargetId(event)).toBe(id)
})

// A cancelled page stops asking, unless it is also marked unavailable; then it asks every 15
// seconds.
it.each([
  [{ status: 410 }, undefined, false],
  [{ status: 500 }, undefined, 60_000],
  [null, { status: 'cancelled' }, false],
  [null, { status: 'cancelled', page_unavailable: true }, 15_000],
  [null, { replay_status: 'ready' }, 60_000],
  [null, undefined, 15_000],
])('after the error %j and the answer %j a page asks again in %s', (error, data, interval) => {
  expect(eventPageRefetchInterval({ state: { error, data } })).toBe(interval)
})

it('tries a failed load once more, unless the event does not exist', () => {
  expect([retryEventPageQuery(0, { status: 500 }), retryEventPageQuery(1, { status: 500 })]).toEqual([
    true,
    false,
  ])
  expect(retryEventPageQuery(0, { status: 404 })).toBe(false)
})
