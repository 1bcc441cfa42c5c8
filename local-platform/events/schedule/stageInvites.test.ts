/*
 * Checks what an invitation to co-host, present or attend a session allows, and what is left once
 * it is taken back. A test plans a session over the API as the host, alters its lists of people
 * through the `change` that `plan` returns, and then looks at what follows: the status at the
 * room's door, the answers to requests from inside, the mails in the outbox or the stored
 * registrations. Guests without an account come by the token in their mailed link, so mails are
 * part of the path and not only a result.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import { readMessages, readSixDigits } from '../../testMailbox'
import { registrationsIn } from '../registrations/registration'

const test = startLiveTest()

/**
 * Set anew before each test. `plan` and `change` read it when they are called, so neither works
 * before the hook has run.
 */
let hostToken: string

beforeEach(async () => {
  hostToken = await test.platform.signIn()
})

/**
 * Plans a webinar that starts in an hour and needs registration, unless `fields` says otherwise:
 * they are spread last and replace any default. The room comes from the server's answer, because
 * the platform makes one if none is named. The status isn't checked, so a refused plan only shows
 * later, as a missing id.
 */
async function plan(fields: object) {
  const { body } = await test.platform.call('POST', '/api/entities/scheduled-meeting', {
    token: hostToken,
    body: {
      title: 'Winter school',
      sessionType: 'webinar',
      scheduledStart: new Date(Date.now() + 3_600_000).toISOString(),
      requireRegistration: true,
      ...fields,
    },
  })
  const change = (changes: object) =>
    test.platform.call('PUT', `/api/entities/scheduled-meeting/${body.id}`, {
      token: hostToken,
      body: changes,
    })
  return { id: body.id as string, room: body.roomId as string, change }
}

/**
 * Takes the first mail to that address. A test that reads the link again after a change relies on
 * the outbox listing the newest first. A mail without a studio link fails here, since `new
 * URL('')` throws.
 */
async function linkMailedTo(email: string): Promise<URL> {
  const { body } = await test.platform.call('GET', '/local/outbox')
  const mail = body.find(({ to }: { to: string }) => to === email)
  return new URL(/https?:\/\/\S+\/Studio\?[^\s"<]+/.exec(mail.text)?.[0] ?? '')
}

it('lets an invited co-host start the webinar and run it, until the invitation is taken back', async () => {
  const { id, room, change } = await plan({ coHostEmails: ['cole@example.com'] })
  const token = await test.platform.signIn('cole@example.com')
  const cole = await test.page('Cole', { room, token, join: { scheduledMeetingId: id } }).enter()
  await cole.ask('meeting-state:session-update', { webinarStarted: true })
  // Cole stays connected while the invitation goes, so the next request shows that rights are
  // checked again during the session and not only at the door.
  await change({ coHostEmails: [] })
  await expect(cole.ask('meeting-state:session-update', { sessionName: 'Mine' })).resolves.toMatchObject({
    ok: false,
  })
})

it('lets co-hosts use the room of their webinar for half a day after it, because hosts meet there again', async () => {
  const { id, room } = await plan({ coHostEmails: ['cole@example.com'] })
  const token = await test.platform.signIn('cole@example.com')
  const cole = await test.page('Cole', { room, token, join: { scheduledMeetingId: id } }).enter()
  await cole.ask('meeting-state:session-update', { webinarStarted: true })
  await cole.ask('meeting-state:end')
  // Knocks as a new page that names no session, so only Cole's standing in the room can let him
  // in.
  const knock = async () => (await test.page('Cole', { room, token }).askDoor()).status
  expect(await knock()).toBe(200)
  // Thirteen hours after the webinar was ended, one more than the half day.
  await test.moveClock(13 * 3_600_000)
  expect(await knock()).toBe(403)
})

it('lets co-hosts who may not start it in only after the host has opened the room', async () => {
  const token = await test.platform.signIn('cole@example.com')
  const { id, room } = await plan({ coHostEmails: ['cole@example.com'], allowCoHostsStart: false })
  const cole = test.page('Cole', { room, token, join: { scheduledMeetingId: id } })
  expect((await cole.askDoor()).status).toBe(403)
  const hana = await test.host({ room, join: { scheduledMeetingId: id } }).enter()
  await cole.enter()
  // The setting only keeps co-hosts from coming in before the host. Once inside, they may start
  // the webinar even though it is off.
  expect(await cole.ask('meeting-state:session-update', { webinarStarted: true })).toMatchObject({ ok: true })
  await hana.ask('meeting-state:end')
  expect((await test.page('Cole', { room, token }).askDoor()).status).toBe(403)
})

it('tells co-hosts that they can start the webinar only where the room lets them in before the host', async () => {
  const token = await test.platform.signIn('other@example.com')
  const invited = { coHostEmails: ['other@example.com'] }
  // The first webinar gets a room of its own. The second is put into `demo`, which wasn't made for
  // it and where the co-host has no standing, so `mayBegin` is false there although the setting is
  // on.
  const planned = [await plan(invited), await plan({ ...invited, roomId: 'demo' })]
  const { data } = (await test.platform.call('GET', '/api/rooms/webinars', { token })).body
  const answers = planned.map(async ({ id, room }) => {
    const { allowCoHostsStart, coHostsStartInOwnRoom } = data.find(
      (session: { id: string }) => session.id === id,
    )
    const door = await test.page('Other', { room, token, join: { scheduledMeetingId: id } }).askDoor()
    // The last two values must agree: what the list promises and what the door does. The first is
    // the bare setting, true for both.
    return [coHostsStartInOwnRoom, allowCoHostsStart, door.status === 200]
  })
  expect(await Promise.all(answers)).toEqual([
    [true, true, true],
    [true, false, false],
  ])
})

it('gives the controls to a co-host who has only typed the invited address once they prove it, even in the session', async () => {
  const { platform } = test
  const email = 'cole@example.com'
  const users = platform.records.of(USERS)
  users.update(users.find({ email })?.id ?? '', { isAddressUnproved: true })
  const token = await platform.signIn(email)
  const { data: rooms } = (await platform.call('GET', '/api/rooms', { token: hostToken })).body
  // Rooms have a record id besides their public `roomId`. This plan passes the record id, and then
  // uses the room that the server answers with.
  const { id: roomId } = rooms.find((one: { roomId: string }) => one.roomId === 'demo')
  const meeting = { sessionType: 'meeting', requireRegistration: false, roomId }
  const { id, room } = await plan({ ...meeting, coHostEmails: [email] })
  const cole = test.page('Cole', { room, token, join: { scheduledMeetingId: id } })
  expect((await cole.askDoor()).status).toBe(403)
  await test.host({ room, join: { scheduledMeetingId: id } }).enter()
  await cole.enter()
  const rename = () => cole.ask('meeting-state:session-update', { sessionName: 'Mine' })
  expect(await rename()).toMatchObject({ ok: false })

  await platform.call('POST', '/api/auth/address-code', { token })
  const body = { code: await readSixDigits(platform, email) }
  await platform.call('POST', '/api/auth/confirm-address', { token, body })
  // The open session may learn of the proof a little after the confirmation is answered, so the
  // request is repeated until it succeeds. Cole doesn't enter again.
  await vi.waitFor(async () => expect(await rename()).toMatchObject({ ok: true }))
})

it('mails presenters a link that brings them on stage, and ends it with the invitation', async () => {
  const { id, room, change } = await plan({ presenterEmails: ['sam@example.com'] })
  const link = await linkMailedTo('sam@example.com')
  const door = { registrationDevice: 'device of Sam', registrationToken: link.searchParams.get('r') }
  const hana = await test.host({ room, join: { scheduledMeetingId: id } }).enter()
  const sam = await test.page('Sam', { room, door }).enter()
  const assigned = { participantId: sam.participantId, role: 'presenter' }
  // `unchanged` shows that the link alone had already made Sam a presenter.
  expect(await hana.ask('meeting-state:role-assign', assigned)).toMatchObject({ unchanged: true })
  await change({ presenterEmails: [] })
  expect((await test.page('Sam', { room, door }).askDoor()).body.code).toBe(
    'WEBINAR_REGISTRATION_NOT_APPROVED',
  )
})

it('tells a presenter who has also registered that they keep their seat when they are no longer a presenter', async () => {
  const email = 'sam@example.com'
  const { id, change } = await plan({ presenterEmails: [email] })
  const body = { meetingId: id, email, firstName: 'Sam' }
  await test.platform.call('POST', '/api/auth/pre-register', { body })
  await change({ presenterEmails: [] })
  const [latest] = await readMessages(test.platform, email)
  expect(latest?.subject).toBe("You're still registered: Winter school")
  expect(latest?.text).toContain('&r=')
})

it('mails people who change between co-host and presenter the link that works for them now', async () => {
  const email = 'sam@example.com'
  const { id, room, change } = await plan({ presenterEmails: [email] })
  const earlier = await linkMailedTo(email)
  await change({ presenterEmails: [], coHostEmails: [email] })
  expect((await linkMailedTo(email)).searchParams.has('r')).toBe(false)
  await change({ presenterEmails: [email], coHostEmails: [] })
  await test.host({ room, join: { scheduledMeetingId: id } }).enter()
  const doorBy = async (link: URL) => {
    const door = { registrationDevice: 'device of Sam', registrationToken: link.searchParams.get('r') }
    return (await test.page('Sam', { room, door }).askDoor()).status
  }
  // Both links are tried in the same room with the host inside, so only their tokens explain the
  // difference. Inviting Sam again doesn't revive the first token.
  expect([await doorBy(earlier), await doorBy(await linkMailedTo(email))]).toEqual([403, 200])
})

// Subjects are listed newest first, with the invitation added at the end. For the meeting, the
// mails went out as invitation, registration, cancellation.
it.each([
  ['ends', 'a meeting', 'meeting', ['Cancelled: Winter school', "You're registered: Winter school"], 0],
  ['leaves', 'a public webinar', 'webinar', ["You're registered: Winter school"], 1],
])(
  '%s the registration of a guest who is no longer invited to %s',
  async (_, __, sessionType, subjects, seats) => {
    const email = 'sam@example.com'
    const { id, change } = await plan({ sessionType, invitees: [{ email }] })
    const body = { meetingId: id, email, firstName: 'Sam' }
    await test.platform.call('POST', '/api/auth/pre-register', { body })
    await change({ invitees: [] })
    const mails = await readMessages(test.platform, email)
    expect(mails.map(({ subject }) => subject)).toEqual([...subjects, 'Invitation: Winter school'])
    // Counts records of any status, so 0 means that the registration is gone and not just
    // cancelled.
    expect(registrationsIn(test.platform).count({ webinarId: id })).toBe(seats)
  },
)

it('keeps what a guest has attended of a course who is taken off its list, and lets them in if they are invited again', async () => {
  const email = 'sam@example.com'
  const { id, change } = await plan({ sessionType: 'meeting', invitees: [{ email }], recurringEvent: true })
  const body = { meetingId: id, email, firstName: 'Sam' }
  await test.platform.call('POST', '/api/auth/pre-register', { body })
  const registrations = registrationsIn(test.platform)
  const { id: registrationId } = registrations.find({ webinarId: id })!
  // Attendance is written straight to the storage, as nobody enters the room here. The record then
  // outlasts the removal as `cancelled`, while the meeting in the table above keeps none.
  registrations.update(registrationId, { attendedLive: true, isNoShow: false })
  await change({ invitees: [] })
  expect(registrations.get(registrationId)).toMatchObject({ status: 'cancelled', attendedLive: true })
  await change({ invitees: [{ email }] })
  expect((await linkMailedTo(email)).searchParams.get('r')).not.toBeNull()
  const statusNow = () => registrations.get(registrationId)?.status
  expect(statusNow()).toBe('registered')
  // Whom the host has turned away stays so when the whole course is cancelled, and takes place after all.
  const path = `/api/entities/webinar-registration/${registrationId}`
  await test.platform.call('PUT', path, { token: hostToken, body: { status: 'cancelled' } })
  await change({ status: 'cancelled' })
  await change({ status: 'scheduled' })
  // Being invited again brought the seat back from `cancelled`, but restoring the course must not,
  // because this time the host had cancelled the registration itself.
  expect(statusNow()).toBe('cancelled')
})
