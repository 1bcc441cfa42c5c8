/*
 * Starts one test platform and checks over its HTTP API and live pages what colleagues of a clinic
 * learn about visits, depending on their place in the team. The setup leaves the same set of
 * records in four rooms, and each test then gives one colleague a place through `silviaAs` and
 * compares what the API answers. Platform, rooms and records are shared and not reset between
 * tests, so the order of the tests matters: later ones look up the rooms that the setup made, and
 * some add recordings to them. Tests that hold a live meeting end it or close its pages for the
 * next one.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { TEAM_MEMBERS, type TeamMember, USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { CRM_LINKS } from '../../services/connections/crm/leadDelivery'
import { QUENTA_LINKS } from '../../services/connections/quenta/quentaLinks'
import { tellOfRestingConnections } from '../../services/connections/restingConnections'
import { WEBHOOKS } from '../../services/webhooks/outboundWebhooks'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { CLIP_LINKS, CLIPS } from '../../workspace/clips/clipRecords'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { recordPollVote } from '../../workspace/elements/pollResults'
import { entityKind } from '../../workspace/entities/entityRules'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { LEADS } from '../../workspace/leads/leads'
import { NOT_SHARED, RECORDINGS, type StoredRecording } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { QUESTIONS } from '../questions/questions'
import { TestPage } from '../TestPage'

/**
 * Filled by `beforeAll`. Code that runs while the file loads, such as the tables for `it.each`,
 * still sees the empty values, so read these only inside of tests and functions.
 */
let platform: TestPlatform
let clinicId = ''
let visitRoomId = ''
let pollId = ''

/** Makes every kind of record that a meeting can leave in a room. Each one contains its name. */
function leaveMeeting(name: string, roomId: string, eventId: string | null = null): string {
  const { records } = platform
  // The owner's user id stands for the clinic: all records of a meeting belong to it, whoever took
  // part. The room is what differs between the four meetings of the setup.
  const of = { ownerId: clinicId, roomId }
  const startedAt = new Date().toISOString()
  // The name also serves as session id, so that a test can find the records of one meeting again,
  // for example with `{ sessionId: 'Pia' }`.
  const meeting = { ...of, name, eventId, sessionId: name, roomName: '', startedAt }
  const { id } = records.of(RECORDINGS).create({
    ...meeting,
    sid: name,
    sessionGroupId: name,
    status: 'completed',
    participants: [{ name }],
    folderId: null,
    shareToken: `link-to-${name}`,
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: 'completed',
  })
  // Changes only the type, not the object. It lets the records below leave out fields that their
  // kinds require but these tests don't need.
  const stored = <Kind extends object>(fields: object) => fields as Kind
  // The later `startedAt: 1` replaces the ISO string from `meeting`, because a saved session takes
  // a number here and a recording a string.
  records.of(SAVED_SESSIONS).create(stored({ ...meeting, startedAt: 1, participants: [], isSaved: true }))
  records.of(CLIPS).create(stored({ ...of, recordingId: id, title: name, status: 'ready' }))
  records.of(LEADS).create(stored({ ...of, formData: { name } }))
  records.of(QUESTIONS).create(stored({ ...of, question: name }))
  // Unlike the records above, a vote names no room, only a session. All meetings vote in the same
  // poll, so its summary mixes visits with other sessions and has to be filtered by session.
  const vote = { ownerId: clinicId, sessionId: name, participantName: name, optionIndices: [0] }
  recordPollVote(platform, { id: pollId, type: 'poll', data: {} }, vote)
  // The id of the recording, since the tests that open, share or replay one need it. The other
  // records are found through lists or by name.
  return id
}

/**
 * One list for each kind of record that `leaveMeeting` makes, except for the votes: the path of
 * their summary contains `pollId`, which isn't known yet when this line runs. The paths lack
 * `/api`, which `silviaAs` puts in front.
 */
const LISTS = [
  '/recording/user/list?includeNotes=1',
  '/rooms/get-saved-session',
  '/entities/repurposed-clip',
  '/leads',
  '/entities/webinar-question',
]

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  const { records } = platform
  clinicId = records.of(USERS).find({ email: 'klara@example.com' })?.id ?? ''
  visitRoomId = records.of(ROOMS).find({ roomPermalink: 'riverside' })?.id ?? ''
  const ofOwner = { token: await platform.signIn('klara@example.com') }
  // Makes the rooms through the API as the owner, so that they get the types and links that the
  // platform itself would give them. Only the body is returned, so a refused request would show up
  // as a missing id.
  const make = async (kind: string, body: object) =>
    (await platform.call('POST', `/api/entities/${kind}`, { ...ofOwner, body })).body
  const talk = { title: 'Talk', session_type: 'webinar', scheduled_start: '2026-01-01T09:00:00Z' }
  const poll = { ownerId: clinicId, type: 'poll', name: 'How are you?' }
  // Must come before the first `leaveMeeting`, which records a vote in this poll, just as
  // `clinicId` must be known before any record is made.
  pollId = records.of(ELEMENTS).create(poll).id
  leaveMeeting('Pia', visitRoomId)
  // The answer for a planned webinar names its room in `roomId`, whereas the folder on the next
  // line is itself the room, so there `id` counts. Later tests find the two rooms by the names
  // 'Talk' and 'Quick Meeting'.
  leaveMeeting('Talk', (await make('scheduled-meeting', talk)).roomId)
  leaveMeeting('Quick', (await make('event-folder', { name: 'Quick Meeting', session_type: 'meeting' })).id)
  // No room has this id, so nothing tells any more whether the meeting was a visit. The table
  // below expects such records to be shown to the doctor alone.
  leaveMeeting('Former', 'room-that-was-deleted')
})
afterAll(() => platform.stop())

/** Gives a colleague of the clinic another place there, and signs them in. */
async function silviaAs(place: Partial<TeamMember>) {
  const members = platform.records.of(TEAM_MEMBERS)
  // Changes just the fields in `place`. A role from an earlier test would therefore stay, which is
  // why the tests write `telehealthRole: undefined` instead of leaving it out.
  members.update(members.find({ email: 'silvia@example.com' })?.id ?? '', place)
  const token = await platform.signIn('silvia@example.com')
  // The function keeps the token, not the place. After another call of `silviaAs`, functions from
  // earlier calls act with the new place too, and some tests below use this to change the role and
  // go on with the same `ask`.
  return (path: string, method = 'GET', body?: object) =>
    platform.call(method, `/api${path}`, { token, body })
}

/**
 * Access to all rooms, so that a refusal in these tests comes from the missing role of a doctor
 * and not from a room that the colleague can't enter.
 */
const ADMIN = { role: 'admin', allRooms: true } as const

it.each([
  ['a doctor who is an admin', { ...ADMIN, telehealthRole: 'clinician' }, ['Pia', 'Talk', 'Quick', 'Former']],
  ['an admin', { ...ADMIN, telehealthRole: undefined }, ['Talk']],
  ['an admin of the sales team', { ...ADMIN, telehealthRole: 'sales' }, ['Talk']],
] as const)('shows %s only those past visits that they may see', async (_, place, seen) => {
  const ask = await silviaAs(place)
  for (const path of [...LISTS, `/polls/${pollId}/results-summary`]) {
    // Searches the whole answer as text, since each list has its own shape. The quotes around the
    // name make it match a complete value: 'Quick' is found as `"Quick"`, but not in `"Quick
    // Meeting"`.
    const listed = JSON.stringify((await ask(path)).body)
    // The path stands first on both sides, so that a failure tells which list showed too much or
    // too little.
    expect([
      path,
      ...['Pia', 'Talk', 'Quick', 'Former'].filter((name) => listed.includes(`"${name}"`)),
    ]).toEqual([path, ...seen])
  }
  // Derived from the table: the doctor's row has four names, the other two rows have one. A new
  // row for someone without the role who may see two names would break this.
  const isDoctor = seen.length > 1
  const visit = platform.records.of(RECORDINGS).find({ sessionId: 'Pia' })?.id ?? ''
  // A refused recording answers 404 and not 403, so that the answer doesn't reveal that it exists.
  // The link is asked for with the colleague's token as well.
  for (const path of [
    `/recording/${visit}`,
    `/recording/${visit}/transcript`,
    '/recording/share/link-to-Pia',
  ])
    expect((await ask(path)).status).toBe(isDoctor ? 200 : 404)
  // With an API key, one can read who comes to which room.
  expect((await ask('/api-keys')).status).toBe(isDoctor ? 200 : 403)
  // A form's webhook tells the same, under whichever name its settings are sent.
  const webhook = { submitBehavior: { webhookUrl: `https://hooks.example.com/${randomUUID()}` } }
  for (const form of [
    { type: 'lead_capture', data: webhook },
    { type: 'leadCapture', settings: webhook },
  ])
    expect((await ask('/entities/element', 'POST', form)).status).toBe(isDoctor ? 201 : 403)
  // On stage, `settings` count where `data` has no value. So emptying the data would bring back
  // this webhook.
  const hidden = { type: 'lead_capture', data: { submitBehavior: {} }, settings: webhook }
  const { id } = (await ask('/entities/element', 'POST', hidden)).body
  expect((await ask(`/entities/element/${id}`, 'PUT', { data: {} })).status).toBe(isDoctor ? 200 : 403)
})

it('opens what was said in a clinic’s quick meetings to no receptionist who calls their room a webinar', async () => {
  const roomId = platform.records.of(ROOMS).find({ name: 'Quick Meeting' })?.id ?? ''
  const ask = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const rename = (body: object) => ask(`/rooms/${roomId}`, 'POST', body)
  // The type of a room decides whether its past meetings count as visits, so changing it would
  // open all of them at once.
  expect((await rename({ roomType: 'webinar' })).status).toBe(403)
  const plan = { title: 'Talk again', session_type: 'webinar', scheduled_start: '2026-01-01T09:00:00Z' }
  // The second way to the same goal: planning a webinar in the room, with the room given under
  // both names that a request can use. Its status isn't checked, because what counts is that the
  // list afterwards still hides the meeting.
  await ask('/entities/scheduled-meeting', 'POST', { ...plan, room_id: roomId, ownRoomId: roomId })
  expect(JSON.stringify((await ask('/recording/user/list')).body)).not.toContain('Quick')
  // The receptionist may still change other settings.
  expect((await rename({ roomType: 'meeting', description: 'For the team' })).status).toBe(200)
})

it('shows a receptionist a doctor’s quick meeting only once everybody there sees them', async () => {
  const room = platform.records.of(ROOMS).find({ name: 'Quick Meeting' })?.id ?? ''
  // Called for the change of place alone. The pages below sign in for themselves.
  await silviaAs({ ...ADMIN, telehealthRole: undefined })
  // `Promise.all` keeps the order of the names, so the first page is the doctor's and the second
  // the receptionist's.
  const [klara, silvia] = await Promise.all(
    ['klara', 'silvia'].map(
      async (name) =>
        new TestPage(platform, name, { room, token: await platform.signIn(`${name}@example.com`) }),
    ),
  )
  await klara!.enter()
  const readQuestions = async (headers = {}) => {
    const path = `/api/entities/webinar-question/session?folderId=${room}`
    return (await platform.call('GET', path, { token: silvia!.settings.token, headers })).status
  }
  // Tries to act as host of the waiting room and reports whether no refusal came. It looks at all
  // refusals that the page has heard, so an old one counts too.
  const readWaiting = async () => {
    silvia!.tell('host-join', { hostId: silvia!.participantId, authToken: silvia!.settings.token })
    const refused = await silvia!.all('waiting-room-access-denied')
    return refused.length === 0
  }
  // At the door and connected, but not in the meeting: nobody there sees the receptionist yet.
  // Until `enter` below, each way to read along has to fail, even with the grant from the door.
  await silvia!.askDoor()
  await silvia!.connect()
  expect([(await silvia!.snapshot()).status, await readQuestions()]).toEqual([403, 403])
  expect(await readQuestions({ 'X-Halvo-Admission': silvia!.grant })).toBe(403)
  expect(await readWaiting()).toBe(false)
  // In the Viewer, they would hear a patient who doesn't know of them.
  const { token } = silvia!.settings
  const seat = { viewerSessionId: silvia!.participantId, name: 'Silvia' }
  const admission = await platform.call('POST', `/api/webinar-viewer/${room}/admit`, { token, body: seat })
  expect(admission.body).toMatchObject({ admitted: false })
  // The same seat through the live connection instead of the API, this time with the grant. A
  // grant for the door of the room must not open the Viewer.
  const byGrant = { ...seat, admissionGrant: silvia!.grant, authToken: token }
  expect(await silvia!.ask('meeting-state:viewer-join', byGrant)).toMatchObject({ reason: 'door_changed' })
  silvia!.close()
  // Now the receptionist appears among the people in the meeting, and the same snapshot that gave
  // 403 gives 200.
  await silvia!.enter()
  expect((await silvia!.snapshot()).status).toBe(200)
  // Forgets the refusal from the first `readWaiting`. Otherwise the second call would find it
  // again and return false.
  silvia!.heard = []
  expect(await readWaiting()).toBe(true)
  for (const page of [klara!, silvia!]) page.close()
})

it('lets no receptionist watch a doctor’s appointment, also if people register for it', async () => {
  const room = platform.records.of(ROOMS).find({ name: 'Quick Meeting' })?.id ?? ''
  const ask = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const token = await platform.signIn('klara@example.com')
  const plan = { title: 'Check-up', session_type: 'meeting', room_id: room, scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const join = { scheduledMeetingId: id }
  // The page names the appointment when it joins, so that the live meeting belongs to it and the
  // change to registration below concerns a visit that is going on.
  const klara = await new TestPage(platform, 'Klara', { room, token, join }).enter()
  const body = { require_registration: true }
  const path = `/entities/scheduled-meeting/${id}`
  // Registration would turn the visit into something to watch. The receptionist may not switch it
  // on, and after the owner has done so, the Viewer still doesn't admit them.
  expect((await ask(path, 'PUT', body)).status).toBe(403)
  expect((await platform.call('PUT', `/api${path}`, { token, body })).status).toBe(200)
  const seat = { viewerSessionId: 'watching', name: 'Silvia' }
  expect((await ask(`/webinar-viewer/${room}/admit`, 'POST', seat)).body).toMatchObject({ admitted: false })
  // The next tests meet in this same room, so the meeting is ended and the appointment deleted
  // before the page closes.
  await klara.ask('meeting-state:end')
  await platform.call('DELETE', `/api/entities/scheduled-meeting/${id}`, { token })
  klara.close()
})

it('shows a receptionist who comes into a doctor’s quick meeting nothing that was written before', async () => {
  const room = platform.records.of(ROOMS).find({ name: 'Quick Meeting' })?.id ?? ''
  await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const token = await platform.signIn('klara@example.com')
  const klara = await new TestPage(platform, 'Klara', { room, token }).enter()
  // Leaves the same words in the chat and among the questions, as these are stored and read in
  // different ways. Both have to be cut off at the moment when the receptionist enters.
  const write = async (words: string) => {
    await klara.ask('meeting-state:chat-message', { message: { id: words, message: words }, delivery: {} })
    const question = { folderId: room, question: words, askerName: 'Klara' }
    await platform.call('POST', '/api/entities/webinar-question', { token, body: question })
  }
  await write('For the patient')
  const desk = { room, token: await platform.signIn('silvia@example.com') }
  const silvia = await new TestPage(platform, 'Silvia', desk).enter()
  await write('For both')
  const { chatMessages } = (await silvia.snapshot()).body.snapshot
  const path = `/api/entities/webinar-question/session?folderId=${room}`
  // Here the grant comes from a real entry, and the questions open with it. In the test above, the
  // grant from the door alone gave 403.
  const headers = { 'X-Halvo-Admission': silvia.grant ?? '' }
  const { questions } = (await platform.call('GET', path, { token: desk.token, headers })).body
  // `toMatchObject` ignores further fields of a message but compares the length of arrays. 'For
  // the patient' would make a list two entries long and fail.
  expect([chatMessages, questions]).toMatchObject([[{ message: 'For both' }], [{ question: 'For both' }]])
  for (const page of [klara, silvia]) page.close()
})

it('shows a receptionist nothing that a doctor has shown to a patient who has left', async () => {
  const room = platform.records.of(ROOMS).find({ name: 'Quick Meeting' })?.id ?? ''
  await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const [token, ofDesk] = await Promise.all(
    ['klara', 'silvia'].map((name) => platform.signIn(`${name}@example.com`)),
  )
  const klara = await new TestPage(platform, 'Klara', { room, token }).enter()
  // The patients come without a token. With the waiting room switched off, they can enter without
  // the doctor letting them in one by one.
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const pia = await new TestPage(platform, 'Pia', { room }).enter()
  const show = (id: string, type: string) =>
    klara.ask('meeting-state:element-add', { element: { id, type, data: {} }, stageScope: '' })
  for (const type of ['image', 'contract']) await show(`Pia’s ${type}`, type)
  // The patient has to be gone before the receptionist enters, since the test is about things left
  // on the stage for someone who is no longer there.
  await pia.ask('meeting-state:leave', { leftOnPurpose: true })
  const silvia = await new TestPage(platform, 'Silvia', { room, token: ofDesk }).enter()
  const seenBy = async (page: TestPage) =>
    (await page.snapshot()).body.snapshot.activeElements.map(({ id }: { id: string }) => id)
  expect(await seenBy(silvia)).toEqual([])
  // What the two look at is not for the next patient either.
  await klara.ask('meeting-state:annotation-start', { stroke: { id: 'rash', points: [{ x: 0, y: 0 }] } })
  // Another patient, while doctor and receptionist are still in the meeting: the rule holds for
  // every newcomer, not just for colleagues.
  const peter = await new TestPage(platform, 'Peter', { room }).enter()
  expect((await peter.snapshot()).body.snapshot.annotation.strokes).toEqual([])
  await klara.ask('meeting-state:end')
  for (const page of [klara, pia, silvia, peter]) page.close()
})

it("tells a receptionist nothing about a patient's proposal for a contract in an earlier meeting", async () => {
  await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const room = platform.records.of(ROOMS).find({ name: 'Quick Meeting' })?.id ?? ''
  const token = await platform.signIn('klara@example.com')
  const contract = { type: 'contract', name: 'Treatment', data: { content: 'Terms', allow_proposals: true } }
  const made = await platform.call('POST', '/api/entities/element', { token, body: contract })
  const element = { ...contract, id: made.body.id }
  const readBy = async (page: TestPage) =>
    (await page.ask('meeting-state:contract-proposals', {})).proposals.map(
      ({ message }: { message: string }) => message,
    )
  // Holds one whole meeting in which the patient makes a proposal, and returns what the doctor and
  // the receptionist then read. Both meetings use the same contract and room, so only the meeting
  // tells the proposals apart.
  const meet = async (message: string) => {
    const klara = await new TestPage(platform, 'Klara', { room, token }).enter()
    await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
    const pia = await new TestPage(platform, 'Pia', { room }).enter()
    await klara.ask('meeting-state:element-add', { element, stageScope: '' })
    // The message doubles as `requestId`, so the proposals of the two meetings have different ids
    // and the second isn't taken for a repetition of the first.
    const proposal = { contractId: element.id, message, requestId: message }
    expect(await pia.ask('meeting-state:contract-proposal', proposal)).toEqual({ ok: true })
    const ofSilvia = { room, token: await platform.signIn('silvia@example.com') }
    const silvia = await new TestPage(platform, 'Silvia', ofSilvia).enter()
    const read = [await readBy(klara), await readBy(silvia)]
    klara.tell('meeting-state:end')
    // Waits until the end has reached the other page. If the pages closed earlier, the next call
    // could still join the old meeting, and its proposals would rightly be shown.
    await silvia.next('meeting-state:ended')
    for (const page of [klara, pia, silvia]) page.close()
    return read
  }
  await meet('Nothing on my illness')
  // The doctor reads the proposals of both meetings, the newest first. The receptionist was
  // present at both but reads only that of the current one.
  expect(await meet('Two weeks more')).toEqual([
    ['Two weeks more', 'Nothing on my illness'],
    ['Two weeks more'],
  ])
})

it("keeps the address of a patient who has signed when a receptionist, who can't see it, changes a setting", async () => {
  const signature = { party: 'participant', user_name: 'Pia', signature_type: 'typed', signature_data: 'Pia' }
  const signed = { content: 'Terms', participant_email: 'pia@example.com', signatures: [signature] }
  const elements = platform.records.of(ELEMENTS)
  const stored = { ownerId: clinicId, roomId: visitRoomId, type: 'contract', name: 'Treatment', data: signed }
  const { id } = elements.create(stored)
  const path = `/entities/element/${id}`
  const asReceptionist = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const { data } = (await asReceptionist(path)).body
  expect(JSON.stringify(data)).not.toContain('pia@')
  // What a settings page sends back after such a reading: the address is empty because it was
  // hidden, not because someone deleted it.
  const change = { data: { ...data, participant_email: '', allow_proposals: true } }
  expect((await asReceptionist(path, 'PUT', change)).status).toBe(200)
  // Checks the stored record instead of an answer, as the answer to the receptionist leaves the
  // address out. The signatures must survive the change too.
  expect(elements.need(id).data).toMatchObject({ ...signed, allow_proposals: true })

  const asDoctor = await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
  // The same empty address, but from someone who was shown the real one. Here it is a deliberate
  // deletion and has to be stored.
  await asDoctor(path, 'PUT', { data: { ...(await asDoctor(path)).body.data, participant_email: '' } })
  expect(elements.need(id).data?.participant_email, 'who sees it may take it away').toBe('')
})

it('lets a receptionist copy the form that a doctor has connected to a webhook', async () => {
  const data = { submitBehavior: { webhookUrl: 'https://hooks.example.com/of-a-doctor' } }
  const copy = { type: 'lead_capture', name: 'Before your visit', data }
  const asDoctor = await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
  // Has to come first: it makes the address one that a doctor has connected. Sent by the
  // receptionist alone, a form with a new webhook gets 403, as the first test shows.
  await asDoctor('/entities/element', 'POST', copy)
  const asReceptionist = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  expect((await asReceptionist('/entities/element', 'POST', copy)).status).toBe(201)
})

it('shows colleagues with some rooms nothing of visits there, unless they are doctors', async () => {
  // The room for visits is the only one given, so the empty lists below show that access to a room
  // isn't enough to see its visits.
  const place = { allRooms: false, roomIds: [visitRoomId], telehealthRole: undefined }
  const asCoHost = await silviaAs({ ...place, role: 'cohost' })
  expect((await asCoHost('/leads')).body).toEqual([])
  expect((await asCoHost('/entities/webinar-question')).body).toEqual([])
  const asAdmin = await silviaAs({ ...place, role: 'admin' })
  expect((await asAdmin('/recording/user/list')).body.recordings).toEqual([])
  const asDoctor = await silviaAs({ ...place, role: 'admin', telehealthRole: 'clinician' })
  // `toMatchObject` also demands that there is exactly one recording. That holds as long as this
  // test runs before those that leave more recordings in the room for visits.
  expect((await asDoctor('/recording/user/list')).body.recordings).toMatchObject([{ name: 'Pia' }])
})

it('gives a visit’s recording to no co-host or registrant, even if the appointment moves to another room afterwards', async () => {
  const ask = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const plan = { title: 'Check-up', room_id: visitRoomId, scheduled_start: '2026-01-01T09:00:00Z' }
  const { id } = (await ask('/entities/scheduled-meeting', 'POST', plan)).body
  // Recorded while the appointment is still in the room for visits. The recording keeps this room
  // when the appointment moves, and its own room has to decide.
  const recordingId = leaveMeeting('Paul', visitRoomId, id)
  const room_id = platform.records.of(ROOMS).find({ name: 'Talk' })?.id
  const email = 'silvia@example.com'
  // Moves the appointment to the webinar room and makes the colleague a co-host in a single
  // request. The receptionist is refused, and the owner then sends the same body.
  const body = { room_id, co_host_emails: [email], session_type: 'webinar' }
  expect((await ask(`/entities/scheduled-meeting/${id}`, 'PUT', body)).status).toBe(403)
  const token = await platform.signIn('klara@example.com')
  await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token, body })
  // Proves that the role of co-host was stored. Without this, the 404 below could simply mean that
  // the colleague never became one.
  expect(platform.records.of(WEBINAR_ROLES).count({ sessionId: id })).toBe(1)
  expect((await ask(`/recording/${recordingId}`)).status).toBe(404)
  expect(JSON.stringify((await ask('/recording/user/list')).body)).not.toContain('Paul')

  await ask(`/rooms/webinars/${id}/registrants`, 'POST', { email, firstName: 'Silvia' })
  // Sets the given recording as the replay of the ended session and asks for it with just the
  // email address of the registrant, without a token.
  const watch = async (replayRecordingId: string) => {
    const ended = { status: 'completed', currentStatus: 'ended', replayStatus: 'ready', replayRecordingId }
    sessionsIn(platform).update(id, ended)
    const door = await platform.call('POST', '/api/auth/verify-replay-access', {
      body: { meetingId: id, email },
    })
    return door.body
  }
  // The registration is accepted, but no recording comes with it. The next line changes only the
  // recording, to one made in the webinar room, and gets it: so the room of the recording makes
  // the difference, not the registration.
  expect(await watch(recordingId)).toEqual({ success: true })
  expect(await watch(leaveMeeting('Seminar', room_id ?? '', id))).toHaveProperty('recording')
})

it('shows by the link of a patient’s recording no other patient whom the doctor has seen on the same page', async () => {
  const { records } = platform
  const talkRoomId = records.of(ROOMS).find({ name: 'Talk' })?.id ?? ''
  const share = { ...NOT_SHARED, isPublic: true }
  const file = { key: 'video', size: 1 } as StoredRecording['file']
  // `leaveMeeting` gives each recording a session of its own. This overwrites it, so that several
  // recordings form one sitting, while each keeps its link `link-to-` plus its name.
  const record = (name: string, roomId: string, sessionId: string) => {
    const onSamePage = { share, sessionGroupId: sessionId, sessionId, file }
    return records.of(RECORDINGS).update(leaveMeeting(name, roomId), onSamePage)
  }
  record('Ann', visitRoomId, 'Ann')
  // Both patients now have the session 'Ann', as if the doctor had stayed on the page between two
  // visits. The two parts of the talk share a session as well, as the counterexample.
  const { id: other } = record('Bert', visitRoomId, 'Ann')
  for (const name of ['Before lunch', 'After lunch']) record(name, talkRoomId, 'Before lunch')
  const open = async (path: string) =>
    (await platform.call('GET', `/api/recording/share/link-to-${path}`)).body
  const partsOf = async (name: string) =>
    (await open(name)).allParts.map((part: { name: string }) => part.name)
  expect(await partsOf('Ann')).toEqual(['Ann'])
  expect(await partsOf('Before%20lunch')).toEqual(['Before lunch', 'After lunch'])
  // The link of one patient together with the id of the other's recording must not open that
  // recording.
  expect(await open(`Ann?recordingId=${other}`)).not.toHaveProperty('recording')

  // The history must not take the first patient's link for that of the whole sitting either.
  const token = await platform.signIn('klara@example.com')
  const linkIn = async (sessionId: string) => {
    const path = `/api/rooms/get-saved-session-by-id/${encodeURIComponent(sessionId)}`
    const { recordings, shareToken } = (await platform.call('GET', path, { token })).body.data
    return [recordings.length, shareToken]
  }
  // Both sittings list two recordings for the owner. Only the talk has a link for the whole,
  // because its parts may be shown together.
  expect([await linkIn('Ann'), await linkIn('Before lunch')]).toEqual([
    [2, undefined],
    [2, 'link-to-Before lunch'],
  ])
  // Only one of the patients has agreed to be recorded.
  const sitting = records.of(SAVED_SESSIONS).find({ sessionId: 'Ann' })!
  const participants = ['Ann', 'Bert'].map((name) => ({ name, email: '', uid: name }))
  records.of(SAVED_SESSIONS).update(sitting.id, { participants })
  // Without its file, the second recording drops out of the list, and the count falls from 2 to 1.
  // The sitting still had two patients, so even a single recording must not bring the link back.
  records.of(RECORDINGS).update(other, { file: undefined })
  expect(await linkIn('Ann')).toEqual([1, undefined])
})

it('lets no colleague hold an appointment outside of the rooms for visits unless they are a doctor', async () => {
  const ask = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const of = (...emails: string[]) => ({ invitees: emails.map((email) => ({ email })) })
  // Invites someone from outside the team by default. `plan` spreads its own fields last, so a
  // call can replace these invitees, as the staff meeting below does.
  const at = { title: 'Check-up', scheduled_start: new Date().toISOString(), ...of('pia@home.example') }
  const plan = (fields: object) => ask('/entities/scheduled-meeting', 'POST', { ...at, ...fields })
  const change = async (id: string, changes: object) =>
    (await ask(`/entities/scheduled-meeting/${id}`, 'PUT', changes)).status
  const talk = (await plan({ session_type: 'webinar' })).body
  const visit = (await plan({ room_id: visitRoomId })).body
  const room_id = talk.roomId
  // Five ways to get a visit into a room that isn't meant for it: moving it, moving it as a
  // webinar, turning a webinar into a meeting, and planning a new one there with or without the
  // type 'call'. Each is awaited in turn, and as all are refused, `visit` and `talk` stay as they
  // were.
  const tries = [
    await change(visit.id, { room_id }),
    await change(visit.id, { room_id, session_type: 'webinar' }),
    await change(talk.id, { session_type: 'meeting' }),
    (await plan({ room_id })).status,
    (await plan({ room_id, session_type: 'call' })).status,
  ]
  expect(tries).toEqual([403, 403, 403, 403, 403])
  // Changes that touch neither room, type nor invitees still pass for both, so the refusals above
  // concern the change and not the appointment.
  expect([await change(visit.id, { title: 'Later' }), await change(talk.id, { title: 'Our day' })]).toEqual([
    200, 200,
  ])
  // The team may meet in any room, but nobody may add a patient to such a meeting.
  const staffMeeting = await plan({ room_id, ...of('dorian@example.com', 'klara@example.com') })
  expect([staffMeeting.status, await change(staffMeeting.body.id, of('pia@home.example'))]).toEqual([
    201, 403,
  ])
  // A class is for everybody who registers.
  const yoga = { name: 'Yoga', event_type: 'meeting', status: 'scheduled', require_registration: true }
  expect(
    (await ask('/entities/event', 'POST', { ...yoga, date_time_start: at.scheduled_start })).status,
  ).toBe(201)

  const asDoctor = await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
  // The very move that was the first of the refused tries, now with the role of a doctor.
  expect((await asDoctor(`/entities/scheduled-meeting/${visit.id}`, 'PUT', { room_id })).status).toBe(200)
})

it('opens records of earlier versions with an unknown maker only after a doctor or the owner has confirmed them', async () => {
  const { records } = platform
  const clips = records.of(CLIPS).list()
  const shareClip = (title: string) => {
    const clipId = clips.find((clip) => clip.title === title)?.id ?? ''
    const link = { clipId, shareToken: `clip-of-${title}`, permissionType: 'public', isActive: true } as const
    const open = { expiresAt: null, maxViews: null, viewCount: 0, allowDownload: true, requireEmail: false }
    // Written straight into the records and without `createdBy`, as the API would note who made
    // the link.
    return records.of(CLIP_LINKS).create({ ownerId: clinicId, ...link, ...open, sharedToPlatforms: [] }).id
  }
  const linkId = shareClip('Pia')
  shareClip('Talk')
  const look = async (title: string) =>
    (await platform.call('GET', `/api/shared-clips/clip-of-${title}`)).status
  const ask = await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
  const plan = { title: 'Check-up', room_id: visitRoomId, scheduled_start: new Date().toISOString() }
  const hook = { url: 'https://hooks.example.com/', events: ['meeting.scheduled'] }
  const hookId = (await ask('/webhooks', 'POST', hook)).body.data.id
  // Takes the maker away from a webhook that was made the normal way, so that it looks like a
  // record from before makers were noted.
  records.of(WEBHOOKS).update(hookId, { createdBy: undefined })
  // Plans an appointment, which is the event that the webhook listens to, and counts what has
  // arrived at its address so far.
  const countDeliveries = async () => {
    await ask('/entities/scheduled-meeting', 'POST', plan)
    return (await readMessages(platform, 'hooks.example.com')).length
  }

  // Both links lack a maker, but only the one to a clip of a visit rests. The clip of the webinar
  // stays open.
  expect([await look('Pia'), await look('Talk')]).toEqual([404, 200])
  tellOfRestingConnections(platform)
  const notices = records
    .of(entityKind('notification'))
    .list({ ownerId: clinicId, type: 'integration_paused' })
  // One notice for each kind of connection, not for each link or webhook.
  expect(notices.map(({ title }) => title)).toEqual(['Webhooks are paused', 'Links to clips are closed'])
  expect((await ask('/webhooks')).body.data).toMatchObject([
    { enabled: false, disabled_reason: 'unconfirmed' },
  ])
  expect(await countDeliveries()).toBe(0)

  const asAdmin = await silviaAs({ ...ADMIN, telehealthRole: undefined })
  expect((await asAdmin(`/entities/shared-clip/${linkId}`, 'PUT', { is_active: true })).status).toBe(404)
  expect((await asAdmin(`/webhooks/${hookId}`, 'PATCH', { enabled: true })).status).toBe(403)

  // Gives the role back. `ask` from above works as a doctor again with its old token.
  await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
  await ask(`/entities/shared-clip/${linkId}`, 'PUT', { is_active: true })
  await ask(`/webhooks/${hookId}`, 'PATCH', { enabled: true })
  expect(await look('Pia')).toBe(200)
  // Only triggers the event. The delivery may arrive after the answer to the request, so the next
  // line waits for it instead of using the count.
  await countDeliveries()
  await vi.waitFor(async () => expect(await readMessages(platform, 'hooks.example.com')).not.toEqual([]))
})

it('pauses a webhook of the owner whose address was set by a former doctor', async () => {
  const token = await platform.signIn('klara@example.com')
  const hook = { url: 'https://hooks.example.com/owner', events: ['participant.joined'] }
  const made = await platform.call('POST', '/api/webhooks', { token, body: hook })
  const path = `/webhooks/${made.body.data.id}`
  const ask = await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
  // The owner made the webhook, but from here on its address is the one that the colleague has
  // set. So the right to keep it running depends on the colleague's role too.
  await ask(`${path}/reconnect`, 'POST', { ...hook, url: 'https://hooks.example.com/silvia' })
  // Shows that it really ran while the colleague was a doctor, so that the pause below comes from
  // the loss of the role.
  expect((await ask(path, 'PATCH', { enabled: true })).body.data.enabled).toBe(true)
  await silviaAs({ ...ADMIN, telehealthRole: undefined })
  const { body } = await platform.call('GET', '/api/webhooks', { token })
  // Takes the last webhook, since the list also holds the one from the test before.
  expect(body.data.at(-1)).toMatchObject({ enabled: false, disabled_reason: 'unconfirmed' })
})

it.each([
  ['ghl', 'GoHighLevel', CRM_LINKS, { apiKey: `pit-${randomUUID()}`, locationId: 'clinic' }],
  ['quenta', 'Quenta', QUENTA_LINKS, { apiToken: `qnt_pat_${'a'.repeat(32)}` }],
] as const)(
  'pauses %s of an unknown maker until a doctor or the owner resumes it',
  async (service, name, kind, keys) => {
    // The two kinds store different fields. Only `createdBy` matters here, so the type is narrowed
    // to it.
    const links = platform.records.of<{ createdBy?: string }>(kind)
    const ask = await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
    const isConnected = async () => (await ask(`/integrations/${service}/status`)).body.connected
    await ask(`/integrations/${service}/connect`, 'POST', keys)
    expect(await isConnected()).toBe(true)
    links.update(links.find({ ownerId: clinicId })?.id ?? '', { createdBy: undefined })
    expect(await isConnected()).toBe(false)
    // Each start of the platform calls this, but only the first call may tell the owner.
    tellOfRestingConnections(platform)
    tellOfRestingConnections(platform)
    const told = { ownerId: clinicId, type: 'integration_paused', title: `${name} is paused` }
    expect(platform.records.of(entityKind('notification')).list(told)).toHaveLength(1)
    // Tells a paused connection from one that was never made: both answer `connected: false`.
    expect((await ask(`/integrations/${service}/status`)).body.isPaused).toBe(true)
    const asAdmin = await silviaAs({ ...ADMIN, telehealthRole: undefined })
    expect((await asAdmin(`/integrations/${service}/resume`, 'POST', {})).status).toBe(403)
    // The connection goes on with the keys that it had.
    await silviaAs({ ...ADMIN, telehealthRole: 'clinician' })
    // An empty body: resuming asks for no keys. `ask` acts as a doctor again after the line above.
    await ask(`/integrations/${service}/resume`, 'POST', {})
    expect(await isConnected()).toBe(true)
  },
)
