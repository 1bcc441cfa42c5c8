/*
 * Drives a clinic's visits end to end through the live test harness: pages connect, knock, are let
 * in, write and leave, while API calls plan appointments, ask for specialists and record. Tests of
 * the shared visit room start with `openVisit`, whose helpers all close over one doctor, one
 * session and one invite, and go on with `claimByMail`, which needs a request to have been sent
 * because it reads its link from the outbox. Tests of a doctor's personal room create a "Quick
 * Meeting" folder instead and let the doctor enter before guests. Order matters throughout: a test
 * waits for the event that shows a departure or a status before it takes the next step.
 */
import { expect, it, vi } from 'vitest'
import { HOUR_MS } from '@protocol/durations'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { wordsOf } from '../../workspace/recordings/words/recordingWords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { PageSettings, TestPage } from '../TestPage'
import { HANDOFFS } from './handoffs'

/**
 * The helpers below share this one harness and read `test.platform` inside their bodies, so they
 * use whatever platform it holds when they are called, not one that was captured while the module
 * loaded.
 */
const test = startLiveTest()
/**
 * This permalink serves in several roles: as the room of a page, as `roomPermalink` in a record
 * lookup, as `meetingId` for recordings and as `room_id` of appointments. Personal rooms go by the
 * id of their folder instead.
 */
const room = 'riverside'
const VISIT = `/api/telehealth/visits/${room}`
/**
 * `openVisit` stores this address as the custom one for handoffs, and `mailsToDesk` filters the
 * outbox by it. The two must agree, or `claimByMail` finds no mail and posts a claim with an empty
 * token.
 */
const DESK = 'desk@example.com'

/**
 * Signs in anew for each call, so a test can change a member's record or role first and then see
 * the answer that the changed account gets.
 */
const callAs = async (email: string, path: string) =>
  test.platform.call('GET', path, { token: await test.platform.signIn(email) })

/** A doctor in the room, with what they can do there. */
async function openVisit({ join = {} }: PageSettings = {}) {
  // The address for handoffs is set by another account than the doctor's, and before anything
  // else, because a request that a test sends later has to reach `DESK` for its mail to be found.
  const { call, signIn } = test.platform
  await call('PUT', '/api/telehealth/handoff-email', {
    token: await signIn('klara@example.com'),
    body: { customEmail: DESK },
  })
  const token = await signIn('dorian@example.com')
  // `join` comes from the test, which can thus open the visit by an appointment: `{
  // scheduledMeetingId }` makes the doctor enter with that one. Without it the doctor opens the
  // room with no appointment named.
  const doctor = await test.page('Dorian', { room, token, join }).enter()
  // A second page stands at the waiting room on the doctor's behalf, under the doctor's
  // participant id and account token. It connects but does not enter, so it adds no further person
  // to the visit. The wait for `waiting-room-update` keeps `openVisit` from returning before this
  // page has been accepted there.
  const lobby = await test.page('Lobby', { room }).connect()
  lobby.tell('host-join', { hostId: doctor.participantId, authToken: token })
  await lobby.next('waiting-room-update')
  const listPatients = async () => (await call('GET', `${VISIT}/warm-handoff/patients`, { token })).body
  // The session id is read once, when the visit opens. Both the invite and later requests for a
  // specialist carry it, so the helpers returned here stay tied to this session even if a test
  // ends it and opens another.
  const { sessionId } = await listPatients()
  const { invite } = (await call('POST', `${VISIT}/invite`, { token, body: { sessionId } })).body

  // Counts the doctor's presses of "admit" within one opened visit. The first guest is let in with
  // `issuedAt` 1, the next with 2, so a later decision carries a higher number than an earlier
  // one, also when the same person is let in twice.
  let presses = 0
  // Takes a guest the whole way in: knock, admission by the lobby page, then entry. What the page
  // would send on joining, such as an invite or a claim, is sent with the knock as well. `waitMs`
  // lets time pass between knock and admission: with 240,000 the doctor answers after four
  // minutes. The result is the entered page, so calls can be chained.
  async function letIn(guest: TestPage, { waitMs = 0 } = {}) {
    await guest.connect()
    await guest.knock({ ...guest.settings.join })
    if (waitMs > 0) await test.moveClock(waitMs)
    await lobby.ask('admit-participant', {
      odId: guest.participantId,
      hostId: doctor.participantId,
      issuedAt: (presses += 1),
    })
    // The guest gives up the place in the waiting room, collects the admission answers and closes
    // this connection before entering. What a test hears from the page afterwards therefore
    // belongs to the visit and not to the wait.
    guest.tell('leave-waiting-room', { odId: guest.participantId })
    await guest.all('admission-response')
    guest.close()
    return guest.enter()
  }
  // By default the chosen patient is also the whole list of choices, as if nobody else were there.
  // `more` is spread last and so wins over the defaults: `{ patientChoiceIds: [] }` describes a
  // page whose list is out of date, and `{ requestId: 'r2' }` makes a new request where a repeated
  // `r1` would return the first one.
  const request = (patient: TestPage, more = {}) => {
    const { participantId } = patient
    const body = {
      patientParticipantId: participantId,
      patientChoiceIds: [participantId],
      patientSessionId: sessionId,
      requestId: 'r1',
    }
    return call('POST', `${VISIT}/warm-handoff`, { token, body: { ...body, ...more } })
  }
  // Repeats the check until it stops throwing, for up to eight seconds, because the status may
  // change some time after the call that causes it. It looks at a single record, the first one in
  // descending order, so after a second request it is meant to follow that one.
  const reaches = (status: string) =>
    vi.waitFor(
      () => expect(test.platform.records.of(HANDOFFS).find({}, { descending: true })?.status).toBe(status),
      8_000,
    )
  // The invite goes along twice, once as a header for the door's HTTP answer and once in the data
  // for joining. The name is free: different patients come by the same invite here, since it
  // stands for the visit and not for a person.
  const invited = (name: string) =>
    test.page(name, { room, doorHeaders: { 'X-Halvo-Visit-Invite': invite }, join: { visitInvite: invite } })
  return { doctor, letIn, request, reaches, invited }
}

/**
 * Reads the outbox over its local route and keeps the texts addressed to `DESK`. `claimByMail`
 * takes the first entry. After a second request that entry has to be the newer mail, as the tests
 * with `r2` let the specialist in by it.
 */
async function mailsToDesk(): Promise<string[]> {
  const messages: { to: string; text: string }[] = (await test.platform.call('GET', '/local/outbox')).body
  return messages.filter(({ to }) => to === DESK).map(({ text }) => text)
}

/**
 * The path takes the token from the mail. A test also passes the id of a handoff here, which is
 * known to the doctor's page, and expects 410: that id alone claims nothing.
 */
const claim = (token: string, name: string, registrationDevice?: string) =>
  test.platform.call('POST', `/api/telehealth/warm-handoff-claims/${token}/claim`, {
    body: { name, registrationDevice },
  })

/**
 * Claims the request as a specialist would who opens the mail. The pattern takes everything after
 * `handoff/claim/` up to the next white space; without a mail or a match the token is empty. Tests
 * of a refused claim read `status` alone, and the page is of use when the claim has succeeded.
 */
async function claimByMail(name: string) {
  const [mail = ''] = await mailsToDesk()
  // The browser's mark is derived from the name, so a second claim as "Sam" comes from the same
  // browser, `browser-of-Sam`, while "Sue" comes from a different one. The tests about claiming
  // again rely on this.
  const ownDevice = `browser-of-${name}`
  const { status, body } = await claim(/handoff\/claim\/(\S+)/.exec(mail)?.[1] ?? '', name, ownDevice)
  // Both values are needed to use the claim later. The door gets them joined by a dot in one
  // header, and the join gets them as an object, together with the mark of the browser.
  const { handoffId, claimSecret } = body
  /** A page that shows the claim, in the specialist's browser or in another one. */
  const open = (registrationDevice = ownDevice) =>
    test.page(name, {
      room,
      door: { registrationDevice },
      doorHeaders: { 'X-Halvo-Warm-Handoff': `${handoffId}.${claimSecret}` },
      join: { warmHandoff: { handoffId, claimSecret }, registrationDevice },
    })
  // `page` is one page made at once and not yet connected. `open` makes further pages for the same
  // claim, by default in the same browser, which is how tests show the mail being opened again.
  return { status, open, page: open() }
}

// Both members are given exactly this room, so it is in the list of each. Only the flag differs,
// which shows that having a room assigned does not by itself open a visit to somebody.
it.each([
  ['silvia@example.com', true],
  ['dorian@example.com', false],
])('tells %s whether a room for visits is closed to them: %s', async (email, isClosedToViewer) => {
  const { records } = test.platform
  const { id } = records.of(ROOMS).find({ roomPermalink: room })!
  const members = records.of(TEAM_MEMBERS)
  members.update(members.find({ email })!.id, { roomIds: [id] })
  expect((await callAs(email, '/api/rooms')).body.data).toMatchObject([{ kind: 'visit', isClosedToViewer }])
})

// Compares the answers at the door. No invite and an unreadable one get the same code, a colleague
// from sales gets their own, and a valid invite gets as far as the waiting room: it opens the door
// to waiting, not to the patient's visit itself.
it("lets people in by a visit's invite only to that visit, and to no later one", async () => {
  const { doctor, invited } = await openVisit()
  const codeOf = async (page: TestPage) => (await page.askDoor()).body.code
  const seller = test.page('Silvia', { room, token: await test.platform.signIn('silvia@example.com') })
  expect(await codeOf(test.page('Sid', { room }))).toBe('telehealth_join_denied')
  expect(await codeOf(test.page('Sid', { room, doorHeaders: { 'X-Halvo-Visit-Invite': 'v1.junk' } }))).toBe(
    'telehealth_join_denied',
  )
  expect(await codeOf(seller)).toBe('telehealth_sales_visit_denied')
  expect(await codeOf(invited('Pia'))).toBe('WAITING_ROOM_REQUIRED')

  await doctor.ask('meeting-state:end')
  // A new visit runs in the same room, but its helpers are not taken. `invited` is still the
  // function of the first call and carries the first invite, which now answers `visit_ended`
  // although the room is open again.
  await openVisit()
  expect(await codeOf(invited('Pia'))).toBe('visit_ended')
})

it('makes people with the permanent link of a doctor’s personal room wait for that doctor', async () => {
  const { call, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await call('POST', '/api/entities/event-folder', { token, body })).body
  // The doctor enters first on each call, so that the guest's answer is about waiting and not
  // about a room that has not started. An answer without a code means that the guest may come in,
  // and is reported as `open`.
  const opensToPia = async () => {
    await test.page('Klara', { room: id, token }).enter()
    return (await test.page('Pia', { room: id }).askDoor()).body.code ?? 'open'
  }
  expect(await opensToPia()).toBe('WAITING_ROOM_REQUIRED')

  // Rooms that were made by earlier versions lack this setting.
  test.platform.records.of(ROOMS).update(id, { waitingRoomEnabled: undefined })
  // Ends the meeting and restarts the platform, so that the second look has to work from the
  // stored room, which now lacks the setting. The expected answer stays the same: a doctor's
  // personal room without the setting still makes guests wait.
  await call('POST', `/api/agora/force-end-meeting/${id}`, { token, body: {} })
  await test.platform.restart()
  expect(await opensToPia()).toBe('WAITING_ROOM_REQUIRED')
})

// The first patient drops without saying goodbye, so no departure has been announced when the next
// one enters. Even in this state the next one must not learn of them.
it('never names a patient who has only shut the laptop to the next one in a doctor’s personal room', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  // Switching the waiting room off lets patients enter directly. The test then shows that keeping
  // them apart does not depend on the doctor letting them in one at a time.
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const pia = await test.page('Pia', { room: id }).enter()
  const element = { id: 'scan', type: 'image', name: 'Pia’s scan', data: {} }
  expect(await klara.ask('meeting-state:element-add', { element, stageScope: '' })).toMatchObject({
    ok: true,
  })
  // `cut` breaks the connection without a leave message. Waiting for `participant-connection`
  // makes sure that the room has noticed this before the next patient comes; otherwise the test
  // could run while the first one still counts as connected.
  pia.cut()
  await klara.next('meeting-state:participant-connection')
  const peter = await test.page('Peter', { room: id }).enter()
  // Searches both the snapshot and all events that the page has heard, as one text. A name that is
  // removed from the state but still sent in an event would be found as well.
  expect(JSON.stringify([(await peter.snapshot()).body, peter.everHeard])).not.toContain('Pia')
  // The page must know that it is a clinic's. At a shared tablet, it would otherwise offer Peter
  // her name.
  const isOfClinic = async (name: string) =>
    (await test.platform.call('GET', `/api/element/meeting-by-name?name=${name}`)).body.meeting.isOfClinic
  // The order of the two results follows the calls: the doctor's personal room is a clinic's, the
  // `demo` room is not.
  expect([await isOfClinic(id), await isOfClinic('demo')]).toEqual([true, false])
})

// Pinning and featuring are the two ways in which people who come later could read an older
// message. `isForComers` in `readableMessages.ts` refuses both where `isForPatients()` holds, and
// this test uses both at once, together with a drawing.
it('shows the next patient in a doctor’s personal room nothing that the doctor has said, pinned or drawn before', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const pia = await test.page('Pia', { room: id }).enter()
  // The text serves as the message's id too, so the lines below can pin one and feature the other
  // by the words themselves.
  for (const message of ['Take two a day, Pia', 'Your results, Pia'])
    await klara.ask('meeting-state:chat-message', { message: { id: message, message }, delivery: {} })
  await klara.ask('meeting-state:message-pin', { messageId: 'Take two a day, Pia', isPinned: true })
  await klara.ask('meeting-state:comment-feature', { messageId: 'Your results, Pia' })
  const stroke = { id: 'note', text: 'Pia’s knee', points: [{ x: 0, y: 0 }] }
  await klara.ask('meeting-state:annotation-start', { stroke })
  // Collects the quoted strings in the page's data that contain the name as a whole word. From
  // `"text":"Pia’s knee"` it takes `Pia’s knee`, because a word boundary lies before the
  // apostrophe. With no hit, `match` gives null, which is what the next patient's page is expected
  // to yield.
  const namesTo = async (page: TestPage) =>
    JSON.stringify([(await page.snapshot()).body.snapshot, page.everHeard]).match(/[^"]*\bPia\b[^"]*/g)
  // First proves that the search finds the texts on the page of the patient they were meant for.
  // Without this, null for the next patient could simply mean that nothing had been written.
  expect(await namesTo(pia)).toEqual(expect.arrayContaining(['Take two a day, Pia', 'Pia’s knee']))
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  const peter = await test.page('Peter', { room: id }).enter()
  expect(await namesTo(peter)).toBeNull()
})

// Runs once where the patient of the appointment has come and gone, and once where that patient
// never came. In both cases the session was opened under a title with their name, and the next
// person must read the room's own name instead.
it.each([false, true])(
  'never calls a doctor’s personal room after another patient, who was there before: %s',
  async (hasCome) => {
    const token = await test.platform.signIn('klara@example.com')
    const create = async (kind: string, body: object) =>
      (await test.platform.call('POST', `/api/entities/${kind}`, { token, body })).body.id
    const id = await create('event-folder', { name: 'Quick Meeting', session_type: 'meeting' })
    // The link was handed out, so the appointment names no guest.
    const sessionName = 'Check-up of Pia'
    const plan = { title: sessionName, room_id: id, scheduled_start: new Date().toISOString() }
    const scheduledMeetingId = await create('scheduled-meeting', plan)
    const join = { scheduledMeetingId, sessionName }
    const klara = await test.page('Klara', { room: id, token, join }).enter()
    await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
    // Reads the title from the snapshot of the page concerned. What the doctor's page shows is a
    // different matter, and this test says nothing about it.
    const titleFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
    if (hasCome) {
      const pia = await test.page('Pia', { room: id, join: { sessionName } }).enter()
      expect(await titleFor(pia)).toBe(sessionName)
      pia.tell('meeting-state:leave', { leftOnPurpose: true })
      await klara.next('meeting-state:participant-left')
    }
    expect(await titleFor(await test.page('Peter', { room: id }).enter())).toBe('Quick Meeting')
  },
)

// An admission that was not used is tested against one that was. Both patients are admitted, one
// after the other, but only the second enters. Four minutes later the first one's admission no
// longer opens the door.
it('makes a patient wait again who did not come into a doctor’s personal room when let in, and finds the next one there', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  klara.tell('host-join', { hostId: klara.participantId, authToken: token })
  await klara.next('waiting-room-update')
  // Closes the page right after the admission and does not enter, which leaves it to the caller
  // whether the admission is used. The page is returned because its identity is needed later to
  // ask the door again.
  const admit = async (name: string) => {
    const patient = await test.page(name, { room: id }).connect()
    patient.tell('join-waiting-room', { odId: patient.participantId, odName: name })
    await patient.next('waiting-room-join-complete')
    await klara.ask('admit-participant', { odId: patient.participantId })
    patient.close()
    return patient
  }
  const pia = await admit('Pia')
  await (await admit('Peter')).enter()
  await test.moveClock(4 * 60_000)
  expect((await pia.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

// The two visitors share everything a page could be known by here: participant id, name and
// device. What sets them apart is that the first has left the waiting room and time has passed.
it('shows nobody what a patient of the same name has written at the same tablet before a doctor’s personal room', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const wait = async () => {
    const page = await test.page('Maria', { room: id, participantId: 'guest-tablet' }).connect()
    page.tell('join-waiting-room', {
      odId: page.participantId,
      odName: 'Maria',
      registrationDevice: 'tablet',
    })
    await page.next('waiting-room-join-complete')
    return page
  }
  const maria = await wait()
  // The answer is checked so that the empty list at the end means something: the message was
  // accepted and existed before the page was closed.
  expect(await maria.ask('waiting-room-chat-to-host', { message: 'My rash is back' })).toMatchObject({
    ok: true,
  })
  maria.close()
  await klara.ask('meeting-state:stage-sync')
  // Half a minute passes between the two patients. After that, the same id from the same tablet
  // gets an empty chat, so the earlier words are not handed on to whoever uses the tablet next.
  await test.moveClock(30_000)
  expect(await (await wait()).ask('get-waiting-room-chat')).toEqual([])
})

it('shows the next patient in a doctor’s personal room no contract that the one before has signed', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const create = async (kind: string, body: object) =>
    (await test.platform.call('POST', `/api/entities/${kind}`, { token, body })).body
  const { id } = await create('event-folder', { name: 'Quick Meeting', session_type: 'meeting' })
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const contract = { type: 'contract', data: { content: 'Terms', signatures: { enabled: true } } }
  // The contract is first stored through the API, and the element for the stage takes the id of
  // that record. The signature later names the same id as its `contractId`.
  const element = { ...contract, id: (await create('element', contract)).id }
  // Puts the same contract on stage and reports whether the room accepted it. Calling it again
  // after the signature, and once more for the next patient, gives the two answers that the test
  // compares.
  const show = async () => (await klara.ask('meeting-state:element-add', { element, stageScope: '' })).ok
  const pia = await test.page('Pia', { room: id }).enter()
  await show()
  const { elements } = await klara.ask('meeting-state:stage-sync')
  // The signature must carry the digest of the document as it is on stage, so it is read from the
  // doctor's stage after the contract has been shown and not made up by the test.
  const document_digest = elements[0].data._documentDigest
  const signed = { party: 'participant', signature_type: 'typed', signature_data: 'Pia', document_digest }
  const sign = { contractId: element.id, signature: signed }
  expect(await pia.ask('meeting-state:contract-signature', sign)).toMatchObject({ ok: true })
  // The signed contract can still be shown while its signer is the patient. The refusal further
  // down therefore comes from the change of patient, not from the signature as such.
  expect(await show()).toBe(true)
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  await test.page('Peter', { room: id }).enter()
  expect(await show()).toBe(false)
})

// Covers two overlaps that look alike. In the first, the next patient is already there when the
// one before leaves, and `endVisitOf` begins the next visit, which clears the stage. In the
// second, somebody who came along stays behind, and the stage must remain.
it('shows the next patient in a doctor’s personal room nothing of the one who said goodbye when they were let in', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const show = async (element: string) => {
    const image = { id: element, type: 'image', data: {} }
    await klara.ask('meeting-state:element-add', { element: image, stageScope: '' })
  }
  const shownTo = async (page: TestPage) =>
    (await page.snapshot()).body.snapshot.activeElements.map(({ id: shown }: { id: string }) => shown)
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    await klara.next('meeting-state:participant-left')
  }
  // The second patient enters before the first has left, so the scan is on stage while both are
  // present. It has to go at the moment of the goodbye, not at the arrival of somebody new.
  const pia = await test.page('Pia', { room: id }).enter()
  await show('Pia’s scan')
  const peter = await test.page('Peter', { room: id }).enter()
  await leave(pia)
  expect(await shownTo(peter)).toEqual([])
  // His wife has come along, and stays when he has to go.
  await show('Peter’s scan')
  const wife = await test.page('His wife', { room: id }).enter()
  // Ten minutes lie between the companion's arrival and the patient's departure. The expected
  // stage shows that she counts as part of the visit and not as the next patient, although she too
  // came later than he did.
  await test.moveClock(10 * 60_000)
  await leave(peter)
  expect(await shownTo(wife)).toEqual(['Peter’s scan'])
})

// The interpreter is a guest who stays in the room across patients and even helps to run it. Their
// presence must neither keep one visit open for the next patient nor give them the doctor's view
// of the waiting room.
it('keeps patients apart in a doctor’s personal room while an interpreter stays', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  klara.tell('host-join', { hostId: klara.participantId, authToken: token })
  await klara.next('waiting-room-update')
  const knock = async (name: string) => {
    const patient = await test.page(name, { room: id, door: { registrationDevice: name } }).connect()
    await patient.knock({ registrationDevice: name })
    return patient
  }
  const letIn = async (patient: TestPage) => {
    await klara.ask('admit-participant', { odId: patient.participantId })
    return patient.enter()
  }
  const ivo = await letIn(await knock('Ivo, who interprets'))
  // Made co-host, the interpreter has rights in the meeting. The refusal of their `host-join`
  // further down shows that these rights do not extend to the list of people who wait.
  await klara.ask('meeting-state:cohost-set', { participantId: ivo.participantId, isCohost: true })
  const pia = await letIn(await knock('Pia'))
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')

  const [peter, paul] = [await knock('Peter'), await knock('Paul')]
  ivo.tell('host-join', { hostId: ivo.participantId, admissionGrant: ivo.grant })
  expect(await ivo.next('waiting-room-access-denied')).toEqual({ retryable: false })
  // Two patients are waiting, so letting in all at once would bring them together. The request is
  // refused as a whole and the doctor has to admit one person by name.
  expect(await klara.ask('admit-all-participants')).toMatchObject({ ok: false, code: 'several_patients' })
  await letIn(peter)
  // Checks the two others after one has been admitted: the patient who was here before and has
  // left, and the one who still waits. Neither may slip in beside the patient who is being seen.
  for (const other of [pia, paul])
    expect((await other.askDoor()).body.code, other.name).toBe('WAITING_ROOM_REQUIRED')
})

// Two patients share name and tablet, and nobody has an appointment that could tell them apart.
// The test sets a reconnection, which must keep everything, against a goodbye, after which the
// same marks mean somebody else.
it('takes a patient of the same name at the same tablet for another one in a doctor’s personal room, too', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  klara.tell('host-join', { hostId: klara.participantId, authToken: token })
  await klara.next('waiting-room-update')
  // Makes a new page on each call, with the same name and the same device. The second call at the
  // end of the test is thus the next patient, as far as the clinic can see.
  const see = async () => {
    const own = { registrationDevice: 'tablet' }
    const patient = await test.page('Maria', { room: id, door: own }).connect()
    await patient.knock()
    await klara.ask('admit-participant', { odId: patient.participantId })
    return patient.enter()
  }
  // Reduces a snapshot to how many messages and elements the page gets and what the session is
  // called, which lets one comparison cover chat, stage and title.
  const seenBy = async (page: TestPage) => {
    const { chatMessages, activeElements, sessionName } = (await page.snapshot()).body.snapshot
    return [chatMessages.length, activeElements.length, sessionName]
  }
  const maria = await see()
  await maria.ask('meeting-state:chat-message', { message: { id: 'm', message: 'My rash' }, delivery: {} })
  const element = { id: 'scan', type: 'image', data: {} }
  await klara.ask('meeting-state:element-add', { element, stageScope: '' })
  await klara.ask('meeting-state:session-update', { sessionName: 'Maria’s rash' })
  await test.moveClock(5 * 60_000)
  maria.cut()
  await klara.next('meeting-state:participant-connection')
  await maria.enter()
  // After a broken connection the same page is back with its one message, its one element and the
  // title. This is the counterpart to the zeros below: clearing on each return would take a
  // patient's own visit from them.
  expect(await seenBy(maria)).toEqual([1, 1, 'Maria’s rash'])
  maria.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  expect(await seenBy(await see())).toEqual([0, 0, 'Quick Meeting'])
})

// A personal room clears its stage between patients, but a class has participants who come and go
// while the same lesson runs. Registration for the appointment is what marks it as a class here.
it('keeps the slides of a clinic’s class on stage when its people come and go', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const create = async (kind: string, body: object) =>
    (await test.platform.call('POST', `/api/entities/${kind}`, { token, body })).body.id
  const id = await create('event-folder', { name: 'Birth course', session_type: 'meeting' })
  const course = { title: 'Birth course', room_id: id, scheduled_start: new Date().toISOString() }
  const scheduledMeetingId = await create('scheduled-meeting', { ...course, require_registration: true })
  const klara = await test.page('Klara', { room: id, token, join: { scheduledMeetingId } }).enter()
  klara.tell('host-join', { hostId: klara.participantId, authToken: token })
  await klara.next('waiting-room-update')
  const letIn = async (name: string) => {
    const page = await test.page(name, { room: id }).connect()
    page.tell('join-waiting-room', { odId: page.participantId, odName: name })
    await page.next('waiting-room-join-complete')
    await klara.ask('admit-participant', { odId: page.participantId })
    return page.enter()
  }
  await klara.ask('meeting-state:element-add', { element: { id: 'slides', type: 'image', data: {} } })
  const early = await letIn('Ann')
  early.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  expect((await (await letIn('Bea')).snapshot()).body.snapshot.activeElements).toHaveLength(1)
})

// Nobody registers for this one, so registration cannot be the mark. It was published as an event,
// and the meeting behind it is found through `linkedMeetingId`, which leads to the room.
it('does the same in a clinic’s public class for which nobody registers', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const event = { title: 'Back care', event_type: 'meeting', date_time_start: new Date().toISOString() }
  const body = { ...event, require_registration: false, status: 'published' }
  const page = (await test.platform.call('POST', '/api/entities/event', { token, body })).body
  const { linkedMeetingId: scheduledMeetingId } = page
  const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
  const { roomId } = (await test.platform.call('GET', path, { token })).body
  const klara = await test.page('Klara', { room: roomId, token, join: { scheduledMeetingId } }).enter()
  const visit = (name: string) => test.page(name, { room: roomId }).enter()
  // Both guests enter, one after the other, but the pattern keeps the first page alone because no
  // other is needed later. The second guest is still in the room when the first leaves and a third
  // arrives.
  const [ann] = [await visit('Ann'), await visit('Ben')]
  await klara.ask('meeting-state:element-add', { element: { id: 'slides', type: 'image', data: {} } })
  ann.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  expect((await (await visit('Cem')).snapshot()).body.snapshot.activeElements).toHaveLength(1)
})

// Two rules in one room: with the waiting room off, a guest of a personal room is not reported to
// a colleague as a patient in treatment, and a ban outlasts the session in which it was given.
it('takes guests of a doctor’s open personal room for no patients at its door, and keeps out who was banned', async () => {
  const { call, records, signIn } = test.platform
  const members = records.of(TEAM_MEMBERS)
  // The colleague is given access to all rooms first. Otherwise the lookup below would say nothing
  // about how the room's state appears to somebody who may go there.
  members.update(members.find({ email: 'dorian@example.com' })!.id, { role: 'admin', allRooms: true })
  const token = await signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await call('POST', '/api/entities/event-folder', { token, body })).body
  const open = async () => {
    const klara = await test.page('Klara', { room: id, token }).enter()
    await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
    return klara
  }
  const klara = await open()
  // Creates a new page with the same name and device each time. The second page is therefore the
  // same person coming back later, and not the banned page itself.
  const guest = () => test.page('Gus', { room: id, door: { registrationDevice: 'browser of Gus' } })
  const { participantId } = await guest().enter()
  const { meeting } = (await callAs('dorian@example.com', `/api/element/meeting-by-name?name=${id}`)).body
  // It may be a meeting with a supplier.
  expect(meeting).toMatchObject({ role: 'cohost', doctorWithPatient: null })
  await klara.ask('meeting-state:ban', { participantId })
  await klara.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.moveClock(2 * 60_000)
  // The doctor has left, two minutes have passed and the room has been opened again with the
  // waiting room off. The refusal at the door can thus come from the ban and not from waiting or
  // from a closed room.
  await open()
  expect((await guest().askDoor()).body.code).toBe('PARTICIPANT_BANNED')
})

it('lets in the people of a class together who wait before a doctor’s personal room, but no patient with them', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const create = async (kind: string, body: object) =>
    (await test.platform.call('POST', `/api/entities/${kind}`, { token, body })).body.id
  const id = await create('event-folder', { name: 'Quick Meeting', session_type: 'meeting' })
  const plan = { title: 'Back school', session_type: 'meeting', room_id: id, require_registration: true }
  const meetingId = await create('scheduled-meeting', { ...plan, scheduled_start: new Date().toISOString() })
  const klara = await test.page('Klara', { room: id, token }).enter()
  klara.tell('host-join', { hostId: klara.participantId, authToken: token })
  // Registered people get a mail whose link carries a token in the parameter `r`. For the patient
  // who has not registered there is no such mail, so the text is empty, nothing matches and the
  // token stays undefined.
  const knock = async (name: string, isRegistered: boolean) => {
    const email = `${name.toLowerCase()}@client.example`
    if (isRegistered)
      await test.platform.call('POST', '/api/auth/pre-register', {
        body: { meetingId, email, firstName: name },
      })
    const [mail] = await readMessages(test.platform, email)
    const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1]
    const door = { registrationDevice: name, registrationToken }
    const guest = await test.page(name, { room: id, door }).connect()
    await guest.knock()
    return guest
  }
  await knock('Ann', true)
  await knock('Bea', true)
  const patient = await knock('Pia', false)
  const admitAll = () => klara.ask('admit-all-participants')
  // Letting in all is refused while the patient waits together with two people of the class. It
  // stays refused once the patient is inside, because the class would then join a visit. After the
  // patient has left, the same call lets in the remaining two.
  expect(await admitAll()).toMatchObject({ ok: false, code: 'several_patients' })
  await klara.ask('admit-participant', { odId: patient.participantId })
  await patient.enter()
  expect(await admitAll()).toMatchObject({ ok: false, code: 'several_patients' })
  await patient.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await admitAll()).toEqual({ ok: true, count: 2 })
})

// Follows one link through the life of an appointment: before the room opens, after a new date,
// after a move to another room and back, during the visit, after it, and after a cancellation. The
// link itself stays the same throughout; what it answers is decided by the record at that time.
it('lets a patient in by the mail about their appointment, from before the visit until it is over', async () => {
  const { call, signIn, records } = test.platform
  const token = await signIn('dorian@example.com')
  // Takes real time as its base, while the platform's clock is moved by the test. The appointment
  // ends up 48 hours ahead, so moving the clock by 47 hours puts it one hour before the planned
  // start.
  const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()
  const plan = {
    title: 'Check-up',
    room_id: records.of(ROOMS).find({ roomPermalink: room })?.id,
    scheduled_start: inHours(24),
    duration_minutes: 30,
    invitees: [{ email: 'pia@example.com' }],
    meeting_link: `/Studio?room=${room}`,
  }
  const { id, meetingLink } = (await call('POST', '/api/entities/scheduled-meeting', { token, body: plan }))
    .body
  const [mail] = await readMessages(test.platform, 'pia@example.com')
  const link = new URL(/http\S+/.exec(mail?.text ?? '')?.[0] ?? '')
  // The invite stands in the part after `#`, which browsers do not send to a server. `slice(1)`
  // removes that sign so that the rest can be read like a query.
  const invite = new URLSearchParams(link.hash.slice(1)).get('visitInvite') ?? ''
  // What the doctor copies from their list.
  const [place, shared = ''] = meetingLink.split('#visitInvite=')
  expect(place).toBe(`/Studio?room=${room}`)
  // Browsers list what was opened in them.
  expect(link.href).not.toContain('Check-up')
  // Asks the door as a fresh page by the mailed invite. `door` adds what a page may bring along
  // besides, such as a token for a speaker, to see whether that changes the answer.
  const knock = async (door = {}) =>
    (await test.page('Pia', { room, door, doorHeaders: { 'X-Halvo-Visit-Invite': invite } }).askDoor()).body
      .code

  const change = (body: object, by = token) =>
    call('PUT', `/api/entities/scheduled-meeting/${id}`, { token: by, body })
  // Reads the state of an invite without knocking. The default is the invite from the mail; the
  // one that the doctor copied from the list is passed in to show that both follow the same
  // appointment.
  const readVisit = async (by = invite) => {
    const headers = { 'X-Halvo-Visit-Invite': by }
    return (await call('GET', `/api/telehealth/visits/${room}/invite-status`, { headers })).body
  }

  expect(await knock()).toBe('ROOM_NOT_STARTED')
  await change({ scheduled_start: inHours(48) })
  for (const by of [invite, shared])
    expect(await readVisit(by)).toMatchObject({
      valid: true,
      planned: { scheduled_start: expect.any(String) },
    })
  const { ownerId } = records.of(ROOMS).find({ roomPermalink: room }) ?? {}
  // A second room for visits is made directly in the records, with the same owner. The move there
  // and back is done with the owner's token, while the other changes use the doctor's.
  records.of(ROOMS).create({ ownerId, name: 'Two', roomPermalink: 'two', kind: 'visit' })
  const owner = await signIn('klara@example.com')
  const moveTo = (room_id: string) => change({ room_id }, owner)
  await moveTo('two')
  expect(await readVisit()).toEqual({ applies: true, valid: false, isElsewhere: true })
  // Moving the appointment back makes the same link useful again: `isElsewhere` describes where
  // the appointment is now, and does not use the link up.
  await moveTo(room)
  await test.moveClock(47 * HOUR_MS)
  const { doctor } = await openVisit()
  // The doctor still sees the patient before, so Pia has to wait.
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  expect(await knock()).toBe('WAITING_ROOM_REQUIRED')
  // A speaker's link opens a stage, but no visit.
  const body = { name: 'Silvia', email: 'silvia@example.com' }
  // The speaker's link belongs to the very same appointment, but it is given for a stage. Together
  // with the patient's invite it still leads to the waiting room, so neither adds rights to the
  // other.
  const { speaker } = (await call('POST', `/api/webinar-speakers/${id}`, { token, body })).body
  const registrationToken = new URL(speaker.link).searchParams.get('r')
  expect(await knock({ registrationToken, webinarId: id })).toBe('WAITING_ROOM_REQUIRED')
  // The clock goes past the planned start by hours, so the visit counts as over. The cancellation
  // afterwards changes the answer again, from a visit that has ended to one that was called off.
  await test.moveClock(52 * HOUR_MS)
  expect(await knock()).toBe('visit_ended')
  await change({ status: 'cancelled' })
  expect(await readVisit()).toEqual({ applies: true, valid: false, isCancelled: true })
})

// The rule under test is whether an address is still among the invitees. Adding the husband leaves
// the patient's link valid, replacing the patient ends it, and the interpreter, who is on the list
// before and after a change of patient, keeps theirs.
it('ends the link of a patient whose appointment is given to another one', async () => {
  const { call, signIn } = test.platform
  const token = await signIn('dorian@example.com')
  const inviteFor = async (email: string) => {
    const [mail] = await readMessages(test.platform, email)
    const link = new URL(/http\S+/.exec(mail?.text ?? '')?.[0] ?? '')
    return new URLSearchParams(link.hash.slice(1)).get('visitInvite') ?? ''
  }
  const readVisit = async (invite: string) => {
    const headers = { 'X-Halvo-Visit-Invite': invite }
    return (await call('GET', `/api/telehealth/visits/${room}/invite-status`, { headers })).body
  }
  const path = '/api/entities/scheduled-meeting'
  const plan = { title: 'Pia’s check-up', room_id: room, scheduled_start: new Date().toISOString() }
  const invite = (...names: string[]) => ({
    invitees: names.map((name) => ({ email: `${name}@example.com` })),
  })
  const { id } = (await call('POST', path, { token, body: { ...plan, ...invite('pia') } })).body
  const ofPia = await inviteFor('pia@example.com')
  await call('PUT', `${path}/${id}`, { token, body: invite('pia', 'her-husband') })
  expect(await readVisit(ofPia)).toMatchObject({ valid: true })
  await call('PUT', `${path}/${id}`, { token, body: { title: 'Paul’s check-up', ...invite('paul') } })
  expect(await readVisit(ofPia)).toEqual({ applies: true, valid: false, isElsewhere: true })
  expect(await readVisit(await inviteFor('paul@example.com'))).toMatchObject({ valid: true })
  // The interpreter comes to the next patient as well.
  const ofPaul = await inviteFor('paul@example.com')
  await call('PUT', `${path}/${id}`, { token, body: invite('paul', 'ines') })
  // One patient is exchanged for another in a single change while the interpreter stays. The two
  // checks below must differ, although both links belong to the same appointment.
  await call('PUT', `${path}/${id}`, { token, body: invite('ravi', 'ines') })
  expect(await readVisit(ofPaul)).toEqual({ applies: true, valid: false, isElsewhere: true })
  expect(await readVisit(await inviteFor('ines@example.com'))).toMatchObject({ valid: true })
})

/**
 * Looks the member up by address, because the DELETE needs the id that the team list gives and not
 * the address itself.
 */
const takeOffTheTeam = async (email: string) => {
  const { call, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const team = (await call('GET', '/api/team/members', { token })).body.data
  const { id } = team.find((member: { email: string }) => member.email === email)
  await call('DELETE', `/api/team/members/${id}`, { token })
}

it('removes a doctor who is taken off the team from a running visit, and keeps the patient in it', async () => {
  const { doctor, letIn, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await takeOffTheTeam('dorian@example.com')
  // The doctor is put out while connected, without any action of their page. The patient is told
  // of the departure and can go on using the room, while the doctor's next attempt at the door
  // gets 403.
  await doctor.next('meeting-state:force-disconnect')
  expect(await pia.next('meeting-state:participant-left')).toMatchObject({
    participantId: doctor.participantId,
  })
  // A successful answer to `stage-sync` need not have a field `ok`, so the test asks that it is
  // not false instead of asking for true.
  expect((await pia.ask('meeting-state:stage-sync')).ok).not.toBe(false)
  expect((await doctor.askDoor()).status).toBe(403)
})

// An admin for the room can write names into an appointment, themselves included. The test shows
// that this gives those names no way into a visit: the invitation is answered with 409, the door
// with 403, and no role is stored.
it('gives people no access to a patient or a recording because they are named as co-hosts', async () => {
  const { call, signIn, records } = test.platform
  const [klara, silvia] = [await signIn('klara@example.com'), await signIn('silvia@example.com')]
  const rooms = (await call('GET', '/api/rooms', { token: klara })).body.data
  const { id: roomId } = rooms.find(({ name }: { name: string }) => name === 'Consultation 1')
  const place = records.of(TEAM_MEMBERS).find({ email: 'silvia@example.com' })
  // Silvia may plan appointments in this room, and name co-hosts for them.
  records.of(TEAM_MEMBERS).update(place?.id ?? '', { role: 'admin', roomIds: [roomId] })
  const appointment = { title: 'Appointment', room_id: roomId, scheduled_start: new Date().toISOString() }
  const co_host_emails = ['silvia@example.com', 'other@example.com']
  const planned = await call('POST', '/api/entities/scheduled-meeting', {
    token: silvia,
    body: { ...appointment, co_host_emails },
  })
  const path = `/api/rooms/${roomId}/cohost-invites`
  const body = { email: 'silvia@example.com' }
  expect((await call('POST', path, { token: silvia, body })).status).toBe(409)

  // The doctor opens the room by exactly the appointment that names the co-hosts. If the names had
  // any effect, it would have to show at the door in the loop below.
  const join = { scheduledMeetingId: planned.body.id }
  await test.page('Dorian', { room: 'riverside', token: await signIn('dorian@example.com'), join }).enter()
  for (const email of co_host_emails) {
    const token = await signIn(email)
    expect((await test.page('Curious', { room: 'riverside', token }).askDoor()).status).toBe(403)
  }
  expect(records.of(WEBINAR_ROLES).count({ sessionId: planned.body.id })).toBe(0)
})

it('lets a doctor who has left a visit not back in after they were taken off the team', async () => {
  const { doctor, letIn, invited } = await openVisit()
  await letIn(invited('Pia'))
  await doctor.ask('meeting-state:leave', { participantId: doctor.participantId })
  await takeOffTheTeam('dorian@example.com')
  // The page still has the grant from when it was in the room. Neither renewing the call's token
  // nor joining works with it after the removal, so a grant is checked against the team as it is
  // now and not just as it was issued.
  const body = { admissionGrant: doctor.grant }
  expect((await test.platform.call('POST', '/api/agora/rtc-token/renew', { body })).status).toBe(403)
  expect(await doctor.join()).toBe('door_changed')
})

// Walks through the checks around a request in order: an outdated choice of patient is refused, a
// repeated request returns the same handoff, one mail goes out and does not name the patient, and
// the link in it works for the first person who claims.
it('sends one request, lets one specialist claim it, and only by the link in the mail', async () => {
  const { letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  expect((await request(pia, { patientChoiceIds: [] })).body.code).toBe('patient_selection_changed')
  const { handoffId } = (await request(pia)).body.handoff
  expect((await request(pia)).body.handoff.handoffId).toBe(handoffId)
  // The list must hold exactly one entry after two accepted calls, which shows that the repeated
  // request sent no second mail.
  expect(await mailsToDesk()).toEqual([expect.not.stringContaining('Pia')])

  expect((await claim(handoffId, 'Pia')).status).toBe(410)
  const sam = await claimByMail('Sam')
  expect((await claimByMail('Sue')).status).toBe(409)
  await letIn(sam.page)
  await reaches('hosting')
})

// The name of the sender is used in both rows. The address is used in the first alone; in the
// second, `fromEmail` stays undefined, so the mail goes out without the domain that has not been
// proved.
it.each([
  ['care@northlight.example.com', 'care@northlight.example.com'],
  ['care@unproved.test', undefined],
])(
  'asks for a specialist from the address %s only once its domain is verified',
  async (senderEmail, fromEmail) => {
    const { call, signIn } = test.platform
    await call('PATCH', '/api/agency/settings', {
      token: await signIn('alma@example.com'),
      body: { telehealthHandoff: { senderName: 'Care', senderEmail, allowDoctorOverride: true } },
    })
    const { letIn, request, invited } = await openVisit()
    await request(await letIn(invited('Pia')))
    const [mail] = await readMessages(test.platform, DESK)
    expect(mail).toMatchObject({ fromName: 'Care' })
    expect(mail?.fromEmail).toBe(fromEmail)
  },
)

it('lets a specialist in however long the doctor has let them wait', async () => {
  const { letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  const { page } = await claimByMail('Sam')
  // Four minutes pass between the knock and the admission. The specialist still reaches `hosting`,
  // and the single mail shows that no further request was sent in the meantime.
  await letIn(page, { waitMs: 4 * 60_000 })
  await reaches('hosting')
  expect(await mailsToDesk()).toHaveLength(1)
})

// After a removal the same mail is still there. "Sam" claims from the same browser mark as before
// and gets 410, while "Sue" can claim by the same link: the removal concerns the person, not the
// request.
it.each(['kick', 'ban'])('lets no specialist claim again whom the doctor has put out (%s)', async (how) => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  await doctor.ask(`meeting-state:${how}`, { participantId: sam.participantId })
  expect((await claimByMail('Sam')).status).toBe(410)
  expect((await claimByMail('Sue')).status).toBe(200)
})

// Locking the meeting and switching off the waiting room would leave an invited specialist either
// shut out or straight inside. They are made to wait instead, so the doctor sees them come, while
// another guest with the visit's invite meets the lock.
it('makes a specialist wait where a doctor who has locked the visit sees them', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  const setControls = (controls: object) => doctor.ask('meeting-state:host-controls-update', { controls })
  await setControls({ meetingLocked: true, waitingRoomEnabled: false })
  await request(pia)
  const { page } = await claimByMail('Sam')
  expect((await page.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  await letIn(page)
  await reaches('hosting')
  expect((await invited('Paul').askDoor()).body.code).toBe('MEETING_LOCKED')
})

// Tells apart three pages with the same claim: the first in the visit, one in a foreign browser
// and a second one of the specialist. The foreign one is refused both at the door and when it
// knocks, and its attempts do not disturb the first.
it('gives a claim one place: to its specialist, on the page that came last', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  const sam = await claimByMail('Sam')
  const first = await letIn(sam.page)
  await reaches('hosting')
  await doctor.ask('meeting-state:leave', { participantId: doctor.participantId })

  const friend = await sam.open('browser-of-a-friend').connect()
  expect((await friend.askDoor()).body.code).toBe('telehealth_offer_not_live')
  friend.tell('join-waiting-room', { odId: friend.participantId, odName: 'Sam', ...friend.settings.join })
  expect(await friend.next('admission-response')).toMatchObject({ code: 'telehealth_offer_not_live' })
  expect((await first.ask('meeting-state:stage-sync')).ok).not.toBe(false)

  // A knock changes nothing; the first page keeps its place until the second one is let in.
  const second = await sam.open().connect()
  expect((await second.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  // Asking the door and being told to wait has not touched the first page, which is why the status
  // is still `hosting`. The place changes hands later, once the second page has been admitted.
  await reaches('hosting')
  second.tell('join-waiting-room', { odId: second.participantId, odName: 'Sam', ...second.settings.join })
  await second.next('waiting-room-join-complete')
  first.close()
  // The doctor has left, so nobody presses "admit" here. The specialist's second page is let in
  // all the same, and from then on the first page gets 403.
  expect(await second.next('admission-response')).toMatchObject({ admitted: true })
  expect((await second.askDoor()).status).toBe(200)
  expect(await second.join()).toBe('in')
  await reaches('hosting')
  expect((await first.askDoor()).status).toBe(403)
})

it('keeps a specialist who opens the mail again on another page in the visit, even where nobody has to wait', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  const sam = await claimByMail('Sam')
  await letIn(sam.page)
  await reaches('hosting')
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const second = await sam.open().connect()
  expect((await second.askDoor()).status).toBe(200)
  // With no waiting room, the second page passes the door at once and the handoff goes to
  // `reconnecting` until it has joined. Compare the test above, where the door answers with a wait
  // and the status does not move.
  await reaches('reconnecting')
  expect(await second.join()).toBe('in')
  await reaches('hosting')
  // Lowering all hands is something a page may do if it helps to run the meeting. It is used as a
  // probe here: the new page has the specialist's rights and not just a guest's place.
  expect(await second.ask('meeting-state:hands-lower-all')).toMatchObject({ ok: true })
})

// Being co-host does not stop a patient from being the party who signs, and a specialist with
// rights of their own does not become that party. The results are in the order of the calls: the
// specialist false, the patient true.
it('lets a patient whom the doctor has made co-host sign a contract, and no specialist in their place', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  await doctor.ask('meeting-state:cohost-set', { participantId: pia.participantId, isCohost: true })
  const { call, signIn } = test.platform
  const body = { type: 'contract', data: { content: 'Terms', signatures: { enabled: true } } }
  const token = await signIn('klara@example.com')
  const contract = { ...body, id: (await call('POST', '/api/entities/element', { token, body })).body.id }
  await doctor.ask('meeting-state:element-add', { element: contract, stageScope: '' })
  const { elements } = await doctor.ask('meeting-state:stage-sync')
  const { _documentDigest: document_digest } = elements[0].data
  const signs = async (page: TestPage) => {
    const signature = { party: 'participant', signature_type: 'typed', signature_data: 'Me', document_digest }
    return (await page.ask('meeting-state:contract-signature', { contractId: contract.id, signature })).ok
  }
  expect([await signs(sam), await signs(pia)]).toEqual([false, true])
})

it('lets no specialist stream a patient’s visit', async () => {
  const { letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  const platforms = [{ name: 'custom', rtmpUrl: 'rtmp://example.com/live', streamKey: 'key' }]
  // Tries both routes that can start a stream, each with the specialist's own valid grant, so that
  // the refusal concerns what the grant allows and not whether it is accepted.
  const start = (path: string) =>
    test.platform.call('POST', `/api${path}`, {
      body: { channelName: sam.room, admissionGrant: sam.grant, platforms },
    })
  expect((await start('/agora/streaming/start')).status).toBe(403)
  expect((await start(`/webinar-broadcast/${sam.room}/start`)).status).toBe(403)
})

it('gives a specialist whose connection broke the controls that the doctor has left them, and no others', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  const runsIt = async () => (await sam.ask('meeting-state:hands-lower-all')).ok
  // One round of losing the connection and coming back. It waits for `reconnecting` before
  // entering again, as otherwise the old `hosting` could be taken for the new one, and then
  // reports whether the specialist can still run the meeting.
  const returns = async () => {
    sam.cut()
    await reaches('reconnecting')
    await sam.enter()
    await reaches('hosting')
    return runsIt()
  }
  expect(await returns()).toBe(true)
  const { participantId } = sam
  await doctor.ask('meeting-state:cohost-set', { participantId, isCohost: false })
  // The doctor has taken the specialist's rights before this round. The handoff itself is back at
  // `hosting`, but the controls stay away: returning restores what was left to them, not what the
  // claim gave at first.
  expect(await returns()).toBe(false)
})

// The stream is started during one visit and never stopped by the doctor. It must be gone once the
// next patient is in, since viewers would otherwise go on to see somebody else.
it('ends what a doctor streams of one patient before the next one can be seen there', async () => {
  const { doctor, letIn, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  const { token } = doctor.settings
  const platforms = [{ name: 'custom', rtmpUrl: 'rtmp://example.com/live', streamKey: 'key' }]
  const body = { channelName: room, admissionGrant: doctor.grant, platforms }
  expect((await test.platform.call('POST', '/api/agora/streaming/start', { token, body })).status).toBe(200)
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  await letIn(invited('Peter'))
  const running = `/api/agora/streaming/running?channelName=${room}`
  expect((await test.platform.call('GET', running, { token })).body.converters).toEqual([])
})

// The same rule in a personal room, where patients enter without being let in. Here the end of the
// stream cannot hang on an admission by the doctor.
it('ends what a doctor streams from their personal room before the next patient can be seen there', async () => {
  const { call, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const quick = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await call('POST', '/api/entities/event-folder', { token, body: quick })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const pia = await test.page('Pia', { room: id }).enter()
  const platforms = [{ name: 'custom', rtmpUrl: 'rtmp://example.com/live', streamKey: 'key' }]
  const body = { channelName: id, admissionGrant: klara.grant, platforms }
  expect((await call('POST', '/api/agora/streaming/start', { token, body })).status).toBe(200)
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  await test.page('Peter', { room: id }).enter()
  const running = `/api/agora/streaming/running?channelName=${id}`
  expect((await call('GET', running, { token })).body.converters).toEqual([])
})

it('lets only the doctor stream a quick meeting, not a receptionist nor a guest who helps to run it', async () => {
  const { call, records, signIn } = test.platform
  const members = records.of(TEAM_MEMBERS)
  // The colleague may go to all rooms but has no role in treatment, so the test separates the
  // right to manage rooms from the right to stream what happens in a consultation.
  const desk = { role: 'admin', allRooms: true, telehealthRole: undefined } as const
  members.update(members.find({ email: 'silvia@example.com' })!.id, desk)
  const token = await signIn('klara@example.com')
  const quick = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await call('POST', '/api/entities/event-folder', { token, body: quick })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const silvia = await test.page('Silvia', { room: id, token: await signIn('silvia@example.com') }).enter()
  const gus = await test.page('Gus', { room: id }).enter()
  await klara.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const platforms = [{ name: 'custom', rtmpUrl: 'rtmp://example.com/live', streamKey: 'key' }]
  // Uses the grant and the account of the page itself. The guest has no account, so their token is
  // undefined and the grant alone speaks for them, even though the doctor has made them co-host.
  const start = async ({ grant, settings }: TestPage) => {
    const body = { channelName: id, admissionGrant: grant, platforms }
    return (await call('POST', '/api/agora/streaming/start', { token: settings.token, body })).status
  }
  expect([await start(silvia), await start(gus), await start(klara)]).toEqual([403, 403, 200])
})

it('ends what a colleague may read in a doctor’s quick meeting with their role, and their place once they are let go', async () => {
  const { call, records, signIn } = test.platform
  const members = records.of(TEAM_MEMBERS)
  const { id: memberId } = members.find({ email: 'silvia@example.com' })!
  // With a clinical role the colleague may read what was written before they came. The later steps
  // take away first the role and then the membership, and the page stays connected in between.
  members.update(memberId, { role: 'admin', allRooms: true, telehealthRole: 'clinician' })
  const member = `/api/team/members/${memberId}`
  const token = await signIn('klara@example.com')
  const quick = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await call('POST', '/api/entities/event-folder', { token, body: quick })).body
  const klara = await test.page('Klara', { room: id, token }).enter()
  await klara.ask('meeting-state:chat-message', { message: { id: 'm', message: 'For Pia' }, delivery: {} })
  const silvia = await test.page('Silvia', { room: id, token: await signIn('silvia@example.com') }).enter()
  const countRead = async () => (await silvia.snapshot()).body.snapshot.chatMessages.length
  expect(await countRead()).toBe(1)
  await call('PUT', `${member}/telehealth-role`, { token, body: { telehealthRole: 'none' } })
  // The same page reads the same chat again and now gets nothing. What may be read thus follows
  // the role at the time of the request, not the one at the time of entry.
  expect(await countRead()).toBe(0)
  await call('DELETE', member, { token })
  expect(await silvia.next('meeting-state:force-disconnect')).toMatchObject({ reason: 'removed_by_host' })
})

it('knows a colleague by their account who comes as the specialist', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  // Takes the settings of the page that holds the claim and adds an account to them. The
  // specialist comes by the claim, and the room should still know them as the colleague.
  const { settings } = (await claimByMail('Silvia')).page
  await letIn(test.page('Silvia', { ...settings, token: await test.platform.signIn('silvia@example.com') }))
  await reaches('hosting')
  const { participants } = (await doctor.snapshot()).body.snapshot
  const { id } = test.platform.records.of(USERS).find({ email: 'silvia@example.com' })!
  expect(Object.values(participants)).toContainEqual(expect.objectContaining({ accountUserId: id }))
})

it('removes the specialist from call and media when the doctor withdraws the request, whatever they do', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  const { handoffId } = (await request(pia)).body.handoff
  const claimed = await claimByMail('Sam')
  const sam = await letIn(claimed.page)
  await reaches('hosting')
  // Before the withdrawal, a second page of the same claim has already asked the door. It gives
  // the specialist one more way that the withdrawal has to close.
  await claimed.open().askDoor()
  // The waiting room is off, so that only the claim can keep the specialist out.
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const token = await test.platform.signIn('dorian@example.com')
  await test.platform.call('POST', `${VISIT}/warm-handoff/${handoffId}/cancel`, { token })

  expect(await sam.next('meeting-state:force-disconnect')).toMatchObject({ reason: 'handoff_changed' })
  // After the withdrawal each way is tried in turn: muting somebody, renewing the token for the
  // call, joining with the old grant and asking the door. Being disconnected alone would not prove
  // that the media are closed as well.
  expect(await sam.ask('meeting-state:force-mute', { participantId: pia.participantId })).toMatchObject({
    ok: false,
  })
  const renewed = await test.platform.call('POST', '/api/agora/rtc-token/renew', {
    body: { admissionGrant: sam.grant },
  })
  expect(renewed.status).toBe(403)
  expect(await sam.join()).toBe('door_changed')
  expect((await sam.askDoor()).body.code).toBe('telehealth_offer_not_live')
})

// One recording runs through the whole sitting, but the stored result must be split by patient.
// The test mixes patients from before the recording, with a companion, during a pause and after
// resuming, and then compares names, participants, lengths and words.
it('makes a recording for each patient whom the doctor sees while it runs, with their words only', async () => {
  const [browsers, { doctor, letIn, invited }] = [fakeBrowsers(), await openVisit()]
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave')
    await doctor.next('meeting-state:participant-left')
  }
  const { call, signIn, records } = test.platform
  const token = await signIn('dorian@example.com')
  const record = async (action: string, more: object = {}) =>
    (await call('POST', `/api/recording/${action}`, { token, body: { meetingId: room, ...more } })).body
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  // Says the same sentence twice, once as spoken words and once in the chat. `wordsIn` puts both
  // together, which is why the expected lists contain each sentence two times.
  const talk = async (page: TestPage) => {
    const text = `I am ${page.name}`
    const segment = { id: `${page.uid}|1`, speakerUid: page.uid, text }
    await page.ask('meeting-state:transcript-segment', { sessionId, segment })
    await page.ask('meeting-state:chat-message', { message: { id: text, message: text }, delivery: {} })
  }
  await leave(await letIn(invited('Pia')))
  const peter = await letIn(invited('Peter'))
  await doctor.ask('meeting-state:session-update', { sessionName: 'Peter’s check-up' })
  const { sid } = await record('start')
  await record('ready', { readyToken: browsers[0]?.readyToken })
  browsers[0]?.captures(3)
  await talk(peter)
  // The companion comes and goes while the patient stays. This makes no cut: their name appears
  // among the participants of the patient's recording, which has the full three seconds.
  await leave(await letIn(invited('Petra, who came with Peter')))
  await leave(peter)
  // The doctor has forgotten to stop the recording.
  const paul = await letIn(invited('Paul'))
  browsers[0]?.captures(2)
  await talk(paul)
  // The pause begins during one visit and lasts through the next. The patient who is seen
  // meanwhile gets no recording at all, although they spoke and one more second was captured.
  await record('pause')
  await leave(paul)
  const quinn = await letIn(invited('Quinn, who is not recorded'))
  browsers[0]?.captures(1)
  await talk(quinn)
  await leave(quinn)
  const maria = await letIn((await planForMaria('maria@example.com'))())
  // The next patient finds the same recording, still paused. Resuming it then starts their own
  // part, which is named after their appointment.
  expect((await maria.snapshot()).body.snapshot.recording).toMatchObject({ sid, recordingStatus: 'paused' })
  expect(await record('resume')).toEqual({ success: true })
  browsers[0]?.captures(1)
  await talk(maria)
  expect(await record('stop', { sid })).toMatchObject({ captureStopped: true })

  // Waits until none of the session's recordings is still being worked on, and hands back the list
  // itself, ordered by start, so that the positions below match the order of the visits.
  const saved = await vi.waitUntil(() => {
    const all = records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    return all.every(({ status }) => status === 'completed') && all
  }, 20_000)
  const wordsIn = (id: string) => {
    const { segments, messages } = wordsOf(test.platform, id)
    return [...segments, ...messages].map(({ text }) => text)
  }
  // Three, two and one seconds are the captures made while the recording ran for each patient. The
  // first bears the name that the doctor gave, the second the room's name because nobody named it,
  // and the third the title of the appointment.
  expect(
    saved.map(({ id, name, participants, file }) => [
      name,
      participants.map((one) => one.name),
      Math.round(file?.duration ?? 0),
      wordsIn(id),
    ]),
  ).toEqual([
    ['Peter’s check-up', ['Dorian', 'Peter', 'Petra, who came with Peter'], 3, Array(2).fill('I am Peter')],
    ['Consultation 1', ['Dorian', 'Paul'], 2, Array(2).fill('I am Paul')],
    ['Check-up', ['Dorian', 'Maria'], 1, Array(2).fill('I am Maria')],
  ])
})

it('names in recordings and history each patient of a day when all use one tab of a tablet', async () => {
  const [browsers, { doctor, letIn }] = [fakeBrowsers(), await openVisit()]
  const { call, records } = test.platform
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  // The two invites are the one thing that tells these patients apart. The tab, the account that
  // is signed in on it and, below, the participant id are the same for both.
  const [openFirst, openNext] = [
    await planForMaria('rita@example.com', 'For Rita'),
    await planForMaria('otto@example.com', 'For Otto'),
  ]
  // The front desk is signed in there.
  const token = await test.platform.signIn('silvia@example.com')
  const rita = await letIn(test.page('Rita', { ...openFirst().settings, token }))
  const record = (action: string, more: object = {}) =>
    call('POST', `/api/recording/${action}`, {
      token: doctor.settings.token,
      body: { meetingId: room, ...more },
    })
  await record('start')
  await record('ready', { readyToken: browsers[0]?.readyToken })
  browsers[0]?.captures(2)
  // She doesn't press "Leave".
  rita.cut()
  // The next page takes over the id and the client session of the first, as a tab does that is
  // simply used again. A person must therefore not be identified by these alone.
  const { participantId, clientSessionId } = rita
  await letIn(test.page('Otto', { ...openNext().settings, token, participantId, clientSessionId }))
  browsers[0]?.captures(2)
  await doctor.ask('meeting-state:end')

  const saved = await vi.waitUntil(() => {
    const all = records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    return all.every(({ status }) => status === 'completed') && all
  }, 20_000)
  const namesOf = ({ participants }: { participants: readonly { name: string }[] }) =>
    participants.map(({ name }) => name)
  expect(saved.map(namesOf)).toEqual([
    ['Dorian', 'Rita'],
    ['Dorian', 'Otto'],
  ])
  expect(saved.map(({ name }) => name)).toEqual(['For Rita', 'For Otto'])
  // The history keeps one record for the sitting with all three people. The patients have no
  // address there: the account signed in on the tablet belongs to the front desk, and its address
  // must not end up beside a patient's name.
  const { participants } = records.of(SAVED_SESSIONS).find({ sessionId })!
  // The doctor mails a patient the recap at this address.
  expect(participants.map(({ name, email }) => [name, email])).toEqual([
    ['Dorian', 'dorian@example.com'],
    ['Rita', ''],
    ['Otto', ''],
  ])
  const appointments = sessionsIn(test.platform)
    .list({})
    .filter(({ title }) => String(title).startsWith('For '))
  // Both appointments count as completed, although the first patient just dropped and both came by
  // the same participant id.
  expect(appointments.map(({ status }) => status)).toEqual(['completed', 'completed'])
})

it.each(['the one before says goodbye', 'the next one looks in too early'])(
  'calls the recording of each visit after its own patient, also if %s',
  async (way) => {
    const [browsers, { doctor, letIn }] = [fakeBrowsers(), await openVisit()]
    const { sessionId } = (await doctor.snapshot()).body.snapshot
    const { token } = doctor.settings
    const record = (action: string, more: object = {}) =>
      test.platform.call('POST', `/api/recording/${action}`, { token, body: { meetingId: room, ...more } })
    // Moves the clock and lets the browser capture a second at that point, so each stretch between
    // arrivals and departures has something in it to be stored.
    const stayUntil = async (minute: number) => {
      await test.moveClock(minute * 60_000)
      browsers[0]?.captures(1)
    }
    const leave = async (page: TestPage) => {
      page.tell('meeting-state:leave', { leftOnPurpose: true })
      await doctor.next('meeting-state:participant-left')
    }
    const [openFirst, openNext] = [
      await planForMaria('rita@example.com', 'For Rita'),
      await planForMaria('otto@example.com', 'For Otto'),
    ]
    const rita = await letIn(test.page('Rita', openFirst().settings))
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    await stayUntil(10)
    const otto = await letIn(test.page('Otto', openNext().settings))
    await stayUntil(11)
    // The two ways differ in who goes first. If the first patient leaves, `endVisitOf` begins the
    // visit of the one who stays. If the newcomer leaves, `returnToFormer` goes back to the first
    // patient's appointment.
    const isEarly = way.includes('early')
    await leave(isEarly ? otto : rita)
    await stayUntil(20)
    await leave(isEarly ? rita : otto)
    await doctor.ask('meeting-state:end')
    const saved = await vi.waitUntil(() => {
      const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
      return all.every(({ status }) => status === 'completed') && all
    }, 20_000)
    // Two recordings are expected in both cases. When the next one had just looked in, both parts
    // belong to the first patient and bear that title.
    expect(saved.map(({ name }) => name)).toEqual(['For Rita', isEarly ? 'For Rita' : 'For Otto'])
  },
)

it.each(['For Rita', 'Rita’s knee'])(
  'calls the recording of a patient %s, whatever the doctor calls the session for the next one',
  async (name) => {
    const [browsers, { doctor, letIn }] = [fakeBrowsers(), await openVisit()]
    const { sessionId } = (await doctor.snapshot()).body.snapshot
    const record = (action: string, more: object = {}) => {
      const body = { meetingId: room, ...more }
      return test.platform.call('POST', `/api/recording/${action}`, { token: doctor.settings.token, body })
    }
    const rename = (sessionName: string) => doctor.ask('meeting-state:session-update', { sessionName })
    const [openFirst, openNext] = [
      await planForMaria('rita@example.com', 'For Rita'),
      await planForMaria('otto@example.com', 'For Otto'),
    ]
    const rita = await letIn(test.page('Rita', openFirst().settings))
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    browsers[0]?.captures(1)
    // In one run the title of the appointment stays, in the other the doctor changes it while the
    // patient is there. Either way it must survive what is typed later.
    if (name !== 'For Rita') await rename(name)
    rita.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    // These names are given after the first patient has left and before the next has come. They
    // belong to the coming visit, so they may not rename the recording that is already over, and
    // the last of them also wins over the next appointment's own title.
    for (const next of ['Otto', 'Otto’s back']) await rename(next)
    const otto = await letIn(test.page('Otto', openNext().settings))
    expect((await otto.snapshot()).body.snapshot.sessionName).toBe('Otto’s back')
    await test.moveClock(5 * 60_000)
    browsers[0]?.captures(1)
    await doctor.ask('meeting-state:end')
    const saved = await vi.waitUntil(() => {
      const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
      return all.every(({ status }) => status === 'completed') && all
    }, 20_000)
    expect(saved.map((one) => one.name)).toEqual([name, 'Otto’s back'])
  },
)

it('records by itself the visits whose own appointments ask for it, whichever the doctor has opened', async () => {
  const { call, signIn, records } = test.platform
  const token = await signIn('dorian@example.com')
  // The first and the third appointment ask to be recorded, the second does not. The index is used
  // again in `see`, so `see(1)` is the visit that must not be recorded.
  const planned = await Promise.all(
    [true, false, true].map(async (auto_record, index) => {
      const body = { title: `Visit ${index}`, room_id: room, auto_record, scheduled_start: new Date() }
      const { id, meetingLink } = (await call('POST', '/api/entities/scheduled-meeting', { token, body }))
        .body
      return { id, invite: meetingLink.split('#visitInvite=')[1] }
    }),
  )
  const browsers = fakeBrowsers()
  const join = { scheduledMeetingId: planned[0]?.id }
  const { doctor, letIn } = await openVisit({ join })
  const read = async () => (await doctor.snapshot()).body.snapshot
  const { sessionId, hostControls } = await read()
  expect(hostControls.recordsByItself).toBe(true)
  const record = (action: string, more: object = {}) =>
    call('POST', `/api/recording/${action}`, { token, body: { meetingId: room, ...more } })
  await record('start')
  await record('ready', { readyToken: browsers[0]?.readyToken })
  // Runs one visit and returns two things as they were right after the patient had entered:
  // whether a recording was running, and whether this visit is to be recorded by itself. The clock
  // and the departure come afterwards and do not affect the result.
  const see = async (index: number) => {
    const visitInvite = planned[index]?.invite
    const doorHeaders = { 'X-Halvo-Visit-Invite': visitInvite }
    const patient = await letIn(test.page(`Patient ${index}`, { room, doorHeaders, join: { visitInvite } }))
    const { recording, hostControls: controls } = await read()
    await test.moveClock((index + 1) * 5 * 60_000)
    browsers[0]?.captures(1)
    patient.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    return [recording.isRecording, controls.recordsByItself ?? false]
  }
  expect(await see(0)).toEqual([true, true])
  // The doctor opened the room by the first appointment, which asks for recording, and that
  // recording was running. It is off for the second patient, since their own appointment decides.
  expect(await see(1)).toEqual([false, false])
  expect((await read()).recordingFailure).toMatchObject({ isPlanned: true })
  expect(await see(2), 'the doctor’s page starts it').toEqual([false, true])
  // Only the first visit has led to a recording, with the doctor and that patient in it. For the
  // third the setting is on again, but in this test no page acts on it.
  expect(
    records
      .of(RECORDINGS)
      .list({ sessionId })
      .map(({ participants }) => participants),
  ).toEqual([[{ name: 'Dorian' }, { name: 'Patient 0' }]])
})

it('records nobody because the doctor opens the appointment of another patient meanwhile', async () => {
  const { doctor, letIn, invited } = await openVisit()
  const { token } = doctor.settings
  const plan = { title: 'For Otto', room_id: room, auto_record: true, scheduled_start: new Date() }
  const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan }))
    .body
  const walter = await letIn(invited('Walter'))
  // The doctor's second page opens an appointment with recording while a different patient is in
  // the room. The setting must not reach the visit that is going on.
  const again = await test.page('Dorian', { room, token, join: { scheduledMeetingId: id } }).enter()
  const readControls = async () => (await again.snapshot()).body.snapshot.hostControls
  expect((await readControls()).recordsByItself ?? false).toBe(false)
  walter.tell('meeting-state:leave', { leftOnPurpose: true })
  await again.next('meeting-state:participant-left')
  await letIn(invited('Otto'))
  // The other patient has gone, and now the appointment that the doctor opened counts. The patient
  // came by the visit's general invite, so it is not their link that brings the setting with it.
  expect((await readControls()).recordsByItself).toBe(true)
})

it.each(['by the link of the first appointment', 'without a link'])(
  'gives each patient’s recording in a personal room to their own appointment, if the doctor has opened it %s',
  async (way) => {
    const { call, signIn, records } = test.platform
    const token = await signIn('klara@example.com')
    const quick = { name: 'Quick Meeting', session_type: 'meeting', waitingRoomEnabled: true }
    const { id } = (await call('POST', '/api/entities/event-folder', { token, body: quick })).body
    const plan = async (title: string, invitee: string) => {
      const scheduled_start = new Date().toISOString()
      const body = { title, room_id: id, scheduled_start, invitees: [{ email: invitee }] }
      const event = (await call('POST', '/api/entities/scheduled-meeting', { token, body })).body
      return { id: event.id, visitInvite: event.meetingLink.split('#visitInvite=')[1] }
    }
    const planned = [await plan('For Otto', 'otto@example.com'), await plan('For Rita', 'rita@example.com')]
    const browsers = fakeBrowsers()
    // In one run the doctor enters by the first appointment, in the other without naming one. The
    // expected result is the same, because the patients' own links decide to which appointment a
    // recording belongs.
    const join = way.startsWith('by') ? { scheduledMeetingId: planned[0]?.id } : {}
    const klara = await test.page('Klara', { room: id, token, join }).enter()
    const lobby = await test.page('Lobby', { room: id }).connect()
    lobby.tell('host-join', { hostId: klara.participantId, authToken: token })
    const record = (action: string, more: object = {}) =>
      call('POST', `/api/recording/${action}`, { token, body: { meetingId: id, ...more } })
    const { sessionId } = (await klara.snapshot()).body.snapshot
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    // Sees the patients one after the other, each by the link of their own appointment, while a
    // single recording keeps running. The departure is awaited before the next knock, so the
    // visits do not overlap.
    for (const [index, { visitInvite }] of planned.entries()) {
      const doorHeaders = { 'X-Halvo-Visit-Invite': visitInvite }
      const patient = await test.page(`Patient ${index}`, { room: id, doorHeaders }).connect()
      await patient.knock({ visitInvite })
      await lobby.ask('admit-participant', { odId: patient.participantId })
      await patient.enter()
      await test.moveClock((index + 1) * 5 * 60_000)
      browsers[0]?.captures(1)
      patient.tell('meeting-state:leave', { leftOnPurpose: true })
      await klara.next('meeting-state:participant-left')
    }
    await klara.ask('meeting-state:end')
    const saved = await vi.waitUntil(() => {
      const all = records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
      return all.every(({ status }) => status === 'completed') && all
    }, 20_000)
    expect(saved.map(({ name, eventId }) => [name, eventId])).toEqual([
      ['For Otto', planned[0]?.id],
      ['For Rita', planned[1]?.id],
    ])
  },
)

// All three appointments share room and title, so the title in the query cannot tell them apart.
// The invite in the header has to, also after one has been cancelled and another given to somebody
// else.
it('tells each patient of a personal room about their own appointment, where all have one title', async () => {
  const { call, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const quick = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = (await call('POST', '/api/entities/event-folder', { token, body: quick })).body
  const starts = [1, 2, 3].map((hours) => new Date(Date.now() + hours * HOUR_MS).toISOString())
  const plan = async (scheduled_start: string, index: number) => {
    const invitees = [{ email: `patient${index}@example.com` }]
    const body = { title: 'Check-up', room_id: id, scheduled_start, invitees }
    const event = (await call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    const headers = { 'X-Halvo-Visit-Invite': event.meetingLink.split('#visitInvite=')[1] }
    const change = (changes: object) =>
      call('PUT', `/api/entities/scheduled-meeting/${event.id}`, { token, body: changes })
    const read = async () =>
      (await call('GET', `/api/element/meeting-by-name?name=${id}&eventName=Check-up`, { headers })).body
        .meeting
    return { change, read }
  }
  const planned = await Promise.all(starts.map(plan))
  const readAll = () => Promise.all(planned.map(({ read }) => read()))
  expect(await readAll()).toMatchObject(starts.map((scheduled_start) => ({ planned: { scheduled_start } })))
  await planned[1]?.change({ status: 'cancelled' })
  await planned[2]?.change({ invitees: [{ email: 'another@example.com' }] })
  // The first appointment was not changed and must still show its own start. It would not if the
  // lookup took any appointment with this title.
  const [first, ...others] = await readAll()
  expect(first).toMatchObject({ planned: { scheduled_start: starts[0] } })
  expect(others).toMatchObject([{ isCancelled: true }, { isElsewhere: true }])
})

it('tells nobody who guesses a title when a doctor sees that patient, but all who have the link', async () => {
  const { call, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const create = async (kind: string, body: object) =>
    (await call('POST', `/api/entities/${kind}`, { token, body })).body
  const { id } = await create('event-folder', { name: 'Quick Meeting', session_type: 'meeting' })
  const scheduled_start = new Date(Date.now() + HOUR_MS).toISOString()
  const read = async (title: string, headers = {}) => {
    const path = `/api/element/meeting-by-name?name=${id}&eventName=${encodeURIComponent(title)}`
    const { planned, isCancelled, isElsewhere, meetingEnded } = (await call('GET', path, { headers })).body
      .meeting
    return { planned, isCancelled, isElsewhere, meetingEnded }
  }
  // The answer for somebody without a link. It is the same before and after a cancellation, so a
  // change in it cannot tell a person who tries a name that there is such an appointment.
  const nothing = { planned: undefined, isCancelled: undefined, isElsewhere: false, meetingEnded: false }
  const invited = { title: 'Check-up Diego Núñez', invitees: [{ email: 'diego@example.com' }] }
  // The second appointment has no invitees and names the patient in the title alone. It is treated
  // in the same way, so the protection does not depend on somebody having been invited.
  for (const body of [invited, { title: 'Diego Núñez, by phone' }]) {
    const session = await create('scheduled-meeting', { ...body, room_id: id, scheduled_start })
    const headers = { 'X-Halvo-Visit-Invite': session.meetingLink.split('#visitInvite=')[1] }
    const change = (changes: object) =>
      call('PUT', `/api/entities/scheduled-meeting/${session.id}`, { token, body: changes })
    expect(await read(body.title)).toEqual(nothing)
    expect(await read(body.title, headers)).toMatchObject({ planned: { scheduled_start } })
    await change({ status: 'cancelled' })
    expect(await read(body.title)).toEqual(nothing)
    expect(await read(body.title, headers)).toMatchObject({ isCancelled: true })
  }
  // A class with registration is the counterpart: its title alone is enough to learn when it
  // starts, without any link.
  const plan = { title: 'Back school', session_type: 'meeting', require_registration: true }
  await create('scheduled-meeting', { ...plan, room_id: id, scheduled_start })
  expect(await read('Back school')).toMatchObject({ planned: { scheduled_start } })
})

it('leads no patient to the registration of the class that their doctor gives just then', async () => {
  const { call, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const create = async (kind: string, body: object) =>
    (await call('POST', `/api/entities/${kind}`, { token, body })).body
  const { id } = await create('event-folder', { name: 'Quick Meeting', session_type: 'meeting' })
  const plan = async (title: string, minutes: number, more: object) => {
    const scheduled_start = new Date(Date.now() + minutes * 60_000).toISOString()
    return create('scheduled-meeting', {
      title,
      session_type: 'meeting',
      room_id: id,
      scheduled_start,
      ...more,
    })
  }
  // The class begins now and the check-up 45 minutes later, in the same room. The doctor opens the
  // room for the class, so a patient who comes early meets a session that is not theirs.
  const lesson = await plan('Back school', 0, { require_registration: true })
  const { meetingLink } = await plan('Check-up', 45, { invitees: [{ email: 'pia@example.com' }] })
  const klara = await test.page('Klara', { room: id, token, join: { scheduledMeetingId: lesson.id } }).enter()
  // Reduces the answer to where the page would lead: an address if there is a `door`, else the
  // list of things to choose from, else the room itself.
  const lookUp = async (asked: object, invite = '') => {
    const path = `/api/element/meeting-by-name?${new URLSearchParams({ name: id, ...asked })}`
    const { door, choose } = (await call('GET', path, { headers: { 'X-Halvo-Visit-Invite': invite } })).body
    return door ?? choose?.map(({ pick }: { pick: string }) => pick) ?? 'the room'
  }
  const registration = `/Register?webinar_id=${lesson.id}`
  expect(await lookUp({ eventName: 'Back school' })).toBe(registration)
  expect(await lookUp({ eventName: 'Check-up' }, meetingLink.split('#visitInvite=')[1])).toBe('the room')
  // Without a title or a link it is unclear what somebody wants, so both are offered: the class by
  // the id of its appointment, and the doctor by the id of the room. The two lines below follow
  // one choice each.
  expect(await lookUp({})).toEqual([lesson.id, id])
  expect(await lookUp({ pick: lesson.id })).toBe(registration)
  expect(await lookUp({ pick: id })).toBe('the room')
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const pia = await test.page('Pia', { room: id }).connect()
  await pia.knock()
  expect(await klara.ask('meeting-state:end')).toMatchObject({ ended: true })
  const told = pia.everHeard.map(({ event }) => event)
  // Lists all events that the waiting patient has heard, in order. Ending the class tells them
  // that the session is pending again, and nothing sends them to the registration.
  expect(told).toEqual(['waiting-room-join-complete', 'waiting-room-session-pending'])
})

it('stores what each patient said in one sitting separately, even if nobody has recorded it', async () => {
  const { doctor, letIn, invited } = await openVisit()
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  for (const name of ['Pia', 'Paul']) {
    const patient = await letIn(invited(name))
    const segment = { id: `${patient.uid}|1`, speakerUid: patient.uid, text: `I am ${name}` }
    await patient.ask('meeting-state:transcript-segment', { sessionId, segment })
    // The doctor names the session after each patient while nobody records. The expected names
    // show that these titles are not used for such stored words: both bear the name of the room.
    await doctor.ask('meeting-state:session-update', { sessionName: `${name}’s check-up` })
    patient.tell('meeting-state:leave')
    await doctor.next('meeting-state:participant-left')
  }
  await doctor.ask('meeting-state:end')
  const kept = await vi.waitUntil(() => {
    const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    // The words are stored some time after the end. An empty list would count as true, so the
    // length is checked to keep waiting until there is something.
    return all.length > 0 && all
  })
  const textsIn = (id: string) => wordsOf(test.platform, id).segments.map(({ text }) => text)
  // There is one entry for each patient, with their own sentence. The doctor said nothing and is
  // not among the participants.
  expect(kept.map(({ id, name, participants }) => [name, participants, textsIn(id)])).toEqual([
    ['Consultation 1', [{ name: 'Pia' }], ['I am Pia']],
    ['Consultation 1', [{ name: 'Paul' }], ['I am Paul']],
  ])
})

it('calls no patient’s words after the appointment for which the doctor had opened their personal room', async () => {
  const { call, signIn, records } = test.platform
  const token = await signIn('klara@example.com')
  const ask = async (path: string, body: object) => (await call('POST', path, { token, body })).body
  const quick = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id } = await ask('/api/entities/event-folder', quick)
  const planned = {
    title: 'For Rita',
    room_id: id,
    session_type: 'meeting',
    invitees: [{ email: 'rita@example.com' }],
  }
  const scheduled_start = new Date().toISOString()
  const event = await ask('/api/entities/scheduled-meeting', { ...planned, scheduled_start })
  const opened = { scheduledMeetingId: event.id, sessionName: 'For Rita' }
  // The doctor opens the room by one patient's appointment and takes over its title. The patient
  // who then comes is a different one and has no link, so nothing connects them with that
  // appointment.
  const klara = await test.page('Klara', { room: id, token, join: opened }).enter()
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const otto = await test.page('Otto', { room: id }).enter()
  const { sessionId } = (await klara.snapshot()).body.snapshot
  const segment = { id: `${otto.uid}|1`, speakerUid: otto.uid, text: 'I am Otto' }
  await otto.ask('meeting-state:transcript-segment', { sessionId, segment })
  await klara.ask('meeting-state:end')
  const kept = await vi.waitUntil(() => records.of(RECORDINGS).find({ sessionId }))
  expect(kept.name).toBe('Quick Meeting')
})

it('shows a patient who was let in too early, and their specialist, nothing that the one before has written', async () => {
  const { doctor, letIn, invited, request } = await openVisit()
  const write = (page: TestPage, message: string) =>
    page.ask('meeting-state:chat-message', { message: { id: message, message }, delivery: {} })
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave')
    // Two patients leave in the course of this test, and the predicate picks the departure of the
    // page concerned.
    await doctor.next(
      'meeting-state:participant-left',
      ({ participantId }) => participantId === page.participantId,
    )
  }
  const readsIn = async (page: TestPage) =>
    (await page.snapshot()).body.snapshot.chatMessages.map(({ message }: { message: string }) => message)
  const pia = await letIn(invited('Pia'))
  await write(pia, 'I have a rash')
  const paul = await letIn(invited('Paul'))
  await write(paul, 'Am I early?')
  await leave(paul)
  await write(pia, 'Now that we are alone: it hurts')
  await leave(pia)
  await paul.enter()
  await write(paul, 'My turn')
  // What the other patient wrote before this one came, and while this one was out, is not shown.
  // `mayRead` asks through `wasThere` whether the reader was present at the time of a message, and
  // this patient was present for their own two.
  expect(await readsIn(paul)).toEqual(['Am I early?', 'My turn'])

  await request(paul)
  const { page: sam } = await claimByMail('Sam')
  await letIn(sam)
  // The specialist was called for the second patient and reads what that patient may read. The
  // doctor, who was there throughout, has all four messages.
  expect(await readsIn(sam)).toEqual(['Am I early?', 'My turn'])
  expect(await readsIn(doctor)).toHaveLength(4)
})

it.each(['the same patient', 'the next one'])(
  'shows a specialist who was cut off and is called again what the patient has written meanwhile: %s',
  async (which) => {
    const { doctor, letIn, invited, request, reaches } = await openVisit()
    const write = (page: TestPage, message: string) =>
      page.ask('meeting-state:chat-message', { message: { id: message, message }, delivery: {} })
    let patient = await letIn(invited('Pia'))
    await write(patient, 'I have a rash')
    await request(patient)
    const sam = await letIn((await claimByMail('Sam')).page)
    await reaches('hosting')
    sam.close()
    await reaches('reconnecting')
    const { token } = doctor.settings
    // The id is read from the current handoff because the helper above did not keep the answer to
    // the request. Cancelling it clears the way for the new request `r2`.
    const { handoffId } = (await test.platform.call('GET', `${VISIT}/warm-handoff`, { token })).body.handoff
    await test.platform.call('POST', `${VISIT}/warm-handoff/${handoffId}/cancel`, { token })
    if (which === 'the next one') {
      patient.tell('meeting-state:leave', { leftOnPurpose: true })
      await doctor.next(
        'meeting-state:participant-left',
        ({ participantId }) => participantId === patient.participantId,
      )
      patient = await letIn(invited('Paul'))
    }
    await write(patient, 'It hurts')
    await request(patient, { requestId: 'r2' })
    const again = await letIn((await claimByMail('Sam')).page)
    const { chatMessages } = (await again.snapshot()).body.snapshot
    // Just the last message is compared. The point is that the specialist, who has been here
    // before and comes back by a new claim from the same browser, is not held to what they could
    // read at the time of the first one.
    expect(chatMessages.at(-1)).toMatchObject({ message: 'It hurts' })
  },
)

it('lets no specialist whose connection broke in one visit back into the next one', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  sam.close()
  await reaches('reconnecting')
  pia.tell('meeting-state:leave')
  await doctor.next(
    'meeting-state:participant-left',
    ({ participantId }) => participantId === pia.participantId,
  )
  await letIn(invited('Paul'))
  // The handoff was waiting for the specialist to reconnect. The next patient's arrival ends it,
  // so neither the door nor a direct join brings the specialist into a visit to which nobody
  // called them.
  await reaches('ended')
  expect((await sam.askDoor()).body.code).toBe('telehealth_offer_not_live')
  await sam.connect()
  expect(await sam.join()).not.toBe('in')
})

it('tells nobody in the next visit how the request for the patient before has ended', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  await test.moveClock(61_000)
  await reaches('expired')
  pia.tell('meeting-state:leave')
  await doctor.next(
    'meeting-state:participant-left',
    ({ participantId }) => participantId === pia.participantId,
  )
  const paul = await letIn(invited('Paul'))
  // `beginNextVisit` sends this event to the room without any data. Pages have to ask again for
  // the handoff, and the next patient's page is then told that there is none.
  await doctor.next('telehealth:handoff-changed')
  const headers = { 'X-Halvo-Admission': paul.grant ?? '' }
  const { body } = await test.platform.call('GET', `${VISIT}/warm-handoff`, { headers })
  expect(body).toMatchObject({ success: true, handoff: null })
  const listed = async (query: string) =>
    (await callAs('dorian@example.com', `/api/telehealth/handoff-history?roomId=${room}${query}`)).body
      .requests
  // The request is gone from the current visit but not from the clinic's history, where the doctor
  // still finds it under the earlier patient's name.
  expect(await listed('&currentVisit=true')).toEqual([])
  expect(await listed('')).toMatchObject([{ patientName: 'Pia' }])
})

it('tells a patient whom the doctor has left alone that no specialist has come', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  // The doctor leaves before anybody has claimed the request. Once it has expired, the patient's
  // page is told both facts, that nobody came and that the doctor is gone, and so can say more
  // than that it is waiting.
  await doctor.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.moveClock(61_000)
  await reaches('expired')
  const headers = { 'X-Halvo-Admission': pia.grant ?? '' }
  const { body } = await test.platform.call('GET', `${VISIT}/warm-handoff`, { headers })
  expect(body.handoff).toMatchObject({ status: 'expired', doctorLeft: true })
})

it('takes the rights of a specialist who was the host of the visit', async () => {
  fakeBrowsers()
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const { handoffId } = (await request(await letIn(invited('Pia')))).body.handoff
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  const { call, signIn } = test.platform
  const token = await signIn('dorian@example.com')
  await call('POST', '/api/recording/start', { token, body: { meetingId: room } })
  const headers = { 'X-Halvo-Admission': sam.grant ?? '' }
  // The grant to stop the recording is fetched while the specialist still has rights. The test
  // keeps it and uses it after the withdrawal, when it must no longer work.
  const { sid, stopGrant } = (await call('GET', `/api/recording/stop-grant/${room}`, { headers })).body
  // The doctor makes the specialist the host, which is the strongest position in the room.
  // Withdrawing the request has to take this from them too, not just the rights of a co-host.
  doctor.tell('meeting-state:host-transfer', { newHostParticipantId: sam.participantId })
  await sam.next('meeting-state:host-changed')
  await call('POST', `${VISIT}/warm-handoff/${handoffId}/cancel`, { token })
  await sam.next('meeting-state:force-disconnect')
  const stop = { headers: { 'X-Recording-Stop-Grant': stopGrant }, body: { sid } }
  expect((await call('POST', '/api/recording/stop', stop)).status).toBe(403)
})

it('tells a specialist in charge nothing about people who wait for the doctor, and lets only their patient back in', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  // Adds a device of its own to an invited page, both for the door and for joining. `join` is
  // copied with its existing fields, as replacing it would lose the visit's invite.
  const onTablet = (name: string) => {
    const page = invited(name)
    const own = { registrationDevice: `tablet of ${name}` }
    Object.assign(page.settings, { door: own, join: { ...page.settings.join, ...own } })
    return page
  }
  const wait = async (guest: TestPage) => {
    await guest.connect()
    guest.tell('join-waiting-room', { odId: guest.participantId, odName: guest.name, ...guest.settings.join })
    await guest.next('waiting-room-join-complete')
  }
  const pia = await letIn(onTablet('Pia'))
  const { participantId } = await letIn(onTablet('Hank'))
  // One of the two patients is put out by the doctor. After the doctor has gone, this person must
  // not get back in through the rule that lets the specialist's own patient return.
  await doctor.ask('meeting-state:kick', { participantId })
  const { handoffId } = (await request(pia)).body.handoff
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  await doctor.ask('meeting-state:leave', { participantId: doctor.participantId })
  await test.moveClock(6 * 60_000)
  const [peter, hankAgain, piaAgain] = [onTablet('Peter'), onTablet('Hank'), onTablet('Pia')]
  for (const waiting of [peter, hankAgain]) await wait(waiting)

  sam.tell('host-join', { hostId: sam.participantId, admissionGrant: sam.grant })
  expect(await sam.next('waiting-room-access-denied')).toEqual({ retryable: false })
  const open = { controls: { waitingRoomEnabled: false } }
  // The specialist may not switch the waiting room off either. This would let in those who wait
  // for the doctor, which is the same outcome by another way.
  expect(await sam.ask('meeting-state:host-controls-update', open)).toMatchObject({ ok: false })
  await wait(piaAgain)
  // The patient comes back on a new page and is admitted without anybody's help, known by name and
  // device. The two others, whose pages carry the same invite, hear nothing.
  expect(await piaAgain.next('admission-response')).toMatchObject({ admitted: true })
  expect((await piaAgain.askDoor()).status).toBe(200)
  for (const waiting of [peter, hankAgain])
    expect(await waiting.all('admission-response'), waiting.name).toEqual([])

  // On the new page, they also decide what happens when the specialist drops.
  pia.close()
  piaAgain.close()
  await piaAgain.enter()
  sam.close()
  await reaches('reconnecting')
  await test.moveClock(7 * 60_000)
  await reaches('patient_choice')
  // The new page has taken the patient's place fully: when the specialist drops and does not
  // return, it is this page that may ask for another one.
  expect(await piaAgain.ask('telehealth:patient-eligibility')).toEqual({ eligible: true })
  expect(await piaAgain.ask('telehealth:patient-request-specialist', { handoffId })).toMatchObject({
    ok: true,
  })
})

it('lets the patient choose when the specialist drops after the doctor has left, and records all of it', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  const { handoffId } = (await request(pia)).body.handoff
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  await doctor.ask('meeting-state:leave', { participantId: doctor.participantId })
  sam.close()
  await reaches('reconnecting')
  await test.moveClock(31_000)
  await reaches('patient_choice')

  expect(await pia.ask('telehealth:patient-request-specialist', { handoffId })).toMatchObject({ ok: true })
  expect(await pia.ask('telehealth:patient-request-specialist', { handoffId })).toMatchObject({ ok: true })
  // One mail is from the doctor's request and one from the patient's. The patient asked twice, so
  // the repeated call sent nothing more.
  expect(await mailsToDesk()).toHaveLength(2)
  expect((await sam.askDoor()).body.code).toBe('telehealth_offer_not_live')
  await test.moveClock(92_000)
  await reaches('expired')

  const history = '/api/telehealth/handoff-history'
  expect((await callAs('klara@example.com', history)).body.requests).toMatchObject([
    { patientName: 'Pia', specialistName: 'Sam', outcome: 'Ended after a drop', replacementExpired: true },
  ])
  expect((await callAs('klara@example.com', `${history}?status=Completed`)).body.requests).toEqual([])
  const zoneFor = async (query = '') =>
    (await callAs('klara@example.com', `${history}${query}`)).body.timezone
  // No time zone is set for the account yet, so none is given unless the query names one. After
  // the account has got its own, the call without a query returns that.
  expect([await zoneFor(), await zoneFor('?timezone=Asia/Tokyo')]).toEqual([undefined, 'Asia/Tokyo'])
  await test.platform.call('PUT', '/api/team/account', {
    token: await test.platform.signIn('klara@example.com'),
    body: { timezone: 'UTC' },
  })
  expect(await zoneFor()).toBe('UTC')
  expect((await callAs('silvia@example.com', history)).status).toBe(403)
  expect((await callAs('host@example.com', history)).status).toBe(403)
})

it('keeps the doctor out while the specialist is with the patient, but not while the specialist is alone', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  const { token } = doctor.settings
  // Opens a new page for the doctor on each call and reports the code at the door. Undefined means
  // that the door has let them in.
  const comesBack = async () => (await test.page('Dorian', { room, token }).askDoor()).body.code
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    await sam.next('meeting-state:participant-left')
  }
  await leave(doctor)
  expect(await comesBack()).toBe('warm_handoff_room_in_use')
  // The grant that the page still has doesn't open the room either.
  expect(await doctor.join()).toBe('door_changed')
  // The room was closed to the doctor for the patient's sake while the two were together. With the
  // patient gone, nothing is left to disturb, and the door opens although the specialist is still
  // there.
  await leave(pia)
  expect(await comesBack()).toBeUndefined()
})

it('lets a doctor whose laptop has died go on by phone while the specialist is with the patient', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  await request(await letIn(invited('Pia')))
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  doctor.cut()
  await sam.next('meeting-state:participant-connection')
  // The doctor did not leave on purpose, and after 40 seconds without a connection counts as gone.
  // Unlike a goodbye, this does not hand the room over: the list shows it as not in use, and the
  // doctor can enter by phone.
  await test.moveClock(40_000)
  await sam.next('meeting-state:participant-left')
  const rooms = (await callAs('dorian@example.com', '/api/rooms')).body.data
  expect(rooms).toMatchObject([{ warmHandoffInUse: false }])
  const phone = await test.page('Dorian', { room, token: doctor.settings.token }).enter()
  phone.tell('meeting-state:leave', { leftOnPurpose: true })
  await sam.next('meeting-state:participant-left')
  // Leaving on purpose from the phone is the goodbye that was not said before. It applies to the
  // person, so the old laptop is refused along with the phone.
  for (const page of [phone, doctor])
    expect((await page.askDoor()).body.code).toBe('warm_handoff_room_in_use')
})

it('lets a specialist in who is called again, and opens the mail in the same tab', async () => {
  const { letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  sam.tell('meeting-state:leave', { leftOnPurpose: true })
  await reaches('ended')
  await request(pia, { requestId: 'r2' })
  const { settings } = (await claimByMail('Sam')).page
  // The tab still has the id and the grant from the first claim. Coming with both and a new claim
  // is accepted, whereas the patient's id, used without their grant, is refused as taken.
  const { participantId, grant } = sam
  await letIn(test.page('Sam', { ...settings, participantId, grant: grant ?? '' }))
  await reaches('hosting')
  // Somebody else's id stays theirs.
  const asPia = test.page('Sam', { ...settings, participantId: pia.participantId })
  expect((await asPia.askDoor()).body.code).toBe('PARTICIPANT_ID_IN_USE')
})

it('lets a patient whose phone has slept back in to the specialist, where nobody could let them in', async () => {
  const { doctor, letIn, request, reaches, invited } = await openVisit()
  const pia = await letIn(invited('Pia'))
  await request(pia)
  const sam = await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  await doctor.ask('meeting-state:leave', { participantId: doctor.participantId })
  pia.cut()
  await sam.next('meeting-state:participant-connection')
  await test.moveClock(60_000)
  await test.moveClock(8 * 60_000)
  // The doctor is gone and a specialist cannot admit from the waiting room. The patient is
  // therefore let straight in after minutes without a connection, as sending them to wait would
  // leave them there.
  expect((await pia.askDoor()).status).toBe(200)
})

/** An appointment of one Maria; each opens her mail at the practice's tablet. */
async function planForMaria(email: string, title = 'Check-up') {
  // Plans an appointment, takes the invite from the mail and returns a function that makes pages
  // with it. Called several times, that function gives the same patient on different devices, or
  // somebody else who holds the same link.
  const token = await test.platform.signIn('dorian@example.com')
  const scheduled_start = new Date().toISOString()
  const body = { title, room_id: room, scheduled_start, invitees: [{ email }] }
  await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
  const [mail] = await readMessages(test.platform, email)
  // The pattern takes the invite up to the next white space. If the mail or the link is not found,
  // the empty array makes the invite an empty string.
  const [, visitInvite = ''] = /#visitInvite=(\S+)/.exec(mail?.text ?? '') ?? []
  const doorHeaders = { 'X-Halvo-Visit-Invite': visitInvite }
  return (registrationDevice = 'tablet', name = 'Maria') => {
    const own = { registrationDevice }
    return test.page(name, { room, door: own, doorHeaders, join: { ...own, visitInvite } })
  }
}

it('calls no specialist to the next patient of the same name at the same tablet', async () => {
  const { letIn, request, reaches } = await openVisit()
  const [first, second] = [await planForMaria('maria@example.com'), await planForMaria('other@example.com')]
  const maria = await letIn(first())
  await request(maria)
  // She doesn't press "Leave".
  maria.cut()
  // Name and tablet are the same, but the invite is of another appointment. That difference has to
  // be enough to end the request made for the first patient, even though she never said goodbye.
  await letIn(second())
  await reaches('ended')
})

it('lets no other patient of the same name in to the specialist, who sits at the same tablet', async () => {
  const { doctor, letIn, request, reaches } = await openVisit()
  const [first, second] = [await planForMaria('maria@example.com'), await planForMaria('other@example.com')]
  const maria = await letIn(first())
  await request(maria)
  await letIn((await claimByMail('Sam')).page)
  await reaches('hosting')
  await doctor.ask('meeting-state:leave', { participantId: doctor.participantId })
  const wait = async (page: TestPage) => {
    await page.connect()
    page.tell('join-waiting-room', { odId: page.participantId, odName: page.name, ...page.settings.join })
    await page.next('waiting-room-join-complete')
    return page
  }
  // Each of these two shares something with the patient: the first has her name and tablet but
  // another appointment, the second her link but another name and device. Neither is taken for
  // her.
  const others = [await wait(second()), await wait(first('phone', 'Peter'))]
  // She has opened her link again, and then on the phone.
  for (const device of ['tablet', 'phone'])
    expect(await (await wait(first(device))).next('admission-response')).toMatchObject({ admitted: true })
  // Checked last, after the patient herself has been admitted twice, so her admissions have not
  // brought in those who wait beside her.
  for (const other of others) expect(await other.all('admission-response')).toEqual([])
})
