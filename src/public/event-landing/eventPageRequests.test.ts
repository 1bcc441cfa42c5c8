// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { computeLandingEventState } from '../model/landing/landingState'
import { LINKED_SESSION_KEY, loadEventLandingPage } from './eventPageRequests'

// The tests set the date without turning on fake timers; this call gives the real date back.
afterEach(() => vi.useRealTimers())

/**
 * Has the 24 hex digits that make the loader look for an event record. The id "s" doesn't, so it
 * is asked as a webinar straight away.
 */
const ID = 'a'.repeat(24)
const series = { recurringEvent: true, frequency: 'weekly', timezone: 'Europe/Paris' }

// The series meets on Mondays at 10:00 in Paris, which is 09:00 UTC on 1 March. Paris changes to
// summer time on 28 March 2027, so the meeting of 29 March is at 08:00 UTC. This shows that the
// series keeps its local time, not its UTC time.
it.each([
  ['announces the next meeting once its own is past', '2027-03-01T09:00:00.000Z', '2027-03-29T08:00:00.000Z'],
  ['keeps a later day that the host has chosen', '2027-04-05T08:00:00.000Z', '2027-04-05T08:00:00.000Z'],
])('the page of a series %s', async (_, own, shown) => {
  vi.setSystemTime('2027-03-24T12:00:00Z')
  const session = { id: 's', status: 'published', scheduled_start: '2027-03-01T09:00:00.000Z', ...series }
  fakeApi({
    [`GET /entities/event/${ID}`]: () => ({ id: ID, status: 'scheduled', date_time_start: own }),
    [`GET /auth/webinar/${ID}/public`]: () => ({
      webinar: { status: 'published', registration_target_id: 's' },
    }),
    'GET /auth/webinar/s/public': () => ({ webinar: session }),
  })
  // Each test takes a new QueryClient, since a shared one could answer with the session that
  // another test has cached.
  expect((await loadEventLandingPage(ID, new QueryClient())).date_time_start).toBe(shown)
})

it('a series without a page of its own awaits its next meeting after the end of the last', async () => {
  vi.setSystemTime('2027-03-24T12:00:00Z')
  // The first start is three weeks past and the last meeting ended two days before the set date,
  // yet the weekly series has to count as upcoming.
  const [scheduled_start, ended_at] = ['2027-03-01T09:00:00.000Z', '2027-03-22T09:00:00.000Z']
  const webinar = { id: 's', status: 'published', scheduled_start, ended_at, ...series }
  fakeApi({ 'GET /auth/webinar/s/public': () => ({ webinar }) })
  const page = await loadEventLandingPage('s', new QueryClient())
  expect(computeLandingEventState(page)).toMatchObject({ is_ended: false, is_upcoming: true })
})

it('has the questions of its session, or is not shown yet', async () => {
  const session = { id: 's', registration_fields: [{ id: 'team' }], sms_reminders_offered: true }
  // One answer for each read of the session: a refusal while nothing is cached, a success, and a
  // refusal when a known session can stand in.
  const answers = [refusal(503), { webinar: session }, refusal(503)]
  fakeApi({
    [`GET /entities/event/${ID}`]: () => ({ id: ID, status: 'scheduled' }),
    [`GET /auth/webinar/${ID}/public`]: () => ({
      webinar: { status: 'published', registration_target_id: 's' },
    }),
    'GET /auth/webinar/s/public': () => answers.shift() ?? null,
  })
  const cache = new QueryClient()
  const load = () => loadEventLandingPage(ID, cache)
  await expect(load()).rejects.toMatchObject({ status: 503 })
  const asked = { custom_registration_fields: [{ id: 'team' }], sms_reminders_offered: true }
  expect(await load()).toMatchObject(asked)
  // Without this, the third load would take the session from the cache, still fresh for a minute,
  // and never meet the second refusal.
  await cache.invalidateQueries({ queryKey: LINKED_SESSION_KEY })
  expect(await load(), 'as it was last known').toMatchObject(asked)
})

it('a campaign without seats left is full, whatever its session has, and as long as that is', async () => {
  const session = { id: 's', status: 'published', duration_minutes: 90, waitlist_enabled: true }
  fakeApi({
    [`GET /entities/event/${ID}`]: () => ({ id: ID, status: 'scheduled', capacity_remaining: 0 }),
    [`GET /auth/webinar/${ID}/public`]: () => ({
      webinar: { status: 'published', registration_target_id: 's' },
    }),
    'GET /auth/webinar/s/public': () => ({ webinar: session }),
  })
  // The page's own 0 seats make it full although the session reports no such limit, and that also
  // withdraws the session's waitlist. The page has no duration, so the session's 90 minutes are
  // used.
  expect(await loadEventLandingPage(ID, new QueryClient())).toMatchObject({
    no_seat_left: true,
    waitlist_enabled: false,
    duration_minutes: 90,
  })
})

it('announces nothing on a page that has been closed', async () => {
  // The record does arrive, but page_unavailable turns it into the same 404 as a missing one.
  const webinar = { id: 's', status: 'draft', page_unavailable: true }
  fakeApi({ 'GET /auth/webinar/s/public': () => ({ webinar }) })
  await expect(loadEventLandingPage('s', new QueryClient())).rejects.toMatchObject({ status: 404 })
})
