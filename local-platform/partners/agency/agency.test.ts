/*
 * Tests the agency portal through the HTTP API of one running test platform, with `alma` as the
 * seeded agency and `rival` as a second one that pays for white label in the setup. Most tests act
 * through the API and then read what the portal, the public pages or the local outbox show; some
 * write to the records directly to reach a state quickly. Platform, records and both callers are
 * shared, and changes stay, so later tests meet the names, suspensions and domains that earlier
 * ones left. Keep the order in mind when adding or moving a test.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { DELETIONS } from '../../accounts/deletion/deletionRecord'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { OFFERS } from '../../commerce/orders/offeredCheckouts'
import { callPlatform, PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readLinkToken, readMessages, readSixDigits } from '../../testMailbox'
import { CLIENT_MEMBERS } from '../../workspace/members/clientMembers'

let platform: TestPlatform
/**
 * Signs in once and returns a function that sends each request with that token. Tests that change
 * somebody's rights or password call this again to go on with a fresh sign-in.
 */
async function as(email?: string) {
  const token = await platform.signIn(email)
  return (method: string, path: string, body?: unknown, headers?: Record<string, string>) =>
    platform.call(method, `/api${path}`, { token, body, headers })
}
let alma: Awaited<ReturnType<typeof as>>
let rival: typeof alma

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  // This payment makes the second account a white-label partner. It is also the one billing entry
  // that the first test expects in that account's log.
  const body = [{ switch: 'billing.paid', email: 'other@example.com', tier: 'Whitelabel', cents: 23_000 }]
  await platform.call('POST', '/local/faults', { body })
  alma = await as('alma@example.com')
  rival = await as('other@example.com')
}, 30_000)
afterAll(() => platform.stop())

const read = async (who: typeof alma, name: string) => (await who('GET', `/agency/${name}`)).body.data
/**
 * Looks through Alma's list, whoever is being tested, and takes the first name with this
 * beginning. It gives undefined if nobody fits, which one test below uses as proof that a person
 * is no member.
 */
const memberNamed = async (name: string) =>
  (await read(alma, 'members')).members.find((member: { name: string }) => member.name.startsWith(name))
/**
 * Asks without a token, as a visitor of that host would. The data is null for a host that has no
 * brand.
 */
const brandAt = async (host: string) =>
  (await platform.call('GET', `/api/users/whitelabel/resolve?hostname=${host}`)).body.data

it('shows an agency its own members, rooms and tickets, and shows these to nobody else', async () => {
  // The first account has no white label; the second belongs to a member of an agency, which does
  // not open the portal either.
  for (const email of ['host@example.com', 'maya@northlight.example.com'])
    expect((await (await as(email))('GET', '/agency/overview')).status).toBe(403)
  expect((await read(alma, 'overview')).counts).toMatchObject({
    suspendedMembers: 1,
    storageFlagged: 1,
    roomsFlagged: 1,
  })
  expect((await read(alma, 'usage')).summary).toMatchObject({ recordingCount: 7, storagePercent: 47 })
  // `toMatchObject` also compares the length of arrays, so this proves that the owner is the only
  // row.
  expect((await read(rival, 'members')).members).toMatchObject([{ isOwner: true }])
  expect((await read(rival, 'activity-log')).counts).toMatchObject({ total: 1, billing: 1 })
  expect((await read(alma, 'support')).tickets).toMatchObject([{ requesterName: 'Maya Lindqvist' }])
  expect(JSON.stringify(await read(rival, 'support'))).not.toContain('Maya')
})

it('is called like its owner, then like their company, until it chooses a name of its own', async () => {
  // Makes one change as the rival and returns the brand name seen afterwards in the workspace. The
  // steps build on each other, so their order is part of the test.
  const nameAfter = async (method: string, path: string, body: object) => {
    expect((await rival(method, path, body)).status).toBe(200)
    return (await rival('GET', '/team/account')).body.data.whiteLabel.appName
  }
  expect(await nameAfter('PATCH', '/auth/profile', { name: 'Otto Olsen' })).toBe('Otto Olsen')
  expect(await nameAfter('PUT', '/team/account', { companyName: 'Olsen Media' })).toBe('Olsen Media')
  expect(await nameAfter('PATCH', '/agency/settings', { companyName: 'Olsen Live' })).toBe('Olsen Live')
  // The agency is now called "Olsen Live", which is neither the owner's name nor the company's.
  // `renameAgency` looks for an agency that still bears the former name, finds none here, and so a
  // new company name leaves the brand alone.
  expect(await nameAfter('PUT', '/team/account', { companyName: 'Olsen & Co' })).toBe('Olsen Live')
})

it('flags a member’s storage as too large by its size only, whatever else they are flagged for', async () => {
  const members = platform.records.of(CLIENT_MEMBERS)
  // Written straight into the records, to have a flag that has nothing to do with storage. The
  // portal must then show the member as active and the storage as not flagged.
  const { id } = members.update((await memberNamed('Yuki')).id, { status: 'flagged' })
  expect(await memberNamed('Yuki')).toMatchObject({ status: 'active', storageFlagged: false })
  // Puts the shared member back for the tests that follow.
  members.update(id, { status: 'active' })
})

it('counts only those tickets as resolved that were resolved', async () => {
  const stella = await as('stella@example.com')
  const { tickets } = await read(alma, 'support')
  // Staff set the status of the agency's first ticket; the agency's own count of resolved tickets
  // is then read.
  const decide = async (status: string) => {
    await stella('PATCH', `/admin/platform/support-tickets/${tickets[0].id}`, { status })
    return (await read(alma, 'support')).counts.resolved
  }
  // The three calls run one after the other, since each is awaited inside the array. Closing an
  // open ticket counts nothing, resolving it makes 1, and closing it after that keeps the 1: a
  // closed ticket counts if it was resolved before.
  expect([await decide('closed'), await decide('resolved'), await decide('closed')]).toEqual([0, 1, 1])
  expect(await decide('open')).toBe(0)
})

it('is a cancelled partner for staff when its subscription has ended, until it pays again', async () => {
  const stella = await as('stella@example.com')
  // Applies a billing event to the rival's account, then reads its status as staff find it in
  // their list of partners.
  const statusAfter = async (fault: object) => {
    await platform.call('POST', '/local/faults', { body: [{ email: 'other@example.com', ...fault }] })
    const { partners } = (await stella('GET', '/admin/platform/partners?search=other@example.com')).body.data
    return partners[0].status
  }
  expect(await statusAfter({ switch: 'billing.cancelled' })).toBe('cancelled')
  // Also gives the rival its white label back, without which the later tests could not open its
  // portal.
  expect(await statusAfter({ switch: 'billing.paid', tier: 'Whitelabel', cents: 23_000 })).toBe('active')
})

it('suspends a member at once, but no stranger’s member and not the owner, and ends no pause by staff', async () => {
  // Signed in before the suspension on purpose: the last line shows that a token already handed
  // out stops working.
  const yuki = await as('yuki@northlight.example.com')
  const change = async (who: typeof alma, name: string, status: string) =>
    (await who('PATCH', `/agency/members/${(await memberNamed(name)).id}`, { status })).status
  // The id is a real one, read through Alma's list, so the 404 comes from whose member it is. The
  // owner's own row gets the same answer in the next line.
  expect(await change(rival, 'Yuki', 'suspended')).toBe(404)
  expect(await change(alma, 'Alma', 'suspended')).toBe(404)
  // Priya is paused by staff, and an agency cannot lift that: the request is refused as a
  // conflict.
  expect(await change(alma, 'Priya', 'active')).toBe(409)
  // Yuki stays suspended from here on. The last test has to lift this before she can sign in
  // again.
  expect(await change(alma, 'Yuki', 'suspended')).toBe(200)
  expect((await yuki('GET', '/auth/profile')).status).toBe(401)
})

it('gives a domain its brand only once it is proved, and never a domain of another agency', async () => {
  // Saves a domain and returns the status of the DNS check. On the way it holds that a newly saved
  // domain starts unproved and without a certificate, and that a certificate is refused until the
  // check has passed.
  const verify = async (subdomainPrefix: string, domain: string) => {
    const { body } = await rival('PATCH', '/agency/settings', { subdomainPrefix, domain })
    expect(body.data.agency).toMatchObject({ domainVerified: false, sslActive: false })
    expect((await rival('POST', '/agency/settings/generate-ssl', {})).status).toBe(409)
    return (await rival('POST', '/agency/settings/verify-dns', {})).status
  }
  // This name already belongs to Alma's agency, so the check fails for the rival although the
  // local DNS knows it. The next line shows that Alma's brand there is untouched.
  expect(await verify('brand', 'example.com')).toBe(409)
  expect(await brandAt('brand.example.com')).toMatchObject({ appName: 'Northlight Live' })
  // The prefix is typed with a capital, yet the domain is found in lower case below, as
  // `Agency.domain` requires.
  expect(await verify('Rival', 'example.com')).toBe(200)
  // From now on links for new passwords lead there.
  for (let presses = 0; presses < 2; presses += 1) await rival('POST', '/agency/settings/generate-ssl', {})
  // The certificate was asked for twice, but the owner is told of the new site once.
  const notices = await readMessages(platform, 'other@example.com')
  expect(notices.filter(({ text }) => text.includes('at rival.example.com'))).toHaveLength(1)
  // Somebody else in the account may have set this site, so the notice names it.
  await rival('POST', '/auth/change-password', { oldPassword: PASSWORD, newPassword: PASSWORD })
  // The shared caller is replaced after the change of password, so this and later tests go on with
  // a new sign-in.
  rival = await as('other@example.com')
  const [notice] = await readMessages(platform, 'other@example.com')
  expect(notice?.text).toContain('rival.example.com, where your members sign in')
  // A short colour is stored in its long form: each digit is doubled, so F00 becomes #ff0000.
  await rival('PATCH', '/agency/settings', { companyName: 'Rival', colors: { primary: 'F00' } })
  expect(await brandAt('rival.example.com')).toMatchObject({
    appName: 'Rival',
    colors: { primary: '#ff0000' },
  })
  // Ends in the same letters as example.com but is another domain. `isKnownOutside` puts a dot in
  // front before it compares, so ".notexample.com" does not end in ".example.com" and the check
  // fails.
  expect(await verify('', 'notexample.com')).toBe(409)
  // Both are null: the old domain was given up when the new one was saved, and the new one is
  // unproved.
  expect([await brandAt('rival.example.com'), await brandAt('notexample.com')]).toEqual([null, null])
})

// Each case pairs a valid new name with one wrong field. The answer must name that field, and the
// name must stay as it was, so a request is stored whole or not at all.
it.each([
  [{ colors: { accent: 'red;}' } }, 'accent'],
  [{ logoUrl: 'javascript:alert(1)' }, 'logoUrl'],
  [{ domain: 'example.com/path' }, 'domain'],
  [{ telehealthHandoff: { senderName: 'A\r\nBcc: x' } }, 'senderName'],
])('stores nothing of a request that holds %j', async (wrong, field) => {
  const { status, body } = await alma('PATCH', '/agency/settings', { companyName: 'Changed', ...wrong })
  expect([status, body.field]).toEqual([400, field])
  expect((await read(alma, 'overview')).agency.name).toBe('Northlight Live')
})

it('shows its brand in the workspace, rooms and mails of its members, and in nobody else’s', async () => {
  const brand = { appName: 'Northlight Live', logoUrl: '/api/files/logo.png' }
  await alma('PATCH', '/agency/settings', { logoUrl: brand.logoUrl })
  // Does as one person everything that shows a brand: opens a room, asks for a new password,
  // enrols a phone, writes a ticket and invites a guest to a webinar. It then gathers what the
  // pages said and what the outbox holds, so that a member and an outsider can be compared field
  // by field.
  async function seenBy(email: string) {
    const person = await as(email)
    const [{ roomId }] = (await person('GET', '/rooms')).body.data
    const door = await platform.call('GET', `/api/element/meeting-by-name?name=${roomId}`)
    await platform.call('POST', '/api/auth/recovery', { body: { email } })
    // The last digit comes from the length of the address: 28 characters give 8 for Tomás, 16 give
    // 6 for the host. Two different numbers keep the text messages apart, since the outbox holds
    // those of both.
    const phone = `+1201555014${email.length % 10}`
    const { mfa } = (await person('POST', '/auth/mfa/enroll/start', { password: PASSWORD })).body
    await person('POST', '/auth/mfa/send', { challenge: mfa.challenge, phone })
    const ticket = { category: 'technical', subject: 'No sound', description: 'Nobody hears me in my room.' }
    await person('POST', '/support/tickets', ticket)
    // Derived from the person's address, so that each run finds its own invitation in the shared
    // outbox.
    const invitees = [{ email: `guest-of-${email}` }]
    const plan = {
      session_type: 'webinar',
      title: 'Open day',
      scheduled_start: '2037-03-02T14:00:00.000Z',
      invitees,
    }
    const { id } = (await person('POST', '/entities/scheduled-meeting', plan)).body
    const page = (await platform.call('GET', `/api/auth/webinar/${id}/public`)).body
    const mails: { to: string; text: string; fromName?: string }[] = (
      await platform.call('GET', '/local/outbox')
    ).body
    // The brand stands in the last line of the invitation, hence `at(-1)`. `senders` lists each
    // sender name once, so a single mail under another name would show. The code message is cut
    // after seven characters, six digits and a space, because the digits differ each time.
    return {
      page: page.webinar.brand_name,
      invitation: mails
        .find(({ to }) => to === invitees[0]?.email)
        ?.text.split('\n')
        .at(-1),
      workspace: (await person('GET', '/team/account')).body.data.whiteLabel,
      room: door.body.meeting.ownerBrand,
      mail: mails.find(({ to, text }) => to === email && text.includes('ResetPassword')),
      senders: [...new Set(mails.filter(({ to }) => to === email).map(({ fromName }) => fromName))],
      code: mails.find(({ to }) => to === phone)?.text.slice('123456 '.length),
    }
  }
  // The link keeps the port of the test server, because `agencySite` replaces only the host name;
  // the pattern therefore allows any number there.
  expect(await seenBy('tomas@northlight.example.com')).toMatchObject({
    workspace: brand,
    room: brand,
    page: brand.appName,
    invitation: 'Sent with Northlight Live.',
    code: 'is your Northlight Live code. Never share it.',
    senders: [brand.appName],
    mail: { fromName: brand.appName, text: expect.stringMatching(/brand\.example\.com:\d+\/ResetPassword/) },
  })
  // The same steps for somebody outside any agency: no brand in workspace, room or page, the
  // platform's name in the messages, and links to the platform's own address.
  expect(await seenBy('host@example.com')).toMatchObject({
    workspace: null,
    room: null,
    page: undefined,
    invitation: 'Sent with Halvo Studio.',
    code: 'is your Halvo Studio code. Never share it.',
    mail: { text: expect.stringContaining(`${platform.origin}/ResetPassword`) },
  })
})

it('shows its brand to those who watch a recording that a member has shared', async () => {
  const tomas = await as('tomas@northlight.example.com')
  const [{ id }] = (await tomas('GET', '/recording/user/list')).body.recordings
  const { shareToken } = (await tomas('PUT', `/recording/${id}/share`, { isPublic: true })).body
  // Called without a token, as somebody who was merely sent the link.
  const { body } = await platform.call('GET', `/api/recording/share/${shareToken}`)
  expect(body.ownerBrand).toMatchObject({ appName: 'Northlight Live' })
})

it('leads its members to the site where they are signed in: back from Stripe, and in mails', async () => {
  const email = 'tomas@northlight.example.com'
  const tomas = await as(email)
  // The site that is called and the `Origin` header are given separately, to find out which of
  // them decides the way back.
  const askFrom = async (site: string, Origin: string) => {
    const details = { token: await platform.signIn(email), headers: { Origin } }
    return (await callPlatform(site, 'POST', '/api/integrations/stripe/oauth', details)).body.authorizeUrl
  }
  // A second name for the same server, which stands in for another site.
  const otherSite = platform.origin.replace('127.0.0.1', 'localhost')
  expect(await askFrom(otherSite, otherSite)).toContain(`${otherSite}/api/outside/stripe/`)
  // Here the two disagree. The way back leads to the site that was really called, whatever the
  // header says.
  expect(await askFrom(platform.origin, otherSite)).toContain(`${platform.origin}/api/outside/stripe/`)

  const data = {
    products: [{ id: 'pot', name: 'Pot', price: 20 }],
    paymentMethods: [{ type: 'manual', enabled: true }],
  }
  // The order below needs a checkout element with a product and a manual way to pay, so that no
  // outside payment is involved.
  const { id: elementId } = (await tomas('POST', '/entities/element', { type: 'checkout', data })).body
  // As if it had just been on a stage.
  platform.records.of(OFFERS).create({ elementId, seenAt: Date.now() })
  const body = {
    elementId,
    items: [{ id: 'pot', quantity: 1 }],
    customer: { name: 'Gus', email: 'gus@example.com' },
  }
  await platform.call('POST', '/api/commerce/public/create-manual-order', { body })
  const [mail] = await readMessages(platform, email)
  // The buyer ordered as a guest, but the mail goes to the seller, who is a member; so its link
  // leads to the agency's domain.
  expect(mail?.text).toMatch(/brand\.example\.com:\d+\/Dashboard\?tab=orders/)
})

it('names the agency to people who work for one of its members, and refuses API keys of a suspended one', async () => {
  const tomas = await as('tomas@northlight.example.com')
  const [{ id: roomId }] = (await tomas('GET', '/rooms')).body.data
  // Serves as the body of two requests: the invitation to the team and the request for a new
  // password.
  const colleague = { email: 'tim@example.com', name: 'Tim', role: 'cohost', roomIds: [roomId] }
  await tomas('POST', '/team/members', colleague)
  await platform.call('POST', '/api/auth/recovery', { body: colleague })
  const [mail] = await readMessages(platform, colleague.email)
  expect(mail).toMatchObject({ fromName: 'Northlight Live', subject: expect.stringContaining('Northlight') })

  // Made while the member is active. The key itself is not renewed later, so the two statuses
  // depend on the suspension alone.
  const { key } = (await tomas('POST', '/api-keys', { name: 'Shop' })).body.data
  const { id } = await memberNamed('Tomás')
  const statuses = []
  // Ends with "active", which both shows that the same key works again and leaves Tomás usable for
  // later tests.
  for (const status of ['suspended', 'active']) {
    await alma('PATCH', `/agency/members/${id}`, { status })
    statuses.push((await platform.call('GET', '/api/v1/webinars', { token: key })).status)
  }
  expect(statuses).toEqual([401, 200])
})

it.each(['of their own', 'that another team has seen before'])(
  'gets no reset link for somebody who has joined a team with an account %s',
  async (kind) => {
    const tomas = await as('tomas@northlight.example.com')
    const [{ id: roomId }] = (await tomas('GET', '/rooms')).body.data
    const users = platform.records.of(USERS)
    // The two cases reach the two conditions of `wasElsewhere` in `homeOf`. Nora owns a workspace;
    // Remy is set to own none, so only his place in another team can tell that he was elsewhere
    // before.
    const isOwn = kind === 'of their own'
    const email = isOwn ? 'nora@example.com' : 'remy@example.com'
    users.update(users.find({ email })?.id ?? '', { ownsWorkspace: isOwn })
    await tomas('POST', '/team/members', { email, role: 'cohost', roomIds: [roomId] })
    const invite = await readLinkToken(platform, email, '/invite/')
    // Accepts with the password the account already has, so the person joins with the old account
    // and no new one is made.
    await platform.call('POST', `/api/invite/${invite}/accept`, {
      body: { mode: 'signin', password: PASSWORD },
    })
    await platform.call('POST', '/api/auth/recovery', { body: { email } })
    const [mail] = await readMessages(platform, email)
    // The mail bears the agency's name but leads to the platform's own site, because `homeOf`
    // separates the two for such an account.
    expect(mail).toMatchObject({
      fromName: 'Northlight Live',
      text: expect.stringContaining(`${platform.origin}/ResetPassword`),
    })
  },
)

it('gives its hand-off address to its clinics, also after an edit that names only the sender', async () => {
  const telehealthHandoff = { defaultEmail: 'Desk@example.com', allowDoctorOverride: false }
  await alma('PATCH', '/agency/settings', { telehealthHandoff })
  // Names only the sender. The address and the lock from the request before must survive, so the
  // edit has to be merged with what is stored.
  await alma('PATCH', '/agency/settings', { telehealthHandoff: { senderName: 'Care' } })
  const { body } = await (await as('klara@example.com'))('GET', '/telehealth/handoff-email')
  // The address comes back in lower case, and forbidding doctors to override it is what makes it
  // `locked`.
  expect(body.settings).toMatchObject({ email: 'desk@example.com', locked: true })
})

it('tells an admin who is no doctor nothing about patients, if the agency is itself a clinic', async () => {
  const { records } = platform
  const { id: ownerId } = records.of(USERS).find({ email: 'klara@example.com' })!
  // Makes the clinic's owner a partner as well, so that her staff have both a portal and patients.
  records.of(USERS).update(ownerId, { whitelabelEnabled: true })
  const members = records.of(TEAM_MEMBERS)
  const { id, email } = members.find({ ownerId, telehealthRole: 'sales' })!
  const telehealthHandoff = { defaultEmail: 'me@example.com', allowDoctorOverride: true }
  // The same admin, first without a role in the clinic and then as a clinician. The overview opens
  // both times; only the history of hand-offs and the setting for them depend on the role.
  for (const [telehealthRole, status] of [
    [undefined, 403],
    ['clinician', 200],
  ] as const) {
    members.update(id, { role: 'admin', allRooms: true, telehealthRole })
    const colleague = await as(email)
    expect((await colleague('GET', '/agency/overview')).status).toBe(200)
    expect((await colleague('GET', '/agency/handoff-history')).status).toBe(status)
    expect((await colleague('PATCH', '/agency/settings', { telehealthHandoff })).status).toBe(status)
  }
  // The role is still "clinician" from the loop before, so the limit to certain rooms alone
  // decides here. The account data must agree with the portal, or the workspace would offer a door
  // that does not open.
  for (const [allRooms, status] of [
    [true, 200],
    [false, 403],
  ] as const) {
    members.update(id, { allRooms })
    const colleague = await as(email)
    expect((await colleague('GET', '/agency/overview')).status).toBe(status)
    expect((await colleague('GET', '/team/account')).body.data.opensAgencyPortal).toBe(allRooms)
  }
})

it('shows a partner by the photo of their profile', async () => {
  const logo = 'https://app.halvo.example/alma.png'
  await alma('PATCH', '/auth/profile', { logo })
  expect((await read(alma, 'overview')).user.avatarUrl).toBe(logo)
})

it('sends a repeated message once', async () => {
  const message = { audience: 'all', subject: 'Once', body: 'Hello' }
  // Both calls carry the same key, which marks the second as a repeat of the first. One message in
  // the list means that the repeat was recognised.
  const send = () => alma('POST', '/agency/communications', message, { 'Idempotency-Key': 'one press' })
  await send()
  await send()
  expect((await read(alma, 'communications')).messages).toMatchObject([
    { subject: 'Once', recipientCount: 6 },
  ])
})

it('writes to one member only, but not to people without an account or in another agency', async () => {
  const yuki = await memberNamed('Yuki')
  // Returns the status only. The member's id is real for both agencies, so the 400 for the rival
  // is about whose member Yuki is.
  const write = async (who: typeof alma) =>
    (
      await who('POST', '/agency/communications', {
        audience: `member:${yuki.id}`,
        subject: 'Your invoice',
        body: 'It is open.',
      })
    ).status
  expect(await write(rival)).toBe(400)
  expect(await write(alma)).toBe(200)
  // Read after both attempts: a single receiver shows that the refused one sent nothing.
  const mails = (await platform.call('GET', '/local/outbox')).body
  expect(
    mails.flatMap(({ to, subject }: Record<string, string>) => (subject === 'Your invoice' ? to : [])),
  ).toEqual([yuki.email])
})

it('reads in its log, and in both lists of members, whom staff have let in or kept out', async () => {
  const stella = await as('stella@example.com')
  const { id, email } = await memberNamed('Tom')
  const userId = platform.records.of(USERS).find({ email })!.id
  const decide = (mode: string) => stella('POST', `/admin/platform/users/${userId}/access`, { mode })
  // Reads the other list, that of the page of client members, and finds the person by the record's
  // id, which a change of name does not affect.
  const listed = async () => {
    const { ownerId } = platform.records.of(CLIENT_MEMBERS).need(id)
    const { members } = (await alma('GET', `/members/client/${ownerId}`)).body.data
    return members.find(({ memberId }: { memberId: string }) => memberId === id)
  }
  // The agency suspends first, so that letting the account in is a real change. The log must then
  // name "Support" as the actor, since it was not the agency that ended the suspension.
  await alma('PATCH', `/agency/members/${id}`, { status: 'suspended' })
  await decide('enable')
  expect((await read(alma, 'activity-log')).activity[0]).toMatchObject({
    actionLabel: 'Member activated',
    actorName: 'Support',
    targetName: 'Tomás Ferreira',
  })
  await decide('pause')
  expect(await listed()).toMatchObject({ staffBlock: 'paused' })
  await decide('disable')
  expect(await listed()).toMatchObject({ staffBlock: 'disabled' })
  expect(await memberNamed('Tom')).toMatchObject({ status: 'disabled' })
  await decide('enable')
  // Changes the name of the account, not of the member's record. The list must show the new one.
  platform.records.of(USERS).update(userId, { name: 'Tom Ferreira' })
  expect(await listed()).toMatchObject({ staffBlock: null, name: 'Tom Ferreira', status: 'active' })
})

it.each([',', ';', '\t'])('checks each row of a file whose cells are separated by %j', async (delimiter) => {
  // The bar stands for the delimiter and is replaced below. The text begins with a byte order
  // mark, and its headings are in mixed case and in an unusual order. The rows after them are a
  // good one, the same address in capitals, an address that already has an account, and one with
  // no address.
  const csvText = `\uFEFFEMAIL|Last Name|First Name|Name\no'neil@example.com||"Ana, Jr."|Ana O'Neil\nO'NEIL@example.com||\nhost@example.com||\n|Nobody|`
  const { body } = await alma('POST', '/agency/bulk-onboard/preview', {
    csvText: csvText.replaceAll('|', delimiter),
  })
  // The heading is row 1, so the first person is row 2. The quoted cell keeps its comma even where
  // commas separate cells. The last name stays empty although the full-name column holds one.
  expect(body.data.rows).toMatchObject([
    { rowNumber: 2, status: 'valid', normalized: { firstName: 'Ana, Jr.', lastName: '' } },
    { status: 'skipped' },
    { status: 'skipped' },
    { status: 'invalid', normalized: { lastName: 'Nobody' } },
  ])
})

it('refuses a file of many columns and rows without keeping others waiting', async () => {
  const startedAt = process.cpuUsage()
  // The heading alone has 200,001 columns and 100,000 rows follow. Filling each row to the full
  // width would make some twenty billion cells, so the file has to be refused before that.
  const csvText = `email${','.repeat(200_000)}\n${'a\n'.repeat(100_000)}`
  expect((await alma('POST', '/agency/bulk-onboard/preview', { csvText })).status).toBe(400)
  // `cpuUsage` counts microseconds, so the division gives milliseconds and the bound is two
  // seconds. Time spent computing is measured, not time on the clock, which leaves out mere
  // waiting.
  expect(process.cpuUsage(startedAt).user / 1000).toBeLessThan(2_000)
})

it("mails the offer of an account with a link to the platform's own site, and is told of the acceptance", async () => {
  const email = 'nils@example.com'
  await alma('POST', '/agency/bulk-onboard/commit', { rows: [{ email }] })
  const [mail] = await readMessages(platform, email)
  expect(mail).toMatchObject({
    fromName: 'Northlight Live',
    text: expect.stringContaining(`${platform.origin}/ResetPassword`),
  })
  const rooms = async () => (await read(alma, 'overview')).counts.roomsTotal
  const before = await rooms()
  // Until the offer is accepted the person is listed as invited. A message to all passes them by,
  // so their mailbox still holds just the offer.
  expect(await memberNamed('nils')).toMatchObject({ status: 'invited', lastActiveAt: null })
  await alma('POST', '/agency/communications', { audience: 'all', subject: 'Buy', body: 'Now' })
  expect(await readMessages(platform, email)).toHaveLength(1)

  const code = await readSixDigits(platform, email)
  // Setting a password with the mailed code is the acceptance. The account's first room is counted
  // for the agency only from then on.
  await platform.call('POST', '/api/auth/recoveryWithCode', { body: { email, code, password: PASSWORD } })
  expect(await rooms()).toBe(before + 1)
  expect((await (await as(email))('GET', '/team/account')).body.data.whiteLabel.appName).toBe(
    'Northlight Live',
  )
})

it('checks the rows again at the import, so that no account is taken over or made twice', async () => {
  // A name of nothing but signs counts as none.
  const rows = [
    { email: 'new@example.com', firstName: '<>' },
    { email: 'host@example.com', status: 'valid' },
  ]
  // Sends the same rows at each call. The second row claims to be valid, but its address has an
  // account, so it is skipped; the first is created once and skipped the next time, which gives 1
  // and 1, then 0 and 2.
  const commit = async () => (await rival('POST', '/agency/bulk-onboard/commit', { rows })).body.data.summary
  expect(await commit()).toMatchObject({ createdRows: 1, skippedRows: 1 })
  expect(await commit()).toMatchObject({ createdRows: 0, skippedRows: 2 })
})

it('shows a co-host only their own link, and only while they are co-host', async () => {
  const host = await as()
  const room = (await host('GET', '/rooms')).body.data.find(
    ({ roomId }: { roomId: string }) => roomId === 'demo',
  )
  // Alma is invited twice and must still end up with one link. Ada is an admin of the workspace,
  // so her result shows that such a role does not reveal the links of others.
  for (const email of ['alma@example.com', 'alma@example.com', 'other@example.com', 'ada@example.com'])
    await host('POST', `/rooms/${room.id}/cohost-invites`, { email })
  // Undefined when the answer holds no data, which is how a person who is no longer co-host is
  // recognised at the end.
  const linksOf = async (who: typeof alma) =>
    (await who('GET', '/rooms/cohost-attribution/demo')).body.data?.links
  expect(await linksOf(alma)).toHaveLength(1)
  expect(await linksOf(await as('ada@example.com')), 'an admin of the workspace').toHaveLength(1)
  // The host sees at least the links of both co-hosts; others may be in the list too.
  expect(await linksOf(host)).toEqual(
    expect.arrayContaining([...(await linksOf(alma)), ...(await linksOf(rival))]),
  )
  const targetUserId = (await read(alma, 'me')).user.id
  await host('POST', '/meeting/update-cohost', { meetingId: room.id, targetUserId, action: 'demote' })
  expect(await linksOf(alma)).toBeUndefined()
})

it('gives clinicians no public link to the rooms in which they see patients', async () => {
  const klara = await as('klara@example.com')
  const rooms = (await klara('GET', '/rooms')).body.data
  // The kind "visit" marks a room for patients. The invitation itself works there, but neither the
  // mail nor the list of links may offer a page for sharing.
  const { id } = rooms.find(({ kind }: { kind: string }) => kind === 'visit')
  const email = 'dorian@example.com'
  expect((await klara('POST', `/rooms/${id}/cohost-invites`, { email })).status).toBe(200)
  const [mail] = await readMessages(platform, email)
  expect(mail?.text).not.toContain('CoHostDashboard')
  expect((await (await as(email))('GET', `/rooms/cohost-attribution/${id}`)).body.data.links).toEqual([])
})

it('has a smart link for somebody who was invited before they had an account', async () => {
  const host = await as()
  const [{ id }] = (await host('GET', '/rooms')).body.data
  const countLinks = async () => (await host('GET', `/rooms/cohost-attribution/${id}`)).body.data.links.length
  const email = 'later@example.com'
  await host('POST', `/rooms/${id}/cohost-invites`, { email })
  // Counted after the invitation, when the address has no account yet. Being offered one by an
  // agency changes nothing; the link appears once the person has set a password.
  const before = await countLinks()
  await rival('POST', '/agency/bulk-onboard/commit', { rows: [{ email }] })
  expect(await countLinks()).toBe(before)
  const code = await readSixDigits(platform, email)
  await platform.call('POST', '/api/auth/recoveryWithCode', { body: { email, code, password: PASSWORD } })
  expect(await countLinks()).toBe(before + 1)
})

it('limits the mails to strangers and to its own members', async () => {
  const users = platform.records.of(USERS)
  const { id } = users.find({ email: 'other@example.com' })!
  // Sets the account back to an unproved address for the first part of this test, and the mark is
  // removed again below because later tests add members with the same account.
  users.update(id, { isAddressUnproved: true })
  const onboard = async (round: number) => {
    // The round is part of the address, so the second 260 are new people and not skipped as known.
    // The first batch passes and the second is refused, so the limit lies somewhere from 260 to
    // 519 mails.
    const rows = Array.from({ length: 260 }, (_, row) => ({ email: `${round}-${row}@strangers.example.org` }))
    return (await rival('POST', '/agency/bulk-onboard/commit', { rows })).status
  }
  expect([await onboard(1), await onboard(2)]).toEqual([200, 429])
  users.update(id, { isAddressUnproved: undefined })

  const yuki = await memberNamed('Yuki')
  const statuses = []
  // One round more than the limit of 20. The last message to all is refused with 429, whereas the
  // suspension goes on without a mail: 21 suspensions, 20 notices.
  for (let time = 0; time < 21; time += 1) {
    await alma('POST', `/members/${yuki.id}/suspend`, { reason: 'Again', notifyMember: true })
    const news = { audience: 'all', subject: 'News', body: 'Again' }
    statuses.push((await alma('POST', '/agency/communications', news)).status)
  }
  expect(statuses.at(-1)).toBe(429)
  const told = (await readMessages(platform, yuki.email)).filter(({ subject }) =>
    subject?.includes('suspended'),
  )
  expect(told).toHaveLength(20)

  // Its support address can be anybody's.
  const maya = await as((await memberNamed('Maya')).email)
  const ticket = { category: 'other', subject: 'Lamps on sale', description: 'They cost half for a week.' }
  // Each ticket would mail the support address through `notifyAgency`. With 25 tickets, at most 20
  // mails may arrive.
  for (let time = 0; time < 25; time += 1) await maya('POST', '/support/tickets', ticket)
  const { supportEmail } = (await read(alma, 'overview')).agency
  const lamps = (await readMessages(platform, supportEmail)).filter(({ text }) =>
    text.includes(ticket.subject),
  )
  expect(lamps.length).toBeLessThan(21)
})

it('adds five hundred members a few at a time: others are served meanwhile, and a second press adds nobody twice', async () => {
  const rows = Array.from({ length: 500 }, (_, row) => ({ email: `${row}@large.example.org` }))
  // Counts the imports still running; the loop below goes on until both have answered.
  let underWay = 2
  // `map` starts both requests at once with the same 500 rows, like a second press while the first
  // is at work.
  const commits = [1, 2].map(async () => {
    const { body } = await rival('POST', '/agency/bulk-onboard/commit', { rows })
    underWay -= 1
    return body.data.summary.createdRows as number
  })
  let answered = 0
  // Asks one small question after another while the imports run. More than 20 answers in that time
  // show that an import gives way to other requests.
  for (; underWay > 0; answered += 1) await read(alma, 'me')
  expect(answered).toBeGreaterThan(20)
  const [one = 0, other = 0] = await Promise.all(commits)
  // How the two share the work is open, for example 300 and 200, but each address may be created
  // only once.
  expect(one + other).toBe(500)
})

it('reads in its log what its owner has done on the page of client members', async () => {
  const { id: clientId } = (await alma('GET', '/auth/profile')).body.user
  const made = await alma('POST', `/members/${clientId}`, { name: 'Tilda', email: 'tilda@example.org' })
  const path = `/members/${made.body.data.member.memberId}`
  // The second suspension changes nothing and so must leave no entry; otherwise it would push
  // "Member added" out of the newest three.
  for (const action of ['flag', 'suspend', 'suspend']) await alma('POST', `${path}/${action}`)
  const { activity } = await read(alma, 'activity-log')
  expect(
    activity
      .slice(0, 3)
      .map(({ actionLabel, actorName, targetName }: Record<string, string>) =>
        [actionLabel, actorName, targetName].join(', '),
      ),
  ).toEqual([
    'Member suspended, Alma Berg, Tilda',
    'Member flagged, Alma Berg, Tilda',
    'Member added, Alma Berg, Tilda',
  ])
})

it('reads in its log whether its brand or another setting was changed', async () => {
  const changes = [{ companyName: 'Northlight' }, { fontFamily: 'Inter' }, { timezone: 'Europe/Berlin' }]
  for (const change of changes) await alma('PATCH', '/agency/settings', change)
  const { activity } = await read(alma, 'activity-log')
  // Newest first, so the time zone, sent last, leads the list. Name and font belong to the brand.
  expect(activity.slice(0, 3).map(({ actionLabel }: { actionLabel: string }) => actionLabel)).toEqual([
    'Settings updated',
    'Branding updated',
    'Branding updated',
  ])
})

it('reads in its log who has an account without it, even if it had offered them one', async () => {
  const email = 'zed@clients.example.org'
  await alma('POST', '/agency/bulk-onboard/commit', { rows: [{ firstName: 'Zed', email }] })
  const stella = await as('stella@example.com')
  // Staff open an account for the address that the agency has only invited. The person then sets a
  // password for that account, leaves the agency's list, and the agency's log says why.
  await stella('POST', '/admin/platform/users', { name: 'Zed', email, sendWelcome: true })
  const code = await readSixDigits(platform, email)
  await platform.call('POST', '/api/auth/recoveryWithCode', { body: { email, code, password: PASSWORD } })
  expect(await memberNamed('Zed')).toBeUndefined()
  expect((await read(alma, 'activity-log')).activity[0]).toMatchObject({
    actionLabel: 'Opened another account',
    targetName: 'Zed',
  })
})

it('reads in its log that a member has left', async () => {
  const body = { password: PASSWORD, confirmation: 'DELETE' }
  await (
    await as('maya@northlight.example.com')
  )('POST', '/auth/delete-account', body)
  // A deletion is carried out after a delay, so the clock is moved ahead instead of waiting. The
  // work then runs in the background, hence the repeated look at the log.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 6_000 } })
  await vi.waitFor(async () =>
    expect((await read(alma, 'activity-log')).activity[0]).toMatchObject({
      actionLabel: 'Member left',
      targetName: 'Maya Lindqvist',
    }),
  )
  const yuki = platform.records.of(USERS).find({ email: 'yuki@northlight.example.com' })!
  // Yuki was suspended by the agency in earlier tests and could not sign in to ask for the
  // deletion.
  platform.records.of(USERS).update(yuki.id, { isSuspendedByClient: undefined })
  await (
    await as(yuki.email)
  )('POST', '/auth/delete-account', body)
  // The newest deletion is the one just asked for. It is marked as made by staff before the clock
  // moves on, so that the log tells of a deleted account and names "Support", where Maya's own
  // request read as a member leaving.
  const { id } = platform.records.of(DELETIONS).find({}, { descending: true })!
  platform.records.of(DELETIONS).update(id, { isByStaff: true })
  await platform.call('POST', '/local/clock', { body: { aheadMs: 12_000 } })
  await vi.waitFor(async () =>
    expect((await read(alma, 'activity-log')).activity[0]).toMatchObject({
      actionLabel: 'Account deleted',
      actorName: 'Support',
    }),
  )
})
