/*
 * Tests the path of a session from form to server: the values a form starts with, faults and room
 * clashes, the payload, and then the calendar, dragging to another day and the requests
 * themselves. Rules that depend on the time get a fixed `now` where they accept one; the tests of
 * `moveSession` use dates in 2099 instead. Requests go to `fakeApi`, which returns the list of
 * what was sent, and the viewer's zone is set through the stubbed `TZ`.
 */
import { QueryClient } from '@tanstack/react-query'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { getRoomChoiceName } from '@/dashboard/rooms/room'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { describeSave, planMove } from './actions/scheduleRules'
import { createSession, moveSession, updateSession } from './actions/sessionRequests'
import { buildMonthGrid } from './calendar/monthGrid'
import { findRoomClash } from './form/findRoomClash'
import {
  type MeetingForm,
  meetingFormDefaults,
  meetingFormFromSession,
  quickStarts,
} from './form/meetingForm'
import { buildMeetingPayload, findMeetingFault } from './form/meetingPayload'
import {
  readStreamingSettings,
  saveEnteredDestinations,
  withSavedCredentials,
} from './streaming/streamingSettings'

// Without this a `TZ` stubbed by one test would shift the calendar days of the next.
afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

/**
 * 07:00 in New York, which makes the table row with that start fall exactly on the current moment.
 */
const NOW = Date.parse('2027-03-01T12:00:00Z')
const rooms = [{ id: 'room', name: 'Standup' }]
/**
 * 09:00 in New York, two days before the clocks there go forward, so moves past 14 March shift the
 * instant by an hour.
 */
const stored = {
  id: 's',
  title: 'Sync',
  room_id: 'room',
  timezone: 'America/New_York',
  scheduled_start: '2027-03-12T14:00:00.000Z',
}
/** A weekly meeting at 14:30Z that was last held on this day, half an hour early, and has ended. */
const weeklyHeldOn = (day: string): SessionRecord => ({
  recurringEvent: true,
  status: 'completed',
  scheduled_start: '2027-03-05T14:30:00Z',
  started_at: `${day}T14:00:00Z`,
  ended_at: `${day}T14:10:00Z`,
})
/**
 * `stored` makes a form without faults, so a fault in a test comes from the changes laid over it.
 */
const formWith = (changes: Partial<MeetingForm>) => ({ ...meetingFormFromSession(stored), ...changes })

describe('the schedule dialog', () => {
  it.each<[Partial<MeetingForm>, string | undefined]>([
    [{ title: ' ' }, 'title'],
    [{ duration_minutes: 4 }, 'duration'],
    [{ duration_minutes: '481' }, 'duration'],
    [{ duration_minutes: '480' }, undefined],
    [{ scheduled_start: '2027-13-01T09:00' }, 'start'],
    [{ scheduled_start: '2027-03-01T07:00' }, 'start'],
    [{ room_id: 'gone' }, 'room'],
    [{ recurringEvent: true, endDate: '2027-03-11' }, 'endDate'],
    [{ recurringEvent: true, endDate: '2027-03-12' }, undefined],
  ])('finds in %j the fault of %s', (changes, field) => {
    expect(findMeetingFault(formWith(changes), { stored: null, rooms }, NOW)?.field).toBe(field)
  })

  // The meeting takes an hour from 14:00Z.
  it.each<[SessionRecord, boolean]>([
    [{ scheduled_start: '2027-03-12T14:30:00Z' }, true],
    [{ scheduled_start: '2027-03-12T15:00:00Z' }, false],
    [{ scheduled_start: '2027-03-12T13:30:00Z', duration_minutes: 30 }, false],
    [{ scheduled_start: '2027-03-12T13:30:00Z', duration_minutes: 45 }, true],
    [{ scheduled_start: '2027-03-12T14:30:00Z', room_id: 'other' }, false],
    [{ scheduled_start: '2027-03-12T14:30:00Z', status: 'cancelled' }, false],
    [{ scheduled_start: '2027-02-26T14:30:00Z', status: 'completed' }, false],
    [{ scheduled_start: '2027-02-26T14:30:00Z', status: 'completed', recurringEvent: true }, true],
    [{ scheduled_start: '2027-03-12T14:30:00Z', id: 's' }, false],
    [weeklyHeldOn('2027-03-05'), true],
    [weeklyHeldOn('2027-03-12'), false],
  ])('sees a colleague’s %j in the same room: %s', (changes, isClash) => {
    // The row comes last in the spread, so it can replace the room, the status or the id. With id
    // `s` the other session is the edited one itself and can't clash.
    const other = { id: 'o', title: 'Intake', room_id: 'room', status: 'scheduled', ...changes }
    // Two minutes after the early meeting ended and before its planned 14:30Z. Held on the 12th,
    // that week's meeting is over; held on the 5th, the one on the 12th is still to come.
    const now = Date.parse('2027-03-12T14:12:00Z')
    // For a 30-minute session the earliest clashing start is 13:31Z, so one at 13:30Z just
    // touches; at 45 minutes it is 13:16Z and the same start overlaps.
    const clash = findRoomClash(formWith({}), { stored, sessions: [other], rooms }, now)
    expect(clash).toBe(isClash ? other : undefined)
    const visits = [{ ...rooms[0], kind: 'visit' }]
    expect(findRoomClash(formWith({}), { stored, sessions: [other], rooms: visits }, now)).toBeUndefined()
  })

  it('gives a status to a new session only, and writes a switch under all its names', () => {
    const form = formWith({ auto_record: false })
    // Its copies disagree with the form: both switches are on here and off in `form`, which was
    // read from `stored`.
    const ended = {
      ...stored,
      status: 'completed',
      autoRecordWebinar: true,
      webinar_settings: { require_registration: true },
    }
    expect(buildMeetingPayload(form, { stored: null, rooms }, null).status).toBe('scheduled')
    const update = buildMeetingPayload(form, { stored: ended, rooms }, null)
    expect(update).not.toHaveProperty('status')
    expect(update).toMatchObject({
      auto_record: false,
      autoRecordWebinar: false,
      recording_enabled: false,
      webinar_settings: { require_registration: false },
    })
  })

  it('keeps a start in the repeated hour, and lifts a seat limit that was emptied', () => {
    // New York shows 01:30 twice that night: at 05:30Z and, after the clocks go back at 06:00Z, at
    // 06:30Z. Working from the shown time alone could pick the first, so the stored instant has to
    // be kept.
    const second = { ...stored, scheduled_start: '2027-11-07T06:30:00.000Z', capacity_limit: 12 }
    const update = buildMeetingPayload(
      { ...meetingFormFromSession(second), capacity_limit: '' },
      { stored: second, rooms },
      null,
    )
    expect(update).toMatchObject({ scheduled_start: second.scheduled_start, capacityLimit: null })
  })

  it('offers tomorrow evening once this one has begun', () => {
    // 18:05Z is 19:05 in Berlin, so 19:00 today has passed and the next full hour is 20:00.
    expect(
      quickStarts('Europe/Berlin', Date.parse('2027-03-01T18:05:00Z')).map(({ start }) => start),
    ).toEqual(['2027-03-01T20:00', '2027-03-02T19:00', '2027-03-02T09:00', '2027-03-02T14:00'])
  })

  it('saves stream keys as destinations, each once, and never in the session', async () => {
    let isDown = true
    const sent = fakeApi({
      'POST /streaming/destinations': () => (isDown ? refusal(500) : { destination: { id: 'new' } }),
      'PATCH /streaming/destinations/known': () => ({ destination: { id: 'known' } }),
    })
    // YouTube matches the known destination and is patched, the custom one is new and is posted,
    // and Facebook has no key and causes no request.
    const credentials = {
      youtube: { savedAt: 1, rtmpUrl: 'rtmp://y', streamKey: 'secret-one' },
      facebook: { savedAt: 1, rtmpUrl: 'rtmp://f' },
      rtmp: { savedAt: 1, rtmpUrl: 'rtmp://c', streamKey: 'secret-two' },
    }
    let settings = { ...readStreamingSettings({}), entered: withSavedCredentials([], credentials) as never }
    // Reads `settings` at each call, and the callback replaces it, so the second save goes on from
    // what the first one left.
    const save = () =>
      saveEnteredDestinations(
        settings,
        [{ id: 'known', provider: 'youtube', rtmpUrl: 'rtmp://y' }],
        (next) => (settings = next as never),
      )
    await expect(save()).rejects.toThrow('500')
    isDown = false
    const form = formWith({ session_type: 'live_stream', streaming_settings: await save() })
    const payload = buildMeetingPayload(form, { stored: null, rooms }, null)
    // Two requests for each of the two saves: the retry patches YouTube again rather than posting
    // it as a second destination.
    expect(sent.map(({ method }) => method)).toEqual(['PATCH', 'POST', 'PATCH', 'POST'])
    expect(JSON.stringify(payload)).not.toContain('secret')
    expect(payload.streaming_settings).toMatchObject({
      destinations: ['known', 'new'],
      stream_destinations: [{ stream_key_masked: '••••-one' }, { rtmp_url: 'rtmp://c' }],
    })
  })
})

it.each([
  ['their default room', { id: 'ana', devicePreferences: { defaultRoomId: 'shared' } }, 'shared'],
  ['a room of their own', { id: 'ana' }, 'own'],
  ['any room', { id: 'eva' }, 'colleague'],
])('plans a meeting of somebody first in %s', (_, user, room_id) => {
  // Order matters: Ana's closed room and the colleague's come before her own, so simply taking the
  // first room, or the first active one, would fail her rows.
  const theirRooms = [
    { id: 'closed', createdBy: 'ana', isActive: false },
    { id: 'colleague', createdBy: 'gus' },
    { id: 'own', createdBy: 'ana' },
    { id: 'shared', createdBy: 'gus' },
  ]
  expect(meetingFormDefaults({ rooms: theirRooms, user })).toMatchObject({ room_id })
})

it('plans a live stream in a new room rather than in a colleague’s quick room, and names whose that is', () => {
  // `makerName` is what keeps this room from a live stream; with no other room left, the id is
  // empty.
  const rooms = [{ id: 'quick', name: 'Quick Meeting', createdBy: 'gus', makerName: 'Gus' }]
  const roomOf = (type: string) => meetingFormDefaults({ type, rooms, user: { id: 'ana' } }).room_id
  expect([roomOf('meeting'), roomOf('live_stream')]).toEqual(['quick', ''])
  expect(rooms.map(getRoomChoiceName)).toEqual(['Quick Meeting · Gus'])
})

describe('the calendar', () => {
  it("shows sessions on the viewer's days, and a series in every week of the grid", () => {
    vi.stubEnv('TZ', 'Europe/Berlin')
    // 05:30 on the 10th in Berlin, though still the 9th in New York.
    const late = { id: 'late', scheduled_start: '2027-03-10T04:30:00Z' }
    // Runs on Fridays at 09:00 in New York. In Berlin that is 15:00, then 14:00 on 19 and 26
    // March, when only America has changed its clocks, and 15:00 again on 2 April.
    const series = { ...stored, scheduled_start: '2027-01-01T14:00:00Z', recurringEvent: true }
    // Planned for the 12th but started on the 15th, and listed on the day it was held.
    const held = { ...stored, status: 'completed', started_at: '2027-03-15T14:05:00Z' }
    const days = buildMonthGrid(new Date(2027, 2, 15), [late, held, series, { id: 'timeless' }]).filter(
      ({ entries }) => entries.length > 0,
    )
    expect(days.map(({ key, entries }) => `${key.slice(5)} ${entries[0]?.start.getHours()}`)).toEqual([
      '03-05 15',
      '03-10 5',
      '03-12 15',
      '03-15 15',
      '03-19 14',
      '03-26 14',
      '04-02 15',
    ])
  })

  it.each([
    [
      '2027-03-15',
      stored,
      { changes: { scheduled_start: '2027-03-15T13:00:00.000Z', scheduled_time: '09:00' } },
    ],
    ['2027-02-20', stored, { tone: 'error' }],
    ['2027-03-15', { ...stored, hostedOnly: true }, { tone: 'info' }],
    // 19:30 in New York is 00:30 in London before the clock change and 23:30 after it.
    [
      '2027-03-17',
      { ...stored, scheduled_start: '2027-03-11T00:30:00Z' },
      { changes: { scheduled_start: '2027-03-17T23:30:00.000Z' } },
    ],
    // In autumn it is the other way round, and one day of London has no such time.
    ['2027-11-07', { ...stored, scheduled_start: '2027-11-02T23:30:00Z' }, { tone: 'info' }],
    ['2027-03-16', { ...stored, status: 'completed' }, { tone: 'info' }],
    ['2027-03-16', { ...stored, current_status: 'cancelled' }, { tone: 'info' }],
  ])('moves a session to %s at its own time of day, or says why not', (day, session, expected) => {
    // Days are those of a viewer in London. For the November row, 19:30 in New York is 23:30Z on
    // the 6th and, with the clocks set back, 00:30Z on the 8th, so the 7th is skipped.
    vi.stubEnv('TZ', 'Europe/London')
    expect(planMove(session, day, NOW)).toMatchObject(expected)
    expect(planMove(stored, '2027-03-12', NOW)).toBeNull()
  })
})

it('tells what became of the invitations, but of a draft only that it is saved', () => {
  // This answer wraps the mail results in `data`, the next one has them at the top; both shapes
  // are read.
  const answer = { data: { inviteEmailResults: { queued: true } } }
  expect(describeSave('created', {}, answer)).toContain('will arrive shortly')
  expect(describeSave('updated', {}, { inviteEmailResults: { delivery: 'capture' } })).toContain(
    'queued for staging',
  )
  expect(describeSave('created', { status: 'draft' }, answer)).toContain('Draft saved')
})

it('keeps the hour that a colleague has given a session meanwhile when it is dragged to another day', async () => {
  vi.stubEnv('TZ', 'UTC')
  const id = 'a'.repeat(24)
  const session = { id, timezone: 'UTC', status: 'scheduled', scheduled_start: '2099-03-12T14:00:00.000Z' }
  // The server holds 17:00 while the dragged copy still says 14:00, so the day comes from the drag
  // and the hour from the answer.
  const sent = fakeApi({ '*': () => ({ ...session, scheduled_start: '2099-03-12T17:00:00.000Z' }) })
  await moveSession(new QueryClient(), session as SessionRecord, '2099-03-13')
  expect(sent.at(-1)?.body).toMatchObject({ scheduled_start: '2099-03-13T17:00:00.000Z' })
})

it.each([
  ['stays on its own date', '2099-03-12T12:00:00.000Z', 1],
  ['is none', undefined, 0],
])('tells a host who moves a webinar when its deadline for registrations %s', async (_, deadline, count) => {
  vi.stubEnv('TZ', 'UTC')
  const stored = {
    id: 'a'.repeat(24),
    timezone: 'UTC',
    status: 'scheduled',
    registration_closes_at: deadline,
  }
  const session = { ...stored, scheduled_start: '2099-03-12T14:00:00.000Z' }
  fakeApi({ '*': ({ body }) => ({ ...session, ...(body as object) }) })
  const toasts = collectToasts()
  await moveSession(new QueryClient(), session as SessionRecord, '2099-03-26')
  const told = toasts
    .titles()
    .filter((title) => title.startsWith('Registration still closes on Mar 12, 2099'))
  expect(told).toHaveLength(count)
})

it('tells a host who moves a webinar behind the last day of its replay that nobody could watch that', async () => {
  vi.stubEnv('TZ', 'UTC')
  const stored = { id: 'a'.repeat(24), timezone: 'UTC', replayExpirationDate: '2099-03-20' }
  const session = { ...stored, status: 'scheduled', scheduled_start: '2099-03-12T14:00:00.000Z' }
  fakeApi({ '*': ({ body }) => ({ ...session, ...(body as object) }) })
  const toasts = collectToasts()
  // Both moves start from the same 12 March. The 20th is still the replay's last day and brings no
  // warning, so the single toast comes from the 21st.
  for (const day of ['2099-03-20', '2099-03-21'])
    await moveSession(new QueryClient(), session as SessionRecord, day)
  expect(toasts.titles().filter((title) => title.startsWith('The replay ends on Mar 20, 2099'))).toHaveLength(
    1,
  )
})

it('reads the registrants of a webinar again once it is saved: its seat limit may be another', async () => {
  const id = 'a'.repeat(24)
  fakeApi({ '*': () => ({ id }) })
  const cache = new QueryClient()
  const keys = ['webinar-registrants', 'webinar-stats', 'webinar-registration-counts']
  // Seeds the entries of a second webinar too, to show that saving one leaves the other's cache
  // valid.
  for (const key of keys)
    for (const one of [id, 'other']) cache.setQueryData([key, one], { seats: { full: true } })
  await updateSession(cache, id, { capacity_limit: 20 })
  for (const key of keys) {
    expect(cache.getQueryState([key, id])?.isInvalidated).toBe(true)
    expect(cache.getQueryState([key, 'other'])?.isInvalidated).toBe(false)
  }
})

it('sends a session again under the same key while its answer is lost, and the next one under a new key', async () => {
  const lost = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue({ id: 's' })
  const sent = fakeApi({ 'POST /entities/scheduled-meeting': lost })
  // Each call has a new QueryClient, so the key of the lost request has to be remembered outside
  // it.
  const create = () => createSession(new QueryClient(), { title: 'Sync' })
  await expect(create()).rejects.toThrow(/Network/)
  await create()
  await create()
  // The title is the same all three times; what ends the use of a key is the answer, not other
  // content.
  const [first, retry, next] = sent.map(({ headers }) => headers.get('Idempotency-Key'))
  expect(retry).toBe(first)
  expect(next).not.toBe(first)
})
