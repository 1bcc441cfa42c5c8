/*
 * Drives a test platform through its HTTP API and through live meeting pages, to check who belongs
 * to a workspace's team, what that lets them do, and that a lost right ends at once. Most steps go
 * through the caller that as() returns, while invite links and notices come from the test mailbox,
 * and stored records are read or changed directly where a state is quicker to set up that way.
 * Several tests invite the same address as a newcomer, so they count on finding nothing that
 * another test has left behind. Where a running room is involved, the pages enter before the right
 * is taken away.
 */
import { expect, it } from 'vitest'
import { ACCESS_CHANGED_NOTICE } from '@protocol/teamRoles'
import { USERS } from '../../accounts/users/users'
import { registrationsIn } from '../../events/registrations/registration'
import { startLiveTest } from '../../live/startLiveTest'
import { PASSWORD } from '../../startTestPlatform'
import { readLinkToken, readMessages } from '../../testMailbox'
import { ROOMS } from '../rooms/roomRecord'

const test = startLiveTest()

/**
 * Signs in once and binds the token to the returned functions. A caller made before a change of
 * rights therefore shows what an existing session may do afterwards, without a new sign-in. With
 * no address it is the default account, which the tests use as the owner of the demo workspace.
 */
async function as(email?: string) {
  const token = await test.platform.signIn(email)
  // Paths are written without /api, which is put in front here.
  const call = (method: string, path: string, body?: unknown) =>
    test.platform.call(method, `/api${path}`, { token, body })
  const roomNames = async () =>
    (await call('GET', '/rooms')).body.data.map(({ name }: { name: string }) => name)
  return { token, call, roomNames }
}

/**
 * An unknown name gives an empty string instead of an error, so a misspelt room shows up only in
 * the request or comparison that uses it.
 */
const roomId = (name: string) => test.platform.records.of(ROOMS).find({ name })?.id ?? ''

/**
 * Looks at the team as the default account sees it, with a fresh sign-in for each call. If the
 * list holds an address more than once, the last entry counts; if it holds none, the result is
 * undefined.
 */
async function findMember(email: string) {
  const { body } = await (await as()).call('GET', '/team/members')
  return body.data.findLast((member: { email: string }) => member.email === email)
}

it('gives an invited person exactly their rooms, and removes them again', async () => {
  const host = await as()
  const invite = { email: ' Other@Example.com', role: 'cohost', roomIds: [roomId('demo')] }
  const { id } = (await host.call('POST', '/team/members', invite)).body.data
  // The first invitation is still pending, and a place that is neither removed nor cancelled
  // blocks its address.
  expect((await host.call('POST', '/team/members', invite)).status).toBe(409)
  // Has to be read before the resend below, because the same lookup then finds the newer link.
  const firstLink = await readLinkToken(test.platform, 'other@example.com', '/invite/')
  // Eight days are 8 × 86,400,000 = 691,200,000 ms, which is long enough for the invitation to run
  // out.
  await test.moveClock(8 * 86_400_000)
  expect(await findMember('other@example.com')).toMatchObject({ status: 'expired' })

  await host.call('POST', `/team/members/${id}/resend`)
  const link = await readLinkToken(test.platform, 'other@example.com', '/invite/')
  const accept = (token: string) => host.call('POST', `/invite/${token}/accept`, { password: PASSWORD })
  // The entries are awaited from left to right, so the old link is tried while the invitation is
  // still open. Its 410 therefore comes from the link being outdated, not from the invitation
  // having been accepted already.
  expect([(await accept(firstLink)).status, (await accept(link)).status]).toEqual([410, 200])
  const other = await as('other@example.com')
  expect(await other.roomNames()).toEqual(['demo'])

  await host.call('PATCH', `/team/members/${id}`, { roomIds: [roomId('lobby')] })
  // The same token as before the change now lists the new room, so rooms are worked out for each
  // request and not fixed at sign-in.
  expect(await other.roomNames()).toEqual(['lobby'])
  const remove = () => host.call('DELETE', `/team/members/${id}`)
  // The second removal finds a place that is already removed and answers 200 without changing
  // anything, as for a page that was loaded earlier.
  expect([(await remove()).status, (await remove()).status]).toEqual([200, 200])
  // Unlike a repeated removal, an edit of a removed place is refused as if the member did not
  // exist.
  expect((await host.call('PATCH', `/team/members/${id}`, { name: 'Other' })).status).toBe(404)
  expect(await other.roomNames()).toEqual([])
  // A removed place no longer blocks its address, so the invitation that got a 409 above now goes
  // through.
  expect((await host.call('POST', '/team/members', invite)).status).toBe(200)
})

it('counts a colleague with the role co-host as one of their rooms, and as invited until they accept', async () => {
  const host = await as()
  const path = '/rooms/cohost-attribution-summary'
  const totals = async () => {
    const { totalCoHosts, totalPendingInvites } = (await host.call('GET', path)).body.data
    return [totalCoHosts, totalPendingInvites]
  }
  // Keeps just the entries of the invited address, so that other colleagues of the same room do
  // not disturb the comparison.
  const colleaguesOf = async (room: string) =>
    (await host.call('GET', `/rooms/${roomId(room)}`)).body.data.teamCoHosts.filter(
      ({ email }: { email: string }) => email === 'other@example.com',
    )
  // The later totals are compared with this starting point, so the test does not depend on how
  // many co-hosts and invitations the workspace begins with.
  const [coHosts, invites] = await totals()
  const invite = { email: 'other@example.com', role: 'cohost', roomIds: [roomId('demo')] }
  await host.call('POST', '/team/members', invite)
  expect(await totals()).toEqual([coHosts, invites + 1])
  expect([await colleaguesOf('demo'), await colleaguesOf('lobby')]).toMatchObject([[{ isPending: true }], []])

  const link = await readLinkToken(test.platform, 'other@example.com', '/invite/')
  await host.call('POST', `/invite/${link}/accept`, { password: PASSWORD })
  // Accepting moves the person from one total to the other: one co-host more, and the invitations
  // back at their starting number.
  expect(await totals()).toEqual([coHosts + 1, invites])
  // The same person now has two claims to the room, through the team and as its direct co-host.
  // The total must stay at one more than at the start, and the room must stop listing them under
  // teamCoHosts.
  await host.call('POST', `/rooms/${roomId('demo')}/cohost-invites`, { email: 'other@example.com' })
  expect(await totals(), 'they are one person').toEqual([coHosts + 1, invites])
  expect(await colleaguesOf('demo')).toEqual([])
})

it('calls colleagues by their new name, unless the owner has given them one', async () => {
  const cole = await as('cole@example.com')
  // Renames the account and returns the name that the owner's team list shows afterwards, which
  // may be a different one.
  const rename = async (name: string) => {
    await cole.call('PATCH', '/auth/profile', { name })
    return (await findMember('cole@example.com')).name
  }
  // The team's name for Cole still equals his account's former name, which is the condition under
  // which the listener for account.renamed carries the new one over.
  expect(await rename('Cole Novak')).toBe('Cole Novak')
  const { id } = await findMember('cole@example.com')
  await (await as()).call('PATCH', `/team/members/${id}`, { name: 'Cole from sales' })
  // The account goes from "Cole Novak" to "Cole", but the place is called "Cole from sales". No
  // place matches the former name, so the owner's choice stays.
  expect(await rename('Cole')).toBe('Cole from sales')
})

it('shows colleagues by their photos, but by no drawing that could freeze the page on which they are removed', async () => {
  const host = await as()
  const invite = { email: 'other@example.com', role: 'cohost', roomIds: [roomId('demo')] }
  await host.call('POST', '/team/members', invite)
  const link = await readLinkToken(test.platform, 'other@example.com', '/invite/')
  await host.call('POST', `/invite/${link}/accept`, { password: PASSWORD })
  const other = await as('other@example.com')
  // Both uploads hold the same bytes, so the file name alone has to decide whether the picture is
  // shown.
  for (const [name, isShown] of [
    ['me.png', true],
    ['me.svg', false],
  ] as const) {
    const form = new FormData()
    form.append('file', new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>']), name)
    const { file_url } = (await other.call('POST', '/upload/single', form)).body
    const user = test.platform.records.of(USERS).find({ email: 'other@example.com' })!
    // Written straight into the account record, past the profile routes, so that the check falls
    // on what the team list gives out and not on what a profile accepts.
    test.platform.records.of(USERS).update(user.id, { logo: file_url })
    expect(await findMember('other@example.com')).toMatchObject({ avatar_url: isShown ? file_url : null })
  }
})

it('lets only the owner change the team, and only with rooms of the workspace', async () => {
  const [ada, rosa, other] = [
    await as('ada@example.com'),
    await as('rosa@example.com'),
    await as('other@example.com'),
  ]
  const path = `/team/members/${(await findMember('cole@example.com')).id}`
  const host = await as()
  // All six requests can run side by side, since none of them changes the team.
  const answers = await Promise.all([
    ada.call('GET', '/team/members'),
    rosa.call('GET', '/team/members'),
    ada.call('PATCH', path, { role: 'admin' }),
    other.call('DELETE', path),
    other.call('POST', '/team/members', { email: 'x@example.com', role: 'admin', roomIds: [roomId('demo')] }),
    host.call('PUT', `${path}/telehealth-role`, { telehealthRole: 'sales' }),
  ])
  // In order: an admin may read the team, Rosa may not, and an admin may not edit it. The fourth
  // caller passes as owner of another workspace and so gets a 404 for a member who is not theirs;
  // the fifth names a room outside their own workspace. The last is the owner, but not of a
  // clinic.
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 404, 400, 403])
})

it('mails the owner when a colleague becomes admin or clinician, because they may have done it at an open laptop', async () => {
  // Picks out the texts of one kind of notice, so other mail to the owner does not count.
  const news = async () =>
    (await readMessages(test.platform, 'klara@example.com')).flatMap(({ subject, text }) =>
      subject === 'Somebody in your team may do more' ? [text] : [],
    )
  const klara = await as('klara@example.com')
  const { data } = (await klara.call('GET', '/team/members')).body
  const { id, name } = data.find((one: { email: string }) => one.email === 'silvia@example.com')
  const path = `/team/members/${id}`
  // Of these four steps just one is a rise, the one from sales to clinician. Saving clinician
  // again or going back to none sends nothing, which is why exactly one mail is expected. The
  // steps must run one after the other, because each is compared with the role before it.
  for (const telehealthRole of ['sales', 'clinician', 'clinician', 'none'])
    await klara.call('PUT', `${path}/telehealth-role`, { telehealthRole })
  expect(await news()).toEqual([expect.stringContaining(`${name} (silvia@example.com) is now a clinician`)])
  // Starting with cohost makes the next step a rise whatever role Silvia had before, and the
  // repeated admin must stay silent.
  for (const role of ['cohost', 'admin', 'admin']) await klara.call('PATCH', path, { role })
  // The later mail stands at index 0, so the mailbox lists the newest message first.
  expect((await news())[0]).toContain('is now an admin.')
  expect(await news()).toHaveLength(2)
})

// Removal has to reach a meeting that is already running: the page stays in the room but loses its
// controls.
it('takes the controls of a running room from a removed member, even if they are its host', async () => {
  const ada = await test.page('Ada', { token: (await as('ada@example.com')).token }).enter()
  const gus = await test.page('Gus').enter()
  const mute = () => ada.ask('meeting-state:force-mute', { participantId: gus.participantId })
  // Shows that the controls worked before, so that the refusals below can be put down to the
  // removal.
  expect(await mute()).toMatchObject({ ok: true })
  await (await as()).call('DELETE', `/team/members/${(await findMember('ada@example.com')).id}`)
  // Waiting for both messages makes sure that the removal has reached the live room before the
  // next mute is tried.
  expect(await ada.next('meeting-state:cohost-changed')).toMatchObject({ isCohost: false })
  await ada.next(ACCESS_CHANGED_NOTICE)
  expect(await mute()).toMatchObject({ reason: 'not_allowed' })
  // Joining once more must not hand the lost controls back.
  await ada.join()
  expect(await mute()).toMatchObject({ reason: 'not_allowed' })
})

it("reloads somebody's open pages when staff have changed their role", async () => {
  // Vera's page is connected before the role changes, so the notice has to find a page that is
  // already open.
  const vera = await test.page('Vera', { token: (await as('vera@example.com')).token }).connect()
  const userId = test.platform.records.of(USERS).find({ email: 'vera@example.com' })?.id
  const stella = await as('stella@example.com')
  await stella.call('POST', `/admin/platform/users/${userId}/admin-role`, { isAdmin: false })
  // This wait is the whole check: the test fails if the notice does not come.
  await vera.next(ACCESS_CHANGED_NOTICE)
})

it('takes the controls from the device of an account that staff have paused', async () => {
  const ada = await test.page('Ada', { token: (await as('ada@example.com')).token }).enter()
  const gus = await test.page('Gus').enter()
  const userId = test.platform.records.of(USERS).find({ email: 'ada@example.com' })?.id
  const stella = await as('stella@example.com')
  const paused = await stella.call('POST', `/admin/platform/users/${userId}/access`, { mode: 'pause' })
  expect(paused.status).toBe(200)

  // These three values are what the device would show to get its old place back after the pause.
  const { participantId, clientSessionId, grant } = ada
  const device = { participantId, clientSessionId, grant: grant ?? '' }
  // The old place is refused outright, so the device cannot return with the role that it had in
  // the meeting.
  await expect(test.page('Ada', device).enter()).rejects.toThrow('place_expired')
  // Without the token and the old place, the same name still gets in, but as a guest without
  // controls.
  const guest = await test.page('Ada').enter()
  expect(await guest.ask('meeting-state:force-mute', { participantId: gus.participantId })).toMatchObject({
    reason: 'not_allowed',
  })
})

it('makes an account the co-host of one room at once, and an address when it opens the room', async () => {
  const host = await as()
  const path = `/rooms/${roomId('demo')}`
  const invite = async (email: string) =>
    (await host.call('POST', `${path}/cohost-invites`, { email })).body.data
  // This address belongs to an account, so the role is given at once and the mail merely tells of
  // it. The next one has no account yet and stays pending.
  expect(await invite('other@example.com')).toMatchObject({ status: 'co_host', emailSent: true })
  expect(await invite('late@example.com')).toMatchObject({ status: 'pending' })
  const users = test.platform.records.of(USERS)
  // Gives the pending address to an existing account, which stands in for somebody who signs up
  // with it later.
  users.update(users.find({ email: 'nora@example.com' })?.id ?? '', { email: 'late@example.com' })
  // Opening the room by its name is what turns the waiting invitation into a co-host.
  await (
    await as('late@example.com')
  ).call('GET', `/element/meeting-by-name?${new URLSearchParams({ name: 'demo' })}`)
  const countCoHosts = async () => {
    const { coHostPeople, coHostInviteEmails } = (await host.call('GET', path)).body.data
    return [coHostPeople.length, coHostInviteEmails.length]
  }
  // Both invited people are now co-hosts, and no address is left waiting: two and none.
  expect(await countCoHosts()).toEqual([2, 0])
  // The address no longer has an open invitation, yet cancelling it by address must take the
  // co-host away, leaving one.
  await host.call('DELETE', `${path}/cohost-invites/late@example.com`)
  expect(await countCoHosts(), 'an older page still offers to cancel the invite').toEqual([1, 0])

  const other = await as('other@example.com')
  expect(await other.roomNames()).toEqual(['demo'])
  const { id: hostId } = users.find({ email: 'host@example.com' })!
  // A block on the owner hides the room from the co-host's list as well. It is lifted again below,
  // because the rest of the test needs the room.
  users.update(hostId, { staffBlock: 'disabled' })
  expect(await other.roomNames(), 'staff have stopped somebody who invited the whole world').toEqual([])
  users.update(hostId, { staffBlock: undefined })
  // Being co-host of a room does not let somebody appoint others. The answer is 404, as if the
  // room were not there.
  expect((await other.call('POST', `${path}/cohost-invites`, { email: 'x@example.com' })).status).toBe(404)
  const hana = await test.host().enter()
  const page = await test.page('Other', { token: other.token }).enter()
  const gus = await test.page('Gus').enter()
  const mute = () => page.ask('meeting-state:force-mute', { participantId: gus.participantId })
  expect(await mute()).toMatchObject({ ok: true })
  const targetUserId = users.find({ email: 'other@example.com' })?.id
  await host.call('POST', '/meeting/update-cohost', {
    meetingId: roomId('demo'),
    targetUserId,
    action: 'demote',
  })
  // The host's page hears of the demotion from the server, so after this wait the live room has
  // taken it in and the mute can be tried.
  await hana.next('meeting-state:cohost-changed')
  expect(await mute()).toMatchObject({ reason: 'not_allowed' })
  expect(await other.roomNames()).toEqual([])
})

it('takes the controls from a co-host whose page is back without its sign-in, but not from one made by the host there', async () => {
  const [host, other] = [await as(), await as('other@example.com')]
  const email = 'other@example.com'
  const targetUserId = test.platform.records.of(USERS).find({ email })?.id
  const invite = (room: string) => host.call('POST', `/rooms/${roomId(room)}/cohost-invites`, { email })
  const letGo = (room: string) =>
    host.call('POST', '/meeting/update-cohost', { meetingId: roomId(room), targetUserId, action: 'demote' })
  // Made before the page enters, so that it starts with its controls by way of the account.
  await invite('demo')
  const hana = await test.host().enter()
  const [page, gus] = [
    await test.page('Other', { token: other.token }).enter(),
    await test.page('Gus').enter(),
  ]
  const mute = () => page.ask('meeting-state:force-mute', { participantId: gus.participantId })
  await page.connect()
  // The page returns to its place without a token and keeps its controls. The demotion that
  // follows names just the account, so the place must still be tied to that account for the
  // controls to end.
  expect(await page.join({ authToken: null })).toBe('in')
  expect(await mute()).toMatchObject({ ok: true })
  await letGo('demo')
  expect(await mute()).toMatchObject({ reason: 'not_allowed' })

  // This time the role comes from the host inside the meeting and not from the account.
  await hana.ask('meeting-state:cohost-set', { participantId: page.participantId, isCohost: true })
  await invite('lobby')
  // Gains and loses another room for the same account, which sets off a new look at its rights.
  // The role that the host gave in the demo room must survive that.
  await letGo('lobby')
  expect(await mute()).toMatchObject({ ok: true })
})

it('takes a room from a colleague who has made themselves its co-host, too', async () => {
  const [host, ada] = [await as(), await as('ada@example.com')]
  const [lost, kept] = [roomId('Board Room'), roomId('demo')]
  // While still an admin, Ada names herself co-host of both rooms. These entries stand apart from
  // her place in the team and would outlast it if the demotion did not clear them.
  for (const id of [lost, kept])
    await ada.call('POST', `/rooms/${id}/cohost-invites`, { email: 'ada@example.com' })
  const { id } = await findMember('ada@example.com')
  await host.call('PATCH', `/team/members/${id}`, { role: 'cohost', roomIds: [kept] })
  const coHostsOf = async (room: string) =>
    (await host.call('GET', `/rooms/${room}`)).body.data.coHostPeople.length
  // Board Room is lost and drops her, while demo stays on her list and keeps her: 0 and 1.
  expect([await coHostsOf(lost), await coHostsOf(kept)]).toEqual([0, 1])
})

it('leaves what somebody has made as an admin to the workspace once they are none: prices, payees, stream destinations, and what belongs to no room', async () => {
  const [host, ada] = [await as(), await as('ada@example.com')]
  const selling = (price: number, paypalEmail: string) => ({
    products: [{ id: 'l1', name: 'Course', price }],
    paymentMethods: [{ type: 'paypal', enabled: true, config: { paypalEmail } }],
  })
  // Makes a shop in the demo room as Ada and returns its path, ready for later edits.
  const create = async (price: number, payee: string) => {
    const body = { type: 'checkout', name: 'Shop', room_id: roomId('demo'), data: selling(price, payee) }
    return `/entities/element/${(await ada.call('POST', '/entities/element', body)).body.id}`
  }
  const stream = { name: 'Ours', platform: 'custom', rtmpUrl: 'rtmp://a.example/x', streamKey: 'abc' }
  const added = await ada.call('POST', '/streaming/destinations', stream)
  const channel = `/streaming/destinations/${added.body.destination.id}`
  const shop = await create(500, 'host@example.com')
  // A second shop pays to Ada's own address, so that payee is already in use in the workspace when
  // it is refused for the first shop below.
  await create(20, 'ada@pay.example')
  // Has no room_id, so these terms belong to the workspace and to no room.
  const createTerms = async () => {
    const body = { type: 'contract', name: 'Terms', data: { content: 'You pay 10.' } }
    return `/entities/element/${(await ada.call('POST', '/entities/element', body)).body.id}`
  }
  const terms = await createTerms()
  const logo = (await ada.call('POST', '/element/assets', { name: 'Logo', url: 'https://a.example/l.png' }))
    .body

  const { id } = await findMember('ada@example.com')
  // Everything above was made as an admin, and everything created after this line is made as a
  // co-host. The expectations below turn on that difference.
  await host.call('PATCH', `/team/members/${id}`, { role: 'cohost', roomIds: [roomId('demo')] })
  const change = async (path: string, body: object, method = 'PUT') =>
    (await ada.call(method, path, body)).status
  // Price and payee are changed one at a time, so each has to be refused for itself: first 500
  // becomes 1 with the same payee, then 500 stays and the payee changes.
  expect(await change(shop, { data: selling(1, 'host@example.com') })).toBe(403)
  expect(await change(shop, { data: selling(500, 'ada@pay.example') })).toBe(403)
  expect(await change(channel, { ...stream, rtmpUrl: 'rtmp://ada.example/x' }, 'PATCH')).toBe(403)
  // A change that leaves price and payee alone is still allowed, since the shop stands in a room
  // that Ada keeps.
  expect(await change(shop, { name: 'Our shop' })).toBe(200)
  const reads = async (path: string) => (await ada.call('GET', path)).status
  expect([await reads(terms), await change(terms, { name: 'Mine' })]).toEqual([200, 403])
  expect(await change(terms, {}, 'DELETE')).toBe(403)
  expect(await change(`/element/assets/${logo.id}`, {}, 'DELETE')).toBe(403)
  // Made after the demotion, so these terms are her own to edit, although they belong to no room
  // either.
  expect(await change(await createTerms(), { name: 'Mine' })).toBe(200)
  const own = await create(5, 'host@example.com')
  // The same holds for a price: 5 may become 7 in a shop that she has made as a co-host.
  expect(await change(own, { data: selling(7, 'host@example.com') })).toBe(200)
})

it('keeps nothing of a deleted account: no running room, no team, no registration', async () => {
  // The clock gets a running total, not a step: 6,000 ms for the first deletion and 12,000 ms for
  // the second.
  let aheadMs = 0
  const remove = async (email?: string) => {
    const { call } = await as(email)
    await call('POST', '/auth/delete-account', { password: PASSWORD, confirmation: 'DELETE' })
    await test.moveClock((aheadMs += 6_000))
    // Deletion goes on after its request has been answered, so the status is asked until it
    // reports completion. Checking the records earlier could still find them.
    await expect
      .poll(async () => (await call('GET', '/auth/account-deletion-status')).body.completed)
      .toBe(true)
  }
  const registrations = registrationsIn(test.platform)
  // Takes a registration that exists already and puts Nora's address on it, so that her deletion
  // has something to clear.
  const { id } = registrations.update(registrations.list()[0]?.id ?? '', { email: 'nora@example.com' })
  await remove('nora@example.com')
  expect(registrations.get(id)).toBeNull()

  const ada = await as('ada@example.com')
  await test.page('Ada', { token: ada.token }).enter()
  const gus = await test.page('Gus').enter()
  // Has to be read now, since the room's record is gone once its owner is deleted.
  const ownerId = test.platform.records.of(ROOMS).need(roomId('demo')).ownerId
  await remove()
  // Gus is still on the page that he opened before, but the room behind it no longer serves him.
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ ok: false })
  expect((await ada.call('GET', '/team/me')).body.data).toBeNull()
  expect(test.platform.records.of(ROOMS).count({ ownerId })).toBe(0)
})

it('tells every colleague’s page the time zone that the owner has shared', async () => {
  const shared = { timezone: 'Asia/Tokyo', timezoneShared: true }
  await (await as()).call('PUT', '/team/account', shared)
  // Cole sets nothing himself in this test, so the time zone in his profile can come only from the
  // owner's settings.
  expect((await (await as('cole@example.com')).call('GET', '/auth/profile')).body.user.account).toMatchObject(
    shared,
  )
})

it('lets only the owner change a clinic’s handoff address, and accepts one address only', async () => {
  const klara = await as('klara@example.com')
  // Returns the whole answer, so that a refusal can be told by its code as well as a success by
  // its settings.
  const save = async (who: typeof klara, customEmail: string | null) =>
    (await who.call('PUT', '/telehealth/handoff-email', { customEmail })).body
  expect(await save(await as('dorian@example.com'), 'x@example.com')).toMatchObject({
    code: 'account_owner_required',
  })
  // Two addresses joined by a comma are refused as one invalid address and not split up.
  expect(await save(klara, 'a@example.com,b@example.com')).toMatchObject({ code: 'invalid_email' })
  expect((await save(klara, 'Desk@example.com')).settings).toMatchObject({
    email: 'desk@example.com',
    source: 'custom',
  })
  // The newest message comes first, so this is the notice about the change just made.
  const [notice] = await readMessages(test.platform, 'klara@example.com')
  expect(notice?.text).toContain('Requests for a specialist now go to desk@example.com.')
  // Null takes the custom address away, and the source falls back to agency.
  expect((await save(klara, null)).settings).toMatchObject({ email: '', source: 'agency' })
})

it('offers no room of a cancelled webinar', async () => {
  const host = await as()
  const names = async () =>
    (await host.call('GET', '/team/rooms/assignable')).body.data.map(({ name }: { name: string }) => name)
  // Planning a webinar also makes a room with its title, which is how the test recognizes it in
  // the list.
  const plan = { title: 'Called off', session_type: 'webinar', scheduled_start: '2037-03-02T14:00:00Z' }
  const { id } = (await host.call('POST', '/entities/scheduled-meeting', plan)).body
  expect(await names()).toContain('Called off')
  // Nobody has met in the room and no other session uses it, so cancelling leaves no reason to
  // offer it.
  await host.call('PUT', `/entities/scheduled-meeting/${id}`, { status: 'cancelled' })
  expect(await names()).not.toContain('Called off')
})
