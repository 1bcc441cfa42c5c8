/*
 * Checks what people can read around the end of a session: its recap, the saved session with its
 * feedback, and the session that comes next. For the recap, meet seats Hana and Gus and returns
 * ask, which requests that run's recap as whoever the token or grant stands for, or as a stranger
 * without either. Tests of durations move the platform's clock instead of waiting. The last two
 * tests hold no meeting: they clear the planned sessions, plan their own and compare what guests
 * and hosts are told.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()

async function meet() {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const { sessionId, meetingStartedAt } = await gus.ask('meeting-state:request-live-session-state')
  const run = { roomKey: 'demo', sessionId, runStartMs: meetingStartedAt }
  // Values in other replace those of the run, as they are spread last. With no arguments the
  // request carries no account and an empty grant, like that of somebody who merely has the link.
  const ask = (token?: string, other = {}, grant = '') =>
    test.platform.call('GET', `/api/meeting/session-recap?${new URLSearchParams({ ...run, ...other })}`, {
      token,
      headers: { 'X-Halvo-Admission': grant },
    })
  return { hana, gus, run, ask }
}

it('tells people who watched the end of a session, and its totals only to the host', async () => {
  const { hana, gus, run, ask } = await meet()
  await gus.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Hello', text: 'Hello' } })
  await test.moveClock(125 * 60_000)
  expect((await ask()).body.recap).toMatchObject({ status: 'live', liveSinceMs: run.runStartMs })
  // Ida connects without entering the room, so she can wait for the end and is not counted: the
  // audience below is 2, Hana and Gus.
  const exitPage = await test.page('Ida').connect()
  expect(await exitPage.ask('session-recap:watch', run)).toEqual({ ok: true })

  await hana.ask('meeting-state:end')

  expect(await exitPage.next('session-recap:ended')).toEqual({ runStartMs: run.runStartMs })
  const forGuests = {
    status: 'ready',
    liveSinceMs: run.runStartMs,
    durationMinutes: 125,
    endedByYou: false,
    endedByNobody: false,
  }
  // toEqual instead of toMatchObject: if audience or chatMessages reached a reader without an
  // account, this would fail.
  expect((await ask()).body.recap).toEqual(forGuests)
  expect((await ask(await test.platform.signIn())).body.recap).toMatchObject({
    endedByYou: true,
    audience: 2,
    chatMessages: 1,
  })
  // The session id works as the key to the recap. The right room and start time with a wrong id
  // find nothing.
  expect((await ask(undefined, { sessionId: 'demo-guessed' })).status).toBe(404)
})

it('shows and counts a guest once who closes the tab and comes back, and two people at one browser as two', async () => {
  const { hana, run, ask } = await meet()
  // All of them share one registrationDevice, so the device alone cannot tell people apart; here
  // the name differs as well.
  const come = (name: string) => test.page(name, { door: { registrationDevice: 'shared' } }).enter()
  await (await come('Ida')).closeTab()
  await come('Ida')
  await come('Nia')
  const { participants } = (await hana.snapshot()).body.snapshot
  const names = Object.values(participants as Record<string, { name: string }>).map(({ name }) => name)
  expect(names.toSorted()).toEqual(['Gus', 'Hana', 'Ida', 'Nia'])
  await hana.ask('meeting-state:end')
  const token = await test.platform.signIn()
  // Hana, Gus, Ida and Nia make 4; Ida's second visit adds nothing.
  expect((await ask(token)).body.recap).toMatchObject({ audience: 4 })
  const { data } = (
    await test.platform.call('GET', `/api/rooms/get-saved-session-by-id/${run.sessionId}`, { token })
  ).body
  // The saved list is compared unsorted: people stand in the order in which they first came, and
  // Ida's return neither moves nor repeats her.
  expect(data.participants.map(({ name }: { name: string }) => name)).toEqual(['Hana', 'Gus', 'Ida', 'Nia'])
})

it('marks the length of a meeting in which the host saw one guest after the other: it is no guest’s', async () => {
  const { hana, gus, ask } = await meet()
  const isOfSeveral = async (token?: string) => (await ask(token)).body.recap.isOfSeveral
  // With a single guest so far, the length of the meeting is also that guest's, and the mark is
  // absent rather than false.
  expect(await isOfSeveral()).toBeUndefined()
  await gus.ask('meeting-state:leave', { leftOnPurpose: true })
  const ida = await test.page('Ida').enter()
  const { meetingStartedAt, talkSince } = (await ida.snapshot()).body.snapshot
  // The talk with Ida starts later than the meeting, which began with Gus. A length counted from
  // meetingStartedAt would include his time.
  expect(talkSince).toBeGreaterThan(meetingStartedAt)
  const token = hana.settings.token
  // The host gets no mark, since the whole length is theirs. The same pair is expected after the
  // end, so the live and the finished recap have to agree.
  expect([await isOfSeveral(), await isOfSeveral(token)]).toEqual([true, undefined])
  await hana.ask('meeting-state:end')
  expect([await isOfSeveral(), await isOfSeveral(token)]).toEqual([true, undefined])
})

it('shows the team what guests said of the meeting when they left it', async () => {
  const { hana, run } = await meet()
  const submit = (more: object) =>
    test.platform.call('POST', '/api/meeting/submit-feedback', { body: { roomId: 'demo', ...more } })
  const ofThisMeeting = { sessionId: run.sessionId, name: 'Gus' }
  // Ratings are sent as text and come back as numbers. A missing feedback text becomes an empty
  // comment.
  await submit({ ...ofThisMeeting, meetingExperience: '4', feedback: 'Clear sound' })
  await submit({ ...ofThisMeeting, meetingExperience: '2' })
  // Carries the room but no session id, so it must not turn up under this meeting.
  await submit({ name: 'Ida', meetingExperience: '5', feedback: 'Of an earlier one' })
  await hana.ask('meeting-state:end')
  const token = await test.platform.signIn()
  const { data } = (
    await test.platform.call('GET', `/api/rooms/get-saved-session-by-id/${run.sessionId}`, { token })
  ).body
  // The rating of 2 is the later one and would lead a list of the latest first; feedbackOn then
  // moves entries with a comment to the front.
  expect(data.feedback).toMatchObject([
    { name: 'Gus', rating: 4, comment: 'Clear sound' },
    { name: 'Gus', rating: 2, comment: '' },
  ])
})

it('tells a guest who was made host that they ended the meeting, and nobody else', async () => {
  const { hana, gus, ask } = await meet()
  const ida = await test.page('Ida').enter()
  hana.tell('meeting-state:host-transfer', { newHostParticipantId: gus.participantId })
  // Waits until Gus has heard of the change, so that his request to end the meeting comes from the
  // host and is not refused.
  await gus.next('meeting-state:host-changed')
  await gus.ask('meeting-state:end')
  const isTold = async (...who: Parameters<typeof ask>) => (await ask(...who)).body.recap.endedByYou
  // Gus has no account, so his grant is what identifies him as the one who ended it.
  expect(await isTold(undefined, {}, gus.grant ?? '')).toBe(true)
  expect(await isTold(undefined, {}, ida.grant ?? '')).toBe(false)
  // Hana opened the meeting but had handed it over, so her account is not told that she ended it.
  expect(await isTold(await test.platform.signIn())).toBe(false)
  expect(await isTold()).toBe(false)
})

it('does not say that somebody has ended a meeting that ran empty', async () => {
  const { hana, gus, ask } = await meet()
  // Both tabs just close and nobody sends meeting-state:end, so the session has to run out by
  // itself.
  for (const page of [gus, hana]) await page.closeTab()
  // Their places are kept for a while, and then the room.
  for (const minutes of [2, 4]) await test.moveClock(minutes * 60_000)
  // endedByNobody separates this from the recap of a guest whose host ended the meeting, where
  // both flags are false.
  expect((await ask()).body.recap).toMatchObject({ status: 'ready', endedByYou: false, endedByNobody: true })
})

it('shows the figures of a webinar to a host who leaves it while a colleague stays in the room', async () => {
  const hana = await test.host({ join: { sessionType: 'webinar' } }).enter()
  const token = await test.platform.signIn()
  await test.moveClock(20 * 60_000)
  // The length counts from here and not from Hana's arrival. The clock is set to minutes 20 and 60
  // after one common start, which gives 60 − 20 = 40.
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await test.moveClock(60 * 60_000)
  // Ends the webinar and not the room: Hana's page can still take a snapshot afterwards, and the
  // recap is ready all the same.
  const end = { webinarEnd: true, admissionGrant: hana.grant }
  await test.platform.call('POST', '/api/agora/force-end-meeting/demo', { token, body: end })
  const { sessionId } = (await hana.snapshot()).body.snapshot
  const path = `/api/meeting/session-recap?roomKey=demo&sessionId=${sessionId}`
  expect((await test.platform.call('GET', path, { token })).body.recap).toMatchObject({
    status: 'ready',
    durationMinutes: 40,
    endedByYou: true,
  })
})

it('names the next webinar of a room to guests, and a private meeting only to its host', async () => {
  const token = await test.platform.signIn()
  // The workspace has sessions of its own. On a month's last day, one of them would be the next.
  const sessions = sessionsIn(test.platform)
  for (const { id } of sessions.list()) sessions.remove(id)
  // Hours count from now, and a negative number plans a session in the past.
  const plan = (title: string, session_type: string, inHours: number, room_id = 'demo') =>
    test.platform.call('POST', '/api/entities/scheduled-meeting', {
      token,
      body: {
        title,
        session_type,
        room_id,
        status: 'scheduled',
        scheduled_start: new Date(Date.now() + inHours * 3_600_000),
      },
    })
  await Promise.all([plan('Past', 'webinar', -30), plan('Board', 'meeting', 2), plan('Launch', 'webinar', 4)])
  // Starts an hour before Launch, but is a live stream without registration. Guests cannot sign up
  // for it, so describeUpcoming leaves it out for them.
  await plan('Open bench', 'live_stream', 3)
  const ask = async (token?: string, left = '') =>
    (await test.platform.call('GET', `/api/meeting/next-session?roomKey=demo&webinarId=${left}`, { token }))
      .body

  expect(await ask()).toMatchObject({ next: { title: 'Launch', signup: 'register' }, forHost: false })
  // For the host private meetings count too, so Board in 2 hours comes before Launch in 4.
  expect(await ask(token)).toMatchObject({ next: { title: 'Board' }, forHost: true, hasSchedule: true })
  const members = test.platform.records.of(TEAM_MEMBERS)
  const demo = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  members.update(members.find({ email: 'cole@example.com' })!.id, { roomIds: [demo.id] })
  const cole = await test.platform.signIn('cole@example.com')
  expect(await ask(cole), 'the console shows a co-host no schedule').toMatchObject({
    forHost: true,
    hasSchedule: false,
  })
  // Lies in another room. It is found because a host's search also covers sessions that they
  // created themselves, and 1 hour beats Board's 2.
  await plan('Sales', 'meeting', 1, 'sales')
  expect(await ask(token)).toMatchObject({ next: { title: 'Sales' } })
  // 0.1 hours are 6 minutes, well within the 30 that LATE_MS allows a host.
  const { id } = (await plan('Waits by now', 'meeting', -0.1)).body
  expect(await ask(token), 'the host has run over').toMatchObject({ next: { title: 'Waits by now' } })
  // Naming the session as the one just left moves its limit from 30 minutes ago to now, so a start
  // 6 minutes ago no longer counts and Sales follows.
  expect(await ask(token, id), 'the host has waited for nobody').toMatchObject({ next: { title: 'Sales' } })
  expect(await ask()).toMatchObject({ next: { title: 'Launch' } })
  // Being listed as a co-host of the room's sessions does not make an account a host here: it gets
  // the same answer as a guest.
  test.platform.records.of(ROOMS).update(demo.id, { sessionCoHosts: ['other@example.com'] })
  const outsider = await test.platform.signIn('other@example.com')
  expect(await ask(outsider)).toMatchObject({ next: { title: 'Launch' }, forHost: false })
})

it('says what guests can do about the next event: register, wait for a seat or nothing; and names no hidden stream or meeting with invited people', async () => {
  const token = await test.platform.signIn()
  const sessions = sessionsIn(test.platform)
  for (const { id } of sessions.list()) sessions.remove(id)
  const plan = async (fields: object) => {
    const scheduled_start = new Date(Date.now() + 3_600_000)
    const body = { title: 'Launch', room_id: 'demo', status: 'scheduled', scheduled_start, ...fields }
    return (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
  }
  const change = (id: string, body: object) =>
    test.platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token, body })
  // Undefined stands for no next session at all, as every session that is named has a signup
  // value.
  const signup = async () =>
    (await test.platform.call('GET', '/api/meeting/next-session?roomKey=demo')).body.next?.signup

  const webinar = await plan({ session_type: 'webinar', require_registration: true, capacity_limit: 1 })
  expect(await signup()).toBe('register')
  const ida = { meetingId: webinar, firstName: 'Ida', email: 'ida@example.com' }
  // Ida takes the one seat. With no waitlist, the webinar is then full, and is still named because
  // nothing else is planned.
  await test.platform.call('POST', '/api/auth/pre-register', { body: ida })
  expect(await signup()).toBe('full')
  const later = {
    scheduled_start: new Date(Date.now() + 7_200_000),
    recurringEvent: true,
    frequency: 'weekly',
  }
  const ownClass = await plan({ ...later, require_registration: true, capacity_limit: 1, title: 'Class' })
  await test.platform.call('POST', '/api/auth/pre-register', { body: { ...ida, meetingId: ownClass } })
  const afterClass = `/api/meeting/next-session?roomKey=demo&webinarId=${ownClass}`
  // Launch starts an hour earlier, but both are full. findNextSession passes over full events for
  // guests except the one they have just left, so the class wins.
  expect((await test.platform.call('GET', afterClass)).body.next?.title).toBe('Class')
  // Removed so that the next answers are about the webinar again.
  sessions.remove(ownClass)
  await change(webinar, { enable_waitlist: true })
  expect(await signup()).toBe('waitlist')

  sessions.remove(webinar)
  // Registration is open from the start, so the changes of privacy below are all that decides
  // whether guests hear of the stream.
  const stream = await plan({
    session_type: 'live_stream',
    require_registration: true,
    streaming_settings: { privacy: 'unlisted' },
  })
  expect(await signup()).toBeUndefined()
  await change(stream, { streaming_settings: { privacy: 'public' } })
  expect(await signup()).toBe('register')
  await change(stream, { streaming_settings: { privacy: 'private' } })
  expect(await signup()).toBeUndefined()

  // The stream is still planned for about the same time, but it is private by now, so the answer
  // can come from this meeting alone.
  const meeting = await plan({ session_type: 'meeting', require_registration: true })
  expect(await signup()).toBe('register')
  await change(meeting, { invitees: [{ email: 'dora@example.com' }] })
  expect(await signup(), 'its title may name the next client').toBeUndefined()
})
