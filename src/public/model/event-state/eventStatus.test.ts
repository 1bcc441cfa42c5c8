/*
 * Pins down how a stored record is read at a fixed moment: its status, the day it was held, the
 * current occurrence of a series, and what its page offers. Nearly all cases pass the same `NOW`
 * and place their times relative to it, so results don't depend on the day the tests run. The
 * series cases check the status and the occurrence of the same record together, because pages rely
 * on both and they must agree.
 */
import { describe, expect, it } from 'vitest'
import { computeEventPageState } from './computeEventPageState'
import { isDraftEvent, isPastScheduledEnd, wasNeverStarted } from './eventQuestions'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'
import { normalizeEventStatus } from './normalizeEventStatus'
import { readEventStart } from './readEventStart'

/**
 * A Wednesday at noon UTC; the series below depends on the weekday.
 */
const NOW = Date.parse('2025-06-11T12:00Z')
/**
 * Negative hours lie in the past and fractions are allowed: `at(-0.5)` is 11:30 UTC.
 */
const at = (hours: number) => new Date(NOW + hours * 3_600_000).toISOString()

// No single field always wins: a draft `status` holds against a cancelled `current_status`, but a
// cancelled `currentStatus` overrides a live `status`. An end time beats a live status, except for
// rooms, where an earlier end doesn't count. Empty text and 0 are no end time.
it.each([
  [{}, 'published'],
  [{ status: ' Draft' }, 'draft'],
  [{ status: 'draft', current_status: 'cancelled' }, 'draft'],
  [{ status: 'live', currentStatus: 'canceled' }, 'cancelled'],
  [{ current_status: 'in_progress' }, 'live'],
  [{ isLive: true, is_live: false }, 'live'],
  [{ broadcastState: { status: 'Live' } }, 'live'],
  [{ status: 'live', ended_at: at(-1) }, 'ended'],
  [{ status: 'replay' }, 'ended'],
  [{ ended_at: '', endedAt: 0 }, 'published'],
  [{ isRoom: true, ended_at: at(-1) }, 'published'],
  [{ isRoom: true, ended_at: at(-1), status: 'live' }, 'live'],
])('%j is %s', (event, status) => {
  expect(normalizeEventStatus(event, NOW)).toBe(status)
})

// `isDraftEvent` compares the raw value, unlike `normalizeEventStatus`: "Draft" with a capital is
// no draft here, and a missing status is one, while above an empty record is published.
it('takes only what was stored as a draft for one, and a record without a status, too', () => {
  const statuses = ['draft', '', undefined, 'Draft', 'published']
  expect(statuses.map((status) => isDraftEvent({ status }))).toEqual([true, true, true, false, false])
})

// The third event began only 0.7 hours before its planned time, but it was over before that time
// came, so its real start counts. The fourth began 0.1 hours early and ran past its planned start,
// so the planned one counts.
it.each([
  ['a day early, and is over', { started_at: at(-2), ended_at: at(-1) }, at(-2)],
  ['a day early, and runs', { started_at: at(-2), status: 'live' }, at(22)],
  [
    'just before its time, and is over',
    { scheduled_start: at(0.5), started_at: at(-0.2), ended_at: at(-0.1) },
    at(-0.2),
  ],
  ['at its time', { scheduled_start: at(-2), started_at: at(-2.1), ended_at: at(-1) }, at(-2)],
  ['never, but was marked as over', { status: 'completed' }, at(22)],
])('names the day of an event that was held %s', (_, event, day) => {
  // The case is spread last, so it may replace the planned start of 22 hours ahead.
  expect(readEventStart({ scheduled_start: at(22), ...event })).toBe(day)
})

describe('a weekly series on Wednesdays', () => {
  /** One hour each week; the latest began that many hours ago. */
  const series = (startedHoursAgo: number, more: object = {}) => ({
    recurringEvent: true,
    timezone: 'UTC',
    scheduled_start: at(-startedHoursAgo - 14 * 24),
    duration_minutes: 60,
    ...more,
  })
  // In hours, like the arguments of `at`. `series(WEEK - 1)` therefore has its next occurrence one
  // hour ahead.
  const WEEK = 7 * 24
  const live = { status: 'live' }

  // A run belongs to an occurrence if it began at most six hours before it. With the next one an
  // hour ahead, a start four hours ago is five hours early and counts; with the next one three
  // hours ahead, it is seven hours early and doesn't. An end time closes only occurrences that
  // began before it, so last week's end leaves today's untouched.
  it.each([
    ['runs by its time, but nobody opened it', series(0.5), 'published', -0.5],
    ['is over for this week', series(2), 'published', WEEK - 2],
    ['is live', series(0.5, { ...live, started_at: at(-0.4) }), 'live', -0.5],
    ['was opened five hours early', series(WEEK - 1, { ...live, started_at: at(-4) }), 'live', 1],
    [
      'was opened too early to belong to it',
      series(WEEK - 3, { ...live, started_at: at(-4) }),
      'published',
      3,
    ],
    ['says live without a start', series(0.5, live), 'published', -0.5],
    ['was ended before its time', series(0.5, { ended_at: at(-0.1) }), 'published', WEEK - 0.5],
    ['ended last week', series(0.5, { ended_at: at(-WEEK) }), 'published', -0.5],
  ])('%s', (_, event, status, startsInHours) => {
    // Both functions must tell the same story: the series is `live` exactly when its current
    // occurrence is.
    expect(normalizeEventStatus(event, NOW)).toBe(status)
    const start = NOW + startsInHours * 3_600_000
    const isLive = status === 'live'
    expect(nextRecurringOccurrence(event, NOW)).toEqual({
      exhausted: false,
      start,
      end: start + 3_600_000,
      live: isLive,
    })
  })

  it('ends with its last occurrence, which may be held early', () => {
    // The last day is today. The occurrence from 11:30 runs until 12:30, so the series is still
    // published; the one from 10:00 was over at 11:00 and none follows.
    const last = { recurrenceEndDate: at(0).slice(0, 10) }
    expect(normalizeEventStatus(series(0.5, last), NOW)).toBe('published')
    expect(normalizeEventStatus(series(2, last), NOW)).toBe('ended')
    expect(normalizeEventStatus(series(0.5, { ...last, status: 'ended', ended_at: at(-0.1) }), NOW)).toBe(
      'ended',
    )
  })

  // Each case spoils one field. An unreadable last day must not pass for a missing one, or the
  // series would run on without end.
  it.each([
    { recurringEvent: false },
    { frequency: 'yearly' },
    { scheduled_start: 'soon' },
    { duration_minutes: -5 },
    { recurrenceEndDate: '2025-02-31' },
    { endDate: 'never' },
  ])('is none with %j', (damage) => {
    expect(nextRecurringOccurrence(series(0.5, damage), NOW)).toBeNull()
  })
})

describe('what a page offers', () => {
  // Has no way in to the replay yet; cases add registration access or a share token.
  const ended = { status: 'ended', replay_status: 'ready' }
  const OPEN = { can_register: true, registration_message: '' }
  const closed = (registration_message: string) => ({ can_register: false, registration_message })

  // A closing time that has passed outweighs a stored `not_open`, and the unknown value `paused`
  // reads as open. Closed registration doesn't stop people from joining.
  it.each([
    [{}, { state: 'published', label: 'Published', can_join: true, registration_state: 'open', ...OPEN }],
    [
      { status: 'draft' },
      { label: 'Draft', can_join: false, ...closed('This event has not been published yet.') },
    ],
    [
      { registration_closes_at: at(-1), registration_state: 'not_open' },
      { state: 'registration_closed', can_join: true, ...closed('Registration for this event has closed.') },
    ],
    [{ registration_opens_at: at(1) }, closed('Registration for this event has not opened yet.')],
    [{ registration_state: 'closed' }, { state: 'registration_closed', registration_state: 'closed' }],
    [{ registration_state: 'closed', open_access: true }, { label: 'Not started' }],
    [{ registration_state: 'paused' }, { state: 'published', registration_state: 'open' }],
    [
      { status: 'published', page_unavailable: true, registration_not_required: true },
      { state: 'published', label: 'Page unavailable', registration_state: 'published', can_join: false },
    ],
    [{ ...ended }, { state: 'ended', can_watch_replay: false, can_join: false, ...OPEN }],
    [
      { ...ended, replay_access: 'registration' },
      { state: 'replay', can_watch_replay: true, registration_state: 'open', ...OPEN },
    ],
    [
      { ...ended, replay_access: 'registration', replay_signup: false },
      {
        state: 'replay',
        registration_state: 'closed',
        ...closed('Replay access is for registered attendees.'),
      },
    ],
    [
      { ...ended, replayShareToken: 'abc', replay_available_until: at(-1) },
      { state: 'ended', can_watch_replay: false, ...closed('The replay is no longer available.') },
    ],
  ])('%j', (event, expected) => {
    expect(computeEventPageState(event, NOW)).toMatchObject(expected)
  })
})

// Without a planned end, it is start plus duration: 1.5 hours ago plus 120 minutes is still ahead,
// but plus the default 60 minutes is past.
it.each([
  [{ scheduled_end: at(-1) }, true],
  [{ scheduled_end: at(-1), status: 'live' }, false],
  [{ scheduled_end: at(-1), status: 'draft' }, false],
  [{ date_time_start: at(-1.5), duration: 120 }, false],
  [{ date_time_start: at(-1.5) }, true],
  [{}, false],
])('%j is past its planned end: %s', (event, expected) => {
  expect(isPastScheduledEnd(event, NOW)).toBe(expected)
})

// The series has the same past start as the first case, but next week's date follows, so it
// doesn't count as never started.
it.each([
  [{ scheduled_start: at(-2) }, true],
  [{ scheduled_start: at(-0.5) }, false],
  [{ scheduled_start: at(-2), status: 'live' }, false],
  [{ scheduled_start: at(-2), ended_at: at(-1) }, false],
  [{ scheduled_start: at(-2), status: 'cancelled' }, false],
  [{ scheduled_start: at(-2), recurringEvent: true, timezone: 'UTC' }, false],
])('%j was never started: %s', (event, expected) => {
  expect(wasNeverStarted({ status: 'scheduled', ...event }, NOW)).toBe(expected)
})
