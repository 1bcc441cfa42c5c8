/*
 * Tests invitations from the mail to the finished membership, through the platform's API and its
 * test mailbox. Each case reads the link that the seed data or a host's call has sent, looks at it
 * or accepts it, and then checks the role that the person has in the team. Where the API offers no
 * way to set up a situation, the records are written directly. The last two cases cover the limits
 * on how much a host can mail. The platform is shared and reset before each case, so the cases
 * don't depend on their order.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { recordKind } from '../../ground/storage/records'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readLinkToken, readMessages, readSixDigits } from '../../testMailbox'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { GRANTS } from '../oauth/grants'
import { USERS } from '../users/users'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const [NORA, INES] = ['nora@example.com', 'ines@example.com']
const CONSENT = { acceptedTerms: true, ageConfirmed: true }
/**
 * Only a digest of the token is stored with the invitation, so the mailed link is the place to
 * read it from.
 */
const tokenFor = (email: string) => readLinkToken(platform, email, '/invite/')
const look = (token: string) => platform.call('GET', `/api/invite/${token}`)
const accept = (token: string, body: object) => platform.call('POST', `/api/invite/${token}/accept`, { body })
/**
 * Gives null for somebody who has an account but no place in a team, which the cases below use to
 * show that nothing was given yet.
 */
const roleOf = async (token: string) =>
  (await platform.call('GET', '/api/team/me', { token })).body.data?.role ?? null

it('lets a known person join the team with their password, once', async () => {
  const invite = await tokenFor(NORA)
  expect((await look(invite)).body.data).toMatchObject({
    orgName: 'Lumen Labs',
    inviterName: 'Demo Host',
    role: 'cohost',
    assignedRooms: expect.arrayContaining(['demo', 'lobby', 'secret', 'show']),
    email: NORA,
    canCreateAccount: false,
    needsConsent: false,
  })
  // A wrong password must not use up the invitation: the same link works a few lines below.
  expect((await accept(invite, { mode: 'signin', password: 'wrong' })).status).toBe(400)
  const { records } = platform
  const userId = records.of(USERS).find({ email: NORA })?.id ?? ''
  const grant = { userId, clientId: 'x', redirectUri: 'x', scope: '', codeDigest: null, codeExpiresAt: '' }
  // Stands for access that Nora gave to some program before she joined. Joining has to end it,
  // because it would reach the team's data from then on.
  records.of(GRANTS).create({ ...grant, ownerId: userId, accessDigest: 'a program of her own' })
  const { token, redirectTo } = (await accept(invite, { mode: 'signin', password: PASSWORD })).body
  expect(redirectTo).toBe('/Dashboard')
  expect(records.of(GRANTS).count({ ownerId: userId }), 'it would read the team’s data').toBe(0)
  expect(await roleOf(token)).toBe('cohost')
  // Somebody else may have used the owner's open laptop to invite themselves.
  const [notice] = await readMessages(platform, 'host@example.com')
  expect(notice?.text).toMatch(/\(nora@example\.com\) has accepted[^]*Did you invite them\?/)
  // The used link is still recognized. Looking at it says that it was accepted, and accepting it
  // again is a conflict, even with the right password.
  expect((await look(invite)).body.code).toBe('invite_already_accepted')
  expect((await accept(invite, { mode: 'signin', password: PASSWORD })).status).toBe(409)
})

it('lets a newcomer in while sign-up is closed: the reset mail proves the address', async () => {
  const invite = await tokenFor(INES)
  const { data } = (await look(invite)).body
  // Ines has no account yet, so she needs to agree to the terms, but she can't create an account
  // here because sign-up is closed.
  expect(data).toMatchObject({ canCreateAccount: false, needsConsent: true })
  const create = { mode: 'create', name: 'Ines', password: PASSWORD, ...CONSENT }
  expect((await accept(invite, create)).status).toBe(403)

  // An invited address gets a reset mail although it has no account. The code from the mail sets
  // the first password of an account that is created without consent to the terms.
  await platform.call('POST', '/api/auth/recovery', { body: { email: INES } })
  const code = await readSixDigits(platform, INES)
  const password = 'the password of Ines'
  await platform.call('POST', '/api/auth/recoveryWithCode', { body: { email: INES, code, password } })
  // The password alone isn't enough, because this account has never agreed to the terms. The same
  // call with the consent succeeds.
  expect((await accept(invite, { mode: 'signin', password })).status).toBe(400)
  const { token } = (await accept(invite, { mode: 'signin', password, ...CONSENT })).body
  expect(await roleOf(token)).toBe('cohost')
})

it('lets an invited co-host in, too, while sign-up is closed', async () => {
  const ivy = 'ivy@example.com'
  const ask = () => platform.call('POST', '/api/auth/recovery', { body: { email: ivy } })
  // Nobody has invited Ivy yet, so asking for a reset sends no mail. The same request after the
  // invitation below does.
  await ask()
  expect(await readMessages(platform, ivy)).toEqual([])

  const token = await platform.signIn()
  const [{ id }] = (await platform.call('GET', '/api/rooms', { token })).body.data
  await platform.call('POST', `/api/rooms/${id}/cohost-invites`, { token, body: { email: ivy } })
  await ask()
  const code = await readSixDigits(platform, ivy)
  await platform.call('POST', '/api/auth/recoveryWithCode', {
    body: { email: ivy, code, password: PASSWORD },
  })
  // Being a co-host of one room is no place in the team, so there is no role. The room lists her
  // account instead.
  expect(await roleOf(await platform.signIn(ivy))).toBeNull()
  const account = platform.records.of(USERS).find({ email: ivy })
  expect(platform.records.of(ROOMS).need(id).coHostIds).toContain(account?.id)
})

it('lets nobody join before they have proved their second factor', async () => {
  const phone = '+12015550166'
  const post = (path: string, body: object, token?: string) =>
    platform.call('POST', `/api/auth/mfa/${path}`, { body, token })
  // Has a code sent to the phone and answers the challenge with it. The result is the session's
  // token, or undefined if the platform refuses.
  const proveBy = async (challenge: string) => {
    await post('send', { challenge, phone })
    return (await post('verify', { challenge, phone, code: await readSixDigits(platform, phone) })).body.token
  }
  const signedIn = await platform.signIn(NORA)
  // Turns on the second factor for Nora. From here on, her password only earns a challenge.
  await proveBy((await post('enroll/start', { password: PASSWORD }, signedIn)).body.mfa.challenge)

  const invite = await tokenFor(NORA)
  const start = async () =>
    (await accept(invite, { mode: 'signin', password: PASSWORD })).body.mfa.challenge as string
  const challenge = await start()
  // Checked with the session from before the invite: the right password was given, but the place
  // must wait for the code.
  expect(await roleOf(signedIn)).toBeNull()
  expect((await look(invite)).body.data.reopen).toBe(true)

  // A person who gets their own workspace after the invite is refused, too.
  const rooms = platform.records.of(ROOMS)
  const ownerId = platform.records.of(USERS).find({ email: NORA })?.id ?? ''
  // Changes the situation between the password and the code. The conditions for joining must
  // therefore be checked again at the last step, or she would lose sight of her own room.
  const { id } = rooms.create({ ownerId, name: 'Nora’s own', roomPermalink: 'noras-own' })
  expect(await proveBy(challenge)).toBeUndefined()
  rooms.remove(id)
  // Once the room is gone, a new sign-in with the same link succeeds, so the refused attempt
  // hasn't used up the invitation.
  expect(await roleOf(await proveBy(await start()))).toBe('cohost')
})

it('refuses people who could no longer see their own rooms, sales or signatures, and keeps the invite open', async () => {
  const invite = await tokenFor(NORA)
  const ownerId = platform.records.of(USERS).find({ email: NORA })?.id ?? ''
  const answer = () => accept(invite, { mode: 'signin', password: PASSWORD })
  // Opens a kind of record by its bare name, so that the loop below can write different kinds in
  // the same way.
  const kindOf = (name: string) => platform.records.of(recordKind<AnyRecord>(name))
  const now = new Date().toISOString()
  // Each entry alone must be enough to refuse: a room, a paid order, a signed contract, a client's
  // member with an account, and a contract inside an element that a participant has signed.
  const business = [
    ['room', {}],
    ['order', { paidAt: now }],
    ['entity:contract', { signedAt: now }],
    ['client-member', { email: 'mia@example.org', userId: 'mia' }],
    [
      'entity:element',
      { type: 'contract', data: { signatures: [{ party: 'participant', signed_at: now }] } },
    ],
  ] as const
  for (const [name, fields] of business) {
    const { id } = kindOf(name).create({ ownerId, ...fields })
    const { status, body } = await answer()
    expect([status, body.message]).toEqual([409, expect.stringContaining('a workspace of its own')])
    // Removed before the next round, so that each refusal is caused by one record only.
    kindOf(name).remove(id)
  }
  // An unpaid order can't be deleted, so it must not count.
  kindOf('order').create({ ownerId, paymentMethod: 'stripe' })
  expect((await answer()).status).toBe(200)

  // Nora is in the first team by now. A second host invites her to a room of their own, and the
  // refusal has to name the other workspace as the reason.
  const other = await platform.signIn('other@example.com')
  const roomId = (await platform.call('POST', '/api/rooms', { token: other, body: { roomName: 'Theirs' } }))
    .body.data.id
  const place = { email: NORA, role: 'cohost', roomIds: [roomId] }
  await platform.call('POST', '/api/team/members', { token: other, body: place })
  const second = await accept(await tokenFor(NORA), { mode: 'signin', password: PASSWORD })
  expect(second.body.message).toContain('another workspace')
})

it('lets staff join, but signs them in at the sign-in page only', async () => {
  const stella = 'stella@example.com'
  const accepted = await accept(await tokenFor(stella), { mode: 'signin', password: PASSWORD })
  // The answer is a refusal, but the place has been given: after a sign-in at the usual page,
  // Stella has her role.
  expect(accepted).toMatchObject({ status: 403, body: { code: 'MFA_STAFF_BINDING_REQUIRED' } })
  expect(await roleOf(await platform.signIn(stella))).toBe('cohost')
})

it('ends after a week, and then only asks the inviter for another', async () => {
  const invite = await tokenFor(NORA)
  // One second more than the seven days that an invitation lives.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 7 * 86_400_000 + 1000 } })
  expect((await look(invite)).status).toBe(410)
  expect((await accept(invite, { mode: 'signin', password: PASSWORD })).status).toBe(410)
  // Asking twice gives the same answer both times, but the inviter gets one mail, as the count
  // below shows.
  for (let presses = 0; presses < 2; presses += 1) {
    const asked = await platform.call('POST', `/api/invite/${invite}/request-new`)
    expect(asked.body.message).toBe('The inviter has been notified.')
  }
  const mails = await readMessages(platform, 'host@example.com')
  expect(mails.filter(({ subject }) => subject === 'Nora Norole needs a new invite')).toHaveLength(1)
  // A token of the right length that was never mailed is unknown, 404, while the expired one above
  // is still recognized, 410.
  expect((await look('0'.repeat(64))).status).toBe(404)
})

it('tells who comes by an earlier link that there is a newer one, and asks the inviter for another', async () => {
  const earlier = await tokenFor(NORA)
  const token = await platform.signIn()
  const team = (await platform.call('GET', '/api/team/members', { token })).body.data
  const { id } = team.find(({ email }: AnyRecord) => email === NORA)
  // Sending again replaces the link. The earlier one is remembered as replaced, so its holder is
  // told about the newer invite and doesn't get a plain 404.
  await platform.call('POST', `/api/team/members/${id}/resend`, { token })
  const newer = await tokenFor(NORA)
  const byEarlier = { status: 410, body: { message: expect.stringContaining('newer invite') } }
  expect(await look(earlier)).toMatchObject(byEarlier)
  expect(await accept(earlier, { mode: 'signin', password: PASSWORD })).toMatchObject(byEarlier)
  // The earlier link can't open the team any more, but it still identifies the place, which is
  // enough to ask the inviter.
  expect((await platform.call('POST', `/api/invite/${earlier}/request-new`)).status).toBe(200)
  expect((await accept(newer, { mode: 'signin', password: PASSWORD })).status).toBe(200)
  // After the newer link was used, the earlier one reports the acceptance and no longer points to
  // a newer invite.
  expect((await look(earlier)).body.code).toBe('invite_already_accepted')
})

it('limits the mails to one person, whichever way a host invites them', async () => {
  const token = await platform.signIn()
  const call = (path: string, body: object = {}) => platform.call('POST', `/api${path}`, { token, body })
  const [{ id: roomId }] = (await platform.call('GET', '/api/rooms', { token })).body.data
  const inviteCoHost = async (email: string) =>
    (await call(`/rooms/${roomId}/cohost-invites`, { email })).status
  const [vic, val] = ['vic@example.com', 'val@example.com']
  const place = (await call('/team/members', { email: vic, role: 'cohost', roomIds: [roomId] })).body.data
  const webinar = { title: 'Show', session_type: 'webinar', scheduled_start: '2037-03-02T14:00:00Z' }
  const list = `/rooms/webinars/${(await call('/entities/scheduled-meeting', webinar)).body.id}/registrants`
  // The path starts with a slash, so its parts are "", "rooms", "webinars" and the id, which makes
  // index 3 the webinar's id.
  await call('/entities/webinar-registration', {
    webinarId: list.split('/')[3],
    email: vic,
    firstName: 'Vic',
  })
  const statuses = []
  for (let mails = 0; mails < 20; mails += 1) statuses.push(await inviteCoHost(vic))
  // The place in the team and the registration have already mailed Vic once each. With 18 more
  // that makes 20, and the last two of the 20 attempts are refused.
  expect(statuses).toEqual([...Array<number>(18).fill(200), 429, 429])
  expect((await call(`/team/members/${place.id}/resend`)).body.code).toBe('INVITE_RATE_LIMITED')
  const session = { title: 'Call', scheduled_start: '2037-03-02T14:00:00Z', invitees: [{ email: vic }] }
  const planned = (await call('/entities/scheduled-meeting', session)).body
  // The meeting itself is still planned; only the delivery of its invitation is reported as
  // failed.
  expect(planned.calendarDelivery).toEqual({ state: 'failed', failed: 1 })
  const before = (await readMessages(platform, vic)).length
  const message = { emails: [vic], subject: 'Hello', body: 'Hello again' }
  expect((await call(`${list}/message`, message)).body.failed).toEqual([vic])
  expect((await call(`${list}/bulk`, { emails: [vic], action: 'resend' })).body.failed).toBe(1)
  // The refused ways must not have mailed anything in spite of their answers, so the mailbox is
  // counted before and after.
  expect(await readMessages(platform, vic)).toHaveLength(before)
  // The limit belongs to the person who is invited, so the same host can still write to Val.
  expect(await inviteCoHost(val)).toBe(200)
})

it('limits how many people a host can invite before their address is proved', async () => {
  const token = await platform.signIn()
  const users = platform.records.of(USERS)
  const hostId = users.find({ email: 'host@example.com' })?.id ?? ''
  // Set directly on the record, and taken back at the end of the case to show that the same import
  // then works.
  users.update(hostId, { isAddressUnproved: true })
  // Plans a meeting with one new address for each number from the first up to, but not including,
  // the second. So plan(400, 503) invites 103 people.
  const plan = async (from: number, to: number) => {
    const invitees = Array.from({ length: to - from }, (_, index) => ({
      email: `${from + index}@example.com`,
    }))
    const body = { title: 'Call', scheduled_start: '2037-03-02T14:00:00Z', invitees }
    return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  }
  expect((await plan(0, 200)).calendarDelivery).toBeUndefined()
  await plan(200, 400)
  const { id: callId, calendarDelivery } = await plan(400, 503)
  // 200 + 200 + 103 people are 503. Three of them fail, so 500 could be invited, counted across
  // all three meetings.
  expect(calendarDelivery).toEqual({ state: 'failed', failed: 3 })
  const later = { scheduled_start: '2037-03-02T15:00:00Z' }
  const moved = await platform.call('PUT', `/api/entities/scheduled-meeting/${callId}`, {
    token,
    body: later,
  })
  // Moving the meeting sends news of the new time. The three who never got an invitation stay
  // failed, and the others don't fail for lack of allowance.
  expect(moved.body.calendarDelivery, 'news is for those who were invited').toEqual(calendarDelivery)

  const webinar = { title: 'Show', session_type: 'webinar', scheduled_start: '2037-03-02T14:00:00Z' }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: webinar }))
    .body
  const importNew = async () => {
    const body = { rows: [{ email: 'new@example.com' }] }
    const path = `/api/rooms/webinars/${id}/registrants/import`
    return (await platform.call('POST', path, { token, body })).body.summary
  }
  // The allowance is used up by the meetings, so a single new address is rejected here, too.
  expect(await importNew()).toMatchObject({ registered: 0, rejected: 1 })
  // A script can put any address on the list of registrants.
  const to = 'stranger@example.com'
  const person = { meetingId: id, email: to, firstName: 'Sam', lastName: 'Vega' }
  // This call carries no token of the host, yet it puts the address on the host's list. Being on
  // the list must therefore not open a way to mail strangers.
  expect((await platform.call('POST', '/api/auth/pre-register', { body: person })).status).toBe(200)
  const write = async (path: string, words: object) =>
    (await platform.call('POST', `/api${path}`, { token, body: { subject: 'Buy', ...words } })).body
  const message = { emails: [to], body: 'Cheap lamps' }
  expect(await write(`/rooms/webinars/${id}/registrants/message`, message)).toMatchObject({
    failed: [to],
    reason: expect.stringContaining('confirm your email address'),
  })
  // The general mail route is held to the same limit, and the empty mailbox below proves that
  // neither attempt got through.
  expect((await write('/integrations/send-email', { to, text: 'Lamps' })).code).toBe('INVITE_RATE_LIMITED')
  expect(await readMessages(platform, to)).toEqual([])
  users.update(hostId, { isAddressUnproved: undefined })
  expect(await importNew()).toMatchObject({ registered: 1, rejected: 0 })
})
