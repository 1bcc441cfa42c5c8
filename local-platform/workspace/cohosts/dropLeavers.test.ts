/*
 * Checks what becomes of somebody's part in sessions, rooms, mails and payments once they leave a
 * team, lose a room or a role, or are banned. The tests mostly act through the API, as the owner
 * or as the member, and then look at stored records or the mailbox for effects that the responses
 * don't show. They build on the sample accounts, rooms and teams of the live fixture. Many have a
 * second person, room or step for which nothing may change, so that a cleanup that goes too far
 * fails as well.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { findRegistration } from '../../events/registrations/registration'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { startLiveTest } from '../../live/startLiveTest'
import { readMessages } from '../../testMailbox'
import { ELEMENTS } from '../elements/libraryRecords'
import { entityKind } from '../entities/entityRules'
import { ROOMS } from '../rooms/roomRecord'

const live = startLiveTest()

it('gives the planned sessions of a removed team member to the owner, and leaves them no way into their rooms', async () => {
  const { platform } = live
  const ada = 'ada@example.com'
  const [host, token] = [await platform.signIn(), await platform.signIn(ada)]
  const nameOf = (email: string) => platform.records.of(USERS).find({ email })?.name
  // Ada is host, reply address and co-host at once, so her removal has to correct three fields.
  // Cole is there to show that the other co-host stays.
  const body = {
    title: 'Weekly show',
    session_type: 'webinar',
    scheduled_start: '2037-03-02T14:00:00Z',
    host_name: nameOf(ada),
    host_email: ada,
    emailReplyTo: ada,
    co_host_emails: [ada, 'cole@example.com'],
  }
  const { id, roomId } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body }))
    .body
  const askSpeakers = async (method: string, speaker?: object) =>
    (await platform.call(method, `/api/webinar-speakers/${id}`, { token: host, body: speaker })).body
  // A second session with manual approval gives Ada a seat that is still pending, next to the
  // confirmed one in the first session.
  const reviewed = { ...body, approval_mode: 'manual' }
  const byApproval = (
    await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: reviewed })
  ).body.id
  for (const webinarId of [id, byApproval]) {
    const seat = { webinarId, email: ada, firstName: 'Ada' }
    await platform.call('POST', '/api/entities/webinar-registration', { token, body: seat })
  }
  // Ada is also a speaker. The guest speaker has nothing to do with the team and must still be
  // listed afterwards.
  for (const email of [ada, 'guest@example.com']) await askSpeakers('POST', { name: 'Speaker', email })
  const team = (await platform.call('GET', '/api/team/members', { token: host })).body.data
  const member = team.find(({ email }: { email: string }) => email === ada)
  await platform.call('DELETE', `/api/team/members/${member.id}`, { token: host })

  expect(sessionsIn(platform).need(id)).toMatchObject({
    coHostEmails: ['cole@example.com'],
    hostName: nameOf('host@example.com'),
  })
  // Leaving the team ends her work, not her attendance: both seats keep the status they had.
  const seatIn = (webinarId: string) => findRegistration(platform, webinarId, ada)?.status
  expect([id, byApproval].map(seatIn)).toEqual(['registered', 'pending_approval'])
  expect((await askSpeakers('GET')).speakers).toMatchObject([{ email: 'guest@example.com' }])
  // Registers somebody after the removal, because the reply address shows only in a mail that is
  // written from then on.
  const guest = { meetingId: id, email: 'gus@example.com', firstName: 'Gus', lastName: 'Vega' }
  await platform.call('POST', '/api/auth/pre-register', { body: guest })
  const mails = (await platform.call('GET', '/local/outbox')).body
  expect(mails.find(({ to }: { to: string }) => to === guest.email)).toMatchObject({
    subject: "You're registered: Weekly show",
    replyTo: 'host@example.com',
  })
  // Her token still works, but the door now treats her like a visitor who has to wait for the room
  // to start.
  expect((await live.page('Ada', { room: roomId, token }).askDoor()).body.code).toBe('ROOM_NOT_STARTED')
})

it('writes to those who were at an event in the owner’s name once its host has left', async () => {
  const { platform } = live
  const [host, ada] = [await platform.signIn(), 'ada@example.com']
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token: host, body })).body
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: new Date() }
  // Here Ada is named as host and sender without being the one who plans the event, which the
  // owner does.
  const named = { ...plan, host_name: 'Ada', host_email: ada, emailFromName: 'Ada' }
  const { id } = await ask('POST', '/entities/scheduled-meeting', named)
  const emails = ['gus@example.com']
  await ask('POST', '/entities/webinar-registration', { webinarId: id, email: emails[0], firstName: 'Gus' })
  // The event has to be over before she leaves, since this is about finished events that still
  // carry a host's name.
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { status: 'completed' })
  const message = { emails, subject: 'Slides', body: 'Here they are.' }
  // Sends the message anew on each call and takes the first mail to that person, which relies on
  // the outbox listing the latest first.
  const senderOf = async () => {
    await ask('POST', `/rooms/webinars/${id}/registrants/message`, message)
    const mails: { to: string; fromName: string; replyTo: string }[] = (
      await platform.call('GET', '/local/outbox')
    ).body
    const { fromName, replyTo } = mails.find(({ to }) => to === emails[0])!
    return { fromName, replyTo }
  }
  // The starting point: as long as Ada is in the team, the mail carries her name and address.
  // Without this check, the later ones could pass although she was never used as the sender.
  expect(await senderOf()).toEqual({ fromName: 'Ada', replyTo: ada })
  await ask('DELETE', `/team/members/${platform.records.of(TEAM_MEMBERS).find({ email: ada })!.id}`)
  const owners = { fromName: 'Demo Host', replyTo: 'host@example.com' }
  expect(await senderOf()).toEqual(owners)
  // Being invited to the team again doesn't give her the old event back: its mails stay in the
  // owner's name.
  const roomIds = [platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!.id]
  await ask('POST', '/team/members', { email: ada, role: 'cohost', roomIds })
  expect(await senderOf(), 'invited again').toEqual(owners)
})

it('leaves a former colleague neither the recordings nor the room of an event that is over, also once it is edited', async () => {
  const { platform } = live
  const [host, ada] = [await platform.signIn(), 'ada@example.com']
  const token = await platform.signIn(ada)
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token: host, body })).body
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: new Date() }
  const { id, roomId } = await ask('POST', '/entities/scheduled-meeting', { ...plan, co_host_emails: [ada] })
  // Holds the event for real instead of setting its status, because ending the live session is
  // what fills in endedAt.
  const hana = await live.host({ room: roomId, token: host, join: { scheduledMeetingId: id } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:end')
  expect(sessionsIn(platform).need(id).endedAt).toBeTruthy()
  const rolesOfAda = () => platform.records.of(WEBINAR_ROLES).count({ sessionId: id, email: ada })
  // The role outlasts the end of the event, so there is something to lose when she is removed.
  expect(rolesOfAda()).toBe(1)
  await ask('DELETE', `/team/members/${platform.records.of(TEAM_MEMBERS).find({ email: ada })!.id}`)
  expect((await live.page('Ada', { room: roomId, token }).askDoor()).body.code).toBe('ROOM_NOT_STARTED')
  // Edits a field that has nothing to do with people. Saving the event must not bring back a role
  // for the co-host that it was planned with.
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { description: 'With slides' })
  expect(rolesOfAda()).toBe(0)
})

it('gives the recordings to nobody who has left while finished events still kept their names, unless named anew', async () => {
  const { platform } = live
  const [token, ada, cole] = [await platform.signIn(), 'ada@example.com', 'cole@example.com']
  const people = { co_host_emails: [ada, cole], presenter_emails: [ada] }
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: new Date(), ...people }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const change = (body: object) =>
    platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token, body })
  await change({ status: 'completed' })
  const roles = platform.records.of(WEBINAR_ROLES)
  const listNamed = () => roles.list({ sessionId: id }).map(({ email }) => email)
  // Takes away Ada's role directly in the records, without the API. This leaves an event that
  // still names somebody whose part is gone.
  roles.removeWhere({ sessionId: id, email: ada })
  // Sends the same people along with another change, as a form does that submits all its fields.
  // Repeating names the event already had doesn't count as naming somebody, so Ada stays out.
  await change({ description: 'With slides', ...people })
  expect(listNamed()).toEqual([cole])
  // This time the co-hosts are the whole change, and that gives Ada her role again.
  await change({ co_host_emails: [ada, cole] })
  expect(listNamed()).toEqual([ada, cole])
})

it('neither invites a former colleague again nor names them as host when a meeting that is over becomes a series', async () => {
  const { platform } = live
  const [token, ada, cole] = [await platform.signIn(), 'ada@example.com', 'cole@example.com']
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const people = { invitees: [{ email: ada }, { email: cole }] }
  // Ada is host and invitee of the same meeting, so the test can tell apart whether she is still
  // written to and whether she is still named to others.
  const host = { host_name: platform.records.of(USERS).find({ email: ada })?.name, host_email: ada }
  const plan = { title: 'Team sync', room_id: 'demo', scheduled_start: new Date(), ...people, ...host }
  const { id } = await ask('POST', '/entities/scheduled-meeting', plan)
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { status: 'completed' })
  await ask('DELETE', `/team/members/${platform.records.of(TEAM_MEMBERS).find({ email: ada })!.id}`)
  // Turning the finished meeting into a series gives it new dates, and with them a reason to write
  // to its invitees again.
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { recurringEvent: true, frequency: 'weekly' })
  const readSubjects = async (email: string) =>
    (await readMessages(platform, email)).map(({ subject }) => subject)
  // Ada has just the mail from before she left: no update, and no cancellation either, since the
  // meeting had already taken place.
  expect(await readSubjects(ada)).toEqual(['Invitation: Team sync'])
  // Messages are listed with the latest first, which the destructuring below relies on too.
  expect(await readSubjects(cole)).toEqual(['Updated invitation: Team sync', 'Invitation: Team sync'])
  const [updated, invitation] = await readMessages(platform, cole)
  // The mail that was sent while Ada was host keeps her name. The one sent after she left names
  // the owner.
  expect(invitation?.text).toContain(`Host: ${host.host_name}`)
  expect(updated?.text).toContain('Host: Demo Host')
})

it('keeps the second doctor of an appointment that gets a new date after it was held', async () => {
  const { platform } = live
  const [token, doctor] = [await platform.signIn('klara@example.com'), 'dorian@example.com']
  const ask = async (method: string, path: string, body: object) =>
    (await platform.call(method, `/api/entities/scheduled-meeting${path}`, { token, body })).body
  const visit = { title: 'Check-up', room_id: 'riverside', scheduled_start: new Date() }
  const { id } = await ask('POST', '', { ...visit, co_host_emails: [doctor] })
  // The counterpart to the tests above: nobody leaves here. Finishing an appointment and then
  // moving it into the future must not cost the second doctor their part.
  await ask('PUT', `/${id}`, { status: 'completed' })
  await ask('PUT', `/${id}`, { scheduled_start: '2037-03-02T14:00:00Z' })
  expect(sessionsIn(platform).need(id)).toMatchObject({ coHostEmails: [doctor] })
})

// Each row holds the end of the test's name, then the method, path ending and body of the request
// by which the colleague loses their place: once by removal, once by a role of none.
it.each([
  ['has left', 'DELETE', '', undefined],
  ['is no doctor any more', 'PUT', '/telehealth-role', { telehealthRole: 'none' }],
])(
  'sends a clinic’s requests for a specialist to its owner when the colleague who got them %s',
  async (_, method, path, change) => {
    const { platform } = live
    const token = await platform.signIn('klara@example.com')
    const ask = async (how: string, where: string, body?: object) =>
      (await platform.call(how, `/api${where}`, { token, body })).body
    const readEmail = async () => (await ask('GET', '/telehealth/handoff-email')).settings.email
    const lose = async (email: string) => {
      const member = platform.records.of(TEAM_MEMBERS).find({ email })
      await ask(method, `/team/members/${member?.id}${path}`, change)
    }
    await ask('PUT', '/telehealth/handoff-email', { customEmail: 'dorian@example.com' })
    // Somebody else goes first. The address must change only when the person behind it is
    // affected.
    await lose('silvia@example.com')
    expect(await readEmail()).toBe('dorian@example.com')
    // Now the colleague who receives the requests goes, and the address falls back to that of the
    // clinic's owner.
    await lose('dorian@example.com')
    expect(await readEmail()).toBe('klara@example.com')
  },
)

it('cancels the invitation of a colleague who leaves a clinic, and tells them no other patient’s name', async () => {
  const { platform } = live
  const [token, doctor] = [await platform.signIn('klara@example.com'), 'dorian@example.com']
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const readSubjects = async () => (await readMessages(platform, doctor)).map(({ subject }) => subject)
  // The title contains a patient's name, so each subject line shows which patient the doctor has
  // been told about.
  const slot = {
    title: 'Check-up Pia',
    room_id: 'riverside',
    scheduled_start: '2037-03-02T14:00:00Z',
    invitees: [{ email: doctor }, { email: 'patient@example.com' }],
  }
  const { id } = await ask('POST', '/entities/scheduled-meeting', slot)
  const member = platform.records.of(TEAM_MEMBERS).find({ email: doctor })
  await ask('DELETE', `/team/members/${member?.id}`)
  // Renamed after the doctor has left. If they were still an invitee, an update would carry the
  // new patient's name to them.
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { title: 'Check-up Peter' })
  // The cancellation bears the old title, which the doctor knew already, and no mail mentions
  // Peter.
  expect(await readSubjects()).toEqual(['Cancelled: Check-up Pia', 'Invitation: Check-up Pia'])
  expect(sessionsIn(platform).need(id)).toMatchObject({ emails: ['patient@example.com'] })
})

it('tells the owner which co-hosts from outside stay, because somebody who has left may have named them', async () => {
  const { platform } = live
  const token = await platform.signIn()
  const { ownerId } = platform.records.of(TEAM_MEMBERS).find({ email: 'rosa@example.com' })!
  // Notices are counted under the owner's id, which is read from Rosa's place in the team before
  // she leaves.
  const told = () =>
    platform.records.of(entityKind('notification')).count({ ownerId, type: 'co_hosts_remain' })
  const leave = async (email: string) => {
    const { id } = platform.records.of(TEAM_MEMBERS).find({ email, status: 'active' })!
    await platform.call('DELETE', `/api/team/members/${id}`, { token })
  }
  const rosa = await platform.signIn('rosa@example.com')
  const [room] = (await platform.call('GET', '/api/rooms', { token: rosa })).body.data
  const friend = { email: 'rosa.at.home@example.org' }
  // Rosa invites her own private address. It isn't part of the team, so her removal doesn't take
  // it out of the room.
  await platform.call('POST', `/api/rooms/${room.id}/cohost-invites`, { token: rosa, body: friend })
  await leave('rosa@example.com')
  expect(told()).toBe(1)
  const path = `/api/rooms/${room.id}/cohost-invites/${friend.email}`
  // Once the outsider's invitation is withdrawn, the next colleague to leave must not cause a
  // second notice: the count stays at 1.
  await platform.call('DELETE', path, { token })
  await leave('cole@example.com')
  expect(told()).toBe(1)
})

// The rows differ in the method: DELETE removes the member, while PATCH applies the role in the
// body, which turns an admin into a co-host.
it.each([
  ['has left', 'DELETE'],
  ['is no admin any more', 'PATCH'],
])(
  'tells the owner that checkouts may still pay an account that somebody who %s has entered',
  async (_, method) => {
    const { platform } = live
    const [token, ada] = [await platform.signIn(), await platform.signIn('ada@example.com')]
    const { ownerId } = platform.records.of(TEAM_MEMBERS).find({ email: 'ada@example.com' })!
    const told = () =>
      platform.records.of(entityKind('notification')).count({ ownerId, type: 'payees_remain' })
    const paymentMethods = [{ type: 'paypal', enabled: true, config: { paypalEmail: 'ada@mail.example' } }]
    const body = { type: 'checkout', name: 'Course', data: { paymentMethods } }
    await platform.call('POST', '/api/entities/element', { token: ada, body })
    // Cole goes first and has entered no account, so the count stays at 0. Ada saved the checkout
    // with her PayPal address, and her turn brings the one notice.
    for (const [email, times] of [
      ['cole@example.com', 0],
      ['ada@example.com', 1],
    ] as const) {
      const { id } = platform.records.of(TEAM_MEMBERS).find({ email, status: 'active' })!
      await platform.call(method, `/api/team/members/${id}`, { token, body: { role: 'cohost' } })
      expect(told()).toBe(times)
    }
  },
)

it('tells the owner about card payments that go to somebody who has left, and programs that stop with them', async () => {
  const { platform } = live
  const [token, ada] = [await platform.signIn(), await platform.signIn('ada@example.com')]
  const members = platform.records.of(TEAM_MEMBERS)
  const placeOf = (email: string) => members.find({ email, status: 'active' })!
  const { id, ownerId } = placeOf('ada@example.com')
  const told = () =>
    ['payees_remain', 'integration_paused'].map((type) =>
      platform.records.of(entityKind('notification')).count({ ownerId, type }),
    )
  // Connects Stripe in the name of whoever's token is given. An earlier connection is dropped
  // first, and the POST to the authorize address takes the place of the person's consent. The
  // redirect that follows isn't needed and so isn't followed.
  const connectStripe = async (by: string) => {
    await platform.call('POST', '/api/integrations/stripe/disconnect', { token: by })
    const { body } = await platform.call('POST', '/api/integrations/stripe/oauth', { token: by })
    await fetch(body.authorizeUrl, { method: 'POST', redirect: 'manual' })
  }
  // Without checkouts in the library, a notice about payees can come only from the Stripe
  // connection.
  platform.records.of(ELEMENTS).removeWhere({ ownerId, type: 'checkout' })
  // The API key belongs to Ada. It is what the second count, for paused integrations, depends on.
  await platform.call('POST', '/api/api-keys', { token: ada, body: { name: 'Website' } })
  await connectStripe(token)
  // Makes Cole an admin of all rooms, so that a notice can't be missing merely because he had too
  // few rights. The owner connected Stripe, and the key is Ada's, so his leaving concerns neither.
  members.update(placeOf('cole@example.com').id, { role: 'admin', allRooms: true })
  await platform.call('DELETE', `/api/team/members/${placeOf('cole@example.com').id}`, { token })
  expect(told()).toEqual([0, 0])
  await connectStripe(ada)
  const [room] = (await platform.call('GET', '/api/rooms', { token })).body.data
  // Limiting Ada to a single room is enough for both notices, although she is still in the team.
  await platform.call('PATCH', `/api/team/members/${id}`, { token, body: { roomIds: [room.id] } })
  expect(told()).toEqual([1, 1])
  await platform.call('DELETE', `/api/team/members/${id}`, { token })
  // Her removal repeats the notice about payments, from 1 to 2. The one about integrations stays
  // at 1, since they were paused in the step before.
  expect(told()).toEqual([2, 1])
})

it("ends a person's part in a session when its host bans them, or their room is taken from them", async () => {
  const { platform } = live
  const token = await platform.signIn()
  const plan = async (email: string) => {
    const body = { title: 'Panel', session_type: 'meeting', room_id: 'demo', scheduled_start: new Date() }
    const named = { ...body, co_host_emails: [email] }
    return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: named })).body.id
  }
  const hasPart = (email: string) => platform.records.of(WEBINAR_ROLES).find({ email }) !== null
  const [other, ada] = ['other@example.com', 'ada@example.com']
  const scheduledMeetingId = await plan(other)
  // The host enters with the id of the planned session, which ties the live room to it. The ban
  // can then reach the part that is stored for that session.
  const hana = await live.host({ join: { scheduledMeetingId } }).enter()
  const guest = await live.page('Otto', { token: await platform.signIn(other) }).enter()
  // Shows that entering the room leaves the part alone, so its loss below comes from the ban.
  expect(hasPart(other)).toBe(true)
  await hana.ask('meeting-state:ban', { participantId: guest.participantId })
  expect(hasPart(other)).toBe(false)

  await plan(ada)
  const { id, ownerId } = platform.records.of(TEAM_MEMBERS).find({ email: ada })!
  // Picks any room of the same owner except the one where the session takes place. Giving Ada just
  // that room takes the session's room from her while she stays in the team.
  const elsewhere = platform.records
    .of(ROOMS)
    .list({ ownerId })
    .find(({ roomPermalink }) => roomPermalink !== 'demo')
  const place = { role: 'cohost', roomIds: [elsewhere!.id] }
  // The status is checked so that a refused request shows up here and not as a puzzling failure in
  // the next line.
  expect((await platform.call('PATCH', `/api/team/members/${id}`, { token, body: place })).status).toBe(200)
  expect(hasPart(ada)).toBe(false)
})

it('takes somebody’s part only in sessions of the rooms that they lose, whether these name them by id or by address', async () => {
  const { platform } = live
  const [token, email] = [await platform.signIn(), 'ada@example.com']
  const roomOf = (roomPermalink: string) => platform.records.of(ROOMS).find({ roomPermalink })!
  const [lost, kept] = [roomOf('demo'), roomOf('show')]
  const { id } = platform.records.of(TEAM_MEMBERS).find({ email })!
  // Sets the full list of Ada's rooms. The role is the same in both calls, so the second differs
  // from the first in the rooms alone.
  const workIn = (...rooms: { id: string }[]) => {
    const body = { role: 'admin', roomIds: rooms.map((room) => room.id) }
    return platform.call('PATCH', `/api/team/members/${id}`, { token, body })
  }
  const plan = async (room_id?: string) => {
    const body = { title: 'Panel', room_id, scheduled_start: '2037-03-02T14:00:00Z', co_host_emails: [email] }
    return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
  }
  // One session for each way of naming a room: first the lost room by id and by address, then the
  // kept one. The results below come in this order.
  const sessions = [
    await plan(lost.id),
    await plan(lost.roomPermalink),
    await plan(kept.id),
    await plan(kept.roomPermalink),
  ]
  const parts = () =>
    sessions.map((sessionId) => platform.records.of(WEBINAR_ROLES).find({ sessionId, email }) !== null)
  // With both rooms she keeps all four parts. This also makes sure that she has the first room
  // before it is taken from her.
  await workIn(lost, kept)
  expect(parts()).toEqual([true, true, true, true])
  // Now the first room is gone. Both of its sessions lose her, also the one that names it by
  // address, and those of the kept room don't change.
  await workIn(kept)
  expect(parts()).toEqual([false, false, true, true])
})
