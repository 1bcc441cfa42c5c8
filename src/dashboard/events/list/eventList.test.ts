/*
 * Pins how groupEventList folds series, replaces a linked webinar by its page and sorts entries
 * into groups, then how the landing status and the edit path are chosen. The moment is passed in
 * as NOW, so no clock is faked and each date below counts from noon on 10 March.
 */
import { expect, it } from 'vitest'
import { eventEditPath, eventLandingStatus, type EventListEntry, groupEventList } from './eventList'

const NOW = Date.parse('2027-03-10T12:00:00Z')
/**
 * The day is inserted without padding, so it needs two digits to give a valid ISO date. Day 10
 * starts three hours before NOW.
 */
const on = (day: number) => `2027-03-${day}T09:00:00Z`
/**
 * The empty default turns a missing entry into a failed comparison instead of a thrown error.
 */
const idsOf = (entries: readonly EventListEntry[] = []) => entries.map(({ id }) => id)

it('lists a series by its next event, and a webinar with a page only once', () => {
  const session = (id: string, day: number, status = 'scheduled') => ({
    id,
    status,
    session_type: 'webinar',
    scheduled_start: on(day),
  })
  const page = (id: string, day: number, more: object) => ({
    id,
    status: 'scheduled',
    date_time_start: on(day),
    ...more,
  })
  const { upcoming, past } = groupEventList(
    [
      page('third', 24, { recurring_rule_id: 'r' }),
      page('first', 10, { recurring_rule_id: 'r', linked_meeting_id: 'over' }),
      page('second', 17, { recurring_rule_id: 'r' }),
      page('taken-back', 20, { status: 'cancelled' }),
    ],
    [
      session('over', 10, 'completed'),
      session('alone', 12),
      { ...session('meeting', 13), session_type: 'meeting' },
    ],
    NOW,
  )
  // "first" ended with its session "over", so "second" on the 17th heads the series and sorts
  // after "alone" on the 12th. "over" is covered by its page, and "meeting" is no webinar.
  expect(idsOf(upcoming)).toEqual(['alone', 'second'])
  expect(idsOf(upcoming[1]?.occurrences)).toEqual(['first', 'third'])
  expect(idsOf(past)).toEqual(['taken-back'])
})

it('counts an event that nobody held as past, unless it goes on', () => {
  // The plan ends at 10:00, two hours before NOW. With 240 minutes it ends at 13:00, so
  // "running-late" is still ahead.
  const missed = { status: 'scheduled', date_time_start: on(10), duration_minutes: 60 }
  const weekly = { id: 'weekly', recurringEvent: true, scheduled_start: on(17), status: 'scheduled' }
  const { upcoming, past } = groupEventList(
    [
      { ...missed, id: 'alone' },
      { ...missed, id: 'running-late', duration_minutes: 240 },
      { ...missed, id: 'on-demand', format: 'evergreen' },
      { ...missed, id: 'recorded', format: 'evergreen', linked_meeting_id: 'held' },
      { ...missed, id: 'of-series', linked_meeting_id: 'weekly' },
      { ...missed, id: 'first', recurring_rule_id: 'r' },
      { ...missed, id: 'second', recurring_rule_id: 'r', date_time_start: on(17) },
    ],
    [weekly, { id: 'held', scheduled_start: on(10), status: 'completed' }],
    NOW,
  )
  // "first" was missed as well, but it is folded under "second" and gets no entry of its own.
  expect(idsOf(past)).toEqual(['alone'])
  expect(upcoming.find(({ id }) => id === 'of-series')?.startTime).toBe(Date.parse(on(17)))
  expect(idsOf(upcoming).toSorted()).toEqual(['of-series', 'on-demand', 'recorded', 'running-late', 'second'])
})

it('gives the planned length only with the planned start', () => {
  const planned = {
    session_type: 'webinar',
    scheduled_start: on(10),
    duration_minutes: 60,
    status: 'completed',
  }
  const startedAt = Date.parse(on(10)) - 30 * 60_000
  const early = { started_at: startedAt, ended_at: startedAt + 10 * 60_000 }
  // Ends after 50 minutes, yet the entry below keeps the planned 60.
  const onTime = { started_at: on(10), ended_at: '2027-03-10T09:50:00Z' }
  const { past } = groupEventList(
    [],
    [
      { ...planned, ...early, id: 'early' },
      { ...planned, ...onTime, id: 'on-time' },
    ],
    NOW,
  )
  // Past entries come latest first: 09:00 before 08:30.
  expect(past.map(({ id, startTime, minutes }) => [id, startTime, minutes])).toEqual([
    ['on-time', Date.parse(on(10)), 60],
    ['early', startedAt, 0],
  ])
})

// The last row shows that page_status wins over status.
it.each([
  [{ status: 'published' }, 'not_configured'],
  [{ registration_enabled: false, linked_meeting_id: 's' }, 'not_configured'],
  [{ linked_meeting_id: 's', status: 'scheduled' }, 'published'],
  [{ landingPageSlug: 'evergreen-training', status: 'published' }, 'published'],
  [{ registrationEnabled: true, page_status: 'draft', status: 'live' }, 'draft'],
])('says of the page %j: %s', (event, expected) => expect(eventLandingStatus(event)).toBe(expected))

it.each([
  [{ linked_meeting_id: 's' }, '/NewEvent?edit=e'],
  [{ landingPageSlug: 'launch-week', format: 'evergreen' }, '/Dashboard?tab=event-landing&edit=e'],
])('edits the event %j at %s', (raw, path) => expect(eventEditPath({ id: 'e', raw })).toBe(path))
