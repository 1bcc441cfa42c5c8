/*
 * Tests the form's time arithmetic, its check for faults, and saving against a fake API. The
 * saving tests build a form, pass it to saveNewEvent and then examine the requests that the fake
 * has collected, because the order and content of those requests are what matters. New events are
 * followed through failures and repeated tries; edits are checked for sending no more than one
 * change.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { destinationAt } from '@/dashboard/schedule/streaming/streamDestinations'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { eventToForm, newEventDefaults, type NewEventFormState, zonedTimeToInstant } from './eventFormState'
import { findEventFault, saveNewEvent, type SaveOptions } from './saveNewEvent'

// Stubbed globals would otherwise last into the next test.
afterEach(() => vi.unstubAllGlobals())

const ID = 'e'.repeat(24)
const ignore = () => {}
/**
 * Passes the request straight on, as for an event that still exists, so that changeEvent works
 * with whatever the fake answers to its GET.
 */
const find: SaveOptions['find'] = (_, request) => request

// Sydney is eleven hours ahead in January. 21:00 UTC is 08:00 on the 5th there, so nine is still
// to come; 22:00 UTC is exactly 09:00, which no longer counts, and the 6th is proposed.
it.each([
  ['21:00', '2027-01-05'],
  ['22:00', '2027-01-06'],
])("proposes the next nine o'clock in the form's zone: at %s UTC that of %s", (time, date) => {
  expect(newEventDefaults('Australia/Sydney', Date.parse(`2027-01-04T${time}:00Z`)).date).toBe(date)
})

// The first two rows are winter and summer time. On 14 March 02:30 is skipped in New York and is
// read with the winter offset, as 07:30 UTC. The last two times occur twice: in New York the
// earlier instant is expected, in London the later one.
it.each([
  ['2027-01-05', '09:00', 'America/New_York', '14:00'],
  ['2027-07-05', '09:00', 'America/New_York', '13:00'],
  ['2027-03-14', '02:30', 'America/New_York', '07:30'],
  ['2027-11-07', '01:30', 'America/New_York', '05:30'],
  ['2027-10-31', '01:30', 'Europe/London', '01:30'],
])('reads %s %s in %s as %s UTC', (date, time, zone, expected) => {
  expect(zonedTimeToInstant(date, time, zone).toISOString()).toBe(`${date}T${expected}:00.000Z`)
})

// Noon UTC is 13:00 in Madrid in January. A start at that very minute counts as passed, one minute
// later does not, and an edit is not held to the rule at all.
it.each([
  ['a new event later today', '13:01', true, undefined],
  ['a new event at a time that has passed', '13:00', true, 'Start date and time must be in the future.'],
  ['an edit of an event that has begun', '09:00', false, undefined],
])('lets nobody plan into the past: %s', (_, start_time, isNew, message) => {
  const form = { ...newEventDefaults('Europe/Madrid'), name: 'Show', date: '2027-01-05', start_time }
  expect(findEventFault(form, { isNew }, Date.parse('2027-01-05T12:00Z'))?.message).toBe(message)
})

it('makes neither a destination nor the event twice when saving is tried again', async () => {
  // Each name in this set fails once: delete returns true only while the name is still there, so
  // the next request with it succeeds.
  const failing = new Set(['second', 'rule'])
  const sent = fakeApi({
    'POST /streaming/destinations': ({ body }) => {
      const { streamKey } = body as { streamKey: string }
      return failing.delete(streamKey) ? refusal(400) : { destination: { id: streamKey.slice(0, 1) } }
    },
    'POST /entities/recurring-event-rule': () => (failing.delete('rule') ? refusal(400) : {}),
    '*': () => ({ id: ID }),
  })
  const stream_destinations = ['first', 'second'].map((stream_key) => ({
    ...destinationAt('youtube'),
    stream_key,
    stream_key_masked: '',
  }))
  // Reassigned by onDestinations, as a real form would take over the saved destinations before the
  // next try.
  let form: NewEventFormState = {
    ...newEventDefaults('Europe/Madrid'),
    name: 'Show',
    event_type: 'live_stream',
    capacity_total: '9',
    is_recurring: true,
    stream_destinations,
  }
  // Changed between tries: onCreated fills created, and that makes the third try update the event
  // instead of creating another.
  const options: SaveOptions = {
    event: null,
    created: null,
    user: { email: 'h@x.io' },
    find,
    onCreated: (created) => (options.created = created),
    onDestinations: (saved) => (form = { ...form, stream_destinations: saved }),
  }
  // The first try stops at the second destination, before any event exists. The second try posts
  // that destination again, creates the event and fails at the rule. The third one updates the
  // event and stores the rule.
  await expect(saveNewEvent(form, options)).rejects.toThrow('400')
  await expect(saveNewEvent(form, options)).rejects.toThrow(Error)
  await saveNewEvent(form, options)

  const posted = (path: string) =>
    sent.filter((request) => request.method === 'POST' && request.path === path).map(({ body }) => body)
  expect(posted('/streaming/destinations')).toMatchObject([
    { streamKey: 'first' },
    { streamKey: 'second' },
    { streamKey: 'second' },
  ])
  // A single event was created. The nine seats that were typed are dropped, because a live stream
  // has no seat limit.
  expect(posted('/entities/event')).toMatchObject([
    { capacity_total: null, settings: { stream_destination_ids: ['f', 's'] } },
  ])
  // The stream keys must not leak into the event's record, which refers to its destinations by id.
  expect(JSON.stringify(posted('/entities/event'))).not.toMatch(/first|second/)
  // The mail is not awaited by saveNewEvent, so it may go out after the save has returned. There
  // is one only, as both failed tries ended before that step.
  await vi.waitFor(() =>
    expect(posted('/integrations/send-email')).toMatchObject([{ subject: 'Event Scheduled: Show' }]),
  )
})

it("saves only what was edited of an event: what a colleague has changed meanwhile stays, as do the server's own fields", async () => {
  const event = {
    id: ID,
    name: 'Tour',
    date_time_start: '2027-01-05T14:00:00Z',
    timezone: 'UTC',
    duration_minutes: 45,
    capacity_total: 20,
    settings: { agenda: 1, preferred_layout_type: 'gone' },
  }
  // The colleague's version has a later start and other settings. Only the name differs between
  // the opened event and the form, so everything else has to come from here.
  const newest = { ...event, date_time_start: '2027-01-07T16:00:00Z', settings: { agenda: 2 } }
  const sent = fakeApi({ '*': () => newest })
  await saveNewEvent(
    { ...eventToForm(event), name: 'Grand tour', is_recurring: true },
    { event, created: null, user: null, find, onCreated: ignore, onDestinations: ignore },
  )
  const changes = sent.filter(({ method }) => method !== 'GET')
  // The array must match in length too: one PUT and nothing more, so that an edit stores no
  // recurrence rule even with is_recurring set.
  expect(changes).toMatchObject([
    {
      method: 'PUT',
      body: {
        name: 'Grand tour',
        date_time_start: '2027-01-07T16:00:00.000Z',
        duration_minutes: 45,
        capacity_total: 20,
        layout_type: 'standard',
        settings: { agenda: 2 },
      },
    },
  ])
  expect(JSON.stringify(changes[0]?.body)).not.toMatch(/status|remaining/i)
})

it('keeps a template that was chosen in the campaign wizard', async () => {
  const event = {
    id: ID,
    name: 'Tour',
    date_time_start: '2027-01-05T14:00:00Z',
    layout_type: 'editorial_event',
  }
  const sent = fakeApi({ '*': () => event })
  const options = { event, created: null, user: null, find, onCreated: ignore, onDestinations: ignore }
  await saveNewEvent({ ...eventToForm(event), name: 'Grand tour' }, options)
  // The last request is the update; the GET for the newest version comes before it.
  expect(sent.at(-1)?.body).toMatchObject({ name: 'Grand tour', layout_type: 'editorial_event' })
})

it("leaves the workspace's destinations alone when an event that streams to them is edited", async () => {
  const destination = { destinationId: 'd', provider: 'custom', label: 'Church', rtmp_url: 'rtmp://old' }
  const event = {
    id: ID,
    name: 'Mass',
    event_type: 'live_stream',
    date_time_start: '2027-01-05T14:00:00Z',
    settings: { stream_destinations: [destination] },
  }
  const sent = fakeApi({ '*': () => event })
  const options = { event, created: null, user: null, find, onCreated: ignore, onDestinations: ignore }
  await saveNewEvent({ ...eventToForm(event), name: 'Sunday mass' }, options)
  // The form still holds the destination as it was opened, so the event's own update is the only
  // change sent and the old address is not written back to the workspace.
  expect(sent.filter(({ method }) => method !== 'GET')).toMatchObject([
    { path: `/entities/event/${ID}`, body: { settings: { stream_destinations: [destination] } } },
  ])
})
