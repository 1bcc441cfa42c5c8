/*
 * Plants one patient's name through every channel of a running visit, then repeats the same walk
 * over routes and events under one identity after another and expects empty lists. The doctor's
 * own walk comes first and must find many places, because only then do the empty lists of the
 * others prove anything. `openVisit` yields the helpers that the later steps share, and
 * `test.platform` holds the records they all read and write. Order matters: listeners connect
 * before the visit opens, the first patient leaves before the next one enters, and the walks after
 * the end reuse the same session id.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, type TeamMember, USERS } from '../accounts/users/users'
import { OFFERS } from '../commerce/orders/offeredCheckouts'
import { saveTestTemplate } from '../contracts/testing/sendTestContract'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, TestPage } from '../live/TestPage'
import { readMessages } from '../testMailbox'
import { CLIP_LINKS, CLIPS } from '../workspace/clips/clipRecords'
import { ELEMENTS } from '../workspace/elements/libraryRecords'
import { CLIENT_MEMBERS } from '../workspace/members/clientMembers'
import { NOT_SHARED, RECORDINGS } from '../workspace/recordings/recordingRecords'
import { addWords } from '../workspace/recordings/words/recordingWords'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { type Asker, askEveryChange, askEveryEvent, askEveryRoute, isWordIn } from './askEverything'

/**
 * A patient with a unique name leaves it in every possible place of a visit. Then everybody who
 * isn't a doctor of the clinic asks every route and listens to every notice.
 * New routes are tested automatically. New things that a patient can leave must be added to
 * `leaveEverything`.
 */
const NAME = 'Quandahl'
/**
 * The word that the walks search for, which is `NAME` in lower case. Change both together, along
 * with the customer's address in `leaveEverything`; otherwise the doctor's walk would find too
 * little and fail its minimum.
 */
const WORD = 'quandahl'
const ROOM = 'riverside'
/**
 * `leaveEverything` sets this address as the one that handoff requests are mailed to, and
 * `callSpecialist` later reads the claim link from its mailbox.
 */
const DESK = 'specialists@example.com'
const test = startLiveTest()

const isNamedIn = (answer: unknown) => isWordIn(WORD, answer)

/**
 * Signs the doctor in, enters the room and prepares a second connection that admits people. The
 * returned closures share the token, the session id and the invite, so they all belong to this one
 * visit.
 */
async function openVisit() {
  const { platform } = test
  const token = await platform.signIn('klara@example.com')
  // Hands back only the body and drops the status. A refused call therefore shows up later, when a
  // field of its answer turns out to be missing.
  const ask = async (method: string, path: string, body?: object): Promise<Any> =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  // By the link of the first patient's appointment, whose title names them.
  const join = { sessionName: `Check-up ${NAME}` }
  const doctor = await test.page('Klara', { room: ROOM, token, join }).enter()
  // The session id can only be read after entering. The invite, the handoff requests, the
  // recordings and the walks are all tied to it.
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  const { invite } = await ask('POST', `/telehealth/visits/${ROOM}/invite`, { sessionId })
  const lobby = await test.page('Lobby', { room: ROOM }).connect()
  // The lobby speaks for the doctor, with the doctor's participant id and token. Waiting for the
  // update makes sure the server has answered this before anybody asks to be admitted.
  lobby.tell('host-join', { hostId: doctor.participantId, authToken: token })
  await lobby.next('waiting-room-update')
  /** Lets somebody through the waiting room into the visit, with an invite or as a specialist. */
  const letIn = async (name: string, doorHeaders: Record<string, string>, proof: object) => {
    const door = { registrationDevice: `browser of ${name}` }
    // The same random id goes into the page and into `odId`, so the admission below reaches
    // exactly this page.
    const participantId = `guest-${randomUUID()}`
    const join = { ...proof, ...door }
    const guest = await test.page(name, { room: ROOM, participantId, door, doorHeaders, join }).connect()
    // The guest and the lobby use different connections, which promise no order between them.
    // Without waiting for the confirmation, the admission could arrive before the guest is waiting
    // at all.
    guest.tell('join-waiting-room', { odId: participantId, odName: name, ...join })
    await guest.next('waiting-room-join-complete')
    await lobby.ask('admit-participant', { odId: participantId })
    return guest.enter()
  }
  // The invite is sent twice, as a header at the door and as proof in the join. `callSpecialist`
  // does the same with its claim.
  const see = (name: string) => letIn(name, { 'X-Halvo-Visit-Invite': invite }, { visitInvite: invite })
  // The participant id doubles as the request id, so requests for two patients of the same session
  // stay distinct.
  const requestSpecialist = ({ participantId }: TestPage) =>
    ask('POST', `/telehealth/visits/${ROOM}/warm-handoff`, {
      patientParticipantId: participantId,
      patientSessionId: sessionId,
      patientChoiceIds: [participantId],
      requestId: participantId,
    })
  return { token, ask, doctor, sessionId, see, letIn, requestSpecialist }
}

/**
 * Derived from what `openVisit` returns, so a helper added there reaches the other functions
 * without a second declaration.
 */
type Visit = Awaited<ReturnType<typeof openVisit>>

/** What the recorder and the clip cutter would leave; both need a browser. */
function leaveRecording(sessionId: string, status: 'completed' | 'failed') {
  const { records } = test.platform
  const { id: roomId, ownerId } = records.of(ROOMS).find({ roomPermalink: ROOM })!
  // Recording and clip share these fields, which places both with the room's owner and in the
  // session of the visit.
  const of = { ownerId, roomId, sessionId, folderId: null }
  const recording = records.of(RECORDINGS).create({
    ...of,
    name: `Visit of ${NAME}`,
    roomName: '',
    eventId: null,
    startedAt: new Date().toISOString(),
    sid: sessionId,
    sessionGroupId: sessionId,
    status,
    participants: [{ name: NAME }],
    shareToken: randomUUID(),
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: 'completed',
  })
  // The name stands in the speaker as well as in the spoken text, so a route that hides only one
  // of them is still found.
  const line = { id: 'line', speakerName: NAME, text: `${NAME} has a rash`, startMs: 0, endMs: 900 }
  addWords(test.platform, recording, { segments: [line as Any] })
  const clip = records
    .of(CLIPS)
    .create({ ...of, recordingId: recording.id, title: NAME, status: 'ready' } as Any)
  // The clip gets an active public link although its recording is created as `NOT_SHARED`. The
  // later walks therefore also run against a clip that has a way out.
  const link = { ownerId, clipId: clip.id, shareToken: randomUUID(), isActive: true, sharedToPlatforms: [] }
  records.of(CLIP_LINKS).create({ ...link, permissionType: 'public', viewCount: 0 } as Any)
}

/**
 * First builds what a patient needs to act on (contract, poll, form, checkout, template), then
 * lets the patient use each of them and checks every result at the end. A new deposit belongs into
 * `left` and into that check.
 */
async function leaveEverything(
  { ask, doctor, token, sessionId, requestSpecialist }: Visit,
  patient: TestPage,
) {
  const { platform } = test
  const show = (element: Any) => doctor.ask('meeting-state:element-add', { element, stageScope: '' })
  // Stores the element through the API, then puts it on the stage with the data the server
  // returned rather than the data passed in. The stored element and the one on the stage share an
  // id, which votes and signatures refer to.
  const addElement = async (type: string, data: object) => {
    const element = await ask('POST', '/entities/element', { type, name: type, data })
    return { ...element, shown: await show({ id: element.id, type, name: type, data: element.data }) }
  }
  const contract = await addElement('contract', {
    content: 'Terms',
    signatures: { enabled: true },
    allow_proposals: true,
  })
  const poll = await addElement('poll', { question: 'How are you?', options: ['Well', 'Ill'] })
  await show({ id: 'form', type: 'lead_capture', name: 'Form', data: { design: { v: 2 } } })
  // The digest of the contract exists only in the data on the stage, so it is read back after the
  // contract was added. The signature has to quote it.
  const { elements } = await doctor.ask('meeting-state:stage-sync')
  const document_digest = elements.find(({ id }: Any) => id === contract.id).data._documentDigest
  const signature = { party: 'participant', signature_type: 'typed', signature_data: NAME, document_digest }
  const { data: product } = await ask('POST', '/commerce/products', { name: 'Fee', price: 30 })
  const { ownerId } = platform.records.of(ROOMS).find({ roomPermalink: ROOM })!
  // The order below names this line by its own id, `line`, and not by the product's id.
  const products = [{ id: 'line', product_id: product._id, name: 'Fee', price: 1 }]
  const data = { products, paymentMethods: [{ type: 'manual', enabled: true }] }
  const shop = platform.records.of(ELEMENTS).create({ ownerId, type: 'checkout', data })
  // Posts as the patient, without a token: only the admission grant from the door says who is
  // asking. Just the status comes back, since that is all the check at the end needs.
  const send = async (path: string, body: object) => {
    const headers = { 'X-Halvo-Admission': patient.grant ?? '' }
    return (await platform.call('POST', `/api${path}`, { headers, body })).status
  }
  const customer = { name: NAME, email: 'quandahl@example.org' }
  // The checkout is written straight into the records and never shown on the stage, so this offer
  // is written by hand too.
  platform.records.of(OFFERS).create({ elementId: shop.id, seenAt: Date.now() })
  const buy = { eventId: ROOM, elementId: shop.id, items: [{ id: 'line', quantity: 1 }], customer }
  const { template } = await saveTestTemplate({ origin: platform.origin, token })
  const { templateId, templateRevision } = template
  const terms = { templateId, templateRevision, roleId: 'client', expiresAt: null }
  const launch = { ...terms, sendOptions: { notifyHost: false }, roomId: ROOM, sessionId }
  const launched = await platform.call('POST', '/api/contracts-v1/live/launch', {
    token,
    headers: { 'X-Contract-Request-Key': randomUUID() },
    body: launch,
  })
  // Must come before the specialist is requested below, or the mail would not go to the mailbox
  // that `callSpecialist` reads.
  await ask('PUT', '/telehealth/handoff-email', { customEmail: DESK })
  const ofRoom = { odId: String(patient.uid), odName: NAME }
  // The values are awaited from top to bottom, so the deposits happen one after another. The
  // proposal is thus made before the same contract is signed.
  const left = {
    proposal: await patient.ask('meeting-state:contract-proposal', {
      contractId: contract.id,
      message: NAME,
      requestId: 'proposal',
    }),
    signature: await patient.ask('meeting-state:contract-signature', { contractId: contract.id, signature }),
    vote: await patient.ask('meeting-state:poll-vote', { elementId: poll.id, optionIndices: [0] }),
    message: await patient.ask('meeting-state:chat-message', {
      message: { id: 'm', message: NAME },
      delivery: {},
    }),
    note: await patient.ask('meeting-state:annotation-start', {
      stroke: { id: 'note', text: NAME, points: [{ x: 0, y: 0 }] },
    }),
    breakout: await doctor.ask('breakout:add-rooms', { rooms: [{ name: 'A', participants: [ofRoom] }] }),
    specialist: await requestSpecialist(patient),
    lead: await send('/leads/submit', {
      leadCaptureId: 'form',
      formData: customer,
      admissionGrant: patient.grant,
    }),
    speech: await patient.ask('meeting-state:transcript-segment', {
      sessionId,
      segment: { id: `${patient.uid}|s`, text: NAME, speakerUid: String(patient.uid), isFinal: true },
    }),
    hand: await patient.ask('meeting-state:hand-raise', {
      participantId: patient.participantId,
      name: NAME,
    }),
    feedback: await send('/meeting/submit-feedback', {
      roomId: ROOM,
      sessionId,
      meetingExperience: 5,
      name: NAME,
      feedback: NAME,
    }),
    question: await send('/entities/webinar-question', { folderId: ROOM, question: NAME, askerName: NAME }),
    order: await send('/commerce/public/create-manual-order', { ...buy, requestId: 'order' }),
    contract: launched.status,
  }
  // Leaves two recordings of the same session, one for each way a recording can end, each with its
  // own words, clip and link.
  leaveRecording(sessionId, 'failed')
  leaveRecording(sessionId, 'completed')
  // A deposit that was refused must fail here. Otherwise the later walks would pass simply because
  // there was nothing to find.
  expect(left).toMatchObject({
    signature: { ok: true },
    vote: { ok: true },
    message: { ok: true },
    note: { allowed: true },
    breakout: { success: true },
    specialist: { success: true },
    lead: 200,
    proposal: { ok: true },
    speech: { ok: true },
    hand: { ok: true },
    feedback: 200,
    question: 201,
    order: 200,
    contract: 200,
  })
}

/** A specialist from outside joins the present patient. */
async function callSpecialist({ letIn, requestSpecialist }: Visit, patient: TestPage) {
  // This request is for the patient who is present now, not for the one who left the name.
  await requestSpecialist(patient)
  const [mail] = await readMessages(test.platform, DESK)
  // Takes everything after `handoff/claim/` up to the next white space: a link ending in
  // `handoff/claim/abc123` gives `abc123`. Without a matching mail the token is undefined and the
  // claim below cannot succeed.
  const [, claimToken] = /handoff\/claim\/(\S+)/.exec(mail?.text ?? '') ?? []
  const body = { name: 'Sid', registrationDevice: 'browser of Sid' }
  const claims = `/api/telehealth/warm-handoff-claims/${claimToken}/claim`
  const { handoffId, claimSecret } = (await test.platform.call('POST', claims, { body })).body
  const warmHandoff = { handoffId, claimSecret }
  // The door gets the claim as `id.secret` in a header, the join gets it as an object. The device
  // name matches the one the claim was made with.
  return letIn('Sid', { 'X-Halvo-Warm-Handoff': `${handoffId}.${claimSecret}` }, { warmHandoff })
}

/** Asks every GET route for whatever names the patient, and returns those that tell of them. */
function walkAs(asker: Asker, sessionId: string): Promise<string[]> {
  const { platform } = test
  const { ownerId: clinicId } = platform.records.of(ROOMS).find({ roomPermalink: ROOM })!
  // Its agency knows the clinic as a client, and staff as a user.
  const client = platform.records.of(CLIENT_MEMBERS).find({ userId: clinicId ?? '' })!
  // The ids fill in routes that need more than a room or a session. The result lists the paths
  // whose answers contain the word, for example `/api/agency/handoff-history`; an empty list means
  // that nothing was told.
  return askEveryRoute(
    platform,
    WORD,
    { room: ROOM, sessionId, ids: [client.id, client.userId ?? ''] },
    asker,
  )
}

/**
 * Covers what the server sent unasked. The walks see only answers, so a notice that names the
 * patient would slip past them.
 */
const hearsOf = (page: TestPage) => page.everHeard.filter(({ notice }) => isNamedIn(notice))

// Goes through the states in which a name could get out: during the visit, with the next patient
// and a specialist in the room, after the end, and with an appointment planned. The ten minutes of
// timeout allow for a full walk per identity in most of these states.
it('tells nobody about a patient except the doctors of the clinic', { timeout: 600_000 }, async () => {
  const { platform } = test
  const { records } = platform
  const members = records.of(TEAM_MEMBERS)
  const { id: roomId, ownerId: clinicId } = records.of(ROOMS).find({ roomPermalink: ROOM })!
  const colleague = members.find({ email: 'silvia@example.com' })!
  // Changes the colleague's place while her token stays the same. She is first an admin without a
  // telehealth role and further down a co-host of this one room, so her rights must follow the
  // record and not the sign-in.
  const become = (place: Partial<TeamMember>) => members.update(colleague.id, place)
  become({ role: 'admin', allRooms: true, telehealthRole: undefined })
  const tokens: Record<string, string> = {}
  for (const name of ['silvia', 'other', 'alma', 'adam', 'cole'])
    tokens[name] = await platform.signIn(`${name}@example.com`)
  // Somebody of another workspace who was named as a co-host.
  records.of(ROOMS).update(roomId, { coHostIds: [records.of(USERS).find({ email: 'cole@example.com' })!.id] })
  // They connect but do not enter, and they do so before the visit opens. Whatever reaches them
  // from the first moment on is kept for `hearsOf`.
  const listeners = await Promise.all(
    Object.entries(tokens).map(([name, token]) => test.page(name, { room: ROOM, token }).connect()),
  )

  const visit = await openVisit()
  const { doctor, sessionId, see } = visit
  const patient = await see(`Zoe ${NAME}`)
  await leaveEverything(visit, patient)
  // The counterpart to all the empty lists: with the doctor's token the same walk has to find the
  // planted name in more than twenty places.
  const seenByDoctor = await walkAs({ token: visit.token }, sessionId)
  expect(seenByDoctor.length, 'the walk finds what there is').toBeGreaterThan(20)
  // Each expectation carries the name of who asked, so a failure says whose walk found something
  // and on which routes.
  for (const [who, token] of [
    ['an admin', tokens.silvia],
    ['staff', tokens.adam],
    ['who waits', undefined],
  ] as const)
    expect([who, await walkAs({ token }, sessionId)], 'during the visit').toEqual([who, []])
  for (const page of listeners)
    expect([page.name, await askEveryEvent(WORD, page, patient.participantId)]).toEqual([page.name, []])

  // The same control for events: the patient's own stage does contain their name, so empty answers
  // to others are not just a search that never matches.
  expect(await askEveryEvent(WORD, patient, roomId), 'their own signature').toContain(
    'meeting-state:stage-sync',
  )
  // The next patient may only be let in once the doctor's page has seen this one go, so that the
  // two are never in the room together.
  patient.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  // The meeting has not ended, so Peter enters the same session with the same invite. This is the
  // case where leftovers of the first patient are closest at hand.
  const next = await see('Peter')
  expect(await walkAs({ grant: next.grant }, sessionId), 'the next patient').toEqual([])
  const specialist = await callSpecialist(visit, next)
  expect(await walkAs({ grant: specialist.grant }, sessionId), 'a specialist for the next patient').toEqual(
    [],
  )
  expect(await askEveryEvent(WORD, specialist, patient.participantId)).toEqual([])
  expect(await askEveryEvent(WORD, next, patient.participantId)).toEqual([])
  // Checks everything these pages have heard so far, including what arrived while they joined and
  // not only after they asked.
  expect([next, specialist, ...listeners].flatMap(hearsOf)).toEqual([])

  doctor.tell('meeting-state:end')
  await doctor.next('meeting-state:ended')
  // Platform staff open the clinic's own screens here. Those answers come from other paths than
  // the walk, so each screen is checked by itself.
  const view = await platform.call('POST', `/api/admin/platform/view-as/users/${clinicId}`, {
    token: tokens.adam,
    body: {},
  })
  for (const screen of ['dashboard', 'rooms', 'recordings', 'events', 'elements', 'settings']) {
    const path = `/api/admin/platform/view-as/${view.body.data.visitId}/${screen}`
    expect([screen, isNamedIn((await platform.call('GET', path, { token: tokens.adam })).body)]).toEqual([
      screen,
      false,
    ])
  }
  // `nobody` has no token and stands for a caller who never signed in.
  for (const [who, token] of Object.entries({ ...tokens, nobody: undefined })) {
    // An agency may read which specialists its clinics have called.
    const mayKnow = who === 'alma' ? ['/api/agency/handoff-history'] : []
    expect([who, await walkAs({ token }, sessionId)]).toEqual([who, mayKnow])
  }
  // Reading is covered by the walks; this asks the routes that change something, whose answers
  // could name the patient as well.
  expect(await askEveryChange(platform, WORD, { token: tokens.silvia, roomId }), 'an admin').toEqual([])
  become({ role: 'cohost', allRooms: false, roomIds: [roomId], telehealthRole: 'sales' })
  expect(await walkAs({ token: tokens.silvia }, sessionId), 'a colleague of this room').toEqual([])

  // The doctor plans this after all other walks, with the name in the title. What is found from
  // here on can only come from the appointment.
  const plan = { title: `Check-up of ${NAME}`, room_id: roomId, scheduled_start: new Date().toISOString() }
  await visit.ask('POST', '/entities/scheduled-meeting', plan)
  for (const who of ['other', 'alma', 'adam', 'cole'])
    expect([who, await walkAs({ token: tokens[who] }, sessionId)], 'an appointment').toEqual([
      who,
      who === 'alma' ? ['/api/agency/handoff-history'] : [],
    ])
})
