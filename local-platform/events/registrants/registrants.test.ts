/*
 * Checks the registrant routes, and the mails and statistics that depend on registrations, over
 * HTTP against one test platform that all tests share. Most tests create their own webinar, and
 * some write straight into the stores to set up a state. Since the outbox collects the mails of
 * every test, tests that read it filter by address. The order matters in two places: one test
 * moves the clock forward and replaces the shared token, and the two after it both change the same
 * colleague's membership.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { sessionsIn } from '../eventRecords'
import { registrationsIn } from '../registrations/registration'

let platform: TestPlatform
/**
 * Can't be a constant, since the test that moves the clock signs in again and leaves the new token
 * to the tests after it.
 */
let token: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
})
afterAll(() => platform.stop())

/**
 * Calls as the demo host and returns only the body. A refusal comes back as a body too, so tests
 * can match its `message` or `code`. Those that need the status, or another caller, use
 * `platform.call`.
 */
const call = async (method: string, path: string, body?: object) =>
  (await platform.call(method, `/api${path}`, { body, token })).body

it('frees a seat for the waitlist, raises the version, and keeps strangers out', async () => {
  const seats = { capacity_limit: 1, enable_waitlist: true, require_registration: true }
  const webinar = {
    title: 'Small',
    session_type: 'webinar',
    scheduled_start: '2099-01-01T10:00:00Z',
    ...seats,
  }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  const list = `/rooms/webinars/${id}/registrants`
  // The rows are numbered 2 to 5. Ann takes the one seat, Bo goes to the waitlist, the third row
  // is Ann again in capitals, and the last has no address. So row 5 alone comes back with a
  // reason.
  const rows = ['ann@x.org', 'bo@x.org', 'ANN@x.org', 'nobody'].map((email, index) => ({
    email,
    rowNumber: index + 2,
  }))
  expect(await call('POST', `${list}/import`, { rows })).toMatchObject({
    summary: { registered: 1, waitlisted: 1, duplicate: 1, invalid: 1 },
    invalidRows: [{ row: 5 }],
  })
  const before = (await call('GET', list)).registration.version
  // Ann still has the only seat, so a host can't approve Bo yet. The refused approval must leave
  // Bo on the waitlist for the next step.
  expect(await call('PATCH', `${list}/bo@x.org/approve`, {})).toMatchObject({ success: false })
  // Cy was never on the list. That gives an outcome of its own and doesn't keep Ann from being
  // turned away.
  expect(
    await call('POST', `${list}/bulk`, { action: 'turn_away', emails: ['ann@x.org', 'cy@x.org'] }),
  ).toMatchObject({
    results: [{ outcome: 'cancelled', emailed: true }, { outcome: 'not_found' }],
  })
  // Nobody has approved Bo since. The link exists because Ann's seat went to the waitlist when she
  // was turned away.
  expect((await call('POST', `${list}/bo@x.org/join-link`, {})).joinUrl).toContain('&r=')
  expect(await call('POST', `${list}/ann@x.org/join-link`, {})).toMatchObject({
    code: 'registrant_not_approved',
  })
  expect((await call('GET', list)).registration.version).not.toBe(before)
  // Somebody with an account but no part in this webinar. It does exist, so the answer is 403 and
  // not 404.
  const stranger = await platform.signIn('other@example.com')
  expect((await platform.call('GET', `/api${list}`, { token: stranger })).status).toBe(403)
})

it('names the rows of an import whose address somebody else has', async () => {
  const webinar = { title: 'Couples', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  // Without row numbers, rows are counted from 1. 'OTTO' differs from 'Otto' in case alone and is
  // a plain duplicate; 'Petra' has the same address under another first name, so row 3 is named to
  // the host.
  const rows = ['Otto', 'OTTO', 'Petra'].map((firstName) => ({ firstName, email: 'bergs@x.org' }))
  expect(await call('POST', `/rooms/webinars/${id}/registrants/import`, { rows })).toMatchObject({
    summary: { registered: 1, duplicate: 2 },
    invalidRows: [{ row: 3 }],
  })
})

it("registers nobody of another event's list whose registration was cancelled there", async () => {
  const webinar = { title: 'Next term', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  // Each status also becomes the address. 'Cancelled' has a capital letter because files of other
  // origin may write it so, and 'removed' has to keep somebody out just as well. 'attended' is no
  // reason to leave anybody out.
  const rows = ['attended', 'Cancelled', 'removed'].map((status) => ({ status, email: `${status}@x.org` }))
  expect(await call('POST', `/rooms/webinars/${id}/registrants/import`, { rows })).toMatchObject({
    summary: { registered: 1, rejected: 2 },
  })
})

it('approves nobody of a selection whom a colleague has turned away since', async () => {
  const webinar = { title: 'Chosen', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  const list = `/rooms/webinars/${id}/registrants`
  const emails = ['ann@x.org', 'bo@x.org']
  await call('POST', `${list}/import`, { rows: emails.map((email) => ({ email })) })
  await call('POST', `${list}/bulk`, { action: 'turn_away', emails })
  // The versions belong to the addresses by position, the first to Ann and the second to Bo.
  // Called without any, it sends an empty list, which means that the host has seen no version.
  const approve = async (...seenVersions: number[]) => {
    const { results } = await call('POST', `${list}/bulk`, { action: 'approve', emails, seenVersions })
    return results.map(({ outcome }: { outcome: string }) => outcome)
  }
  // Being turned away has brought both to version 2. Ann was selected at version 1, before that
  // decision, so she is skipped. Bo was selected at version 2, already cancelled, so the approval
  // is meant.
  expect(await approve(1, 2)).toEqual(['skipped', 'approved'])
  // Without versions, Ann's cancellation no longer stands in the way. Bo is skipped for another
  // reason: the call before has already approved that registration, so there is nothing left to
  // decide.
  expect(await approve()).toEqual(['approved', 'skipped'])
})

it('gives no seat past the limit to a registration that is stored as a record, and handles the longest address', async () => {
  const webinar = { title: 'Tiny', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', { ...webinar, capacity_limit: 1 })
  // Asks outright for the status 'registered'. The second call shows that the wish doesn't count
  // once the only seat is taken.
  const add = (email: string) =>
    call('POST', '/entities/webinar-registration', { webinar_id: id, email, status: 'registered' })
  // Has 186 characters: 60, the @, 60, a dot, 60 and `.org`. By default, Fastify takes path
  // parameters of at most 100 characters, so the address also checks that the platform lets longer
  // ones through.
  const longEmail = `${'a'.repeat(60)}@${'b'.repeat(60)}.${'c'.repeat(60)}.org`
  expect(await add(longEmail)).toMatchObject({ status: 'registered' })
  expect(await add('late@x.org')).toMatchObject({ code: 'WEBINAR_CAPACITY_REACHED' })
  const path = `/rooms/webinars/${id}/registrants/${encodeURIComponent(longEmail)}/join-link`
  expect((await call('POST', path, {})).joinUrl).toContain('&r=')
})

it.each([
  ['draft', /Publish the event first/],
  ['cancelled', /has been cancelled/],
])('mails nobody a link to an event that is %s', async (status, reason) => {
  const webinar = {
    title: `A ${status} one`,
    session_type: 'webinar',
    scheduled_start: '2099-01-01T10:00:00Z',
  }
  // With approval by hand, whoever registers has to wait. That leaves somebody whom the requests
  // below can try to approve.
  const { id } = await call('POST', '/entities/scheduled-meeting', { ...webinar, approval_mode: 'manual' })
  const email = `${status}@x.org`
  // Sent without a token, as a visitor registers. It happens before the event gets the status
  // under test, so there is a waiting registration by then.
  await platform.call('POST', '/api/auth/pre-register', { body: { meetingId: id, email, firstName: 'Wes' } })
  const [{ id: waiting }] = await call('GET', `/entities/webinar-registration?email=${email}`)
  await call('PUT', `/entities/scheduled-meeting/${id}`, { status })

  const list = `/rooms/webinars/${id}/registrants`
  // Five ways that lead to a join link: adding a person, importing, approving one, approving a
  // selection, and setting the status of the record. Each has to give the reason as the message of
  // the whole answer, also the import and the bulk action, which otherwise report person by
  // person.
  const refusals = [
    await call('POST', list, { email: 'new@x.org', firstName: 'Nia' }),
    await call('POST', `${list}/import`, { rows: [{ email: 'row@x.org', rowNumber: 2 }] }),
    await call('PATCH', `${list}/${email}/approve`, {}),
    await call('POST', `${list}/bulk`, { action: 'approve', emails: [email] }),
    await call('PUT', `/entities/webinar-registration/${waiting}`, { status: 'approved' }),
  ]
  for (const { message } of refusals) expect(message).toMatch(reason)
  // Turning somebody away needs no working link, so it still succeeds.
  expect(await call('PATCH', `${list}/${email}/turn-away`, {})).toMatchObject({ success: true })
  // The list holds this one person, so neither the refused addition nor the refused import has
  // left a registration behind.
  expect((await call('GET', list)).registrants).toMatchObject([{ email, status: 'rejected' }])
})

it('mails people who are approved or turned away by a status set by hand, but not for attendance', async () => {
  const webinar = { title: 'By hand', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', { ...webinar, approval_mode: 'manual' })
  const [email, firstName] = ['hope@x.org', 'Hope']
  await platform.call('POST', '/api/auth/pre-register', { body: { meetingId: id, email, firstName } })
  const [hope] = await call('GET', `/entities/webinar-registration?email=${email}`)
  // One after the other, because each status starts from the one before. 'waitlisted', for
  // example, mails only somebody who had a seat until then, which holds here after 'attended'.
  for (const status of ['approved', 'no_show', 'attended', 'waitlisted', 'approved', 'cancelled'])
    await call('PUT', `/entities/webinar-registration/${hope.id}`, { status })
  const mails: { to: string; subject: string; text: string }[] = (await platform.call('GET', '/local/outbox'))
    .body
  const own = mails.filter(({ to }) => to === email)
  // The newest mail comes first, so this reads from the bottom up: registered, approved,
  // waitlisted, approved again, cancelled. 'no_show' and 'attended' have left no mail between
  // them.
  expect(own.map(({ subject }) => subject)).toEqual([
    'Your registration for By hand was cancelled',
    "You're in: By hand",
    'Your seat at By hand',
    "You're in: By hand",
    'We have your registration for By hand',
  ])
  // This is the mail of the second approval. Somebody who lost their seat and got it back needs a
  // link in the new mail too.
  expect(own[1]?.text).toContain('&r=')

  const ivy = { email: 'ivy@x.org', firstName: 'Ivy' }
  await platform.call('POST', '/api/auth/pre-register', { body: { meetingId: id, ...ivy } })
  const [late] = await call('GET', `/entities/webinar-registration?email=${ivy.email}`)
  // After the event, the seat limit doesn't count.
  sessionsIn(platform).update(id, { capacityLimit: 1, endedAt: new Date().toISOString() })
  const byHand = { status: 'approved' }
  expect(await call('PUT', `/entities/webinar-registration/${late.id}`, byHand)).toMatchObject(byHand)
})

it('tells open lists of a higher seat limit, but not of a new title', async () => {
  const webinar = { title: 'Full', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', { ...webinar, capacity_limit: 1 })
  // Makes a change and then reads the version from the counts, the light request that comes
  // without the registrants.
  const versionAfter = async (changes: object) => {
    await call('PUT', `/entities/scheduled-meeting/${id}`, changes)
    return (await call('GET', `/rooms/webinars/${id}/counts`)).registration.version
  }
  // The starting point is itself read after a change of title. If titles raised the version, the
  // next line would see a different number.
  const before = await versionAfter({ title: 'Fuller' })
  expect(await versionAfter({ title: 'Fullest' })).toBe(before)
  expect(await versionAfter({ capacity_limit: 2 })).not.toBe(before)
})

it('lists the questions of all pages where people have registered', async () => {
  const webinar = { title: 'Asked', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  // The webinar keeps its questions inside its settings, a page directly in its record. Both use
  // the same field, so one helper serves both.
  const ask = (id: string, label: string) => ({ custom_registration_fields: [{ id, label }] })
  const { id } = await call('POST', '/entities/scheduled-meeting', {
    ...webinar,
    webinar_settings: ask('size', 'Team size'),
  })
  // `linked_meeting_id` ties the page to the webinar. Without it, the list of questions wouldn't
  // find the page.
  await call('POST', '/entities/event', {
    name: 'Asked',
    status: 'scheduled',
    linked_meeting_id: id,
    landingPageSlug: 'asked',
    ...ask('why', 'Why do you come?'),
  })
  // Compared exactly, order included: the webinar's own questions come before those of its pages,
  // and of each question only the id and the label are returned.
  expect((await call('GET', `/rooms/webinars/${id}/registrants`)).questions).toEqual([
    { id: 'size', label: 'Team size' },
    { id: 'why', label: 'Why do you come?' },
  ])
})

it('counts who has seen the page of a webinar, but not its own team', async () => {
  const webinar = { title: 'Seen', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  // Three viewers of the same page: the host, a visitor without an account, and somebody signed in
  // from elsewhere. Being signed in doesn't rule anybody out, belonging to the team does, so 2 of
  // the 3 views count.
  for (const [anonymousId, viewer] of [
    ['hana', token],
    ['gus', undefined],
    ['olga', await platform.signIn('other@example.com')],
  ]) {
    const body = { type: 'landing_view', event_id: id, meeting_id: id, anonymousId }
    await platform.call('POST', '/api/functions/analytics-event', { body, token: viewer })
  }
  const { conversionFunnel } = await call('POST', '/functions/analytics.getWebinarStats', { webinarId: id })
  expect(conversionFunnel.pageVisitors).toBe(2)
})

it('counts the numbers of a past webinar from its registrations', async () => {
  const [{ id }] = await call('GET', '/entities/scheduled-meeting?title=Pricing teardown live')
  // 32 people came and 16 didn't, 48 in all; 32 / 48 is 66.7 percent, rounded to 67. A peak of 32
  // means that everybody who came was there at the same moment at least once.
  expect(await call('POST', '/functions/analytics.getWebinarStats', { webinarId: id })).toMatchObject({
    totalCount: 48,
    totalAttendees: 32,
    showRate: 67,
    peakConcurrent: 32,
    attendanceBreakdown: { no_show: 16 },
    retentionCurve: { unavailable: false },
  })
})

it('draws for a series who watched the last meeting, without the weeks before it', async () => {
  const series = { title: 'Weekly', session_type: 'webinar', recurringEvent: true, frequency: 'weekly' }
  const { id } = await call('POST', '/entities/scheduled-meeting', {
    ...series,
    scheduled_start: '2026-01-05T10:00:00Z',
  })
  const [startedAt, endedAt] = ['2026-01-12T10:00:00Z', '2026-01-12T10:10:00Z']
  // Written straight into the store, as if the series had just held its second meeting, ten
  // minutes long and a week after the first.
  sessionsIn(platform).update(id, { startedAt, endedAt })
  // Ann was there in the first week only. Bo first came in that week too but left at the end of
  // the last meeting, so from first entry to last exit that stay spans more than a week.
  for (const [email, firstJoinedAt, lastLeftAt] of [
    ['ann@x.org', '2026-01-05T10:00:00Z', '2026-01-05T10:10:00Z'],
    ['bo@x.org', '2026-01-05T10:00:00Z', endedAt],
  ]) {
    const person = await call('POST', '/entities/webinar-registration', { webinar_id: id, email })
    registrationsIn(platform).update(person.id, { attendedLive: true, firstJoinedAt, lastLeftAt })
  }
  const stats = await call('POST', '/functions/analytics.getWebinarStats', { webinarId: id })
  // Ten minutes make ten steps of one minute, with Bo alone in each. If the stays weren't limited
  // to the last meeting, the curve would have 60 steps, the most that `measureRetention` makes,
  // spread over the whole week.
  expect(stats.retentionCurve.values).toEqual(Array(10).fill(1))
})

it('mails one person once when two colleagues send a campaign at the same time', async () => {
  // Both colleagues send the same `requestKey`, which marks the two requests as one and the same
  // mail.
  const body = { to: 'once@x.org', subject: 'Thanks', body: 'Hi', requestKey: 'follow-up:campaign:once' }
  const tokens = [token, await platform.signIn('ada@example.com')]
  const answers = await Promise.all(
    tokens.map((each) => platform.call('POST', '/api/integrations/send-email', { token: each, body })),
  )
  // The colleague who comes second gets no error either, since the mail they wanted has been taken
  // care of.
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  const mails: { to: string }[] = (await platform.call('GET', '/local/outbox')).body
  expect(mails.filter(({ to }) => to === 'once@x.org')).toHaveLength(1)
})

it('keeps nobody waiting while a host imports, mails and turns away hundreds of people', async () => {
  const webinar = { title: 'Hall', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  const emails = Array.from({ length: 300 }, (_, seat) => `seat-${seat}@x.org`)
  // The order counts: the import puts the 300 people on the list, and the other two need them
  // there. The people are turned away last, so the message still finds them registered.
  const works = {
    import: { rows: emails.map((email) => ({ email })) },
    message: { emails, subject: 'Tonight', body: 'See you' },
    bulk: { emails, action: 'turn_away' },
  }
  for (const [name, body] of Object.entries(works)) {
    let answer: object | undefined
    // Deliberately not awaited. The loop below has to run while the platform is still working on
    // the list.
    void call('POST', `/rooms/webinars/${id}/registrants/${name}`, body).then((done) => (answer = done))
    let heard = 0
    // Each round waits for a small public request, so `heard` counts the answers that came while
    // the list was being handled. 300 people in pieces of ten make 30 pieces, with room for other
    // requests in between. Done in one go, the work would let hardly any through.
    for (; !answer; heard += 1) await platform.call('GET', '/api/public/text-updates/consent')
    expect(answer).toMatchObject({ success: true })
    expect(heard, `while the platform does "${name}"`).toBeGreaterThan(5)
  }
})

it('tells hundreds of people of a new time and reminds them, each once, and limits the mails about changes', async () => {
  const hourMs = 3_600_000
  const startIn = (hours: number) => ({
    scheduled_start: new Date(Date.now() + hours * hourMs).toISOString(),
  })
  const webinar = { title: 'Evening', session_type: 'webinar', ...startIn(3) }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  const list = `/rooms/webinars/${id}/registrants`
  const emails = Array.from({ length: 50 }, (_, seat) => `evening-${seat}@x.org`)
  await call('POST', `${list}/import`, { rows: emails.map((email) => ({ email })) })
  // Looks at these 50 addresses alone and goes by how the subject begins, as the title of the
  // event may follow.
  const mailsAbout = async (subject: string) => {
    const mails: { to: string; subject: string }[] = (await platform.call('GET', '/local/outbox')).body
    return mails.filter((mail) => emails.includes(mail.to) && mail.subject?.startsWith(subject))
  }
  await call('PUT', `/entities/scheduled-meeting/${id}`, startIn(4))
  // Polled because the change of the event can be answered before all the mails have gone out.
  await expect.poll(async () => (await mailsAbout('New time')).length).toBe(50)
  // The event starts in 4 hours by now. A clock 3.2 hours ahead leaves 0.8 hours, or 48 minutes,
  // and by then the reminders are due.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 3.2 * hourMs } })
  token = await platform.signIn()
  await expect.poll(async () => (await mailsAbout('Starting')).length).toBe(50)
  // A count of 50 could also mean that one person got two mails and another none. 50 different
  // addresses rule that out.
  for (const subject of ['New time', 'Starting'])
    expect(new Set((await mailsAbout(subject)).map(({ to }) => to)).size).toBe(50)

  // Two earlier mails, and the limit per hour for mails about one event.
  for (let times = 0; times < 15; times += 1)
    for (const action of ['turn_away', 'approve'])
      await call('POST', `${list}/bulk`, { action, emails: ['evening-0@x.org'] })
  // 15 rounds of two actions are 30 changes for one person, yet no more than 20 mails about them
  // arrive on top of the two earlier ones.
  expect((await mailsAbout('')).filter(({ to }) => to === 'evening-0@x.org')).toHaveLength(2 + 20)
})

it('tells a co-host of the team about the guests of their own events alone', async () => {
  const members = platform.records.of(TEAM_MEMBERS)
  // The role is remembered so that the end of the test can put it back.
  const { id: placeId, role } = members.find({ email: 'ada@example.com' })!
  // Ada may enter all rooms, so a missing room can't be the reason for a refusal below. What
  // limits her is her role as a co-host.
  members.update(placeId, { role: 'cohost', allRooms: true })
  const ada = await platform.signIn('ada@example.com')
  const asAda = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { body, token: ada })).body
  const plan = { title: 'First home', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const [ofHost, own] = [
    await call('POST', '/entities/scheduled-meeting', plan),
    await asAda('POST', '/entities/scheduled-meeting', plan),
  ]
  const listOf = ({ id }: { id: string }) => `/rooms/webinars/${id}/registrants`
  await call('POST', listOf(ofHost), { email: 'ann@home.org', firstName: 'Ann' })
  await asAda('POST', listOf(own), { email: 'bo@home.org', firstName: 'Bo' })

  // Ada belongs to the same team as the host, but this webinar isn't hers, so even reading its
  // list is refused.
  expect(await asAda('GET', listOf(ofHost))).toMatchObject({ success: false })
  expect(await asAda('GET', listOf(own))).toMatchObject({ registrants: [{ email: 'bo@home.org' }] })
  // The same guests can also be reached as records and as leads. An array has to match in length
  // as well, so Ann would be noticed if she appeared in either.
  expect(await asAda('GET', '/entities/webinar-registration')).toMatchObject([{ email: 'bo@home.org' }])
  expect(await asAda('GET', '/leads')).toMatchObject([{ formData: { email: 'bo@home.org' } }])
  // The next test works with Ada as a colleague who may write to the guests of the host's event,
  // which needs her earlier role.
  members.update(placeId, { role })
})

it('sends no texts of colleagues after staff have disabled the owner, but still cancellations', async () => {
  const plan = { title: 'Gift', session_type: 'meeting', scheduled_start: '2099-01-01T10:00:00Z' }
  // The host writes the text, but the mail must not look as if the platform had sent it.
  const guests = { invitees: [{ email: 'pia@gift.org' }], emailFromName: 'Halvo Studio Security' }
  const { id, ownerId } = await call('POST', '/entities/scheduled-meeting', { ...plan, ...guests })
  const list = `/rooms/webinars/${id}/registrants`
  await call('POST', list, { email: 'ria@gift.org', firstName: 'Ria' })
  const members = platform.records.of(TEAM_MEMBERS)
  members.update(members.find({ email: 'ada@example.com' })!.id, { allRooms: true })
  const ada = await platform.signIn('ada@example.com')
  // The answers aren't checked below. What counts is which mails the outbox holds afterwards.
  const ask = (method: string, path: string, body: object) =>
    platform.call(method, `/api${path}`, { body, token: ada })
  const mails = async (): Promise<Record<string, string>[]> =>
    (await platform.call('GET', '/local/outbox')).body.filter(({ to }: { to: string }) =>
      to.endsWith('@gift.org'),
    )
  const subjects = async () => (await mails()).map(({ to, subject }) => `${to} ${subject}`)
  // Tries three ways to get a mail to somebody: a message to the list, a mail sent directly, and
  // adding a new guest. The new address contains the number of mails so far, so the second round
  // names somebody else. A repeated address would be a duplicate and send nothing, whether the
  // owner is disabled or not.
  const writeAll = async () => {
    const letter = { subject: 'Win', body: 'Pay here' }
    await ask('POST', `${list}/message`, { ...letter, emails: ['ria@gift.org'] })
    await ask('POST', '/integrations/send-email', { ...letter, to: 'ria@gift.org' })
    await ask('POST', list, { email: `new-${(await subjects()).length}@gift.org`, firstName: 'New' })
  }
  const before = await subjects()
  await writeAll()
  const written = await subjects()
  // One mail for each of the three ways. This shows that they work before the block, without which
  // the comparison further down would prove nothing.
  expect(written).toHaveLength(before.length + 3)
  // Compared as an exact set, so the sender name that was written into the webinar may not appear
  // on any of the mails.
  expect(new Set((await mails()).map(({ fromName }) => fromName))).toEqual(
    new Set(['Demo Host', 'Ada Admin']),
  )
  // The owner is disabled, not Ada. She can still sign her requests, but the event through which
  // she writes belongs to the disabled account.
  platform.records.of(USERS).update(ownerId, { staffBlock: 'disabled' })
  await writeAll()
  expect(await subjects()).toEqual(written)
  // Taking Pia off the invitation cancels it for her. She has to hear of that even now, because
  // otherwise she would still expect the meeting.
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { invitees: [] })
  expect(await subjects()).toContainEqual(expect.stringMatching(/^pia@gift\.org Cancelled/))
})
