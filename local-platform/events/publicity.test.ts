/*
 * Checks over HTTP what somebody without a token can learn about a planned session, and when an
 * email address can be registered for it. One platform, started from a seed, serves the tests in
 * turn, so records and mail from one test are still there in the next, and each test registers its
 * own addresses. Sessions and pages are created with a signed-in user's token, while registrations
 * are sent without one, as a stranger would.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { readMessages } from '../testMailbox'
import { ROOMS } from '../workspace/rooms/roomRecord'

let platform: TestPlatform
/**
 * Empty until `beforeAll` has signed everyone in. The keys are also the names that `plan` and
 * `ask` accept as `by`.
 */
const tokens = { host: '', dorian: '', klara: '' }
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  tokens.host = await platform.signIn()
  tokens.dorian = await platform.signIn('dorian@example.com')
  tokens.klara = await platform.signIn('klara@example.com')
})
afterAll(() => platform.stop())

/**
 * Serves as both title and description, so one search for "Pia" finds a leak of either.
 */
const SECRET = 'Test result of Pia'
/**
 * 24 hours ahead (86,400,000 ms), fixed once at load so that a page and its meeting can be given
 * exactly the same start.
 */
const scheduled_start = new Date(Date.now() + 86_400_000).toISOString()

/**
 * `fields` is spread last and so overrides the defaults: with `{ title: 'Open day' }` the title
 * changes, but the description is still `SECRET`.
 */
async function plan(by: keyof typeof tokens, fields: object): Promise<string> {
  const body = { title: SECRET, description: SECRET, scheduled_start, ...fields }
  return (await platform.call('POST', '/api/entities/scheduled-meeting', { token: tokens[by], body })).body.id
}

/**
 * Passing a body makes this a POST, leaving it out a GET. The status is dropped, so tests that
 * check it use `platform.call`.
 */
const ask = async (by: keyof typeof tokens, path: string, body?: object) =>
  (await platform.call(body ? 'POST' : 'GET', `/api/entities${path}`, { token: tokens[by], body })).body

const visitRoom = () => platform.records.of(ROOMS).find({ roomPermalink: 'riverside' })?.id

const register = (meetingId: string, email: string) =>
  platform.call('POST', '/api/auth/pre-register', { body: { meetingId, email, firstName: 'Mal' } })

// The third column holds functions because the table is built at load, before `beforeAll` has set
// the `platform` that `visitRoom` reads.
it.each([
  ['a patient’s visit', 'dorian', () => ({ room_id: visitRoom() })],
  [
    'a visit that asks for registration',
    'dorian',
    () => ({ room_id: visitRoom(), require_registration: true }),
  ],
  ['a meeting for invited people', 'host', () => ({ session_type: 'meeting' })],
  ['a draft', 'host', () => ({ session_type: 'webinar', status: 'draft' })],
] as const)('tells strangers nothing of %s, and refuses registrations', async (_, planner, fieldsOf) => {
  const id = await plan(planner, fieldsOf())
  const path = `/api/auth/webinar/${id}/public`
  for (const address of [path, `${path}?state_only=true`]) {
    const { status, body } = await platform.call('GET', address)
    expect(status).toBe(200)
    // Searching the serialized body also covers nested fields. The field names are banned too, so
    // even an empty description would fail.
    expect(JSON.stringify(body)).not.toMatch(/Pia|scheduled_start|description/)
    // The planner does get the text from the same address, which shows that the check above
    // doesn't pass merely because the session is missing.
    const own = await platform.call('GET', address, { token: tokens[planner] })
    expect(JSON.stringify(own.body)).toContain(SECRET)
  }
  // The id keeps the address unique to this row, so mail from another row can't affect the empty
  // mailbox expected below.
  const email = `mal-${id}@example.com`
  expect((await register(id, email)).status).toBeGreaterThanOrEqual(400)
  expect(await readMessages(platform, email)).toEqual([])
  for (const address of [
    '/api/meeting/next-session?roomKey=riverside',
    '/api/webinar-viewer/riverside/status',
    '/api/auth/webinars/public/upcoming?limit=50',
  ])
    expect(JSON.stringify((await platform.call('GET', address)).body)).not.toContain(id)
})

it("mails a patient the link to their visit, and ignores the form's setting for registration", async () => {
  const invitees = [{ email: 'pia@example.com' }]
  const id = await plan('dorian', { room_id: visitRoom(), require_registration: true, invitees })
  const [mail] = await readMessages(platform, 'pia@example.com')
  expect(mail?.text).toContain('#visitInvite=')
  const shown = await ask('dorian', `/scheduled-meeting/${id}`)
  expect(readWebinarSetting(shown, 'require_registration')).toBe(false)
})

it("accepts registrations for a clinic's class that has its own page", async () => {
  const event = { name: 'Yoga', event_type: 'meeting', status: 'scheduled', require_registration: true }
  const page = await ask('klara', '/event', { ...event, date_time_start: scheduled_start })
  expect((await register(page.id, 'yuri@example.com')).body).toMatchObject({ registered: true })
  const [mail] = await readMessages(platform, 'yuri@example.com')
  expect(mail?.text).toContain('/Studio?')
})

it('accepts registrations for a meeting once the host has published a page for it', async () => {
  const linked_meeting_id = await plan('host', { title: 'Open day', session_type: 'meeting' })
  expect((await register(linked_meeting_id, 'ann@example.com')).status).toBe(404)
  const body = { status: 'published', name: 'Open day', linked_meeting_id }
  await platform.call('POST', '/api/entities/event', { token: tokens.host, body })
  expect((await register(linked_meeting_id, 'ann@example.com')).body.registered).toBe(true)
})

it('keeps the page of an earlier version, which only names the room, for its meeting when that moves', async () => {
  const { id: room_id } = await ask('host', '/event-folder', { name: 'Hall' })
  const id = await plan('host', { title: 'Open day', session_type: 'meeting', room_id })
  const page = { status: 'published', name: 'Open day', date_time_start: scheduled_start }
  // The link holds the room's id, not the meeting's, so the registration below has to reach this
  // page through the room.
  await ask('host', '/event', { ...page, linked_meeting_id: room_id })
  expect((await register(id, 'bea@example.com')).body.registered).toBe(true)
  // One hour later (3,600,000 ms), so the meeting no longer starts at the time the page was posted
  // with. The second registration uses a new address, so an existing entry can't answer for it.
  const body = { scheduled_start: new Date(Date.parse(scheduled_start) + 3_600_000).toISOString() }
  await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token: tokens.host, body })
  expect((await register(id, 'cyd@example.com')).body.registered).toBe(true)
})
