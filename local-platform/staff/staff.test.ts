/*
 * Runs the staff console's routes against a real test platform and checks what they do to
 * customers, to other staff and to the audit log. One platform is started for all tests, and a
 * reset before each test returns it to its seeded state, so tests rely on seeded people such as
 * adam, stella and host. Requests go through small callers that sign a person in on first use and
 * keep the token for the rest of the test. A typical test changes something as staff, then
 * compares the customer's own view with the staff view, or looks straight into the records.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { DELETIONS } from '../accounts/deletion/deletionRecord'
import { TEAM_MEMBERS, USERS } from '../accounts/users/users'
import type { ListedRoute } from '../ground/controls/listRoutes'
import { RUNS } from '../live/recap/runs'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { readMessages } from '../testMailbox'
import { entityKind } from '../workspace/entities/entityRules'
import { CLIENT_MEMBERS } from '../workspace/members/clientMembers'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { AUDIT_ENTRIES } from './guard/auditEntries'

let platform: TestPlatform
/**
 * Holds promises, not finished tokens, so that parallel calls for one person share a single
 * sign-in.
 */
const tokens = new Map<string, Promise<string>>()

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
// Tokens belong to sessions from before the reset, so they are forgotten with it and the next call
// signs in again.
beforeEach(async () => {
  await platform.call('POST', '/local/reset')
  tokens.clear()
})
afterAll(() => platform.stop())

/**
 * The token stays cached even after its session has ended. Tests depend on this: a 401 after a
 * sign-out comes from the old token. Whoever needs the person back within the same test must
 * delete the entry first, as the agency test does for alma.
 */
function tokenOf(name: string) {
  const token = tokens.get(name) ?? platform.signIn(`${name}@example.com`)
  tokens.set(name, token)
  return token
}
/**
 * The sign-in happens at the first request, not when the caller is made, so callers can be created
 * before the platform runs. For example, host('GET', '/leads') sends GET /api/leads with the
 * host's token.
 */
const as = (name: string) => async (method: string, path: string, body?: object) =>
  platform.call(method, `/api${path}`, { token: await tokenOf(name), body })
/**
 * Adds the staff prefix: admin('GET', '/role') becomes GET /api/admin/platform/role.
 */
const asStaff = (name: string) => (method: string, path: string, body?: object) =>
  as(name)(method, `/admin/platform${path}`, body)
const [superAdmin, admin, viewer, host] = [asStaff('stella'), asStaff('adam'), asStaff('vera'), as('host')]
/**
 * Unwraps the data of a staff response as adam, without checking the status. A refused request
 * therefore shows up as missing data in the expectation that follows.
 */
const read = async (path: string) => (await admin('GET', path)).body.data
/**
 * Looks into the records at the time of the call, so it needs a started platform and a user who
 * still has that address. It throws if there is none.
 */
const idOf = (name: string) => platform.records.of(USERS).find({ email: `${name}@example.com` })!.id
/**
 * Returns the bare response of a password sign-in, so that refusals and second-factor steps can be
 * checked. It does not touch the cached tokens.
 */
const logIn = (name: string) =>
  platform.call('POST', '/api/auth/login', { body: { email: `${name}@example.com`, password: PASSWORD } })
/**
 * Entries come in the order they were written, oldest first, while the audit-log route lists the
 * newest first.
 */
const audited = () => platform.records.of(AUDIT_ENTRIES).list()

it('refuses all staff routes for customers, and all changes for viewers', async () => {
  // The list comes from the running server, so a new staff route is checked here without anybody
  // adding it.
  const all: ListedRoute[] = (await platform.call('GET', '/local/routes')).body
  const routes = all.filter(
    ({ method, url }) => /^\/api\/admin\/(platform|affiliates)/.test(url) && method !== 'HEAD',
  )
  // Without this, a filter that matches nothing would let the loop pass without a single check.
  expect(routes.length).toBeGreaterThan(30)
  for (const { method, url } of routes) {
    // Each parameter gets a real user's id, whatever kind of id the route expects. The role must
    // be checked before the record is looked up, or some routes would answer 404 instead of 403.
    const path = url.replace('/api', '').replaceAll(/:\w+/g, idOf('other'))
    // A body also marks the request as a change. It is empty, so a route that checked its fields
    // before the role would answer 400 and fail the test.
    const sent = method === 'GET' ? undefined : {}
    expect((await host(method, path, sent)).status, `${method} ${url}`).toBe(403)
    // Viewers may use the chat although it is a POST, because asking a question is open to them.
    if (sent && !url.endsWith('/chat')) expect((await as('vera')(method, path, sent)).status, url).toBe(403)
  }
  expect((await viewer('GET', '/role')).body.data).toEqual({
    role: 'viewer',
    canWrite: false,
    canViewAccounts: false,
  })
  // Refused requests leave no trace in the audit log, even after trying every staff route.
  expect(audited()).toEqual([])
})

describe('users', () => {
  it('are found by name, tag and filter; test accounts are counted apart', async () => {
    const emailsOf = async (query: string) =>
      (await read(`/users?${query}`)).users.map(({ email }: { email: string }) => email)
    // The plus sign stands for a space, so the search is "LIAM alv": case doesn't matter, and the
    // text may run from the first name into the last.
    expect(await emailsOf('search=LIAM+alv')).toEqual(['liam.alvarez@example.org'])
    expect(await emailsOf('tag=billing&filter=paused')).toEqual(['greer.alvarez@example.org'])
    expect(await emailsOf('search=dev.okafor')).toEqual([])
    // The total counts all matches, not those on the page: 57 matches with an offset of 50 leave
    // 7, although the limit would allow 50.
    const page = await read('/users?search=example.org&limit=50&offset=50')
    expect([page.users.length, page.total]).toEqual([7, 57])

    const before = await read('/stats')
    // The tag turns the host into a test account. The user total drops by one, and the host's
    // rooms move from one count to the other, so that both together still equal the rooms counted
    // before.
    await admin('PATCH', `/users/${idOf('host')}/tags`, { tags: ['QA'] })
    const after = await read('/stats')
    expect(after.users.total).toBe(before.users.total - 1)
    expect(after.dataQuality.syntheticMeetingsExcluded).toBeGreaterThan(0)
    expect(after.studio.rooms + after.dataQuality.syntheticMeetingsExcluded).toBe(before.studio.rooms)
    // Customers must not learn from their own profile that staff have tagged them or treat them as
    // a test account.
    expect(JSON.stringify((await host('GET', '/auth/profile')).body)).not.toMatch(/"QA"|isSynthetic/)
  })

  it('have as many leads in the staff console as in their own list', async () => {
    const leads = (await host('GET', '/leads')).body
    const { user, featureUsage } = await read(`/users/${idOf('host')}`)
    expect(user.counts.leads).toBe(leads.length)
    // Makes sure that the comparison includes leads from webinar registrations, which would be
    // easy to miss in one of the two counts.
    expect(leads.some(({ source }: { source: string }) => source === 'webinar_registration')).toBe(true)
    expect(featureUsage).toContainEqual(expect.objectContaining({ feature: 'leads', events: leads.length }))
  })

  it('have as many rooms for staff as in their own list, with those of the quick launch', async () => {
    const countRooms = async () => (await read(`/users/${idOf('host')}`)).user.counts.rooms
    const before = await countRooms()
    // Two launches add only one room to the count, so just one of these session types counts as a
    // room. The customer's own list sets the rule.
    for (const sessionType of ['meeting', 'webinar'])
      await host('POST', '/entities/event-folder', { name: `Quick ${sessionType}`, sessionType })
    expect(await countRooms()).toBe(before + 1)
  })

  it('have as many recordings for staff as in their own library', async () => {
    const recordings = platform.records.of(RECORDINGS)
    // The default value is only evaluated when the list is empty, so a missing recording fails
    // with a clear message. The id is dropped so that the copy below gets its own.
    const [{ id: _, ...meeting } = expect.fail('no recording')] = recordings.list({ ownerId: idOf('host') })
    // A recording with a transcript but no file is the case in which the three counts could
    // differ.
    recordings.create({ ...meeting, file: undefined, recordingType: 'transcript_only' })
    // One item per page is enough, because the total covers the whole library.
    const { total } = (await host('GET', '/recording/user/list?limit=1')).body.pagination
    const { visitId } = (await admin('POST', `/view-as/users/${idOf('host')}`)).body.data
    expect((await read(`/users/${idOf('host')}`)).user.counts.recordings).toBe(total)
    expect((await read(`/view-as/${visitId}/dashboard`)).screen.recordings).toHaveLength(total)
  })

  it('have used the minutes of a webinar once, even if there was a meeting around it', async () => {
    const ownerId = idOf('other')
    const now = Date.now()
    // The first run lasts 10 minutes and the second lies inside it, from minute 2 to minute 9.
    // Added up they would be 17 minutes in two events, but overlapping time counts once: 10
    // minutes in one event.
    for (const [startedAt, endedAt] of [
      [now - 10 * 60_000, now],
      [now - 8 * 60_000, now - 60_000],
    ] as const)
      platform.records.of(RUNS).create({
        ownerId,
        roomId: 'r',
        sessionIds: [],
        startedAt,
        endedAt,
        endedByUserId: null,
        audience: 2,
        chatMessages: 0,
      })
    const { featureUsage } = await read(`/users/${ownerId}`)
    expect(featureUsage).toContainEqual(
      expect.objectContaining({ feature: 'live_minutes', monthly_count: 10, events: 1 }),
    )
  })

  it('keep their own email address when staff save their profile', async () => {
    // The form sends an address as well, but it must have no effect: the customer signs in with
    // it.
    await admin('PUT', `/users/${idOf('host')}/profile`, {
      name: 'Hanna Host',
      email: 'old@example.com',
      phone: '',
    })
    expect((await read(`/users/${idOf('host')}`)).user).toMatchObject({
      name: 'Hanna Host',
      email: 'host@example.com',
    })
    // The summary names only what really changed, so neither the ignored address nor the empty
    // phone number appears. The match also fails if there is more than one entry.
    expect((await read('/audit-log?action=platform.user.profile.update')).logs).toMatchObject([
      { actor: { email: 'adam@example.com' }, entityLabel: 'host@example.com', summary: 'Changed name' },
    ])
  })

  it('have the company that they entered, and are renamed for everybody when staff correct it', async () => {
    const profile = `/users/${idOf('host')}/profile`
    expect((await read(`/users/${idOf('host')}`)).user.companyName).toBe('Lumen Labs')
    await admin('PUT', profile, { companyName: 'Lumen Works' })
    // Read through the customer's own route, to show that the correction isn't limited to the
    // staff console.
    expect((await host('GET', '/team/account')).body.data.company_name).toBe('Lumen Works')
    await admin('PUT', `/users/${idOf('cole')}/profile`, { name: 'Cole Novak' })
    // A member's name is stored a second time in the team's records, so a change of the profile
    // has to reach both places.
    expect(platform.records.of(TEAM_MEMBERS).find({ userId: idOf('cole') })?.name).toBe('Cole Novak')
  })

  it.each([
    ['disable', 'ACCOUNT_DISABLED'],
    ['pause', 'ACCOUNT_PAUSED'],
  ])('are signed out at once after "%s", until they are enabled', async (mode, code) => {
    // Opens a session before the account is closed, so that there is something to end.
    await tokenOf('host')
    await admin('POST', `/users/${idOf('host')}/access`, { mode, reason: 'Chargeback' })
    // Uses the token from before. The 401 shows that the running session has ended; the sign-in
    // below shows that the right password doesn't open a new one either.
    expect((await host('GET', '/auth/profile')).status).toBe(401)
    expect(await logIn('host')).toMatchObject({ status: 403, body: { code } })
    await admin('POST', `/users/${idOf('host')}/access`, { mode: 'enable' })
    expect((await logIn('host')).status).toBe(200)
    expect(audited()[0]?.summary).toContain('Chargeback')
  })

  it('lose only the session that is revoked, and only through their own path', async () => {
    await tokenOf('host')
    const later = await platform.signIn()
    // Sessions are listed newest first. The second one is therefore the session that tokenOf
    // opened, not the later sign-in.
    const [, older] = (await read(`/users/${idOf('host')}/sessions`)).sessions
    // The session exists but belongs to the host, so under another user's path it counts as not
    // found and stays open.
    expect((await admin('DELETE', `/users/${idOf('other')}/sessions/${older.id}`)).status).toBe(404)
    await admin('DELETE', `/users/${idOf('host')}/sessions/${older.id}`)
    // The host's caller still holds the older token, which is now refused, while the later session
    // goes on working.
    expect((await host('GET', '/auth/profile')).status).toBe(401)
    expect((await platform.call('GET', '/api/auth/profile', { token: later })).status).toBe(200)
  })

  it('are created once, and deleted by their address, and the audit log stays', async () => {
    const newcomer = { name: 'Nina New', email: ' Nina@Example.com', sendWelcome: true }
    const { id } = (await admin('POST', '/users', newcomer)).body.data
    expect((await admin('POST', '/users', newcomer)).status).toBe(409)
    // The first mail may have got lost. She has no password yet, so it is sent again instead of a
    // reset mail.
    await admin('POST', `/users/${id}/send-password-reset`)
    const mails = await readMessages(platform, 'nina@example.com')
    // One welcome mail comes from creating the account and the other from the password reset.
    expect(mails.map(({ subject }) => subject)).toEqual(Array(2).fill('Welcome to Halvo Studio'))
    // A part of the address isn't enough to confirm, but capitals are accepted, because the text
    // is normalized before it is compared.
    expect((await admin('POST', `/users/${id}/delete-account`, { confirmation: 'nina' })).status).toBe(400)
    await admin('POST', `/users/${id}/delete-account`, { confirmation: 'NINA@example.com' })
    expect((await admin('GET', `/users/${id}`)).status).toBe(404)
    // The entries outlive the account. The two refused requests, with 409 and 400, have added
    // none.
    expect(audited().map(({ action }) => action)).toEqual([
      'platform.user.create',
      'platform.user.password.reset',
      'platform.user.delete',
    ])
  })

  it('get staff roles only from super admins, whom no admin can lock out', async () => {
    const promotion = { isAdmin: true, adminRole: 'super_admin' }
    // The confirmation for stella's account is correct, so that refusal is due to her role alone.
    // The last request comes from stella herself: not even a super admin can remove their own
    // role.
    const refused = [
      await admin('POST', `/users/${idOf('host')}/admin-role`, promotion),
      await admin('POST', `/users/${idOf('stella')}/access`, { mode: 'disable' }),
      await admin('POST', `/users/${idOf('stella')}/delete-account`, { confirmation: 'stella@example.com' }),
      await superAdmin('POST', `/users/${idOf('stella')}/admin-role`, { isAdmin: false }),
    ]
    expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403])
    // Somebody at a super admin's open computer could give themselves permanent access.
    await superAdmin('POST', `/users/${idOf('host')}/admin-role`, { isAdmin: true, adminRole: 'viewer' })
    // Stella gave the role herself and still gets the notice, since somebody else may have used
    // her session.
    const [notice] = await readMessages(platform, 'stella@example.com')
    expect(notice?.text).toContain('has given host@example.com the staff role "viewer"')
    // With isAdmin false the role that is sent along doesn't count, and adam loses his.
    await superAdmin('POST', `/users/${idOf('adam')}/admin-role`, { isAdmin: false, adminRole: 'admin' })
    // The status is 403, not 401: adam stays signed in, but the role is looked up anew, so his old
    // token opens nothing for staff.
    expect((await admin('GET', '/role')).status).toBe(403)
  })
})

it('counts nobody whose account is being deleted, on whichever page of the list they would be', async () => {
  // The list and the statistics must agree. With a limit of 1 the account in question needn't be
  // on the returned page, so the total has to leave it out without having seen it there.
  const totals = async () => [(await read('/users?limit=1')).total, (await read('/stats')).users.total]
  const [before] = await totals()
  const deletions = platform.records.of(DELETIONS)
  // An unfinished deletion is written directly to the records, which leaves the user record in
  // place. This is the state in which a simple count would still include the account.
  const { id } = deletions.create({ userId: idOf('host'), isCompleted: false, statusToken: '' })
  expect(await totals()).toEqual([before - 1, before - 1])
  deletions.remove(id)
})

it('clears a second factor once, and the next sign-in sets up a new one', async () => {
  // The seed has two open requests: one from bea, who has an account, and one whose address
  // belongs to no account.
  const [bea, nobody] = (await read('/mfa-help')).items
  expect(bea).toMatchObject({ hasAccount: true, methods: ['sms', 'authenticator'], isPhoneUnknown: false })
  // The stranger's phone number must not lead staff to the owner of the account.
  const stranger = { email: 'tess@example.com', phone: '+1 201 555 0999' }
  await platform.call('POST', '/api/auth/mfa/help-request', { body: stranger })
  // New requests come last in this list, so the last item is the one just sent.
  const [asked] = (await read('/mfa-help')).items.slice(-1)
  expect(asked).toMatchObject({ email: stranger.email, isPhoneUnknown: true })
  // Somebody at her open laptop could enter any number into her profile.
  platform.records.of(USERS).update(idOf('tess'), { phone: '(201) 555-0999', staffBlock: 'paused' })
  // The profile now has the number from the request, only written differently, yet it still counts
  // as unknown: a number that is added later proves nothing. The pause does show up, as isClosed.
  expect((await read('/mfa-help')).items.at(-1)).toMatchObject({
    id: asked.id,
    isPhoneUnknown: true,
    isClosed: true,
  })
  await admin('POST', `/mfa-help/${asked.id}/dismiss`, {})
  // There is no account behind this request, so there is no second factor to clear.
  expect((await admin('POST', `/mfa-help/${nobody.id}/clear`, {})).status).toBe(404)
  // Bea asks again while her first request is open. Clearing that one must settle both, as the two
  // lists at the end show.
  await platform.call('POST', '/api/auth/mfa/help-request', { body: { email: bea.email, phone: '' } })
  await admin('POST', `/mfa-help/${bea.id}/clear`, {})
  expect((await admin('POST', `/mfa-help/${bea.id}/clear`, {})).status).toBe(409)
  // Her password still works, but the sign-in now asks her to set up a second factor instead of
  // asking for a code.
  expect((await logIn('bea')).body.mfa.mode).toBe('enroll')
  expect((await read('/mfa-help')).items).toMatchObject([{ id: nobody.id }])
  // Exactly two items, both from bea, with her first request last. The request from tess was
  // dismissed, so it isn't among the resolved ones.
  expect((await read('/mfa-help?status=resolved')).items).toMatchObject([
    { email: bea.email },
    { id: bea.id, isPhoneUnknown: false },
  ])
})

it('lets nobody replace their own second factor, except the last super admin', async () => {
  // Sends a help request in the person's name, then lets the given staff member clear it, and
  // returns the status of that attempt.
  const clearOwn = async (name: string, by: typeof admin) => {
    const body = { email: `${name}@example.com`, phone: '+1 201 555 0999' }
    await platform.call('POST', '/api/auth/mfa/help-request', { body })
    const [asked] = (await read('/mfa-help')).items.slice(-1)
    return (await by('POST', `/mfa-help/${asked.id}/clear`, {})).status
  }
  expect(await clearOwn('adam', admin)).toBe(403)
  // Stella is the only super admin at this point. If she were refused, nobody could help her.
  expect(await clearOwn('stella', superAdmin)).toBe(200)
  await superAdmin('POST', `/users/${idOf('adam')}/admin-role`, { isAdmin: true, adminRole: 'super_admin' })
  // With adam as a second super admin the exception ends: stella is refused for herself, but may
  // clear his.
  expect(await clearOwn('stella', superAdmin)).toBe(403)
  expect(await clearOwn('adam', superAdmin)).toBe(200)
})

it('shows a customer the new status of a ticket, but never its notes', async () => {
  // "Active" covers more than open tickets: the one ticket found is in progress and counts as
  // active, while the open count is 0.
  const { items, counts } = await read('/support-tickets?status=active&search=ECHO')
  expect(counts).toMatchObject({ active: 1, in_progress: 1, open: 0 })
  const listOwn = async () => (await host('GET', '/support/tickets')).body.data
  const before = await listOwn()
  await admin('PATCH', `/support-tickets/${items[0].id}`, { note: 'A difficult caller' })
  // Compares the whole list, so a note must not change any field that the customer receives.
  expect(await listOwn()).toEqual(before)
  await admin('PATCH', `/support-tickets/${items[0].id}`, { status: 'resolved' })
  const own = await listOwn()
  expect(own).toContainEqual(
    expect.objectContaining({ id: items[0].id, status: 'resolved', resolvedAt: expect.any(String) }),
  )
  expect(JSON.stringify(own)).not.toContain('difficult')
  // Two colleagues press the button at the same time, but the log has one entry.
  await admin('PATCH', `/support-tickets/${items[0].id}`, { status: 'resolved' })
  const { logs } = await read('/audit-log?action=platform.ticket.update')
  // Newest first. The repeated request changed nothing, so there is no third entry.
  expect(logs.map(({ summary }: { summary: string }) => summary)).toEqual([
    'Status: in_progress → resolved',
    'Added an internal note',
  ])
})

it('publishes announcements with web links only, and hides one without changing the rest', async () => {
  const news = { message: 'Maintenance tonight', link_url: 'https://example.com/status', variant: 'urgent' }
  // Only the link differs from the announcement that is accepted below, so the refusal must be due
  // to it.
  expect((await admin('POST', '/announcements', { ...news, link_url: 'javascript:alert(1)' })).status).toBe(
    400,
  )
  const { id } = (await admin('POST', '/announcements', news)).body.data
  expect((await host('GET', '/platform-announcements/active')).body).toContainEqual(
    expect.objectContaining(news),
  )
  // Sends one field only. The message, link and variant must survive, or taking an announcement
  // down would empty it.
  const takenDown = await admin('PUT', `/announcements/${id}`, { is_active: false })
  expect(takenDown.body.data).toMatchObject({ ...news, is_live: false })
  expect(JSON.stringify((await host('GET', '/platform-announcements/active')).body)).not.toContain(id)
})

it('lets Pellix answer from the records, in conversations that only their asker can read', async () => {
  const { body } = await viewer('POST', '/chat', {
    messages: [{ role: 'user', content: 'Who is Liam Alvarez?' }],
  })
  // The answer arrives as one text with several events. The pattern checks their order: the
  // conversation's id, the call of a tool, its result with Liam's address, and the end mark. The
  // [^]* parts also match across line breaks.
  expect(body).toMatch(
    /conversation_id[^]*tool_call[^]*tool_result[^]*liam\.alvarez@example\.org[^]*\[DONE]\n/,
  )
  const [{ id }] = (await viewer('GET', '/chat/conversations')).body.data.conversations
  // The two messages are the question and the answer; the tool's steps aren't listed as messages
  // of their own.
  expect((await viewer('GET', `/chat/conversations/${id}`)).body.data.messages).toHaveLength(2)
  // An admin has more rights than a viewer, but gets the same answer as for a conversation that
  // doesn't exist.
  expect((await admin('GET', `/chat/conversations/${id}`)).status).toBe(404)
})

describe('a visit', () => {
  // Each call opens a new visit as adam and returns its path, ready to be used with read or admin.
  const visit = async (name = 'host') =>
    `/view-as/${(await admin('POST', `/view-as/users/${idOf(name)}`)).body.data.visitId}`
  // Skips recordings without a file, because these tests need something that can be played.
  const readyRecording = () =>
    platform.records
      .of(RECORDINGS)
      .list({ ownerId: idOf('host') })
      .find(({ file }) => file)!

  it('shows every screen without passwords, keys or links that open something', async () => {
    const ownerId = idOf('host')
    // The same secret word is planted in nested settings, in link parameters, in a link without a
    // scheme, in element data and in a share token. One pattern can then find a leak from any of
    // these places.
    platform.records.of(entityKind('scheduled-meeting')).create({
      ownerId,
      title: 'Board',
      settings: { password: 'open-sesame', rtmp: { key: 'open-sesame' } },
      description: 'Dial in at https://meet.example.com/j?pwd=open-sesame or meet.example.com/open-sesame',
    })
    platform.records.of(entityKind('element')).create({
      ownerId,
      type: 'video',
      data: { clip: `${platform.origin}/a.mp4`, apiKey: 'open-sesame', accessCode: 'open-sesame' },
    })
    platform.records.of(RECORDINGS).update(readyRecording().id, { shareToken: 'open-sesame' })
    const path = await visit()
    for (const screen of ['dashboard', 'rooms', 'recordings', 'events', 'elements', 'settings']) {
      const data = await read(`${path}/${screen}`)
      // Proves that the screen really has data. An empty or refused response would contain no
      // secrets either, and would pass the next check for the wrong reason.
      expect(data.customer.email).toBe('host@example.com')
      expect(JSON.stringify(data), screen).not.toMatch(
        new RegExp(`open-sesame|passwordHash|${platform.origin}`),
      )
    }
  })

  it('shows of a clinic’s appointments only when they are', async () => {
    const plan = {
      ownerId: idOf('klara'),
      scheduledStart: '2027-01-05T09:00:00.000Z',
      sessionType: 'meeting',
    }
    const sessions = platform.records.of(entityKind('scheduled-meeting'))
    // The name appears both in the title and in the guest's address, so hiding only one of them
    // would still give the patient away.
    sessions.create({ ...plan, title: 'Zoe Quandahl', invitees: [{ email: 'quandahl@example.org' }] })
    sessions.create({ ...plan, title: 'Open evening', sessionType: 'webinar' })
    for (const screen of ['dashboard', 'events']) {
      const shown = JSON.stringify(await read(`${await visit('klara')}/${screen}`))
      // The screen's name is compared along with the result, so that a failure tells which screen
      // showed the name.
      expect([screen, shown.toLowerCase().includes('quandahl')]).toEqual([screen, false])
      // The appointment stays visible under a neutral title, while the webinar keeps its own.
      for (const title of ['Planned appointment', 'Open evening']) expect(shown).toContain(title)
    }
  })

  it('finds addresses in the longest texts at once, because a customer could otherwise block the platform', async () => {
    // Each part has 31 pairs and a dot, so 63 characters; 14,000 of them make a text of 882,000
    // characters. It looks like the start of an address everywhere but never is one, which is the
    // worst case for a search that tries again from every position.
    const question = `${'a-'.repeat(31)}.`.repeat(14_000)
    const elements = platform.records.of(entityKind('element'))
    for (let count = 0; count < 10; count += 1)
      elements.create({ ownerId: idOf('other'), type: 'poll', data: { question } })
    // There is no explicit time check: a slow search makes the test fail by running into the test
    // runner's time limit.
    const { elements: shown } = (await read(`${await visit('other')}/elements`)).screen
    expect(shown).toHaveLength(10)
  })

  it('belongs to one staff member, never shows staff, and ends when it is closed or after its time', async () => {
    expect((await admin('POST', `/view-as/users/${idOf('stella')}`)).status).toBe(403)
    // One visit is closed by hand and the other is left to run out.
    const [left, forgotten] = [await visit(), await visit()]
    // Even a super admin can't use a visit that adam has opened.
    expect((await superAdmin('GET', `${left}/rooms`)).status).toBe(404)
    await admin('DELETE', left)
    expect((await admin('GET', `${left}/rooms`)).body.code).toBe('VIEW_AS_ENDED')
    // Closing one visit leaves the other one of the same staff member open.
    expect((await admin('GET', `${forgotten}/rooms`)).status).toBe(200)
    // Moves the platform's clock by 31 minutes instead of waiting.
    await platform.call('POST', '/local/clock', { body: { aheadMs: 31 * 60_000 } })
    expect(await admin('GET', `${forgotten}/rooms`)).toMatchObject({
      status: 403,
      body: { code: 'VIEW_AS_ENDED' },
    })
    expect(audited().at(-1)?.action).toBe('platform.user.impersonate.end')
  })

  it("makes a view-only link that expires, does not change the owner's settings, and tells the owner", async () => {
    const recordings = platform.records.of(RECORDINGS)
    const { id, share } = readyRecording()
    // The owner's link is limited to people who are signed in. The same object is compared again
    // further down, to show that the support link hasn't changed these settings.
    const own = { shareToken: 'for-members', share: { ...share, isPublic: true, requiresAuth: true } }
    recordings.update(id, own)
    const make = async () =>
      (await admin('POST', `${await visit()}/recordings/${id}/view-only-link`)).body.data.shareToken
    const open = (token: string) => platform.call('GET', `/api/recording/share/${token}`)
    // Checks the share page and the video's address separately, because an address that was handed
    // out earlier must stop working together with the link. Ten bytes are enough: a partial answer
    // has the status 206.
    const statusesOf = async (token: string, video: string) => [
      (await open(token)).status,
      (await fetch(video, { headers: { range: 'bytes=0-9' } })).status,
    ]

    const [first, second] = [await make(), await make()]
    const { recording, allParts } = (await open(first)).body
    expect([recording.id, allParts.length, recording.shareSettings.allowDownload]).toEqual([id, 1, false])
    expect(await statusesOf(first, recording.s3VideoUrl)).toEqual([200, 206])
    // The owner's link still asks for a sign-in, although the support link to the same recording
    // doesn't.
    expect((await open('for-members')).status).toBe(401)
    expect(recordings.get(id)).toMatchObject(own)
    const token = await platform.signIn()
    const news = (await platform.call('GET', '/api/entities/notification', { token })).body
    expect(news).toContainEqual(expect.objectContaining({ actionUrl: `/Dashboard/recordings/${id}` }))

    const save = async (body: object) =>
      (await platform.call('PUT', `/api/recording/${id}/share`, { token, body })).body.recording
    // An empty request only returns the owner's link, and the sharing dialog shows it as saved.
    expect(await save({})).toMatchObject({ hasSupportLink: true })
    expect(await save({ endsSupportLinks: true })).toMatchObject({ hasSupportLink: false })
    // Ending support links covers all of them at once: the second link was never opened, and the
    // video's address came from the first.
    expect(await statusesOf(second, recording.s3VideoUrl)).toEqual([404, 404])
    const third = await make()
    const video = (await open(third)).body.recording.s3VideoUrl
    // Eight days later the new link has run out by itself, together with its video address.
    await platform.call('POST', '/local/clock', { body: { aheadMs: 8 * 86_400_000 } })
    expect(await statusesOf(third, video)).toEqual([404, 404])
  })

  it('makes a view-only link without reviving an old one, and none for a clinic', async () => {
    const recordings = platform.records.of(RECORDINGS)
    const { id, share } = readyRecording()
    // The owner has stopped sharing, but the old token is still in the record. A new link must not
    // make it work again.
    recordings.update(id, { shareToken: 'switched-off', share: { ...share, isPublic: false } })
    const { shareToken } = (await admin('POST', `${await visit()}/recordings/${id}/view-only-link`)).body.data
    const statusOf = async (path: string) =>
      (await platform.call('GET', `/api/recording/share/${path}`)).status
    // The new link opens the page, refuses the download, and leaves the owner's old link dead.
    expect(await Promise.all([shareToken, `${shareToken}/download`, 'switched-off'].map(statusOf))).toEqual([
      200, 403, 404,
    ])

    // Hands the same recording to the clinic, so that the owner is the only difference between a
    // link that is made and one that is refused.
    recordings.update(id, { ownerId: idOf('klara') })
    const clinic = await visit('klara')
    expect((await read(`${clinic}/recordings`)).screen.recordings).toContainEqual(
      expect.objectContaining({ id, publicShareBlocked: true }),
    )
    expect((await admin('POST', `${clinic}/recordings/${id}/view-only-link`)).body.code).toBe(
      'VIEW_AS_SHARE_BLOCKED',
    )
  })
})

describe('what staff close', () => {
  const access = (name: string, mode: string) => admin('POST', `/users/${idOf(name)}/access`, { mode })

  it('a disabled agency has no more control of its members, who can sign in again', async () => {
    const [alma, klara] = [as('alma'), as('klara')]
    const defaults = { defaultEmail: 'specialists@northlight.example.com', allowDoctorOverride: false }
    await alma('PATCH', '/agency/settings', { domain: 'portal.example.com', telehealthHandoff: defaults })
    for (const step of ['verify-dns', 'generate-ssl']) await alma('POST', `/agency/settings/${step}`)
    const linkOf = async () => {
      await platform.call('POST', '/api/auth/recovery', { body: { email: 'klara@example.com' } })
      return /https?:\/\/[^:/\s]+/.exec(
        (await readMessages(platform, 'klara@example.com'))[0]?.text ?? '',
      )?.[0]
    }
    // Needs no token, because the look of a domain has to be known before anybody signs in.
    const brandOf = async () =>
      (await platform.call('GET', '/api/users/whitelabel/resolve?hostname=portal.example.com')).body.data
    const handoff = async () => (await klara('GET', '/telehealth/handoff-email')).body.settings
    expect([await linkOf(), (await brandOf()).appName]).toEqual([
      'http://portal.example.com',
      expect.any(String),
    ])
    // The agency doesn't allow an override, so its address is in force and the member can't change
    // it.
    expect(await handoff()).toMatchObject({ email: defaults.defaultEmail, locked: true })

    await access('alma', 'disable')
    // Without the agency, links go back to the platform's own host and the domain has no brand.
    expect([await linkOf(), await brandOf()]).toEqual(['http://127.0.0.1', null])
    expect(await handoff()).toMatchObject({ email: '', locked: false })

    await access('alma', 'enable')
    // Disabling alma ended her session, so the cached token is useless even though the account is
    // enabled again.
    tokens.delete('alma')
    const member = platform.records.of(CLIENT_MEMBERS).find({ userId: idOf('klara') })
    await alma('PATCH', `/agency/members/${member?.id}`, { status: 'suspended' })
    expect((await logIn('klara')).status).toBe(403)
    expect((await admin('GET', `/users/${idOf('klara')}`)).body.data.user.status).toBe('suspended')
    await access('alma', 'disable')
    // The member is still suspended, but the agency that did it is closed itself. The code
    // therefore changes to the one that leads to support.
    expect((await logIn('klara')).body, 'is sent to support').toMatchObject({ code: 'ACCOUNT_PAUSED' })
    // Klara was never blocked by staff. Enabling her account still helps, because it also lifts
    // the agency's suspension.
    await access('klara', 'enable')
    expect((await logIn('klara')).status).toBe(200)
  })

  it('what a disabled account has shared plays for nobody, until it is enabled', async () => {
    // A shared recording and a shared clip, both opened without a token, like a visitor would.
    const links = ['/recording/share/open-house', '/shared-clips/clip-linkedin']
    const open = () =>
      Promise.all(links.map(async (path) => (await platform.call('GET', `/api${path}`)).status))
    expect(await open()).toEqual([200, 200])
    await access('host', 'disable')
    expect(await open()).toEqual([404, 404])
    await access('host', 'enable')
    expect(await open()).toEqual([200, 200])
  })

  it('the events of a disabled account accept nobody, and are back when it is enabled', async () => {
    const other = as('other')
    const plan = {
      title: 'Double your money',
      session_type: 'webinar',
      scheduled_start: '2037-03-02T14:00:00Z',
    }
    // The landing page and the meeting are separate records. Both have to close with the account,
    // so the test follows the two ways in: the page and the registration.
    const { id: meetingId } = (await other('POST', '/entities/scheduled-meeting', plan)).body
    const landing = { title: plan.title, status: 'published', linked_meeting_id: meetingId }
    const { id: landingId } = (await other('POST', '/entities/event', landing)).body
    const readLanding = async () => (await platform.call('GET', `/api/entities/event/${landingId}`)).status
    const page = async () => (await platform.call('GET', `/api/auth/webinar/${meetingId}/public`)).body
    const register = async (firstName: string) => {
      const body = { meetingId, email: `${firstName}@example.org`, firstName, lastName: 'Vega' }
      return (await platform.call('POST', '/api/auth/pre-register', { body })).status
    }
    expect([await register('Ann'), await readLanding()]).toEqual([200, 200])
    await access('other', 'disable')
    // Bob is refused while the account is closed. The same person registers successfully at the
    // end, so the refusal left nothing behind that blocks him.
    expect([await register('Bob'), await readLanding()]).toEqual([400, 404])
    expect(JSON.stringify(await page())).not.toContain(plan.title)
    // Registrants see that the event was removed, not that it isn't published yet.
    expect(JSON.stringify(await page())).toContain('"page_unavailable":true')
    await access('other', 'enable')
    expect([await register('Bob'), JSON.stringify(await page())]).toEqual([
      200,
      expect.stringContaining(plan.title),
    ])
  })
})
