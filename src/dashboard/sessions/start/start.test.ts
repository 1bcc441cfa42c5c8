/*
 * Checks access decisions and the links built from them with plain records. The series cases first
 * pass through `markLiveSeriesOccurrences`, because `sessionStartUrl` reads the fields it leaves
 * on the record. No network or rendering is involved, and times that matter are fixed relative to
 * one `now`.
 */
import { expect, it } from 'vitest'
import { markLiveSeriesOccurrences } from '../series/markLiveSeriesOccurrences'
import { sessionStartAccess } from './sessionStartAccess'
import { sessionStartLinks, sessionStartUrl } from './sessionStartLinks'

/**
 * Co-host starts are off here, so each row that spreads this reaches the waiting rules instead of
 * an immediate start.
 */
const cohost = { viewerRole: 'cohost', allowCoHostsStart: false, session_type: 'webinar' }

// Each row gives the entry, then the expected `canOpen`, `canStart` and `reason`.
it.each([
  [{}, true, true, ''],
  [{ presenterOnly: true }, false, false, 'unresolved'],
  [{ roomAccess: { role: 'invited' } }, false, false, 'no-start-role'],
  [{ viewerRole: 'presenter', status: 'live' }, false, false, 'presenter-live'],
  [cohost, true, false, 'cohost-waits'],
  [{ ...cohost, coHostsStartInOwnRoom: true }, true, false, 'cohost-other-room'],
  [{ ...cohost, status: 'live' }, true, false, ''],
  [
    { ...cohost, source: 'meeting', currentStatus: 'live', coHostMayJoinNow: false },
    false,
    false,
    'cohost-host-required',
  ],
])('says what may be done with %j', (entry, canOpen, canStart, reason) =>
  expect(sessionStartAccess(entry, { id: 'me' })).toEqual({ canOpen, canStart, reason }),
)

// The rows sit on the limits: a live room marks the series at 15 minutes but not at 16. The link
// still names it at 16, being within the 120 minutes allowed before an occurrence, and no longer
// at 121.
it.each([
  [15, true, true, true],
  [16, true, false, true],
  [15, false, false, true],
  [121, false, false, false],
  [-61, true, false, false],
])(
  'a series %i minutes ahead, room live %s: marked live %s, named in the link %s',
  (minutes, isRoomLive, isMarked, isNamed) => {
    const now = new Date('2031-03-03T09:00:00Z')
    const room = { id: 'r', currentStatus: isRoomLive ? 'live' : 'active' }
    const series = {
      id: 's',
      room_id: 'r',
      recurringEvent: true,
      scheduled_start: new Date(+now + minutes * 60_000).toISOString(),
    }
    const [marked = {}] = markLiveSeriesOccurrences([series], () => room, now)
    expect('series_live_start' in marked).toBe(isMarked)
    expect(sessionStartUrl(marked, [room], now).includes('scheduledMeetingId=s')).toBe(isNamed)
  },
)

// The first row gains an `eventId` right after the title, with the hash kept in place. The second
// already carries a `scheduledMeetingId`, and the third has no `eventName` to extend, so both stay
// unchanged.
it.each([
  ['/Studio?roomId=r&eventName=Lesson+1#x', '/Studio?roomId=r&eventName=Lesson+1&eventId=s#x'],
  ['/Studio?eventName=Lesson&scheduledMeetingId=s', '/Studio?eventName=Lesson&scheduledMeetingId=s'],
  ['https://elsewhere.example/room', 'https://elsewhere.example/room'],
])(
  'a meeting’s stored link %s is shared as %s: another in that room may have the same title',
  (link, shared) => {
    const session = { id: 's', session_type: 'meeting', meeting_link: link }
    expect(sessionStartLinks(session, [], new Date(), { viewer: { id: 'me' } }).shareUrl).toBe(shared)
  },
)
