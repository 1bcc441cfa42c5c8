/*
 * Plays whole meetings against a running platform and then asks the history routes what is left of
 * them. Simulated pages enter, rename, drop out and end meetings; `ask` sends the HTTP requests,
 * with `list` and `named` on top of it for the history. Order matters throughout: a meeting's
 * length comes from where the clock stands at its events, so each event has to be through before
 * the clock moves on.
 */
import { expect, it, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { startLiveTest } from '../../live/startLiveTest'
import { SAMPLE_LINES } from '../recordings/seed/sampleMeeting'
import { MAX_NAMED, SAVED_SESSIONS } from './savedSessions'

// Only the limit is replaced, the rest of the module stays real. Vitest lifts this call above the
// imports, so the `MAX_NAMED` imported here is 3 as well, and a handful of guests is enough to
// pass it.
vi.mock(import('./savedSessions'), async (load) => ({ ...(await load()), MAX_NAMED: 3 }))

const test = startLiveTest()

/**
 * Signs in for each request, so that one test can ask as several people in turn. Without `as`, the
 * choice of account is left to `signIn`.
 */
async function ask(method: string, path: string, { as, body }: { as?: string; body?: object } = {}) {
  return test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(as), body })
}
const list = async (query: Record<string, string> = {}, as?: string) =>
  (await ask('GET', `/rooms/get-saved-session?${new URLSearchParams(query)}`, { as })).body
/**
 * The search also covers the room's name and the participants, so a guest's name works as well as
 * a title. Rows come newest first, so of several hits this is the latest, and `undefined` if there
 * is none.
 */
const named = async (search: string) => (await list({ search })).data[0]
const wordsPath = ({ roomId, sessionId }: Record<string, string>) => `/transcript/${roomId}/${sessionId}`

it('lists a meeting once after its end, with people who left early and its real length', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const { sessionId } = await gus.ask('meeting-state:request-live-session-state')
  // Gus is in the meeting by now, but the list takes only records with `isSaved`, which stays
  // false while the host is still there.
  expect((await list({ search: 'gus' })).data).toEqual([])
  const nia = await test.page('iPhone').enter()
  for (const [page, name] of [
    [gus, 'Gus Vega'],
    [nia, 'Nia'],
  ] as const)
    await page.ask('meeting-state:participant-rename', { participantId: page.participantId, name })
  nia.tell('meeting-state:leave', { leftOnPurpose: true })
  // `tell` doesn't wait for an answer. Without this wait, the clock could move before Nia's
  // leaving has been handled.
  await hana.next('meeting-state:participant-left')
  await test.moveClock(42 * 60_000)
  await hana.ask('meeting-state:end')
  await test.moveClock(30 * 60_000)
  // This report names Hana alone. It must not push Gus and Nia out of the participants that the
  // platform has noted itself.
  const body = { roomId: 'demo', sessionId, participants: [{ name: 'Hana' }] }
  await ask('POST', '/rooms/save-meeting-session', { body })
  // A report can't bring a meeting into being: an unknown session id gets 404. Otherwise the
  // search for Gus would find two meetings below.
  const madeUp = { ...body, sessionId: 'made-up', participants: [{ name: 'Gus' }] }
  expect((await ask('POST', '/rooms/save-meeting-session', { body: madeUp })).status).toBe(404)

  const { data, stats } = await list({ search: 'gus' })
  expect(data).toMatchObject([
    { sessionId, duration: 42, participants: [{}, { name: 'Gus Vega' }, { name: 'Nia' }] },
  ])
  expect(stats).toMatchObject({ totalMeetings: 1, totalMinutes: 42, withRecording: 0 })
})

// On air at minute 10, ended at 70, on air again at 71, closed at 76. The length runs from the
// first launch to the final end, 76 − 10 = 66, and the minute in between isn't taken off.
it('shows a webinar that was ended by mistake and started again as one', async () => {
  const hana = await test.host().enter()
  const { sessionId } = await hana.ask('meeting-state:request-live-session-state')
  for (const [minute, isOnAir] of [
    [10, true],
    [70, false],
    [71, true],
  ] as const) {
    await test.moveClock(minute * 60_000)
    if (isOnAir) await hana.ask('meeting-state:session-update', { webinarStarted: true })
    else await ask('POST', '/agora/force-end-meeting/demo', { body: { webinarEnd: true, sessionId } })
  }
  await test.moveClock(76 * 60_000)
  await hana.ask('meeting-state:end')
  expect((await list()).data[0]).toMatchObject({ sessionId, duration: 66 })
})

it('names and counts a person with several devices once, and ends a meeting that broke off at that time', async () => {
  const countPeople = async () => {
    const rooms = (await ask('GET', '/rooms')).body.data
    return rooms.find((room: AnyRecord) => room.roomPermalink === 'demo').stats.total_participants
  }
  // Only the increase is checked in the end, so people from earlier meetings in this room don't
  // matter.
  const peopleBefore = await countPeople()
  const laptop = await test.host().enter()
  const { sessionId, meetingStartedAt } = await laptop.ask('meeting-state:request-live-session-state')
  const phone = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await test.moveClock(20 * 60_000)
  gus.close()
  await phone.next('meeting-state:participant-connection')
  phone.close()
  // The server notices a closed connection with a delay, so the snapshot is polled until nobody in
  // it is connected. If the clock jumped earlier, the meeting could seem to have run into the
  // night.
  const isAway = async () =>
    !/"connectionState":"connected"/.test(JSON.stringify((await phone.snapshot()).body))
  await vi.waitUntil(isAway, { timeout: 10_000 })
  // Nothing happened during the night, and the platform wasn't running.
  for (const hours of [10, 11]) await test.moveClock(hours * 3_600_000)
  const [meeting] = (await list({ search: 'gus' })).data
  expect(meeting).toMatchObject({
    sessionId,
    duration: 20,
    participants: [{ name: 'Hana' }, { name: 'Gus' }],
  })
  // The recap is found by room, session and start. It has to agree with the history: 20 minutes,
  // and two people although three devices were connected.
  const run = { roomKey: 'demo', sessionId, runStartMs: meetingStartedAt }
  const { recap } = (await ask('GET', `/meeting/session-recap?${new URLSearchParams(run)}`)).body
  expect(recap).toMatchObject({ durationMinutes: 20, audience: 2 })
  expect(await countPeople()).toBe(peopleBefore + 2)
})

it('has pages without gaps, and counts all that matches', async () => {
  const first = await list()
  const second = await list({ cursor: first.pagination.nextCursor })
  const ids = [...first.data, ...second.data].map(({ sessionId }) => sessionId)
  // The first page has the usual 25 rows. The set drops repeated ids, so its size equals the total
  // only if the second page neither repeats nor skips a meeting.
  expect([first.data.length, new Set(ids).size]).toEqual([25, first.stats.totalMeetings])
  expect(second).toMatchObject({ pagination: {}, stats: first.stats })
  // Needed beside the line above, because `toMatchObject` with an empty `pagination` would also
  // accept one that has a cursor.
  expect(second.pagination.nextCursor).toBeUndefined()
  // Both filters apply together. Seeded meetings without a recording have no notes, so they don't
  // count here, however recent.
  expect((await list({ contentFilter: 'summary', dateFilter: '7d' })).stats.totalMeetings).toBe(4)
})

it('follows its recordings: the words of all parts, their deletion, and that of the video', async () => {
  const workshop = await named('Pricing workshop')
  expect(workshop).toMatchObject({ recordingCount: 2, hasReplay: true, hasAINotes: true })
  const { segments } = (await ask('GET', wordsPath(workshop))).body
  // The lines of the first part fill the places before this index, so this is the first line of
  // the second part. It must be shifted by the time between the two starts, at least an hour, and
  // not begin near zero again.
  expect(segments[SAMPLE_LINES.length].startMs).toBeGreaterThanOrEqual(3_600_000)
  expect((await ask('GET', `${wordsPath(workshop)}/notes`)).body.availability).toBe('ready')

  await ask('DELETE', wordsPath(workshop))
  // With the words gone, reading gives `null` notes, as if none had been asked for. Asking for new
  // ones names the reason instead.
  expect((await ask('GET', `${wordsPath(workshop)}/notes`)).body).toEqual({ success: true, notes: null })
  expect((await ask('POST', `${wordsPath(workshop)}/generate-notes`)).body.reason).toBe('insufficient_speech')
  const { recordings } = (await ask('GET', `/rooms/get-saved-session-by-id/${workshop.sessionId}`)).body.data
  for (const { id } of recordings) await ask('DELETE', `/recording/${id}`)
  // The flags of the stored session have to follow the deletions, since the list and its filters
  // read them and not the recordings.
  expect(await named('Pricing workshop')).toMatchObject({ hasReplay: false, hasTranscript: false })
})

it('shows team admins their rooms without the link, and others nothing', async () => {
  const review = await named('Spring launch review')
  const detailFor = async (as: string) =>
    (await ask('GET', `/rooms/get-saved-session-by-id/${review.sessionId}`, { as })).body.data
  const forAdmin = await detailFor('ada@example.com')
  expect([forAdmin.viewerRole, forAdmin.shareToken]).toEqual(['team_admin', undefined])
  // Seeded with Priya Nair's name and marked anonymous: the name is stored, but must not leave the
  // server.
  expect(forAdmin.qaQuestions[1]).toMatchObject({ anonymous: true, askerName: '' })
  // The admin may see this meeting, so the refusal is 403. The accounts further down get 404,
  // which doesn't tell them that it exists.
  expect((await ask('DELETE', wordsPath(review), { as: 'ada@example.com' })).status).toBe(403)

  const path = `/rooms/get-saved-session-by-id/${review.sessionId}?timezone=Asia/Tokyo`
  // The row and the detail must show the same start in the same zone.
  const { startDate, startTime } = (await list({ search: 'Spring launch review', timezone: 'Asia/Tokyo' }))
    .data[0]
  expect((await ask('GET', path)).body.data).toMatchObject({ startDate, startTime, timezone: 'Asia/Tokyo' })

  for (const as of ['rosa@example.com', 'cole@example.com', 'other@example.com']) {
    expect(await detailFor(as)).toBeUndefined()
    expect((await list({ search: 'Spring' }, as)).data).toEqual([])
    expect((await ask('GET', wordsPath(review), { as })).status).toBe(404)
  }
})

// The host joins with the id of a planned webinar both times. It is kept only if the plan belongs
// to the room where the meeting is held; with an empty `room_id`, the session gets `null`.
it('assigns no meeting to the session of another room, whose co-hosts would get the recording', async () => {
  const scheduled_start = new Date(Date.now() + 3_600_000).toISOString()
  for (const [room_id, isHeldHere] of [
    ['demo', true],
    ['', false],
  ] as const) {
    const body = { title: 'Show', session_type: 'webinar', room_id, scheduled_start }
    const { id } = (await ask('POST', '/entities/scheduled-meeting', { body })).body
    const hana = await test.host({ join: { scheduledMeetingId: id } }).enter()
    await hana.ask('meeting-state:end')
    // Read from the store, because the rows of the history don't show `eventId`. Descending order
    // with a limit of 1 gives the newest record.
    const [held] = test.platform.records.of(SAVED_SESSIONS).list({}, { descending: true, limit: 1 })
    expect(held?.eventId).toBe(isHeldHere ? id : null)
  }
})

it('names a session after both classes if somebody has stayed for the next', async () => {
  const [first, next] = await Promise.all(
    ['Yoga', 'Pilates'].map(async (title) => {
      const plan = { title, session_type: 'meeting', room_id: 'demo', scheduled_start: new Date() }
      const { id } = (await ask('POST', '/entities/scheduled-meeting', { body: plan })).body
      return { join: { scheduledMeetingId: id, sessionName: title } }
    }),
  )
  await test.host(first).enter()
  // Gus bridges the two classes: he is still there when the host comes back for Pilates, so the
  // same session goes on and takes both titles, in the order in which they were held.
  const gus = await test.page('Gus').enter()
  const hana = await test.host(next).enter()
  await gus.closeTab()
  await test.page('Nia').enter()
  await hana.ask('meeting-state:end')
  expect((await list()).data.map(({ meetingName }: AnyRecord) => meetingName)[0]).toBe('Yoga · Pilates')
})

it('counts even people who are too many to be named', async () => {
  await test.host().enter()
  for (const name of ['Gus', 'Nia', 'Tom', 'Ida']) await test.page(name).enter()
  // A second device of the host, so the count stays at five: Hana and four guests. Only three of
  // them are listed, and Gus, who came early, is one that the search can find.
  const phone = await test.host().enter()
  await phone.ask('meeting-state:end')
  const { participants, participantCount } = await named('Gus')
  expect([participants.length, participantCount]).toEqual([MAX_NAMED, 5])
})
