/*
 * Checks who may see, open, share, download and delete recordings by sending requests to a running
 * test platform and comparing what different people get back. One platform serves the whole file;
 * its data is reset before each test, and the host then signs in again. Most tests read the host's
 * list to find a recording by its name, change something over HTTP or directly in the records, and
 * then ask again as the host, a colleague, a stranger or somebody with a link. The last two tests
 * need no requests: they call the note writer and the media measurement directly.
 */
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { HOUR_MS } from '@protocol/durations'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { SAVED_SESSIONS } from '../history/savedSessions'
import { measureMedia } from './capture/measureMedia'
import { RECORDINGS } from './recordingRecords'
import { SAMPLE_FACTS, SAMPLE_LINES, SAMPLE_VIDEO } from './seed/sampleMeeting'
import { writeNotes } from './words/writeNotes'

let platform: TestPlatform
/**
 * The host's sign-in token. It is replaced before each test, and once within a test that signs the
 * host out.
 */
let host: string

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(() => platform.stop())
// Tests delete recordings, change members and sign the host out, so each one needs fresh data and
// its own token. The order of the tests then doesn't matter.
beforeEach(async () => {
  await platform.call('POST', '/local/reset')
  host = await platform.signIn()
})

/**
 * Paths are relative to the recording API, so "/share/open-house" asks for
 * "/api/recording/share/open-house". Without a token, the request comes from somebody who isn't
 * signed in.
 */
const ask = (method: string, path: string, token?: string, body?: object) =>
  platform.call(method, `/api/recording${path}`, { token, body })
const list = async (token: string, query = '') => (await ask('GET', `/user/list?${query}`, token)).body
/**
 * Compares the whole name, because "Pricing workshop" is also the beginning of another recording's
 * name. The list is asked for without a limit, so the recording can't be missing because it is on
 * a later page.
 */
const named = async (name: string) =>
  (await list(host)).recordings.find((one: { name: string }) => one.name === name)
const names = async (token: string, query = '') =>
  (await list(token, query)).recordings.map(({ name }: { name: string }) => name)
/**
 * Asks for the first 100 bytes without a token, as a video player would. 206 means that the
 * address alone was enough to get a part of the file.
 */
const play = async (address: string) => (await fetch(address, { headers: { Range: 'bytes=0-99' } })).status

test('a colleague who sees no recordings gets none by naming a co-host of a past event, or by registering for it', async () => {
  const recordings = platform.records.of(RECORDINGS).list()
  const eventId = recordings.find(({ name }) => name === 'Open house')?.eventId ?? ''
  const session = sessionsIn(platform).get(eventId)
  const members = platform.records.of(TEAM_MEMBERS)
  const roomIds = [String(session?.roomId)]
  // With the event's room, the colleague may edit the event itself. The refusals below then come
  // from what is being changed, which the successful change of the title at the end confirms.
  members.update(members.find({ email: 'cole@example.com' })?.id ?? '', { roomIds })
  const cole = await platform.signIn('cole@example.com')
  const save = async (body: object) =>
    (await platform.call('PUT', `/api/entities/scheduled-meeting/${eventId}`, { token: cole, body })).status
  expect(await save({ co_host_emails: ['cole@example.com'] })).toBe(403)
  expect(await names(cole)).toEqual([])

  // A meeting's recording isn't shown to registrants, unless its settings are changed to require a
  // registration.
  const isOfMeeting = {
    sessionType: 'meeting',
    accessType: 'open',
    requireRegistration: false,
    replayAccess: '',
  }
  // Written directly to the records, so that the starting point doesn't depend on what the route
  // allows.
  sessionsIn(platform).update(eventId, isOfMeeting)
  // Each change is tried alone. Because all are refused, each one meets the same unchanged event.
  for (const opened of [
    { require_registration: true },
    { session_type: 'webinar' },
    { session_type: 'webinar', require_registration_for_replay: false },
    // With one of these settings, a page that is published later would show the recording.
    { replay_access: 'registration' },
    { replay_access: 'open' },
  ])
    expect(await save(opened), JSON.stringify(opened)).toBe(403)
  // A refused request must not have saved a part of its change either.
  expect(sessionsIn(platform).need(eventId)).toMatchObject(isOfMeeting)
  expect(await save({ title: 'Open house in June' })).toBe(200)
})

test('the link of a shared recording is shown only to people who may see the recording', async () => {
  const { id } = await named('Open house')
  const eventId = platform.records.of(RECORDINGS).need(id).eventId ?? ''
  const { shareToken } = (await ask('PUT', `/${id}/share`, host, { isPublic: true })).body
  const meeting = { sessionType: 'meeting', accessType: 'open', requireRegistration: false }
  // As a colleague could have set it before there was a recording.
  sessionsIn(platform).update(eventId, { ...meeting, replayAccess: 'open' })
  const members = platform.records.of(TEAM_MEMBERS)
  // Access to all rooms lets the colleague reach the event, but gives no right to its recording.
  members.update(members.find({ email: 'cole@example.com' })?.id ?? '', { allRooms: true })
  // Searches the whole answer as text, so the token is found under whatever field name it might
  // appear.
  const isToldTo = async (person: string, path: string) => {
    const token = await platform.signIn(`${person}@example.com`)
    return JSON.stringify((await platform.call('GET', `/api${path}`, { token })).body).includes(shareToken)
  }
  const record = `/entities/scheduled-meeting/${eventId}`
  // These two must find the token. Otherwise the checks for the colleague would also pass if no
  // answer ever contained it.
  expect(await isToldTo('host', record)).toBe(true)
  expect(await isToldTo('ada', record)).toBe(true)
  for (const path of [record, '/entities/scheduled-meeting', `/auth/webinar/${eventId}/public`])
    expect(await isToldTo('cole', path), path).toBe(false)
})

test('the library is searched, paged and sorted into folders', async () => {
  // Page 2 with two per page skips the two newest recordings and shows the third and fourth.
  expect(await names(host, 'limit=2&page=2')).toEqual(['Studio basics', 'Pricing workshop, after the break'])
  // The word isn't in this recording's name, so it is found through the other searched fields: the
  // names of the room and the people.
  expect(await names(host, 'q=SALES')).toEqual(['Demo for Northwind'])
  // Eight recordings at three per page make three pages, as 8 / 3 is rounded up. Page 9 is
  // therefore answered with page 3, not with an empty list.
  expect((await list(host, 'limit=3&page=9')).pagination).toEqual({
    page: 3,
    limit: 3,
    total: 8,
    totalPages: 3,
  })

  const { id } = await named('Episode 24')
  const folderId = (await ask('POST', '/folders', host, { name: ' Podcast ', color: 'red' })).body.folder.id
  await ask('PUT', `/${id}/folder`, host, { folderId })
  expect(await names(host, `folderId=${folderId}`)).toEqual(['Episode 24'])
  const other = await platform.signIn('other@example.com')
  // Knowing a folder's id gives no access: the folder narrows what the caller can reach and never
  // widens it.
  expect(await names(other, `folderId=${folderId}`)).toEqual([])
  expect((await ask('DELETE', `/folders/${folderId}`, other)).status).toBe(404)
  await ask('DELETE', `/folders/${folderId}`, host)
  // Deleting a folder keeps its recordings, which then belong to no folder.
  expect((await named('Episode 24')).folderId).toBeNull()
})

// The first two people have some standing for the recording, so they can open it, but get 403 when
// they try to share it. The other two are strangers to it and get 404 both times, which doesn't
// tell them that it exists.
test.each([
  ['ada@example.com', 8, 200, 403],
  ['rosa@example.com', 1, 200, 403],
  ['cole@example.com', 0, 404, 404],
  ['other@example.com', 0, 404, 404],
])(
  '%s lists %i recordings; opening one of Sales Demos answers %i, sharing it %i',
  async (email, count, opens, shares) => {
    const [token, { id, shareToken }] = [await platform.signIn(email), await named('Demo for Northwind')]
    // A search puts its own alternatives in place of those that limit the caller's reach, so it
    // has to carry the latter along in each. If it didn't, a common letter such as "e" could find
    // more than the plain list shows.
    const { recordings } = await list(token, 'q=e')
    expect((await list(token)).recordings).toHaveLength(count)
    expect(recordings.length).toBeLessThanOrEqual(count)
    const opened = await ask('GET', `/${id}`, token)
    expect(opened.status).toBe(opens)
    expect(JSON.stringify([recordings, opened.body])).not.toContain(shareToken)
    expect((await ask('PUT', `/${id}/share`, token, { isPublic: true })).status).toBe(shares)
  },
)

test('only the owner gets the addresses of the recorded people, and none that may be a namesake’s', async () => {
  const { id } = await named('Demo for Northwind')
  const sessions = platform.records.of(SAVED_SESSIONS)
  const session = sessions.list().find(({ recordingIds }) => recordingIds.includes(id))
  // The address also serves as the participant id, so the two people called Priya Nair are
  // different participants with one name.
  const person = (name: string, email: string) => ({ name, email, uid: email })
  const [marco, priya] = [person('Marco Rossi', 'marco@example.com'), person('Priya Nair', 'priya@a.com')]
  sessions.update(session?.id ?? '', { participants: [marco, priya, person('Priya Nair', 'priya@b.com')] })
  const addressesFor = async (token: string) =>
    (await ask('GET', `/${id}`, token)).body.recording.participants.flatMap(
      ({ email }: { email?: string }) => email ?? [],
    )
  // Marco's name is unique, so his address is shown. Either address could belong to the recorded
  // Priya, so neither is.
  expect(await addressesFor(host)).toEqual(['marco@example.com'])
  expect(await addressesFor(await platform.signIn('ada@example.com'))).toEqual([])
})

test.each([
  ['is switched off', { isPublic: false }, 404],
  ['has expired', { expiresAt: '2020-01-01' }, 404],
  ['is kept for signed-in viewers', { requiresAuth: true }, 401],
])('after a link %s, neither it nor the address of its video shows anything', async (_, change, status) => {
  const { id } = await named('Open house')
  // The video's address is fetched while the link still works. The test is about addresses that a
  // viewer already has when the owner changes the settings.
  const { s3VideoUrl } = (await ask('GET', '/share/open-house')).body.recording
  expect(await play(s3VideoUrl)).toBe(206)
  await ask('PUT', `/${id}/share`, host, change)
  expect(await play(s3VideoUrl)).toBe(404)
  for (const below of ['', '/transcript', '/notes', '/chat', '/download']) {
    const answer = await ask('GET', `/share/open-house${below}`)
    expect(answer.status).toBe(status)
    // A closed link answers exactly like one that never existed, so nobody can tell the two apart.
    if (status === 404) expect(answer.body).toEqual((await ask('GET', '/share/unknown')).body)
  }
})

test('a link opens only the shared parts of its own capture, and counts each viewer once, but no colleague', async () => {
  const [first, second] = [await named('Pricing workshop'), await named('Pricing workshop, after the break')]
  await ask('PUT', `/${first.id}/share`, host, { isPublic: true, allowDownload: false })
  const link = `/share/${first.shareToken}`
  // Viewer "a" comes twice and counts once, so with "b" the count is 2. The signed-in colleague's
  // visit below must leave it at 2.
  for (const viewerId of ['a', 'a', 'b'])
    expect((await ask('GET', `${link}?viewerId=${viewerId}`)).body.allParts).toHaveLength(1)
  await ask('GET', `${link}?viewerId=ada`, await platform.signIn('ada@example.com'))
  expect((await named('Pricing workshop')).viewCount).toBe(2)
  // The open house has a working link of its own, but even that doesn't let this link show its
  // transcript.
  for (const { id } of [second, await named('Open house')])
    expect((await ask('GET', `${link}/transcript?recordingId=${id}`)).status).toBe(404)
  // The link itself works, so this is 403 and not the 404 of a closed link.
  expect((await ask('GET', `${link}/download`)).status).toBe(403)
  // Pages create the files of transcript, summary and chat themselves.
  const { shareSettings } = (await ask('GET', link)).body.recording
  expect(shareSettings).toMatchObject({ allowDownload: false, allowExport: false })
})

test("the owner's address works for one file, while the sign-in lasts, and for some hours", async () => {
  const [{ id, s3VideoUrl }, other] = [await named('Spring launch review'), await named('Episode 24')]
  expect(await play(s3VideoUrl)).toBe(206)
  // Putting another recording's id into a valid address must not open that recording's video.
  expect(await play(s3VideoUrl.replace(id, other.id))).toBe(404)
  expect(
    await play(`${platform.origin}/api/files/${platform.records.of(RECORDINGS).need(id).file?.key}`),
  ).toBe(404)
  // Seven hours later the old address has ended, but the host's sign-in hasn't: the same token
  // still gets a fresh address from the list.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 7 * HOUR_MS } })
  expect(await play(s3VideoUrl)).toBe(404)
  const fresh = (await named('Spring launch review')).s3VideoUrl
  expect(await play(fresh)).toBe(206)
  await platform.call('POST', '/api/auth/logout', { token: host })
  expect(await play(fresh)).toBe(404)
})

test('a download token works once, and for its own recording only', async () => {
  const [{ id, fileSize }, other] = [await named('Spring launch review'), await named('Episode 24')]
  const { token } = (await ask('GET', `/${id}/download-token`, host)).body
  // Trying the token on another recording gives an empty answer and doesn't use it up, as the next
  // request still downloads the file.
  expect((await ask('GET', `/${other.id}/download?dt=${token}`)).status).toBe(204)
  const { headers } = await ask('GET', `/${id}/download?dt=${token}`)
  expect(headers.get('content-disposition')).toContain('attachment; filename="Spring launch review.webm"')
  expect((await ask('GET', `/${id}/download?dt=${token}`)).status).toBe(204)

  // A person who has left by then gets nothing.
  const late = (await ask('GET', `/${id}/download-token`, host)).body.token
  await platform.call('POST', '/api/auth/logout', { token: host })
  expect((await ask('GET', `/${id}/download?dt=${late}`)).status).toBe(204)
  // The logout ended the shared token, so the host needs a new one for the last check.
  host = await platform.signIn()
  expect((await ask('HEAD', `/${id}/download?version=original`, host)).headers.get('content-length')).toBe(
    String(fileSize),
  )
})

test("an event's replay follows its recording, and is deleted with it", async () => {
  const { id, s3VideoUrl } = await named('Open house')
  const eventPath = `/api/entities/scheduled-meeting/${platform.records.of(RECORDINGS).need(id).eventId}`
  const event = async () => JSON.stringify((await platform.call('GET', eventPath, { token: host })).body)
  // The pattern accepts both "replay_share_token" and "replayShareToken", because the event may
  // spell its fields either way.
  expect(await event()).toMatch(/"replay_?share_?token":"open-house"/i)
  await ask('PUT', `/${id}/share`, host, { isPublic: false })
  expect(await event()).not.toMatch(/"replay_?share_?token":"open-house"/i)
  await ask('DELETE', `/${id}`, host)
  expect(await event()).toMatch(/"replay_?status":"unavailable"/i)
  expect(await play(s3VideoUrl)).toBe(404)
})

test('notes are picked from what was said, and too few words give none', () => {
  // Lists are compared with their length, so a third action item or a second open question would
  // fail the test, too.
  expect(writeNotes(SAMPLE_LINES)).toMatchObject({
    actionItems: [
      { task: 'Split the onboarding numbers by device before Friday.', assignee: 'Marco Rossi' },
      { assignee: 'Priya Nair' },
    ],
    decisions: [expect.stringContaining('annual plan'), expect.stringContaining('twelfth of March')],
    openQuestions: ['Does that hold for customers who start on a phone?'],
  })
  const request = { text: 'Oxa, can you show everyone the board?', speakerName: 'Hana' }
  // The added line is a question, but it must appear neither as an open question nor as a task.
  expect(writeNotes([request, ...SAMPLE_LINES])).toEqual(writeNotes(SAMPLE_LINES))
  expect(writeNotes(SAMPLE_LINES.slice(0, 1))).toBeNull()
})

test('a video is measured from its file, and another file is refused', async () => {
  expect(await measureMedia(fileURLToPath(SAMPLE_VIDEO))).toEqual(SAMPLE_FACTS)
  // This test's own source serves as a file that is no video.
  await expect(measureMedia(fileURLToPath(import.meta.url))).rejects.toThrow(/format/)
})
