/*
 * Runs a whole test platform and checks its workspace rules through the HTTP API: accounts, rooms
 * and their addresses, roles, quick rooms, presets and notifications. Requests go through one
 * helper that signs a seeded person in on first use and reuses the token afterwards; a few go out
 * without a token. The tests share a single platform and its records, so what one test leaves
 * behind is there for the next. That is why several delete what they made, and why their order
 * matters to those that expect exact lists.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { USERS } from '../accounts/users/users'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { ROOMS } from './rooms/roomRecord'

let platform: TestPlatform
/**
 * Maps a first name to its token, so that each person signs in at their first request and later
 * tests reuse the session.
 */
const tokens = new Map<string, string>()

// The void makes the hook resolve to undefined, because Vitest would run a returned function as a
// cleanup.
beforeAll(async () => void (platform = await startTestPlatform({ seed: 'checks' })))
afterAll(() => platform.stop())

/** Asks as the seeded person with this first name. */
async function ask(person: string, method: string, path: string, body?: object) {
  const token = tokens.get(person) ?? (await platform.signIn(`${person}@example.com`))
  tokens.set(person, token)
  return platform.call(method, `/api${path}`, { token, body })
}

const listRooms = async (person: string): Promise<{ id: string; name: string }[]> =>
  (await ask(person, 'GET', '/rooms')).body.data
/**
 * Rooms are looked up as the host sees them, so the path must be taken while the room still
 * exists; for an unknown name it ends in "undefined".
 */
const roomPath = async (name: string) =>
  `/rooms/${(await listRooms('host')).find((room) => room.name === name)?.id}`

// The email sent as owner_email comes back as contact_email, while the owner stays the host. The
// company name was not sent and keeps its seeded value.
test('a contact address never changes who owns the workspace', async () => {
  const saved = await ask('host', 'PUT', '/team/account', {
    owner_email: 'cole@example.com',
    timezone: 'Asia/Tokyo',
  })
  expect(saved.body.data).toMatchObject({
    owner_email: 'host@example.com',
    contact_email: 'cole@example.com',
    company_name: 'Lumen Labs',
    timezone: 'Asia/Tokyo',
  })
  expect((await ask('cole', 'GET', '/team/account')).body.data.owner_email).toBe('host@example.com')
  expect((await ask('ada', 'PUT', '/team/account', { company_name: 'Mine' })).status).toBe(403)
  // Nora may read the account, but the owner's email reaches her as an empty text.
  expect((await ask('nora', 'GET', '/team/account')).body.data.owner_email).toBe('')
})

test('the owner’s name follows a new name of their account, unless they have given another one', async () => {
  const rename = async (name: string) => {
    await ask('other', 'PATCH', '/auth/profile', { name })
    return (await ask('other', 'GET', '/team/account')).body.data.owner_name
  }
  await rename('Olga')
  // Giving the very name the account already has doesn't count as another name, so the next rename
  // still carries over. "Dr. Brandt" differs from "Olga Brandt" and therefore stays.
  await ask('other', 'PUT', '/team/account', { owner_name: 'Olga' })
  expect(await rename('Olga Brandt')).toBe('Olga Brandt')
  await ask('other', 'PUT', '/team/account', { owner_name: 'Dr. Brandt' })
  expect(await rename('Olga')).toBe('Dr. Brandt')
})

test('people from outside read who has invited them to a room, and the team isn’t invited to its own', async () => {
  // The default only serves an empty list; Cole is expected to have a room here.
  const [{ id } = { id: '' }] = await listRooms('cole')
  await ask('host', 'POST', `/rooms/${id}/cohost-invites`, { email: 'other@example.com' })
  const seenBy = async (person: string) => (await listRooms(person)).find((room) => room.id === id)
  expect(await seenBy('other')).toMatchObject({ roomAccess: { invitedBy: expect.stringMatching(/./) } })
  expect(await seenBy('cole')).not.toHaveProperty('roomAccess.invitedBy')
  // Takes the invitation back, since a later test expects this person to see no rooms at all.
  await ask('host', 'DELETE', `/rooms/${id}/cohost-invites/other@example.com`)
})

test('a new room has its address and its password at once, and an update keeps what it does not name', async () => {
  const created = await ask('host', 'POST', '/rooms', {
    roomName: 'Dashboard',
    roomType: 'Sales Room',
    requirePassword: true,
    password: 'tulip garden',
    waitingRoom: true,
  })
  const { id } = created.body.data
  // The empty password must not clear the stored one: has_password stays true, and the door check
  // below still accepts "tulip garden". The waiting room isn't named here and stays on.
  const updated = await ask('host', 'POST', `/rooms/${id}`, {
    description: 'New',
    password: '',
    default_template_id: null,
  })
  expect(updated.body.data).toMatchObject({
    roomPermalink: 'dashboard-2',
    roomType: 'sales_room',
    description: 'New',
    waitingRoom: true,
    has_password: true,
  })
  // Neither the password nor a trace of its scrypt hash may appear in an answer, not even in the
  // one to the host who set it.
  expect(JSON.stringify([created.body, updated.body])).not.toMatch(/tulip|scrypt/)
  // Sent without a token, as a guest at the door would.
  const door = await platform.call('POST', '/api/element/verify-room-password', {
    body: { name: 'dashboard-2', password: 'tulip garden' },
  })
  expect(door.body.valid).toBe(true)
})

// The second case shows that names are compared without regard to case or repeated blanks: "team
// STANDUP" collides with "Team Standup". An address can be refused even if the address book has no
// such segment, as with "billing".
test.each([
  [{ roomName: ' ' }, 'ROOM_NAME_REQUIRED'],
  [{ roomName: 'team  STANDUP' }, 'ROOM_NAME_TAKEN'],
  [{ roomName: 'A', roomPermalink: 'DEMO' }, 'ROOM_URL_TAKEN'],
  [{ roomName: 'A', roomPermalink: 'login' }, 'ROOM_URL_TAKEN'],
  [{ roomName: 'A', roomPermalink: 'billing' }, 'ROOM_URL_TAKEN'],
  [{ roomName: 'A', roomPermalink: 'halvo-refunds' }, 'ROOM_URL_TAKEN'],
  [{ roomName: 'A', requirePassword: true }, 'ROOM_PASSWORD_REQUIRED'],
])('the room %j is refused as %s', async (room, code) => {
  expect((await ask('host', 'POST', '/rooms', room)).body.code).toBe(code)
})

test.each([
  ['Billing', 'billing-2'],
  ['Download', 'download-2'],
  ['Halvo Security', 'room'],
])('no link opens the room "%s" as if it were the platform’s own page', async (roomName, address) => {
  // No address is asked for, so the platform derives one from the name: "Billing" gives
  // "billing-2", while "Halvo Security" gives just "room".
  const { id, roomPermalink } = (await ask('other', 'POST', '/rooms', { roomName })).body.data
  expect(roomPermalink).toBe(address)
  const open = (name: string) =>
    ask('host', 'GET', `/element/meeting-by-name?name=${encodeURIComponent(name)}`)
  expect((await open(roomPermalink)).status).toBe(200)
  // A link may also hold a room's name, but here that name reads like a page of the platform, so
  // only the derived address opens the room.
  expect((await open(roomName)).body.code).toBe('ROOM_NOT_FOUND')
  await ask('other', 'DELETE', `/rooms/${id}`)
})

test('links to an address that a room has given up open no other workspace', async () => {
  // Without a name of its own the room is called like its address, which matters below: after the
  // address changes, the name still reads "our-talks".
  const take = (person: string, roomPermalink: string, roomName = roomPermalink) =>
    ask(person, 'POST', '/rooms', { roomName, roomPermalink })
  const { id } = (await take('host', 'our-talks')).body.data
  const open = (name: string) => ask('host', 'GET', `/element/meeting-by-name?name=${name}`)
  expect((await open('Our-Talks')).status).toBe(200)
  await ask('host', 'POST', `/rooms/${id}`, { roomPermalink: 'our-shows' })
  expect((await open('our-talks')).body.code, 'also while the room is called so').toBe('ROOM_NOT_FOUND')
  // The address has been free since the update, yet it stays closed to another workspace. The same
  // holds below for "our-shows" after the room is deleted.
  expect((await take('other', 'our-talks')).body.code).toBe('ROOM_URL_TAKEN')
  await ask('host', 'DELETE', `/rooms/${id}`)
  expect((await take('other', 'our-shows')).body.code).toBe('ROOM_URL_TAKEN')
  // A link may also hold a room's name.
  const namesake = (await take('other', 'their-shows', 'Our-Shows')).body.data
  expect((await open('our-shows')).body.code).toBe('ROOM_NOT_FOUND')
  // Names the other workspace's room after the id of the deleted room, as old links may hold an id
  // too.
  await ask('other', 'POST', `/rooms/${namesake.id}`, { roomName: id })
  expect((await open(id)).body.code).toBe('ROOM_NOT_FOUND')
  await ask('other', 'DELETE', `/rooms/${namesake.id}`)
  // The workspace that gave the address up may take it again.
  expect((await take('host', 'our-talks')).status).toBe(200)
})

test('events under the address of a room stay with that room, whoever gets the address next', async () => {
  const take = (roomName: string) => ask('host', 'POST', '/rooms', { roomName, roomPermalink: 'town-hall' })
  const first = (await take('Town hall')).body.data
  // The session names its room by address. The platform must turn that into the room's id when
  // saving, or the session would move to the second room once that one is "town-hall".
  const session = { title: 'Salaries', room_id: 'town-hall', scheduled_start: '2037-03-02T14:00:00Z' }
  const { id } = (await ask('host', 'POST', '/entities/scheduled-meeting', session)).body
  const page = { title: 'Salaries', linked_meeting_id: 'town-hall' }
  const { id: pageId } = (await ask('host', 'POST', '/entities/event', page)).body
  // Frees "town-hall", so that the second room can take it within the same workspace.
  await ask('host', 'POST', `/rooms/${first.id}`, { roomPermalink: 'old-hall' })
  const second = (await take('New hall')).body.data
  const read = async (path: string) => (await ask('host', 'GET', `/entities/${path}`)).body
  expect((await read(`scheduled-meeting/${id}`)).roomId).toBe(first.id)
  expect((await read(`event/${pageId}`)).linkedMeetingId).toBe(first.id)
  await ask('host', 'DELETE', `/rooms/${second.id}`)
  await ask('host', 'DELETE', `/entities/scheduled-meeting/${id}`)
})

test('colleagues see their own rooms and do what their role allows', async () => {
  expect((await listRooms('cole')).map(({ name }) => name)).toEqual(['Team Standup'])
  expect(await listRooms('other')).toEqual([])
  // Both paths are fetched before the table runs, because Sales Demos can't be found by name once
  // it is deleted.
  const [standup, sales] = [await roomPath('Team Standup'), await roomPath('Sales Demos')]
  // The replace keeps what follows the last slash, so "/rooms/42" becomes "42". The sessions found
  // are cancelled before the table expects the deletion to succeed.
  const planned = await ask('host', 'GET', `/entities/scheduled-meeting?room_id=${sales.replace(/.*\//, '')}`)
  for (const { id } of planned.body)
    await ask('host', 'PUT', `/entities/scheduled-meeting/${id}`, { status: 'cancelled' })
  // The rows run in order and build on each other: the last one gets 404 because the row before
  // deleted the room. A room that someone can't see answers 404, as for Rosa and the standup; one
  // they see but may not change answers 403.
  const tries: [person: string, method: string, path: string, status: number][] = [
    ['cole', 'POST', standup, 403],
    ['cole', 'POST', '/rooms', 403],
    ['nora', 'POST', '/rooms', 403],
    ['rosa', 'POST', standup, 404],
    ['rosa', 'POST', sales, 200],
    ['ada', 'DELETE', sales, 403],
    ['other', 'DELETE', sales, 404],
    ['host', 'DELETE', sales, 200],
    ['host', 'DELETE', sales, 404],
  ]
  for (const [person, method, path, status] of tries)
    expect((await ask(person, method, path, {})).status, `${person} ${method}`).toBe(status)
  expect((await ask('rosa', 'GET', '/team/me')).body.data.room_ids).toEqual([])
})

test('a quick room is made once, run by its maker, and found by its id alone', async () => {
  const create = () =>
    ask('cole', 'POST', '/entities/event-folder', { name: 'Quick Meeting', session_type: 'meeting' })
  // Both requests are under way together, so either may win; one must get 201 and the other 409,
  // in any order.
  const answers = await Promise.all([create(), create()])
  expect(answers.map(({ status }) => status)).toEqual(expect.arrayContaining([201, 409]))
  // Splits the id from the rest, so that the maker's own view can be checked for having no
  // makerName, which the host's view does carry.
  const [{ id, ...own }] = (await ask('cole', 'GET', '/entities/event-folder')).body
  const ofHost = (await ask('host', 'GET', '/entities/event-folder')).body as { id: string }[]
  expect(ofHost.find((room) => room.id === id)).toMatchObject({ makerName: 'Cole Cohost' })
  expect(own).not.toHaveProperty('makerName')
  expect((await ask('cole', 'GET', `/element/meeting-by-name?name=${id}`)).body.meeting.role).toBe('cohost')
  expect((await platform.call('GET', '/api/element/meeting-by-name?name=Quick%20Meeting')).status).toBe(400)
})

test('any number of quick rooms is listed completely, and a little at a time', async () => {
  const { records } = platform
  const ownerId = records.of(USERS).find({ email: 'other@example.com' })!.id
  const room = { ownerId, roomPermalink: '', isStudioRoom: true } as const
  records.transaction(() => {
    // Writes to the records directly, in one transaction, instead of sending 1,200 requests.
    for (let name = 0; name < 1_200; name += 1) records.of(ROOMS).create({ ...room, name: `Quick ${name}` })
  })
  const { body, headers } = await ask('other', 'GET', '/entities/event-folder')
  // Counting distinct names "Quick 0" to "Quick 1199" catches both missing and repeated rooms.
  expect(new Set(body.map(({ name }: { name: string }) => name)).size).toBe(1_200)
  // Without a known length, the answer was sent in pieces.
  expect(headers.get('content-length')).toBeNull()
})

test('a workspace has one default preset, and strangers cannot save over its presets', async () => {
  const preset = {
    name: 'Mine',
    core_features: { q_and_a: true, chat: '<b>' },
    is_default: true,
    launchCount: 9,
  }
  // Of what is sent, the feature that isn't a switch is dropped, and the default mark and launch
  // count are ignored. Only the separate request below makes the preset the default.
  const { data } = (await ask('host', 'POST', '/room-presets', preset)).body
  expect([data.core_features, data.is_default, data.launchCount]).toEqual([{ q_and_a: true }, false, 0])
  await ask('host', 'POST', `/room-presets/${data.id}/default`)
  const listed: { name: string; is_default: boolean }[] = (await ask('cole', 'GET', '/room-presets')).body
    .data
  // Matching an array also checks its length, so a second default would fail here.
  expect(listed.filter((one) => one.is_default)).toMatchObject([{ name: 'Mine' }])
  expect((await ask('other', 'POST', '/room-presets', { id: data.id, name: 'Theirs' })).status).toBe(404)
})

test('only the addressee can read a notification, whatever the filter says', async () => {
  const own = (await ask('host', 'GET', '/entities/notification?sort=-createdAt')).body
  expect(own.map(({ title }: { title: string }) => title)).toContain('A thousand guests')
  // Ada asks with the host's user id and gets an empty list, not an error.
  expect((await ask('ada', 'GET', `/entities/notification?userId=${own[0].userId}`)).body).toEqual([])
})
