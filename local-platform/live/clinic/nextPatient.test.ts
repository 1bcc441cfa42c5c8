/*
 * Plays a doctor's consulting hours against a running test platform and checks what passes from
 * one patient to the next: admission, chat, stage, recordings, contracts and the status of
 * appointments. Most tests start with openConsultingHours, which brings the doctor in and gives
 * back helpers that let patients knock, admit them through a lobby page and take them into the
 * room. The tests then read snapshots, replies and door codes to see what a person gets. The room
 * is shared state that is reset before each test, so moveTo has to run before a helper reads it. A
 * departure is told without waiting for a reply, so the tests wait for the doctor's page to hear
 * of it before the next step.
 */
import { randomUUID } from 'node:crypto'
import { io, type Socket } from 'socket.io-client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DAY_MS } from '@protocol/durations'
import { screenShareUidFor } from '@protocol/mediaUids'
import type { WaitingGuest } from '@protocol/room/waitingRoom'
import { WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { saveTestTemplate } from '../../contracts/testing/sendTestContract'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { wordsOf } from '../../workspace/recordings/words/recordingWords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { LOUD, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'
import type { Any, PageSettings, TestPage } from '../TestPage'

const test = startLiveTest()
/**
 * These labels serve both as part of a test's title and as the argument of moveTo, which compares
 * the first one by its exact text. Rewording it here alone would send the cases for the visit room
 * to a personal room.
 */
const PLACES = ['a room for visits', 'a doctor’s personal room'] as const
/**
 * The room in which the current test plays. The helpers read it at the moment they are called, so
 * a moveTo that came after planAppointment or openConsultingHours would leave the appointment or
 * the doctor in the former room.
 */
let room = ''
beforeEach(() => {
  room = 'riverside'
})

/**
 * Leaves the visit room as it is, since beforeEach has set it already. For the other place,
 * Klara's account creates an event folder with a waiting room, and the id of that folder becomes
 * the room for the rest of the test.
 */
async function moveTo(place: (typeof PLACES)[number]) {
  if (place === 'a room for visits') return
  const { call, records, signIn } = test.platform
  const token = await signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting', waitingRoomEnabled: true }
  room = (await call('POST', '/api/entities/event-folder', { token, body })).body.id
  // Dorian plays the doctor, but the folder was made by Klara's account, so he is given the admin
  // role and all rooms straight in the records. The lookup needs a team member with his address
  // and throws if there is none.
  const members = records.of(TEAM_MEMBERS)
  members.update(members.find({ email: 'dorian@example.com' })!.id, { role: 'admin', allRooms: true })
}

/**
 * Sockets that single tests open beside their pages. A test has to push them here, or they would
 * outlive it. The splice(0) in afterEach hands over the items and empties the array in one go, so
 * that a later test does not disconnect them once more.
 */
const lines: TestLine[] = []
const boards: Socket[] = []
afterEach(() =>
  [...lines.splice(0).map(({ socket }) => socket), ...boards.splice(0)].forEach((socket) =>
    socket.disconnect(),
  ),
)

/** An appointment, with the link that its list or its mail gives the patient. */
async function planAppointment(title: string, scheduled_start = new Date().toISOString(), email = '') {
  const token = await test.platform.signIn('dorian@example.com')
  const body = {
    title,
    room_id: room,
    scheduled_start,
    invitees: [{ email: email || 'patient@example.com' }],
  }
  const planned = await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
  // Without an email the appointment still has an invitee, but no mailbox is read, and the link
  // comes from the platform's reply. With one, the first link in the text of the first mail is
  // used, and the reply's link is just the fallback. Tests rely on this difference between a
  // mailed and a copied link.
  const [mail] = email ? await readMessages(test.platform, email) : []
  const link = /http\S+/.exec(mail?.text ?? '')?.[0] ?? planned.body.meetingLink
  // The invite is the part after "#visitInvite=", so a link that ends in "#visitInvite=abc" gives
  // "abc". The second argument is a base for relative links, which URL would refuse without one. A
  // link with no fragment gives an empty invite.
  const { hash } = new URL(link, 'https://x.io')
  return { scheduledMeetingId: planned.body.id, invite: hash.replace('#visitInvite=', '') }
}

/**
 * Brings the doctor in, has an invite issued for the session that he is in, and connects a second
 * page, the lobby, which does the admitting. The steps depend on each other: the invite needs the
 * sessionId from his snapshot, and host-join needs his participantId. Through join, a test opens
 * the room for a planned appointment.
 */
async function openConsultingHours(join: PageSettings['join'] = {}) {
  const token = await test.platform.signIn('dorian@example.com')
  const doctor = await test.page('Dorian', { room, token, join }).enter()
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  const asked = { token, body: { sessionId } }
  const issued = await test.platform.call('POST', `/api/telehealth/visits/${room}/invite`, asked)
  const inviteOfSitting: string = issued.body.invite
  const lobby = await test.page('Lobby', { room }).connect()
  lobby.tell('host-join', { hostId: doctor.participantId, authToken: token })
  // The host-join above was told and not asked, so nothing has confirmed it yet. Waiting for the
  // first list keeps an admission from being sent before the lobby counts as the host's.
  await lobby.next('waiting-room-update')

  /** A patient whom the doctor has let in from the waiting room. */
  async function admitPatient(
    name: string,
    registrationDevice = `browser of ${name}`,
    invite: string = inviteOfSitting,
    more: PageSettings = {},
  ) {
    // The device defaults to one for each name, so calling seePatient('Pia') twice gives two pages
    // with the same device. Tests pass a fixed one such as 'tablet' to put different people at one
    // machine.
    const own = { registrationDevice }
    const doorHeaders = { 'X-Halvo-Visit-Invite': invite }
    // The extra settings are spread last and win over the ones before. A test that passes its own
    // door therefore replaces the whole object, and has to repeat registrationDevice in it.
    const patient = test.page(name, { room, door: own, doorHeaders, ...more })
    await patient.connect()
    await patient.knock({ visitInvite: invite })
    await lobby.ask('admit-participant', { odId: patient.participantId })
    return patient
  }
  // admitPatient ends when the patient is admitted but not yet in the room. Tests about people who
  // come late, or not at all, need that gap; the others use seePatient, which goes on into the
  // room.
  const seePatient = async (...who: Parameters<typeof admitPatient>) => (await admitPatient(...who)).enter()
  return { doctor, lobby, admitPatient, seePatient, inviteOfSitting }
}

/**
 * The text is also the id of the message. Later steps can so pin, feature, quote or react to a
 * message by its text, and a search for a word in a snapshot finds even a bare reference to it.
 * The texts within one test have to differ for this.
 */
const write = (page: TestPage, message: string) =>
  page.ask('meeting-state:chat-message', { message: { id: message, message }, delivery: {} })
/**
 * Asks for a new snapshot instead of looking at what the page has heard so far. The result is what
 * the platform holds for this participant now, in its order, which is why the tests compare whole
 * lists.
 */
const readsIn = async (page: TestPage): Promise<string[]> =>
  (await page.snapshot()).body.snapshot.chatMessages.map(({ message }: { message: string }) => message)

it('lets in no patients of different visits with one press, but relatives of one appointment', async () => {
  const { doctor, inviteOfSitting } = await openConsultingHours()
  const [first, second] = [await planAppointment('First'), await planAppointment('Second')]
  const authToken = await test.platform.signIn('dorian@example.com')
  const lobby = await test.page('Lobby', { room }).connect()
  lobby.tell('host-join', { hostId: doctor.participantId, authToken })
  // Stops at the waiting room, unlike admitPatient, so that several people wait at the same time
  // and one press could reach them all.
  const wait = async (odName: string, { invite }: typeof first) => {
    const page = await test.page(odName, { room }).connect()
    const registrationDevice = `browser of ${odName}`
    const { participantId: odId } = page
    page.tell('join-waiting-room', { odId, odName, visitInvite: invite, registrationDevice })
    await page.next('waiting-room-join-complete')
    return odId
  }
  const family = [await wait('Pia', first), await wait('Her mother', first)]
  const other = await wait('Ravi', second)
  // Pia and her mother share an appointment and Ravi has another one, so a press without ids is
  // refused as a whole. With ids, the same request lets in the two of the family, and then Ravi
  // alone.
  expect(await lobby.ask('admit-all-participants')).toMatchObject({ ok: false, code: 'several_patients' })
  expect(await lobby.ask('admit-all-participants', { odIds: family })).toMatchObject({ count: 2 })
  expect(await lobby.ask('admit-all-participants', { odIds: [other] })).toMatchObject({ count: 1 })

  // Walk-ins have no appointment and come by the invite of the sitting. The empty id is there to
  // fit the type of the parameter; wait reads nothing but the invite.
  const walkIns = { scheduledMeetingId: '', invite: inviteOfSitting }
  const both = [await wait('Sue', walkIns), await wait('Tom', walkIns)]
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  // Opening the door admits neither of the two walk-ins: both still wait, now marked for a
  // decision by the host. The list can also hold people who have been admitted, hence the filter.
  const { waitingList } = await lobby.ask('get-waiting-list')
  expect(
    waitingList.filter(({ admissionStatus }: WaitingGuest) => admissionStatus === 'waiting'),
  ).toMatchObject(both.map((odId) => ({ odId, requiresHostDecision: true })))
})

it('shuts the door behind a patient who has left once the doctor sees the next one', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  // Pia has closed the page by mistake, and gets back in at once.
  await pia.enter()
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')

  // Pia is out and nobody has followed her yet. Another page now tries to take a viewer's seat
  // with her participantId and her grant, and is refused, although she herself got back in a
  // moment ago.
  const watching = await test.page('Pia watching', { room }).connect()
  const seat = { viewerSessionId: pia.participantId, admissionGrant: pia.grant }
  expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: false })
  // Fetched before Peter comes, so this is an answer that Pia's page got while the room was still
  // hers. It is used further down, when Peter is already speaking.
  const { body: key } = await pia.askDoor()
  const peter = await seePatient('Peter')
  const [speaker, ear] = [new TestLine(test.platform.origin), new TestLine(test.platform.origin)]
  lines.push(speaker, ear)
  await speaker.join((await peter.askDoor()).body, LOUD)
  // The speaker is on the line with Peter's access and the ear with Pia's older one. Either
  // outcome that keeps her out gives false: the ear cannot join, or it joins and hears nothing of
  // him.
  expect((await ear.join(key, { mode: 'rtc' })) && (await ear.overhears(speaker))).toBe(false)
  // Two ways back are tried. Joining with what the page still holds tells it that the door has
  // changed, and asking at the door sends it to the waiting room.
  expect(await pia.join()).toBe('door_changed')
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
})

it('keeps a patient in who reloads the page after their appointment was cancelled', async () => {
  const { seePatient } = await openConsultingHours()
  const { scheduledMeetingId, invite } = await planAppointment('Pia')
  const pia = await seePatient('Pia', 'browser of Pia', invite)
  const token = await test.platform.signIn('klara@example.com')
  const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
  expect((await test.platform.call('PUT', path, { token, body: { status: 'cancelled' } })).status).toBe(200)
  // Pia's page still holds the grant from her admission, and that outweighs the cancelled
  // appointment.
  expect((await pia.askDoor()).status).toBe(200)
  // Without the grant the page has nothing but the invite, as if somebody opened the link for the
  // first time. Now the cancelled appointment counts, which shows that the 200 above came from the
  // grant.
  pia.grant = null
  expect((await pia.askDoor()).body).toMatchObject({ code: 'visit_ended' })
})

it('lets a patient in whose appointment was cancelled while they waited, once the doctor says so', async () => {
  const { lobby, doctor } = await openConsultingHours()
  const { token } = doctor.settings
  // Plays the same wait with a different change to the appointment. Pia waits by the link from her
  // mail, the appointment changes meanwhile, and her door says visit_ended until the doctor admits
  // her. What comes back is the door's status after that: 200 for a cancelled appointment, 403 for
  // one that names another invitee.
  const waitFor = async (change: object) => {
    const { scheduledMeetingId, invite } = await planAppointment('Check-up', undefined, 'pia@example.com')
    const doorHeaders = { 'X-Halvo-Visit-Invite': invite }
    const pia = await test.page('Pia', { room, doorHeaders }).connect()
    pia.tell('join-waiting-room', { odId: pia.participantId, odName: 'Pia', visitInvite: invite })
    await pia.next('waiting-room-join-complete')
    const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
    await test.platform.call('PUT', path, { token, body: change })
    expect((await pia.askDoor()).body.code).toBe('visit_ended')
    await lobby.ask('admit-participant', { odId: pia.participantId })
    return (await pia.askDoor()).status
  }
  expect(await waitFor({ status: 'cancelled' })).toBe(200)
  // Her place was given to another patient, who may wait as well.
  expect(await waitFor({ invitees: [{ email: 'paula@example.com' }] })).toBe(403)
})

it('tells nobody for whom their appointment was before, though the doctor had opened it', async () => {
  const { scheduledMeetingId } = await planAppointment('For Pia', undefined, 'pia@example.com')
  // The doctor opens the room while the appointment is still called "For Pia". The session may
  // therefore carry her title from before the change, and that is what Peter must not see.
  const { doctor, seePatient } = await openConsultingHours({ scheduledMeetingId })
  const body = { title: 'For Peter', invitees: [{ email: 'peter@example.com' }] }
  const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
  await test.platform.call('PUT', path, { token: doctor.settings.token, body })
  const [mail] = await readMessages(test.platform, 'peter@example.com')
  // Peter needs the invite from his own mail. If the mail held none, the undefined here would make
  // admitPatient fall back to the invite of the sitting, since default parameters apply to
  // undefined.
  const peter = await seePatient('Peter', undefined, /#visitInvite=(\S+)/.exec(mail?.text ?? '')?.[1])
  expect((await peter.snapshot()).body.snapshot.sessionName).toBe('For Peter')
})

it('takes whoever was given the appointment of a patient who is still there for the next one', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const { token } = doctor.settings
  const { scheduledMeetingId, invite } = await planAppointment('Pia', undefined, 'pia@example.com')
  const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
  const pia = await seePatient('Pia', undefined, invite)
  const element = { id: 'scan', type: 'image', name: 'Pia’s scan', data: {} }
  // Put on stage during Pia's visit, and before the appointment is given to Peter. It is what his
  // empty stage is measured against below.
  await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
  const body = { title: 'Peter', invitees: [{ email: 'peter@example.com' }] }
  await test.platform.call('PUT', path, { token, body })
  const [mail] = await readMessages(test.platform, 'peter@example.com')
  const peter = await seePatient('Peter', undefined, /#visitInvite=(\S+)/.exec(mail?.text ?? '')?.[1])
  // Peter comes by the very appointment that Pia came by, and she is still in the room. His empty
  // stage shows that a change of invitee counts as a change of patient, even though the id of the
  // appointment stays the same.
  expect((await peter.ask('meeting-state:stage-sync')).elements).toEqual([])
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  const readStatus = async () => (await test.platform.call('GET', path, { token })).body.status
  // The appointment belongs to Peter by now, so Pia's departure must not complete it while he is
  // still there. It is completed when the doctor ends the session with him in it.
  expect(await readStatus()).toBe('scheduled')
  await doctor.ask('meeting-state:end')
  expect(await readStatus()).toBe('completed')
})

it('keeps a patient whose connection was lost out of the next visit, and tells nobody there their name', async () => {
  const { doctor, admitPatient, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  // Puts Pia's name into the breakout rooms as well. The check on Peter searches the whole
  // snapshot as text, so her name must not reach him from there either.
  const participants = [{ odId: String(pia.uid), odName: 'Pia' }]
  await doctor.ask('breakout:add-rooms', { rooms: [{ name: 'Pia’s tests', participants }] })
  // A closed connection is not a departure. The doctor hears participant-connection instead of
  // participant-left, and Pia's place is still kept when Peter is let in.
  pia.close()
  await doctor.next('meeting-state:participant-connection')
  const peter = await seePatient('Peter')
  expect(JSON.stringify((await peter.snapshot()).body)).not.toContain('Pia')
  await pia.connect()
  expect(await pia.join()).toBe('door_changed')
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })

  // The next one is let in while the one before still says goodbye.
  const paul = await admitPatient('Paul')
  peter.tell('meeting-state:leave')
  // Pia's place was kept after her connection was lost, and its end can be announced by the same
  // event. The condition ties the wait to Peter's departure.
  await doctor.next(
    'meeting-state:participant-left',
    ({ participantId }) => participantId === peter.participantId,
  )
  await paul.enter()
  expect(await peter.join()).toBe('door_changed')
})

/** A class or webinar in the doctor's personal room, for which people register. */
async function planCourse(session_type: string): Promise<string> {
  const token = await test.platform.signIn('dorian@example.com')
  // Planned in the room of the moment and starting now, so moveTo has to have run. Registration is
  // required, and that is how the platform can tell the people of a course from the doctor's
  // patients.
  const plan = { title: 'Back school', session_type, room_id: room, require_registration: true }
  const body = { ...plan, scheduled_start: new Date().toISOString() }
  return (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
}

/** A student who has registered for a class, and knocks. */
async function awaitStudent(meetingId: string) {
  // The address is fixed, so a test can have one student: a second one would register with the
  // same address and share the mailbox.
  const email = 'stu@example.com'
  await test.platform.call('POST', '/api/auth/pre-register', { body: { meetingId, email, firstName: 'Stu' } })
  const [mail] = await readMessages(test.platform, email)
  // The mail carries the registration as the query parameter r. From "?r=a.b-c&x=1" the pattern
  // takes "a.b-c", as it stops at the first character that is no letter, digit, underscore, dot or
  // hyphen. The student's page gets this token and no visit invite.
  const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1]
  const student = await test.page('Stu', { room, door: { registrationToken } }).connect()
  await student.knock()
  return student
}

/**
 * Goes on where awaitStudent stops. The two are separate because one test needs the student still
 * waiting, so that a single press admits them together with a patient.
 */
async function seeStudent(lobby: TestPage, meetingId: string) {
  const student = await awaitStudent(meetingId)
  await lobby.ask('admit-participant', { odId: student.participantId })
  return student.enter()
}

/**
 * The name of the element contains "Pia" on purpose. A search for her name in the text of a
 * snapshot finds the findings, too, and not just her entry among the participants.
 */
const showFindings = (doctor: TestPage) => {
  const element = { id: 'findings', type: 'text', name: 'Findings of Pia', data: {} }
  return doctor.ask('meeting-state:element-add', { element, stageScope: '' })
}

it.each(['meeting', 'webinar'])(
  'shows the people of a %s with registration nothing of a patient whose connection was only just lost',
  async (session_type) => {
    await moveTo('a doctor’s personal room')
    const scheduledMeetingId = await planCourse(session_type)
    const { doctor, lobby, seePatient } = await openConsultingHours()
    const pia = await seePatient('Pia')
    await showFindings(doctor)
    pia.close()
    const { token } = doctor.settings
    // The doctor's first page has opened the room without the course. This second one joins for it
    // while Pia's place is still kept, so the course begins in a room that has only just held a
    // visit.
    const host = await test.page('Dorian', { room, token, join: { scheduledMeetingId } }).enter()
    // A meeting begins for this test when its student is let in and enters. A webinar needs no
    // student here; the host starts it.
    if (session_type === 'meeting') await seeStudent(lobby, scheduledMeetingId)
    else await host.ask('meeting-state:session-update', { webinarStarted: true })
    const { sessionName, participants, activeElements } = (await host.snapshot()).body.snapshot
    expect(sessionName).toBe('Back school')
    // Searched as one text, so that Pia turns up whether she is left among the participants or in
    // the name of the findings on the stage.
    expect(JSON.stringify([participants, activeElements])).not.toContain('Pia')
    expect((await pia.askDoor()).status).not.toBe(200)
  },
)

it.each(['whose people have left early', 'to which nobody has come yet'])(
  'keeps patients apart whom a doctor sees during a class %s',
  async (which) => {
    await moveTo('a doctor’s personal room')
    const scheduledMeetingId = await planCourse('meeting')
    const { doctor, lobby, seePatient } = await openConsultingHours({ scheduledMeetingId })
    const leave = async (page: TestPage) => {
      page.tell('meeting-state:leave', { leftOnPurpose: true })
      await doctor.next('meeting-state:participant-left')
    }
    // Just the first of the two labels contains "early". In that case a student has come and gone
    // before Pia; in the other one the class is still empty when she is let in.
    if (which.includes('early')) await leave(await seeStudent(lobby, scheduledMeetingId))
    const pia = await seePatient('Pia', undefined, (await planAppointment('For Pia')).invite)
    await showFindings(doctor)
    await leave(pia)
    // Peter's appointment asks for a recording and Pia's does not. The last check therefore shows
    // that the session follows the patient who is there, and neither the class for which it was
    // opened nor the visit before.
    const peter = await seePatient('Peter', undefined, (await planRecorded('For Peter', true)).invite)
    expect((await peter.snapshot()).body.snapshot.activeElements).toEqual([])
    expect(await isToBeRecorded(doctor)).toBe(true)
  },
)

it('shows the people of a class its slides, but nothing that somebody saw whom the doctor let in before without a registration', async () => {
  await moveTo('a doctor’s personal room')
  const scheduledMeetingId = await planCourse('meeting')
  const { doctor, lobby, seePatient } = await openConsultingHours({ scheduledMeetingId })
  // The slides go on stage before a patient is there, the findings and the stroke during Pia's
  // visit. The student's snapshot must hold the first and nothing of the rest, so it is searched
  // in the elements, the strokes and the participants.
  const element = { id: 'slides', type: 'image', data: {} }
  await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
  const pia = await seePatient('Pia')
  await showFindings(doctor)
  await doctor.ask('meeting-state:annotation-start', { stroke: { id: 'rash', points: [{ x: 0, y: 0 }] } })
  pia.close()
  const student = await seeStudent(lobby, scheduledMeetingId)
  const { activeElements, annotation, participants } = (await student.snapshot()).body.snapshot
  expect(activeElements.map(({ id }: Any) => id)).toEqual(['slides'])
  expect(annotation.strokes).toEqual([])
  expect(JSON.stringify(participants)).not.toContain('Pia')
})

it('begins a class though its doctor lets in everybody who waits, and one of them is a patient', async () => {
  await moveTo('a doctor’s personal room')
  const scheduledMeetingId = await planCourse('meeting')
  const { doctor, lobby } = await openConsultingHours({ scheduledMeetingId })
  const student = await awaitStudent(scheduledMeetingId)
  const { invite } = await planAppointment('For Pia')
  // Pia knocks by hand here, because seePatient would admit her at once. She and the student have
  // to be waiting together when the doctor presses the button.
  const pia = test.page('Pia', { room, doorHeaders: { 'X-Halvo-Visit-Invite': invite } })
  await pia.connect()
  await pia.knock({ visitInvite: invite })
  // Two patients of different appointments would make this press fail. One patient beside a
  // student does not, so the count is 2.
  expect(await lobby.ask('admit-all-participants')).toMatchObject({ count: 2 })
  await student.enter()
  expect((await doctor.snapshot()).body.snapshot.sessionName).toBe('Back school')
})

it('goes on with a patient who was cut off and is let in again on a new page', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  const data = { question: 'Pain?', options: [{ text: 'Yes' }, { text: 'No' }] }
  await doctor.ask('meeting-state:element-add', { element: { id: 'poll', type: 'poll', data } })
  // The vote is the trace by which the visit is recognised. If the new page began another visit,
  // the poll would come back to the doctor without it.
  await pia.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  pia.cut()
  await doctor.next('meeting-state:participant-connection')
  await test.moveClock(60_000)
  // A new page with no stored admission, but with the name and the default device of the first
  // one. It comes a minute after the cut, before the doctor's page was seen to hear of a
  // departure.
  await seePatient('Pia')
  const { elements } = await doctor.ask('meeting-state:stage-sync')
  expect(elements).toMatchObject([{ data: { votes: [{ answers: [0] }] } }])
})

it('keeps a patient whose phone has slept out of the next visit, even where nobody else has to wait', async () => {
  const { doctor, seePatient, inviteOfSitting } = await openConsultingHours()
  const pia = await seePatient('Pia')
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  pia.cut()
  await doctor.next('meeting-state:participant-connection')
  await test.moveClock(60_000)
  const doorHeaders = { 'X-Halvo-Visit-Invite': inviteOfSitting }
  // With the waiting room off, Peter walks in by the invite alone, without knocking. For Pia the
  // open door must not count, as another visit has begun while her phone slept.
  await test.page('Peter', { room, door: { registrationDevice: 'tablet' }, doorHeaders }).enter()
  await pia.connect()
  // Just the refusal matters here, so the exact answer is left open.
  expect(await pia.join()).not.toBe('in')
})

it('keeps people who have waited since before a visit out of it when the doctor opens the door', async () => {
  const { doctor, seePatient, inviteOfSitting } = await openConsultingHours()
  const own = { registrationDevice: 'browser of Peter', visitInvite: inviteOfSitting }
  const peter = await test.page('Peter', { room }).connect()
  // Peter begins to wait before Pia is let in, and holds an invite that is good for this sitting.
  // That makes him the one whom an open door could bring into her visit.
  peter.tell('join-waiting-room', { odId: peter.participantId, odName: 'Peter', ...own })
  await peter.next('waiting-room-join-complete')
  const pia = await seePatient('Pia')
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  // The doctor's change has been answered, and Peter's page has heard of no admission. The next
  // line makes sure that the change has not cost Pia her own access.
  expect(await peter.all('admission-response')).toEqual([])
  expect((await pia.askDoor()).status).toBe(200)
})

it('gives the next patient no rights of the one before, to whom the doctor had handed the visit', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  // Pia becomes the host and then drops out without handing the role back. When Peter is there,
  // the role must be the doctor's again, and Peter's own attempt to end the session has to fail.
  doctor.tell('meeting-state:host-transfer', { newHostParticipantId: pia.participantId })
  await pia.next('meeting-state:host-changed')
  pia.close()
  await doctor.next('meeting-state:participant-connection')
  const peter = await seePatient('Peter')
  expect((await peter.snapshot()).body.snapshot.hostId).toBe(doctor.participantId)
  expect(await peter.ask('meeting-state:end')).toMatchObject({ ok: false })
})

it('makes a patient who was let in and did not come wait again once the doctor sees another one', async () => {
  const { doctor, admitPatient, seePatient } = await openConsultingHours()
  const [pia, paul] = [await admitPatient('Pia'), await admitPatient('Paul')]
  // Paul has asked at the door once, Pia has not. Both kinds of people who stay away are covered
  // in this way: one who has already used the admission, and one who has not.
  expect((await paul.askDoor()).status).toBe(200)
  for (const page of [pia, paul]) page.close()
  await test.moveClock(2 * 60_000)
  await seePatient('Peter')
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  // Paul connects again and tries to join, while Pia asks at the door. Both ways have to lead to
  // the same result.
  expect(await (await paul.connect()).join()).toBe('door_changed')
  // Petra is let in, but does not come. The doctor sees Peter instead.
  const petra = await admitPatient('Petra')
  petra.close()
  await seePatient('Peter')
  // The value is how far the clock is ahead altogether and not a further step. The test so goes
  // through minutes 2, 4 and 40, and the answers must stay the same at each of them.
  await test.moveClock(4 * 60_000)
  expect((await petra.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  await test.moveClock(40 * 60_000)
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  expect(await paul.join()).toBe('door_changed')
  // With the doctor gone, nobody sees a patient any more. The old admissions must not come back to
  // life because of that.
  await doctor.ask('meeting-state:leave')
  expect((await pia.askDoor()).body, 'while the doctor is out').toMatchObject({
    code: 'WAITING_ROOM_REQUIRED',
  })
  expect(await paul.join()).toBe('door_changed')
})

it('makes a patient wait again by their mail when the doctor is back after ending the visit', async () => {
  const token = await test.platform.signIn('dorian@example.com')
  const { scheduledMeetingId, invite } = await planAppointment('Check-up')
  const pia = test.page('Pia', { room, doorHeaders: { 'X-Halvo-Visit-Invite': invite } })
  const doctor = await test.page('Dorian', { room, token, join: { scheduledMeetingId } }).enter()
  await doctor.ask('meeting-state:end')
  // The same page asks twice with the same invite, and what changes is the session: ended by the
  // doctor, then opened again without naming an appointment. The second answer has to be the
  // waiting room, or the patient could not be seen after all.
  expect((await pia.askDoor()).body.code).toBe('visit_ended')
  await test.page('Dorian', { room, token }).enter()
  expect((await pia.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

it('keeps a patient waiting whose doctor has left the room before anybody was let in', async () => {
  const token = await test.platform.signIn('dorian@example.com')
  const { scheduledMeetingId, invite } = await planAppointment('Check-up')
  const doctor = await test.page('Dorian', { room, token, join: { scheduledMeetingId } }).enter()
  const pia = test.page('Pia', { room, doorHeaders: { 'X-Halvo-Visit-Invite': invite } })
  expect((await pia.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  // Leaving is not ending. Three minutes later the door says that the room has not started, and
  // not that the visit has ended, so Pia can go on waiting for the doctor.
  await doctor.ask('meeting-state:leave')
  await test.moveClock(3 * 60_000)
  expect((await pia.askDoor()).body.code).toBe('ROOM_NOT_STARTED')
})

it.each(PLACES)(
  'notes as held the appointments of the patients who came, and not the one that the doctor had opened, in %s',
  async (place) => {
    await moveTo(place)
    const token = await test.platform.signIn('dorian@example.com')
    // Both have the same title and the same invitee. The first is the one for which the doctor
    // opens the room, the second the one whose patient comes, and nothing but the id and the
    // invite tells them apart.
    const [missed, held] = [await planAppointment('Check-up'), await planAppointment('Check-up')]
    const opened = { scheduledMeetingId: missed.scheduledMeetingId }
    const { doctor, seePatient } = await openConsultingHours(opened)
    const statusOf = async ({ scheduledMeetingId: id }: typeof held) =>
      (await test.platform.call('GET', `/api/entities/scheduled-meeting/${id}`, { token })).body.status
    const peter = await seePatient('Peter', undefined, held.invite)
    // Peter's presence does not complete his appointment yet. His departure on purpose does,
    // before the session ends.
    expect(await statusOf(held)).toBe('scheduled')
    peter.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    expect(await statusOf(held)).toBe('completed')
    // He may have left by mistake.
    expect((await peter.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
    await doctor.ask('meeting-state:end')
    // Read again after the end of the session, since that is a second moment at which appointments
    // are settled. The one that was merely opened must still be scheduled.
    expect([await statusOf(missed), await statusOf(held)]).toEqual(['scheduled', 'completed'])
  },
)

it('notes an appointment in a personal room as held, too, if its patient comes by last week’s link', async () => {
  await moveTo('a doctor’s personal room')
  const weekAgo = new Date(Date.now() - 7 * DAY_MS).toISOString()
  // The first is a week old and gives the invite, the second is today's and gives the id. The
  // doctor opens today's, the patient brings last week's link, and today's is the one that has to
  // be completed.
  const [{ invite }, { scheduledMeetingId }] = [
    await planAppointment('Check-up', weekAgo),
    await planAppointment('Check-up'),
  ]
  const { doctor, seePatient } = await openConsultingHours({ scheduledMeetingId })
  await seePatient('Pia', undefined, invite)
  await doctor.ask('meeting-state:end')
  const { token } = doctor.settings
  const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
  expect((await test.platform.call('GET', path, { token })).body.status).toBe('completed')
})

it('completes no appointment because a doctor has opened its link, and none twice', async () => {
  const [seen, unseen] = [await planAppointment('Pia'), await planAppointment('Peter')]
  const token = await test.platform.signIn('klara@example.com')
  const path = (id: string) => `/api/entities/scheduled-meeting/${id}`
  const read = async ({ scheduledMeetingId: id }: typeof seen) =>
    (await test.platform.call('GET', path(id), { token })).body
  const { doctor, seePatient } = await openConsultingHours()
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
  }
  await leave(await seePatient('Pia', undefined, seen.invite))
  // Kept as the proof that nothing is completed twice. The clock moves on by a minute before the
  // doctor ends the session, so a second completion would leave another time here.
  const { endedAt } = await read(seen)
  const doorHeaders = { 'X-Halvo-Visit-Invite': unseen.invite }
  // Klara comes by Peter's invite, but signed in with her own account. She stays no patient by
  // that, so even her departure on purpose leaves his appointment scheduled.
  await leave(await test.page('Klara', { room, token, doorHeaders }).enter())
  await test.moveClock(60_000)
  await doctor.ask('meeting-state:end')
  expect(await read(seen)).toMatchObject({ status: 'completed', endedAt })
  expect((await read(unseen)).status).toBe('scheduled')
})

it('expects a patient again who was given a later date for the same appointment during the visit', async () => {
  const token = await test.platform.signIn('dorian@example.com')
  const { scheduledMeetingId, invite } = await planAppointment('Pia')
  const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
  const { doctor, seePatient } = await openConsultingHours({ scheduledMeetingId })
  await seePatient('Pia', undefined, invite)
  // The date moves by a week while the patient is in the room. When the session ends, the
  // appointment stands for the later date and must not be settled by the visit of today.
  const scheduled_start = new Date(Date.now() + 7 * DAY_MS).toISOString()
  await test.platform.call('PUT', path, { token, body: { scheduled_start } })
  await doctor.ask('meeting-state:end')
  expect((await test.platform.call('GET', path, { token })).body.status).toBe('scheduled')
})

it.each([
  ['the doctor has opened', 1, 'scheduled', 'ROOM_NOT_STARTED'],
  ['the doctor has opened', 10, 'completed', 'visit_ended'],
  ['the doctor has opened', -10, 'completed', 'visit_ended'],
  ['the patient has come for', 1, 'scheduled', 'ROOM_NOT_STARTED'],
  ['the patient has come for', 10, 'completed', 'visit_ended'],
])(
  'notes an appointment that %s, and whose patient leaves %s minutes after its move to another room, as %s',
  async (opening, minutes, status, codeElsewhere) => {
    const { records } = test.platform
    const token = await test.platform.signIn('klara@example.com')
    const { scheduledMeetingId, invite } = await planAppointment('Pia')
    // The label in the table also picks the set-up: the room is opened either for this very
    // appointment, or for none, so that the appointment comes in with the patient alone.
    const isOpened = opening.startsWith('the doctor')
    const { seePatient, doctor } = await openConsultingHours(isOpened ? { scheduledMeetingId } : {})
    const pia = await seePatient('Pia', undefined, invite)
    const leave = async () => {
      pia.tell('meeting-state:leave', { leftOnPurpose: true })
      await doctor.next('meeting-state:participant-left')
    }
    // A negative number stands for a patient who has left before the move. With -10 the departure
    // comes at minute 0 and the move at minute 10.
    if (minutes < 0) await leave()
    await test.moveClock(10 * 60_000)
    // The second room is written straight into the records, with the owner of the first one, so
    // that the appointment can be moved there.
    const { ownerId } = records.of(ROOMS).find({ roomPermalink: room })!
    records.of(ROOMS).create({ ownerId, name: 'Lakeside', roomPermalink: 'lakeside', kind: 'visit' })
    const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
    const moved = await test.platform.call('PUT', path, { token, body: { room_id: 'lakeside' } })
    // The reply to the move holds a new link. Its invite is tried at the door of the new room,
    // which must agree with the status: not started if the visit is still to come there, ended if
    // it has been held.
    const inviteThere = moved.body.meetingLink.split('#visitInvite=')[1]
    // The clock stood at 10 minutes for the move. With 1 it now goes to 11, so the patient leaves
    // one minute after it and the appointment stays scheduled; with 10 it goes to 20, and the
    // visit counts as held.
    await test.moveClock((10 + Math.abs(minutes)) * 60_000)
    if (minutes > 0) await leave()
    await doctor.ask('meeting-state:end')
    expect((await test.platform.call('GET', path, { token })).body.status).toBe(status)
    const doorHeaders = { 'X-Halvo-Visit-Invite': inviteThere }
    const door = await test.page('Pia', { room: 'lakeside', doorHeaders }).askDoor()
    expect(door.body.code).toBe(codeElsewhere)
  },
)

it.each([
  [1, 'they leave', 'scheduled'],
  [1, 'the doctor ends', 'scheduled'],
  [20, 'they leave', 'completed'],
])(
  'notes the appointment of a patient who was there hours early for %s minutes, until %s, as %s',
  async (minutes, end, status) => {
    const { doctor, seePatient } = await openConsultingHours()
    // Five hours ahead, so the patient is early in each row and the length of the stay decides.
    // One minute leaves the appointment scheduled, whether the patient leaves or the doctor ends,
    // and 20 minutes complete it.
    const start = new Date(Date.now() + 5 * 3_600_000).toISOString()
    const { scheduledMeetingId, invite } = await planAppointment('Pia', start)
    const pia = await seePatient('Pia', undefined, invite)
    await test.moveClock(minutes * 60_000)
    if (end === 'the doctor ends') await doctor.ask('meeting-state:end')
    else {
      pia.tell('meeting-state:leave', { leftOnPurpose: true })
      await doctor.next('meeting-state:participant-left')
    }
    const { token } = doctor.settings
    const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
    expect((await test.platform.call('GET', path, { token })).body.status).toBe(status)
  },
)

/**
 * Plans an appointment and then sets auto_record by a second request with Klara's account. The
 * result is that of planAppointment, so the invite dates from before the change and has to work
 * after it.
 */
async function planRecorded(title: string, auto_record: boolean) {
  const planned = await planAppointment(title)
  const token = await test.platform.signIn('klara@example.com')
  const path = `/api/entities/scheduled-meeting/${planned.scheduledMeetingId}`
  await test.platform.call('PUT', path, { token, body: { auto_record } })
  return planned
}
/**
 * Compares with true, so that a setting which is not there counts as false. The tests can then
 * collect plain booleans and compare them as a list.
 */
const isToBeRecorded = async (doctor: TestPage): Promise<boolean> =>
  (await doctor.snapshot()).body.snapshot.hostControls.recordsByItself === true

it.each(PLACES)('is recorded by itself for those whose own appointments ask for it, in %s', async (place) => {
  await moveTo(place)
  // The room is opened for an appointment that asks for a recording, but its patient does not
  // come. A wish that clung to the session would show with Peter, who is first and has not asked
  // for one.
  const { scheduledMeetingId } = await planRecorded('Pia', true)
  const { doctor, seePatient } = await openConsultingHours({ scheduledMeetingId })
  const wishes: boolean[] = []
  for (const [name, asks] of [
    ['Peter', false],
    ['Paul', true],
    ['Petra', false],
  ] as const) {
    const patient = await seePatient(name, undefined, (await planRecorded(name, asks)).invite)
    // Read while the patient is in the room. Paul's wish lies between two appointments without
    // one, so the result also shows that it ends with his visit.
    wishes.push(await isToBeRecorded(doctor))
    patient.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
  }
  expect(wishes).toEqual([false, true, false])
})

it.each(PLACES)(
  'does not record a patient without an appointment because that of the one before asked for it, in %s',
  async (place) => {
    await moveTo(place)
    const { scheduledMeetingId, invite } = await planRecorded('Paul', true)
    const { doctor, seePatient } = await openConsultingHours({ scheduledMeetingId })
    const wishes: boolean[] = []
    // Walter and Wanda bring no invite, so the second item is undefined and they come by that of
    // the sitting. For Walter, who is first, the opened appointment still counts and gives true.
    // Once Paul, whose appointment it is, has been there, it no longer counts for Wanda.
    for (const [name, link] of [['Walter'], ['Paul', invite], ['Wanda']] as const) {
      const patient = await seePatient(name, undefined, link)
      wishes.push(await isToBeRecorded(doctor))
      patient.tell('meeting-state:leave', { leftOnPurpose: true })
      await doctor.next('meeting-state:participant-left')
    }
    expect(wishes).toEqual([true, true, false])
  },
)

it.each(PLACES)(
  'records the first patient as their appointment says, also after another one was opened, in %s',
  async (place) => {
    await moveTo(place)
    const { seePatient } = await openConsultingHours()
    const token = await test.platform.signIn('klara@example.com')
    const [other, own] = [await planRecorded('For Otto', true), await planRecorded('For Pia', false)]
    const open = ({ scheduledMeetingId }: typeof own) =>
      test.page('Klara', { room, token, join: { scheduledMeetingId } }).enter()
    // Makes sure that the other appointment has taken effect at first. Without this, the false at
    // the end would also pass if opening an appointment changed nothing.
    expect(await isToBeRecorded(await open(other))).toBe(true)
    const doctor = await open(own)
    await seePatient('Pia', undefined, own.invite)
    expect(await isToBeRecorded(doctor)).toBe(false)
  },
)

it.each(PLACES)(
  'keeps to the patient who is there while a doctor opens the next one’s link, in %s',
  async (place) => {
    await moveTo(place)
    const { seePatient } = await openConsultingHours()
    const [own, next] = [await planRecorded('For Pia', false), await planRecorded('For Otto', true)]
    // Pia is in the room before the next appointment is opened. Its wish for a recording differs
    // from hers, so each check below shows whose appointment the session follows.
    const pia = await seePatient('Pia', undefined, own.invite)
    const token = await test.platform.signIn('klara@example.com')
    const join = { scheduledMeetingId: next.scheduledMeetingId }
    const doctor = await test.page('Klara', { room, token, join }).enter()
    expect(await isToBeRecorded(doctor)).toBe(false)
    const change = ({ scheduledMeetingId }: typeof own, auto_record: boolean, more: object = {}) => {
      const path = `/api/entities/scheduled-meeting/${scheduledMeetingId}`
      return test.platform.call('PUT', path, { token, body: { auto_record, ...more } })
    }
    // The appointment already asks for a recording, so it is switched off and on again. Both
    // requests are real changes, and neither may reach the visit of the patient who is there.
    for (const auto_record of [false, true]) await change(next, auto_record)
    expect(await isToBeRecorded(doctor), 'a colleague changes the next appointment').toBe(false)
    // The counterpart to the loop above: changes to Pia's own appointment do reach the session, in
    // both directions, and the last one leaves it at false for the checks that follow.
    for (const auto_record of [true, false]) {
      await change(own, auto_record)
      expect(await isToBeRecorded(doctor), 'a colleague changes the patient’s own').toBe(auto_record)
    }
    const mother = await seePatient('Her mother', undefined, own.invite)
    expect((await mother.snapshot()).body.snapshot.sessionName).not.toBe('For Otto')
    // Looks through what Pia's page has ever been sent, and not just at its present state. The
    // other patient's title must not have passed by even for a moment.
    expect(JSON.stringify(pia.everHeard)).not.toContain('For Otto')

    // Otto comes while Pia and her mother are still there, and his wish counts at once. When he
    // leaves, the session has to go back to that of Pia's appointment.
    const otto = await seePatient('Otto', undefined, next.invite)
    expect(await isToBeRecorded(doctor)).toBe(true)
    otto.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    expect(await isToBeRecorded(doctor), 'he was let in too early').toBe(false)
    // One request both asks for a recording and gives the appointment to somebody else. It is no
    // longer Pia's then, so its new wish must not start anything for her.
    await change(own, true, { invitees: [{ email: 'somebody.else@example.com' }] })
    expect(await isToBeRecorded(doctor), 'her appointment was given to somebody else').toBe(false)
  },
)

it.each(PLACES)(
  'ends a patient’s recording when a colleague switches it off in their appointment, in %s',
  async (place) => {
    await moveTo(place)
    const browsers = fakeBrowsers()
    const { scheduledMeetingId, invite } = await planRecorded('For Pia', true)
    const { doctor, seePatient } = await openConsultingHours({ scheduledMeetingId })
    const { token } = doctor.settings
    const record = (action: string, more: object = {}) =>
      test.platform.call('POST', `/api/recording/${action}`, { token, body: { meetingId: room, ...more } })
    // The recording is started by hand in two steps. The first one brings up a recorder's browser,
    // here a fake one, and the second has to give back the readyToken of that browser.
    await seePatient('Pia', undefined, invite)
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    const change = async (body: object) => {
      await test.platform.call('PUT', `/api/entities/scheduled-meeting/${scheduledMeetingId}`, {
        token,
        body,
      })
      return (await doctor.snapshot()).body.snapshot.recording.isRecording
    }
    // A harmless change comes first and leaves the recording running. The stop below is therefore
    // due to auto_record and not to the appointment being saved at all.
    expect(await change({ title: 'For Pia and Peter' })).toBe(true)
    expect(await change({ auto_record: false })).toBe(false)
  },
)

it.each(PLACES)(
  'names in a patient’s recording nobody who was cut off before, and is let in again after them, in %s',
  async (place) => {
    await moveTo(place)
    const browsers = fakeBrowsers()
    const { doctor, seePatient } = await openConsultingHours()
    const { token } = doctor.settings
    const record = (action: string, more: object = {}) =>
      test.platform.call('POST', `/api/recording/${action}`, { token, body: { meetingId: room, ...more } })
    const pia = await seePatient('Pia')
    // Pia is cut off before the recording begins, and Peter is the one who is recorded. She comes
    // back while that recording still exists, and this is the moment at which her name could slip
    // into it.
    pia.close()
    const peter = await seePatient('Peter')
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    browsers[0]?.captures(1)
    peter.close()
    // On a busy machine, the clock goes on while she comes in.
    const { now } = Date
    let laterMs = 0
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + (laterMs += 1))
    await seePatient('Pia')
    clock.mockRestore()
    const { sessionId } = (await doctor.snapshot()).body.snapshot
    const recording = test.platform.records.of(RECORDINGS).find({ sessionId })
    // Compares the full list, so an extra name fails as well. Pia is in the room again by now, but
    // not in Peter's recording.
    expect(recording?.participants).toEqual([{ name: 'Dorian' }, { name: 'Peter' }])
  },
)

it('tells the doctor whose appointment is on another day, and goes on expecting them then', async () => {
  const { doctor, lobby, admitPatient } = await openConsultingHours()
  const token = await test.platform.signIn('dorian@example.com')
  const inDays = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString()
  const start = inDays(6)
  const later = await planAppointment('Maria', start)
  const path = `/api/entities/scheduled-meeting/${later.scheduledMeetingId}`
  // The list still holds Maria after her admission, so her time can be read both before and after
  // the move.
  const readTimes = async () => {
    const { waitingList } = await lobby.ask('get-waiting-list', { withRevision: true })
    return waitingList.map(({ appointmentAt }: WaitingGuest) => appointmentAt)
  }
  const maria = await admitPatient('Maria', undefined, later.invite)
  // The appointment was sent as an ISO string and comes back in milliseconds, so the expected
  // value is parsed.
  expect(await readTimes()).toEqual([Date.parse(start)])
  const moved = inDays(7)
  await test.platform.call('PUT', path, { token, body: { scheduled_start: moved } })
  expect(await readTimes()).toEqual([Date.parse(moved)])
  await maria.enter()
  maria.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  // Leaving on purpose completes an appointment of today, as other tests here show. This one is a
  // week away, so it stays scheduled although its patient has been in the room.
  expect((await test.platform.call('GET', path, { token })).body.status).toBe('scheduled')
})

it('tells a doctor who opens the room that a colleague sees a patient there', async () => {
  const { seePatient } = await openConsultingHours()
  // Reads what the platform tells an account that looks the room up by name, without entering.
  // Null means that there is nobody to tell of; undefined, for the last account below, means that
  // the reply does not even have the field.
  const readAs = async (email: string) => {
    const token = await test.platform.signIn(email)
    const path = `/api/element/meeting-by-name?name=${room}`
    return (await test.platform.call('GET', path, { token })).body.meeting.doctorWithPatient
  }
  expect(await readAs('klara@example.com')).toBeNull()
  await seePatient('Pia')
  expect(await readAs('klara@example.com')).toBe('Dorian')
  // Dorian is the doctor in question himself, so he is told of no colleague.
  expect(await readAs('dorian@example.com')).toBeNull()
  expect(await readAs('other@example.com')).toBeUndefined()
})

it('lets nobody into the next visit because they were co-host in their own', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  // Co-hosts have rights that patients lack, and these were given to Pia in her own visit. They
  // must not open the door to her once Peter's visit has begun.
  await doctor.ask('meeting-state:cohost-set', { participantId: pia.participantId, isCohost: true })
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  const peter = await seePatient('Peter')
  expect(await pia.join()).toBe('door_changed')
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })

  // A doctor whose connection was lost meanwhile is still one.
  doctor.close()
  // Heard on Peter's page, since the doctor's own is closed. The doctor must come back by joining
  // alone, so the rule that kept Pia out is not applied to him.
  await peter.next('meeting-state:participant-connection')
  await doctor.connect()
  expect(await doctor.join()).toBe('in')
})

it('lets a couple in, one after the other', async () => {
  const { admitPatient } = await openConsultingHours()
  const peter = await admitPatient('Peter')
  // Peter has already been at the door when Petra is admitted, but is not in the room yet. Her
  // admission must not be taken for the next patient's and undo his.
  await peter.askDoor()
  const petra = await admitPatient('Petra')
  for (const patient of [peter, petra]) expect((await patient.enter()).grant).not.toBeNull()
})

it('shows the next patient nothing that the one before has written, and everybody their own visit', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  // Written before a patient is there, so it belongs to no visit. In the end it shows up in the
  // doctor's list and in nobody else's.
  await write(doctor, 'She is always late')
  const pia = await seePatient('Pia')
  await write(pia, 'My rash is back')
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  await pia.enter()
  await write(pia, 'Here I am again')
  // Nobody has come between Pia's departure and her return, so it is still one visit and she reads
  // both of her messages.
  const piasVisit = ['My rash is back', 'Here I am again']
  expect(await readsIn(pia)).toEqual(piasVisit)
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')

  const peter = await seePatient('Peter')
  await write(peter, 'Good morning')
  // Pinning sends the whole message again, and Peter must not get it.
  await doctor.ask('meeting-state:message-pin', { messageId: 'My rash is back', isPinned: true })
  const react = { messageId: 'Here I am again', emoji: '👍', action: 'add' }
  // Peter names a message of Pia's by its id. The reaction must fail, because a success would
  // confirm to him that there is such a message.
  expect(await peter.ask('meeting-state:message-reaction', react)).toMatchObject({ ok: false })
  expect(JSON.stringify(await peter.all('meeting-state:message-updated'))).toBe('[]')
  const petra = await seePatient('Petra, who came with Peter')
  expect([await readsIn(peter), await readsIn(petra)]).toEqual([['Good morning'], []])
  // The reply names Pia's message, and that id is its text. Peter's whole snapshot is searched for
  // "rash", so a quote or a bare id in the reply would be found.
  const answer = { id: 'a', message: 'Use the cream', replyTo: { id: 'My rash is back' } }
  await doctor.ask('meeting-state:chat-message', { message: answer, delivery: {} })
  expect(JSON.stringify((await peter.snapshot()).body)).not.toContain('rash')
  // The doctor keeps the messages of all the visits, in the order in which they were written.
  const all = ['She is always late', ...piasVisit, 'Good morning', 'Use the cream']
  expect(await readsIn(doctor)).toEqual(all)
})

it.each(['the mails of their appointments', 'the invite of the sitting'])(
  'shows the next patient nothing of the one before, even if an interpreter stays: both come by %s',
  async (way) => {
    const { doctor, admitPatient, seePatient } = await openConsultingHours()
    const come = async (name: string) => {
      // Undefined makes admitPatient take the invite of the sitting, so one helper covers both
      // ways of coming.
      const invite = way.startsWith('the mails') ? (await planAppointment(name)).invite : undefined
      return (await admitPatient(name, undefined, invite)).enter()
    }
    await write(doctor, 'She is always late')
    // Ivo stays from before Pia until after Peter has come. The room does not fall empty of guests
    // between the two, so the change of patient has to be noticed in another way.
    const ivo = await seePatient('Ivo, who interprets')
    const pia = await come('Pia')
    await write(pia, 'My rash is back')
    expect(await readsIn(pia)).toEqual(['My rash is back'])
    pia.tell('meeting-state:leave')
    await doctor.next('meeting-state:participant-left')
    const peter = await come('Peter')
    await write(peter, 'Good morning')
    // A short loss of the interpreter's link begins no visit, and takes nothing that they have heard.
    ivo.close()
    await doctor.next('meeting-state:participant-connection')
    await ivo.connect()
    expect(await ivo.join()).toBe('in')
    expect(await readsIn(peter)).toEqual(['Good morning'])
    // Ivo was there for both visits and keeps both messages. The doctor's first one is not among
    // them, as it was written before he came.
    expect(await readsIn(ivo)).toEqual(['My rash is back', 'Good morning'])
    // Pia, who was there before, has to wait again.
    expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  },
)

it('shows people who come while another patient says goodbye no earlier messages, and a family all of its own', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const leave = (page: TestPage) => {
    page.tell('meeting-state:leave')
    return doctor.next('meeting-state:participant-left')
  }
  const pia = await seePatient('Pia')
  await write(pia, 'My rash is back')
  const peter = await seePatient('Peter')
  await doctor.ask('meeting-state:message-pin', { messageId: 'My rash is back', isPinned: true })
  const answer = { id: 'a', message: 'Use the cream', replyTo: { id: 'My rash is back' } }
  await doctor.ask('meeting-state:chat-message', { message: answer, delivery: {} })
  expect(JSON.stringify((await peter.snapshot()).body)).not.toContain('rash')
  expect(await peter.all('meeting-state:message-updated')).toEqual([])

  // Pia and Peter may be a couple. So Peter keeps what he has read, also when Paul comes, but not
  // what was drawn for Pia.
  await doctor.ask('meeting-state:annotation-start', { stroke: { id: 'rash', points: [{ x: 0, y: 0 }] } })
  // Pia's departure ends what was drawn for her, and Peter's page is told to clear it although he
  // stays in the room.
  await leave(pia)
  await peter.next('meeting-state:annotation-clear')
  await write(peter, 'Our son is here, too')
  const paul = await seePatient('Paul')
  await write(paul, 'Hello')
  peter.cut()
  await doctor.next('meeting-state:participant-connection')
  await peter.enter()
  // Peter's list begins with the reply that was sent while he and Pia were both there, and
  // survives his short loss of connection. Paul came later, so his list begins with his own
  // message.
  expect(await readsIn(peter)).toEqual(['Use the cream', 'Our son is here, too', 'Hello'])
  expect(await readsIn(paul)).toEqual(['Hello'])
})

it('keeps on stage what the doctor has put there, but nothing that was said, drawn, chosen or won during a visit', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  const segments = [{ id: 'a', label: 'Check-up', code: 'FREE' }]
  for (const element of [
    { id: 'poll', type: 'poll', data: { options: ['Well', 'Unwell'] } },
    { id: 'wheel', type: 'spin_wheel', data: { segments, eligibility: { requireApproval: false } } },
  ])
    await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
  // The result of a spin is sent as runtime data of the wheel, separately from the element itself.
  // So the wheel can stay on stage while its result goes.
  const _spinState = { spinId: 's', winnerId: 'a', winnerIndex: 0, targetRotation: 9, durationSeconds: 3 }
  doctor.tell('meeting-state:element-runtime', { elementId: 'wheel', data: { _spinState } })
  await write(doctor, 'Take two a day, Pia')
  await doctor.ask('meeting-state:comment-feature', { messageId: 'Take two a day, Pia' })
  // Both vote for the second option and both draw, which gives the 2 votes and 2 strokes expected
  // below.
  for (const page of [doctor, pia]) {
    await page.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [1] })
    const stroke = { id: page.name, points: [{ x: 0, y: 0 }] }
    await page.ask('meeting-state:annotation-start', { stroke })
  }
  // Asks the doctor's page, too, because recordings show it.
  const shown = async (page: TestPage) => {
    // Boils the snapshot down to four values: votes for the second option, whether the wheel has a
    // result, the number of strokes and the featured message. The elements are taken by position,
    // so the poll has to be added before the wheel.
    const { activeElements, annotation, featuredComment } = (await page.snapshot()).body.snapshot
    const [poll, wheel] = activeElements
    const { length } = annotation.strokes
    return [poll.data.options[1].votes, !!wheel.data._spinState, length, featuredComment?.message]
  }
  expect(await shown(doctor)).toEqual([2, true, 2, 'Take two a day, Pia'])
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  const peter = await seePatient('Peter')
  // Expected alike for the doctor and for Peter. Poll and wheel are still there, or reading them
  // would throw, but the option has no votes, the wheel has no result, and nothing is drawn or
  // featured.
  expect([await shown(doctor), await shown(peter)]).toEqual(Array(2).fill([undefined, false, 0, undefined]))
})

it('lets a doctor show no patient what another one has written or asked', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const path = '/api/entities/webinar-question'
  const pia = await seePatient('Pia')
  await write(pia, 'My rash is back')
  // Asked over HTTP with Pia's grant, while her message above went through the chat. The two are
  // kept in different places, so both have to be closed to the next visit.
  const asked = await test.platform.call('POST', path, {
    headers: { 'X-Halvo-Admission': pia.grant ?? '' },
    body: { folderId: room, question: 'Is it my diet?', askerName: 'Pia' },
  })
  const show = async () => {
    const { token } = doctor.settings
    const body = { qaStageAction: 'prepare', qaPublicationId: 'stage' }
    return [
      (await doctor.ask('meeting-state:comment-feature', { messageId: 'My rash is back' })).ok,
      (await test.platform.call('PUT', `${path}/${asked.body.id}`, { token, body })).status,
    ]
  }
  // The same two requests work during Pia's visit, so the refusals at the end are due to the
  // change of patient and not to their form.
  expect(await show()).toEqual([true, 200])
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  await seePatient('Peter')
  expect(await show()).toEqual([false, 409])
})

it('shows no patient the findings of the one before, but what the doctor has put on stage for them', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const show = (id: string) =>
    doctor.ask('meeting-state:element-add', { element: { id, type: 'image', data: {} }, stageScope: '' })
  // Lists the ids on the stage, with "screen" added at the end while the screen is shared. One
  // list then covers both things that a patient could see.
  const shownTo = async (page: TestPage) => {
    const { activeElements, screenShare } = (await page.snapshot()).body.snapshot
    return [
      ...activeElements.map(({ id }: { id: string }) => id),
      ...(screenShare.isSharing ? ['screen'] : []),
    ]
  }
  // Sharing takes two requests with the same name. The first one gives a reservation, and the
  // second one confirms it with the uid that is worked out from the doctor's own.
  const share = async () => {
    const { reservationId } = await doctor.ask('meeting-state:screen-share-start')
    const screenShareAgoraUid = String(screenShareUidFor(doctor.uid))
    await doctor.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  }
  // Put on stage while no patient is there, so it counts as prepared for the one who comes next.
  // Pia sees it, and after her visit it is gone for Peter.
  await show('Pia’s scan')
  await share()
  const pia = await seePatient('Pia')
  expect(await shownTo(pia)).toEqual(['Pia’s scan', 'screen'])
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  const peter = await seePatient('Peter')
  expect(await shownTo(peter)).toEqual([])

  peter.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  // Shown after Peter has left and before Paul comes, so this time it is for Paul. Preparing the
  // stage must keep working after earlier visits have been taken off it.
  await show('Paul’s scan')
  await share()
  expect(await shownTo(await seePatient('Paul'))).toEqual(['Paul’s scan', 'screen'])
})

it.each([
  ['by another one of the same name', ['Maria', 'Maria'], ''],
  ['where the front desk is signed in', ['Pia', 'Peter'], 'silvia@example.com'],
])('shows no patient the findings of the one before at the same tablet, used %s', async (_, names, email) => {
  const { doctor, seePatient } = await openConsultingHours()
  const token = email && (await test.platform.signIn(email))
  const settings = token ? { token, participantId: 'user-tablet' } : {}
  // Each entry is a function, so nobody comes yet. Calling seePatient in the map itself would
  // bring in the second patient before the first one has left.
  const [first, next] = names.map((name) => () => seePatient(name, 'tablet', undefined, settings))
  const patient = await first!()
  // The scene has a box for the camera and a caption with the patient's name. The camera must
  // remain for the next patient and the caption must go, even where both have the same name.
  const activeSceneCanvasItems = [{ type: 'camera' }, { type: 'lower_third', text: patient.name }]
  await doctor.ask('meeting-state:scene-change', { activeSceneId: 'interview', activeSceneCanvasItems })
  const element = { id: 'scan', type: 'image', data: {} }
  await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
  const shownTo = async (page: TestPage) => {
    const { activeElements, activeSceneCanvasItems: boxes } = (await page.snapshot()).body.snapshot
    return [activeElements.length, boxes.map(({ type }: Any) => type)]
  }
  expect(await shownTo(patient)).toEqual([1, ['camera', 'lower_third']])
  patient.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  expect(await shownTo(await next!())).toEqual([0, ['camera']])
})

it('tells no patient what the doctor has written or shown for the one before, over a connection that was broken', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia')
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  // A moment after Pia's visit and before Peter's. The clock then moves on by 10 seconds, so that
  // the two are clearly apart.
  const writtenAt = Date.now()
  await test.moveClock(10_000)
  const peter = await seePatient('Peter')
  // Sends a message and an element that say when they were made, as a page does that delivers
  // late. The chat carries this time in timestamp, the stage in issuedAt.
  const send = async (at: number) => {
    const message = { id: `message ${at}`, message: 'Your results', timestamp: at }
    const actionDelivery = { id: `press ${at}`, sessionId: null, issuedAt: at }
    const element = { id: `element ${at}`, type: 'image', data: {} }
    return [
      (await doctor.ask('meeting-state:chat-message', { message, delivery: {} })).ok,
      (await doctor.ask('meeting-state:element-add', { element, actionDelivery })).ok,
    ]
  }
  expect(await send(writtenAt)).toEqual([false, false])
  // Twelve seconds after writtenAt lies past the 10 seconds by which the clock was moved, so this
  // belongs to Peter's visit. The earlier pair was refused because of its time alone.
  expect(await send(writtenAt + 12_000)).toEqual([true, true])
  expect(await readsIn(peter)).toEqual(['Your results'])
})

it('takes all that was for one patient off the stage before the next, but leaves a family what they sign', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const token = await test.platform.signIn('klara@example.com')
  // First stores the element through Klara's account and then puts it on stage under the id that
  // it got there. The expect inside keeps a refused element from passing for one that was cleared
  // away.
  const show = async (type: string, data: object) => {
    const body = { type, name: type, data }
    const { id } = (await test.platform.call('POST', '/api/entities/element', { token, body })).body
    expect(await doctor.ask('meeting-state:element-add', { element: { id, ...body } })).toMatchObject({
      ok: true,
    })
  }
  const overlay = (id: string, isVisible: boolean) => ({ id, type: 'lower-third', isVisible })
  const showOverlays = (...overlays: object[]) => {
    const element = { id: 'stream-overlays', type: 'stream_overlays', data: { overlays } }
    return doctor.ask('meeting-state:element-add', { element })
  }
  // Gives one entry for each element, but breaks the overlays up into entries such as "Pia true".
  // So it can be seen which of them a page gets, and whether they are shown.
  const stageOf = async (page: TestPage): Promise<string[]> =>
    (await page.snapshot()).body.snapshot.activeElements.flatMap(({ type, data }: Any) =>
      data.overlays ? data.overlays.map(({ id, isVisible }: Any) => `${id} ${isVisible}`) : type,
    )
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
  }
  const pia = await seePatient('Pia')
  const products = [{ id: 'fee', name: 'Pia’s treatment', price: 80 }]
  await show('checkout', { products, paymentMethods: [{ type: 'manual', enabled: true }] })
  await show('cta', { text: 'Your results' })
  await show('contract', { content: 'Pia agrees', signatures: { enabled: true } })
  await showOverlays(overlay('Pia', true), overlay('prepared', false))
  // The hidden overlay does not reach the patient at all. It may hold what was prepared for
  // somebody else.
  expect(await stageOf(pia)).toEqual(['checkout', 'cta', 'contract', 'Pia true'])
  const husband = await seePatient('Her husband')
  await leave(pia)
  // Payment, results and caption were for Pia and go with her. The contract stays, as her husband,
  // who was there with her, may still have to sign it.
  expect(await stageOf(husband)).toEqual(['contract'])

  await leave(husband)
  await showOverlays(overlay('Pia', false), overlay('prepared', false), overlay('Peter', true))
  expect(await stageOf(await seePatient('Peter'))).toEqual(['Peter true'])
  // The doctor still gets the hidden overlays, which Peter's page did not receive.
  expect(await stageOf(doctor)).toEqual(['Pia false', 'prepared false', 'Peter true'])
})

it('shows the next patient no poll that was written during the visit before, until the doctor shows it again', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const token = await test.platform.signIn('klara@example.com')
  // Hides the chat helper of the same name within this test. It stores an element and gives it
  // back with its id, and the moment of that matters: the wheel is written before Pia's visit, the
  // poll during it.
  const write = async (type: string, data: object) => {
    const body = { type, name: type, data }
    return {
      ...body,
      id: (await test.platform.call('POST', '/api/entities/element', { token, body })).body.id,
    }
  }
  const show = (element: object) => doctor.ask('meeting-state:element-add', { element })
  const seenBy = async (page: TestPage): Promise<string[]> =>
    (await page.snapshot()).body.snapshot.activeElements.map(({ type }: Any) => type).toSorted()
  const leave = async (page: TestPage) => {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
  }
  await show(await write('spin_wheel', { segments: [{ id: 'a', label: 'Apple' }] }))
  await test.moveClock(60_000)
  const pia = await seePatient('Pia')
  const poll = await write('poll', { question: 'Is my rash contagious?', options: ['Yes', 'No'] })
  await show(poll)
  expect(await seenBy(pia)).toEqual(['poll', 'spin_wheel'])
  // The clock is put forward between the steps, to minutes 1, 2 and 3. Writing, departure and the
  // next admission so lie clearly apart.
  await test.moveClock(120_000)
  await leave(pia)
  await test.moveClock(180_000)
  const peter = await seePatient('Peter')
  expect(await seenBy(peter)).toEqual(['spin_wheel'])
  // Showing the poll once more in Peter's visit makes it something that the doctor wants to show.
  // It then stays for Paul, although it was written while Pia was there.
  await show(poll)
  await leave(peter)
  expect(await seenBy(await seePatient('Paul'))).toEqual(['poll', 'spin_wheel'])
})

it('shows nothing that is on stage for one patient to another, who is let in while they say goodbye', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const [first, second] = [await planAppointment('First'), await planAppointment('Second')]
  const show = (id: string) =>
    doctor.ask('meeting-state:element-add', { element: { id, type: 'image', data: {} } })
  const stageOf = async (page: TestPage) =>
    (await page.snapshot()).body.snapshot.activeElements.map(({ id }: Any) => id)
  await seePatient('Pia', undefined, first.invite)
  await show('Pia’s scan')
  // Her mother comes by the same appointment and sees the scan. Peter comes by another one while
  // both are still in the room, and must not.
  const mother = await seePatient('Her mother', undefined, first.invite)
  expect(await stageOf(mother)).toEqual(['Pia’s scan'])
  const peter = await seePatient('Peter', undefined, second.invite)
  expect(await stageOf(peter)).toEqual([])
  // Pia has still not left. What is shown from now on is for Peter, though, and reaches him.
  await show('Peter’s scan')
  expect(await stageOf(peter)).toEqual(['Peter’s scan'])
})

it.each(['let in while they said goodbye', 'let in too early, and called in again'])(
  'shows a patient nothing that the one before has signed: %s',
  async (way) => {
    const { doctor, seePatient } = await openConsultingHours()
    const { token } = doctor.settings
    const body = { type: 'contract', data: { content: 'Terms', signatures: { enabled: true } } }
    const { id, data } = (await test.platform.call('POST', '/api/entities/element', { token, body })).body
    const leave = (page: TestPage) => {
      page.tell('meeting-state:leave', { leftOnPurpose: true })
      return doctor.next('meeting-state:participant-left')
    }
    const pia = await seePatient('Pia')
    let peter = await seePatient('Peter')
    // In this case Peter is sent out again before the contract is shown, and is called in anew
    // after Pia has left. In the other one he is in the room while she signs.
    if (way.includes('early')) await leave(peter)
    await doctor.ask('meeting-state:element-add', { element: { id, type: 'contract', data }, stageScope: '' })
    const { elements } = await doctor.ask('meeting-state:stage-sync')
    const signed = { signature_type: 'typed', signature_data: 'Pia', party: 'participant' }
    // A signature names the digest of the document that it was made for. The platform adds it to
    // the element, so it is read from the doctor's stage first.
    const signature = { ...signed, document_digest: elements[0].data._documentDigest }
    expect(await pia.ask('meeting-state:contract-signature', { contractId: id, signature })).toMatchObject({
      ok: true,
    })
    await leave(pia)
    if (way.includes('early')) peter = await seePatient('Peter')
    expect((await peter.ask('meeting-state:stage-sync')).elements).toEqual([])
  },
)

it.each(['their appointments', 'the invitation of the doctor'])(
  'lets a patient wait again who was let in too early, even if only their phone has slept since: by %s',
  async (way) => {
    const { doctor, admitPatient } = await openConsultingHours()
    const see = async (name: string) => {
      const { invite } = way.includes('appointments')
        ? await planAppointment(`${name}’s check-up`)
        : { invite: undefined }
      return (await admitPatient(name, undefined, invite)).enter()
    }
    await see('Pia')
    // Pia is still there, so Peter has been let in too early. He loses his connection without
    // pressing anything, and the ten minutes that follow end his place.
    const peter = await see('Peter')
    peter.cut()
    await doctor.next('meeting-state:participant-connection')
    await test.moveClock(10 * 60_000)
    await doctor.next('meeting-state:participant-left')
    await peter.connect()
    // The page may not simply join again, but the door still offers the waiting room. Peter has
    // not had his visit yet and must be able to wait for it.
    expect(await peter.join()).not.toBe('in')
    expect((await peter.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  },
)

it('never names the patient for whom the doctor has opened the room to another one', async () => {
  const [pia, peter] = [await planAppointment('Pia’s check-up'), await planAppointment('Peter’s check-up')]
  // The doctor opens the room for Pia's appointment in both runs, title included, and just the
  // patient's invite differs. Ending the session gives the next run a new one.
  const titleFor = async ({ invite }: typeof pia) => {
    const opened = { scheduledMeetingId: pia.scheduledMeetingId, sessionName: 'Pia’s check-up' }
    const { doctor, admitPatient } = await openConsultingHours(opened)
    const patient = await (await admitPatient('Patient', undefined, invite)).enter()
    const { sessionName } = (await patient.snapshot()).body.snapshot
    await doctor.ask('meeting-state:end')
    return sessionName
  }
  // The two runs follow each other, as each await finishes before the next begins. Peter gets a
  // neutral title, and Pia, to whom the appointment belongs, gets the real one.
  expect([await titleFor(peter), await titleFor(pia)]).toEqual(['Consultation 1', 'Pia’s check-up'])

  // Pia doesn't come, and another doctor opens Peter's appointment beside hers.
  const { admitPatient } = await openConsultingHours({
    scheduledMeetingId: pia.scheduledMeetingId,
    sessionName: 'Pia’s check-up',
  })
  const token = await test.platform.signIn('klara@example.com')
  const next = { scheduledMeetingId: peter.scheduledMeetingId, sessionName: 'Peter’s check-up' }
  await test.page('Klara', { room, token, join: next }).enter()
  // Two appointments have been opened by now, and Peter comes by the second one. Even his own
  // title is not used then; he gets the neutral one.
  const patient = await (await admitPatient('Peter', undefined, peter.invite)).enter()
  expect((await patient.snapshot()).body.snapshot.sessionName).toBe('Consultation 1')
})

it.each([
  ['alone with the doctor', []],
  ['with an interpreter who stays', ['Ivo']],
])(
  'tells patients apart who use the same browser, even with one name, but not one who comes back: %s',
  async (_, staying) => {
    const { doctor, seePatient } = await openConsultingHours()
    for (const name of staying) await seePatient(name)
    const leave = (page: TestPage) => {
      page.tell('meeting-state:leave')
      return doctor.next('meeting-state:participant-left')
    }
    const pia = await seePatient('Pia', 'tablet')
    await write(pia, 'My rash is back')
    // A private message, kept for Pia's participantId. It has to find its way to her later page as
    // well, which the check after the crash shows.
    const toPia = { id: 'dose', message: 'One a day', recipientId: pia.participantId }
    await doctor.ask('meeting-state:chat-message', { message: toPia, delivery: {} })
    await pia.ask('meeting-state:participant-rename', { agoraUid: pia.uid, name: 'Pia Patient' })
    await leave(pia)
    await pia.enter()
    expect(await readsIn(pia)).toEqual(['My rash is back', 'One a day'])
    // Her browser crashes, and she opens the link again.
    pia.cut()
    await doctor.next('meeting-state:participant-connection')
    await test.moveClock(70_000)
    await doctor.next('meeting-state:participant-left')
    // A new page that knows nothing but the name and the tablet. Pia was lost and had not left, so
    // this is taken for her return, even under the name from before the renaming.
    const again = await seePatient('Pia', 'tablet')
    expect(await readsIn(again)).toEqual(['My rash is back', 'One a day'])
    await leave(again)
    // This time she has left by herself, so a page with her name at her tablet is somebody else.
    // The three then follow each other without leaving, and each one also has to come back from a
    // lost connection to an empty chat.
    for (const name of ['Pia', 'Pia Patient', 'Peter']) {
      const next = await seePatient(name, 'tablet')
      expect(await readsIn(next), name).toEqual([])
      next.cut()
      await doctor.next('meeting-state:participant-connection')
      await next.enter()
      expect(await readsIn(next), `${name}, after a lost connection`).toEqual([])
    }
  },
)

it.each(PLACES)(
  'knows by the appointment that another patient of one name sits at the same tablet, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const [first, second] = [await planAppointment('First'), await planAppointment('Second')]
    const wait = async ({ invite }: typeof first) => {
      // The id, the name and the device are the same for both patients. Nothing but the invite
      // tells them apart, and that has to be enough.
      const page = await test.page('Maria', { room, participantId: 'guest-tablet' }).connect()
      const own = { registrationDevice: 'tablet', visitInvite: invite }
      page.tell('join-waiting-room', { odId: page.participantId, odName: 'Maria', ...own })
      await page.next('waiting-room-join-complete')
      return page
    }
    const waiting = await wait(first)
    await waiting.ask('waiting-room-chat-to-host', { message: 'My rash is back' })
    waiting.close()
    const next = await wait(second)
    // What the first Maria wrote to the doctor from the waiting room must not be shown to the
    // second, even though the page has the same id.
    expect(await next.ask('get-waiting-room-chat')).toEqual([])
    next.close()

    const maria = await seePatient('Maria', 'tablet', first.invite)
    await write(maria, 'My rash is back')
    // She doesn't press "Leave".
    maria.cut()
    await doctor.next('meeting-state:participant-connection')
    expect(await readsIn(await seePatient('Maria', 'tablet', second.invite))).toEqual([])
    // The first Maria comes back by her own appointment after the other one was there, and finds
    // her message again. So it was kept from the second one and not deleted.
    expect(await readsIn(await seePatient('Maria', 'tablet', first.invite))).toEqual(['My rash is back'])
  },
)

it.each(PLACES)(
  'gives no patient the contract of another one of the same name, who sat at the same tablet, in %s',
  async (place) => {
    await moveTo(place)
    const { seePatient } = await openConsultingHours()
    const first = await planAppointment('First', undefined, 'maria@example.com')
    const second = await planAppointment('Second')
    const token = await test.platform.signIn('klara@example.com')
    const klara = await test.page('Klara', { room, token }).enter()
    const { sessionId } = (await klara.snapshot()).body.snapshot
    const { template } = await saveTestTemplate({ origin: test.platform.origin, token })
    const { templateId, templateRevision } = template
    // Asks for the contract copies with the admission of the given page. What it returns depends
    // on whom the platform takes the holder of this grant for.
    const copiesOf = async ({ grant }: TestPage) => {
      const place = { 'X-Contract-Room': room, 'X-Contract-Live-Session': sessionId }
      const headers = { ...place, 'X-Halvo-Admission': grant ?? '' }
      return (await test.platform.call('GET', '/api/contracts-v1/live/copies', { headers })).body.copies
    }
    const maria = await seePatient('Maria', 'tablet', first.invite)
    const terms = { templateId, templateRevision, roleId: 'client', expiresAt: null }
    const launched = await test.platform.call('POST', '/api/contracts-v1/live/launch', {
      token,
      headers: { 'X-Contract-Request-Key': randomUUID() },
      body: { ...terms, sendOptions: { notifyHost: false }, roomId: room, sessionId },
    })
    expect(launched.status).toBe(200)
    // The contract goes to Maria because she is in the room when it is launched. The second one,
    // who comes later to the same tablet, must find no copy.
    expect(await copiesOf(maria)).toHaveLength(1)
    // She doesn't press "Leave".
    maria.cut()
    await klara.next('meeting-state:participant-connection')
    expect(await copiesOf(await seePatient('Maria', 'tablet', second.invite))).toEqual([])
    // Otherwise the doctor would sign it once more, and believe it to be this one's.
    const share = { action: 'start', groupId: launched.body.groupId }
    expect(await klara.ask('meeting-state:contract-share', share)).toMatchObject({ code: 'former_patient' })
    const isBack = await seePatient('Maria', 'tablet', first.invite)
    const [copy] = await copiesOf(isBack)
    expect(copy).toBeDefined()
    isBack.cut()
    await klara.next('meeting-state:participant-connection')
    // Compared with the very copy from the tablet. The same appointment on another device leads to
    // the same contract, and not to a new one.
    expect(await copiesOf(await seePatient('Maria', 'phone', first.invite))).toEqual([copy])
  },
)

it('puts no patient backstage because the one before at the same tablet was there', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia', 'tablet')
  const { participantId } = pia
  await doctor.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  // Looked up by Peter's own id, whether or not it is the one that Pia had at this tablet. An
  // entry left over from her would show in either case.
  const peter = await seePatient('Peter', 'tablet')
  expect((await doctor.snapshot()).body.snapshot.greenRoomParticipants).not.toContain(peter.participantId)
})

it.each(PLACES)(
  'keeps no patient out because the doctor has banned those before at the same tablet, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, admitPatient, seePatient } = await openConsultingHours()
    const [first, second] = [await planAppointment('First'), await planAppointment('Second')]
    // Walter has come without an appointment.
    for (const [name, invite] of [['Walter'], ['Pia', first.invite]] as const) {
      // Walter has no invite of his own and comes by that of the sitting, Pia by her appointment.
      // The ban is tried on both kinds, so that neither of them keeps Peter out as the next one at
      // the tablet.
      const { participantId } = await seePatient(name, 'tablet', invite)
      await doctor.ask('meeting-state:ban', { participantId })
    }
    await (await admitPatient('Peter', 'tablet', second.invite)).enter()
    const again = test.page('Pia', {
      room,
      door: { registrationDevice: 'tablet' },
      doorHeaders: { 'X-Halvo-Visit-Invite': first.invite },
    })
    // The ban itself still holds: with the same name, tablet and appointment, Pia is refused as
    // banned.
    expect((await again.askDoor()).body.code).toBe('PARTICIPANT_BANNED')
    // Nor does she walk in by the link of her next appointment.
    await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
    const { invite } = await planAppointment('Next week')
    const doorHeaders = { 'X-Halvo-Visit-Invite': invite }
    const byOtherLink = test.page('Pia', { room, door: { registrationDevice: 'tablet' }, doorHeaders })
    // By another appointment she is not called banned, but has to wait although the waiting room
    // is off. The doctor gets to decide.
    expect((await byOtherLink.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  },
)

it.each([
  ['Pia', '', PLACES[0]],
  ['Pia', '', PLACES[1]],
  ['Otto', 'pia@example.com', PLACES[0]],
  ['Otto', 'pia@example.com', PLACES[1]],
])(
  'puts out a patient who is there as %s in another tab, by the link of another appointment (mailed to “%s”), in %s',
  async (otherName, email, place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const today = await planAppointment('Today', undefined, email)
    const later = await planAppointment('Next week', undefined, email)
    const { participantId } = await seePatient('Pia', 'tablet', today.invite)
    // The two tabs share the tablet and have different appointments. In the table they are tied
    // together either by the same name or, with different names, by the mailbox to which both
    // appointments went.
    const other = await seePatient(otherName, 'tablet', later.invite)
    await doctor.ask('meeting-state:ban', { participantId })
    expect((await other.askDoor()).body.code).toBe('PARTICIPANT_BANNED')
    // One id was banned and both pages are out, so that the doctor alone is left among the
    // participants.
    expect(Object.values<Any>((await doctor.snapshot()).body.snapshot.participants)).toHaveLength(1)
  },
)

it.each(PLACES)(
  'gives a patient nothing of the one before where the front desk is signed in at the tablets, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const token = await test.platform.signIn('silvia@example.com')
    const invites = [
      await planAppointment('First'),
      await planAppointment('Second'),
      await planAppointment('Third'),
    ]
    // Each patient comes with the token of the front desk, so the account is the same for all
    // three. The appointments are picked by position.
    const see = (name: string, tablet: string, at: number, more: PageSettings = {}) =>
      seePatient(name, tablet, invites[at]?.invite, { token, ...more })
    const pia = await see('Pia', 'tablet', 0)
    // Nor does the front desk itself read what she reads.
    pia.grant = null
    // The page still has the token of the front desk, but no longer Pia's grant. The account by
    // itself does not open her visit.
    expect((await pia.snapshot()).status).toBe(403)
    await doctor.ask('meeting-state:cohost-set', { participantId: pia.participantId, isCohost: true })
    const peter = await see('Peter', 'other tablet', 1)
    const { participantId } = peter
    const { cohostIds, participants } = (await doctor.snapshot()).body.snapshot
    expect(cohostIds).not.toContain(participantId)
    // Pages take people with one account for one person, and would send Peter the answer to Pia.
    const isPatient = ({ name }: Any) => name !== 'Dorian'
    // Leaves out the doctor and looks at the account noted for each patient. It must be null,
    // although both pages are signed in.
    const accounts = Object.values<Any>(participants)
      .filter(isPatient)
      .map(({ accountUserId }) => accountUserId)
    expect(accounts).toEqual([null, null])
    await doctor.ask('meeting-state:ban', { participantId })
    // Paul even takes over the participantId that was banned with Peter, at the same tablet. His
    // own appointment has to set him apart from that ban.
    const paul = await see('Paul', 'other tablet', 2, { participantId })
    expect((await paul.snapshot()).status).toBe(200)
  },
)

it('lets no patient walk in on another, nor puts one out, where the front desk is signed in at both tablets', async () => {
  const { doctor, seePatient, inviteOfSitting } = await openConsultingHours()
  const token = await test.platform.signIn('silvia@example.com')
  const pia = await seePatient('Pia', 'tablet', undefined, { token })
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const doorHeaders = { 'X-Halvo-Visit-Invite': inviteOfSitting }
  const door = { registrationDevice: 'other tablet' }
  const peter = test.page('Peter', { room, token, door, doorHeaders })
  // The waiting room is off and the account is already in the room with Pia. Neither lets Peter
  // in, because his name and his tablet are not hers.
  expect((await peter.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  await seePatient('Peter', 'other tablet', undefined, { token })
  // Pia still says goodbye, also when her connection breaks for a moment.
  pia.cut()
  await doctor.next('meeting-state:participant-connection')
  // Peter is in the room by now, under the same account. Pia's short loss must not count as his
  // arrival in her place.
  expect(await (await pia.connect()).join()).toBe('in')
  // She goes on at her own phone, where she is signed in, too.
  const phone = await test
    .page('Pia', { room, token, doorHeaders, door: { registrationDevice: 'phone' } })
    .enter()
  // Her page at the tablet is closed as soon as her phone is in, so she is not there twice.
  await pia.next('meeting-state:force-disconnect')
  expect((await phone.snapshot()).status).toBe(200)
})

it('takes no front desk that is signed in at the tablet as the proof of who has signed there', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const token = await test.platform.signIn('silvia@example.com')
  const pia = await seePatient('Pia', 'tablet', undefined, { token })
  const data = { content: 'I agree', mode: 'interactive', signatures: { enabled: true } }
  // The contract belongs to Klara's library, so the account that signs in at the tablet is not
  // that of its owner either.
  const owner = await test.platform.signIn('klara@example.com')
  const made = { token: owner, body: { type: 'contract', name: 'Consent', data } }
  const { id } = (await test.platform.call('POST', '/api/entities/element', made)).body
  await doctor.ask('meeting-state:element-add', { element: { id, type: 'contract', data }, stageScope: '' })
  const { elements } = await doctor.ask('meeting-state:stage-sync')
  const signed = { signature_type: 'typed', signature_data: 'Pia', party: 'participant' }
  const signature = { ...signed, document_digest: elements[0].data._documentDigest }
  const answer = await pia.ask('meeting-state:contract-signature', { contractId: id, signature })
  expect(answer).toMatchObject({ ok: true })
  // Read from the stored record and not from a reply, since that is what is later relied on as
  // evidence. The signature is kept, but with no address of the front desk and marked as unproved.
  const stored = JSON.stringify(test.platform.records.of(ELEMENTS).need(id).data)
  expect(stored).toContain('"is_address_proved":false')
  expect(stored).not.toContain('silvia@example.com')
})

it('gives each patient an empty whiteboard, and the doctor the board that the patient sees', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  // Works for the doctor and for patients. The doctor's page brings a token and a patient's its
  // grant, and the platform decides by these.
  const openBoard = async (page: TestPage, path: string, body: object = {}) => {
    const headers = { 'X-Halvo-Admission': page.grant ?? '' }
    const { token } = page.settings
    return (await test.platform.call('POST', `/api/agora/whiteboard/${path}`, { token, headers, body })).body
  }
  const { uuid, roomToken } = await openBoard(doctor, 'create-room')
  await doctor.ask('meeting-state:whiteboard-session', { session: { roomUUID: uuid, isOpen: true } })
  const join = async (token: string) => {
    // Asks for a connection of its own instead of a shared one, so the boards of doctor and
    // patients do not depend on each other. The short delay makes it come back soon after the
    // platform has cut it.
    const socket = io(test.platform.origin + WHITEBOARD_NAMESPACE, { forceNew: true, reconnectionDelay: 10 })
    boards.push(socket)
    // Joins the board anew with each call, so it can be used again after a reconnection to see
    // what the board holds by then.
    const readIds = async () => {
      const { marks } = await socket.emitWithAck('board:join', { uuid, roomToken: token })
      return marks.map(({ id }: { id: string }) => id)
    }
    return { socket, readIds, ids: await readIds() }
  }
  const draw = (id: string) => ({ put: { id, kind: 'ink', color: [1, 2, 3], size: 6, points: [[1, 2]] } })
  const ofDoctor = await join(roomToken)
  const seenBy = async (page: TestPage) =>
    (await join((await openBoard(page, 'room-token', { roomUUID: uuid })).token)).ids

  await ofDoctor.socket.emitWithAck('board:change', draw('prepared'))
  const pia = await seePatient('Pia')
  await ofDoctor.socket.emitWithAck('board:change', draw('ofPia'))
  expect(await seenBy(pia)).toEqual(['prepared', 'ofPia'])
  pia.tell('meeting-state:leave')
  await doctor.next('meeting-state:participant-left')
  // Set up before Peter is let in, because the new connection may come while he enters. A listener
  // added afterwards could be too late and wait for good.
  const isBack = new Promise<void>((back) => ofDoctor.socket.once('connect', back))
  const peter = await seePatient('Peter')
  // The doctor's open whiteboard connects again by itself.
  await isBack
  // The doctor still uses the uuid and the token from the start, but the board behind them is
  // empty now. What is drawn next is seen by Peter and by the doctor alike.
  expect(await ofDoctor.readIds()).toEqual([])
  await ofDoctor.socket.emitWithAck('board:change', draw('ofPeter'))
  for (const page of [peter, doctor]) expect(await seenBy(page)).toEqual(['ofPeter'])
})

it.each([
  ['keeps what was drawn for a couple who have come at once', 0, 1],
  ['clears it for somebody who follows the patient before', 10, 0],
])('of the people of one appointment, %s', async (_, minutesBefore, drawings) => {
  const { doctor, seePatient } = await openConsultingHours()
  const { invite } = await planAppointment('Consulting hour')
  const ann = await seePatient('Ann', undefined, invite)
  await doctor.ask('meeting-state:annotation-start', { stroke: { id: 'rash', points: [{ x: 0, y: 0 }] } })
  // Ann has come at minute 0. In the second row Bob follows at minute 10, Ann is cut off at 11 and
  // her place is given up at 12, so the drawing goes. In the first row both are there at once and
  // it stays.
  await test.moveClock(minutesBefore * 60_000)
  const bob = await seePatient('Bob', undefined, invite)
  await test.moveClock((minutesBefore + 1) * 60_000)
  ann.cut()
  await doctor.next('meeting-state:participant-connection')
  await test.moveClock((minutesBefore + 2) * 60_000)
  await doctor.next('meeting-state:participant-left')
  expect((await bob.snapshot()).body.snapshot.annotation.strokes).toHaveLength(drawings)
})

it.each(
  PLACES.flatMap((place) => [
    [place, 'the link in their mail'] as const,
    [place, 'its copied link'] as const,
  ]),
)(
  'shows nothing of a patient’s visit to the one who is given their appointment while an interpreter stays, in %s by %s',
  async (place, link) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const token = await test.platform.signIn('dorian@example.com')
    const path = '/api/entities/scheduled-meeting'
    // Inga is the interpreter and is on both lists, so the appointment changes hands while one of
    // its people remains.
    const invitees = (name: string) => [{ email: `${name}@x.example` }, { email: 'inga@x.example' }]
    const plan = { room_id: room, scheduled_start: new Date().toISOString() }
    const body = { ...plan, title: 'For Pia', invitees: invitees('pia') }
    const { id } = (await test.platform.call('POST', path, { token, body })).body
    const inviteOf = async (email: string) => {
      // Reads the mail in both cases, but picks the link by the label of the row. The copied link
      // is asked for anew each time, because the change of invitee may have altered it.
      const [mail] = await readMessages(test.platform, email)
      const mailed = /http\S+/.exec(mail?.text ?? '')![0]
      const { meetingLink } = (await test.platform.call('GET', `${path}/${id}`, { token })).body
      return new URL(link === 'its copied link' ? meetingLink : mailed).hash.replace('#visitInvite=', '')
    }
    const pia = await seePatient('Pia', undefined, await inviteOf('pia@x.example'))
    await seePatient('Inga', undefined, await inviteOf('inga@x.example'))
    await test.moveClock(5 * 60_000)
    await doctor.ask('meeting-state:annotation-start', { stroke: { id: 'rash', points: [{ x: 0, y: 0 }] } })
    const given = { title: 'For Dan', invitees: invitees('dan') }
    // Title and patient change while Pia is still in the room. Her drawing was made before, so it
    // must not be taken for something of Dan's appointment.
    await test.platform.call('PUT', `${path}/${id}`, { token, body: given })
    pia.cut()
    await doctor.next('meeting-state:participant-connection')
    const dan = await seePatient('Dan', undefined, await inviteOf('dan@x.example'))
    const { annotation, sessionName } = (await dan.snapshot()).body.snapshot
    expect(annotation.strokes).toEqual([])
    expect(sessionName).not.toBe('For Pia')
  },
)

it.each(PLACES)(
  'calls no patient’s visit as the doctor has called that of those before, while one of them was lost, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const rename = (sessionName: string) => doctor.ask('meeting-state:session-update', { sessionName })
    const lose = async (page: TestPage) => {
      page.cut()
      await doctor.next('meeting-state:participant-connection')
    }
    const nameFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
    const [couple, next] = [await planAppointment('Couple'), await planAppointment('Next')]
    const pia = await seePatient('Pia', undefined, couple.invite)
    // The couple share one appointment but come four minutes apart. Pia is then lost for a moment,
    // and the doctor renames the visit while just Peter is there.
    await test.moveClock(4 * 60_000)
    const peter = await seePatient('Peter', undefined, couple.invite)
    await lose(pia)
    await rename('Pia and HIV')
    await pia.enter()
    await pia.ask('meeting-state:leave', { leftOnPurpose: true })
    // Pia has come back and left for good, but Peter is still in the room. Zed has another
    // appointment, so the name given to the couple's visit must not reach him.
    const zed = await seePatient('Zed', undefined, next.invite)
    expect(await nameFor(zed)).not.toBe('Pia and HIV')

    await seePatient('Zoe', undefined, next.invite)
    // The same again with the roles shifted: Zed and Zoe are the ones being seen, Peter is lost,
    // and the name is given in this gap. Lea, who comes last, must not see it.
    await lose(peter)
    await rename('Zed and HIV')
    await test.moveClock(5 * 60_000)
    const last = await seePatient('Lea', undefined, (await planAppointment('Last')).invite)
    expect(await nameFor(last)).not.toBe('Zed and HIV')
  },
)

it.each([false, true])(
  'ends the visit of a patient who is lost while the next one is there already, after a restart: %s',
  async (isRestarted) => {
    const { doctor, seePatient } = await openConsultingHours()
    const pia = await seePatient('Pia')
    const peter = await seePatient('Peter')
    await doctor.ask('meeting-state:annotation-start', { stroke: { id: 'rash', points: [{ x: 0, y: 0 }] } })
    pia.cut()
    await doctor.next('meeting-state:participant-connection')
    const drawnFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.annotation.strokes
    // Peter still sees the stroke here, since Pia's place is kept for now. The empty list at the
    // end is therefore due to the end of her visit and not to her lost connection.
    expect(await drawnFor(peter), 'Pia may be back in a moment').toHaveLength(1)
    if (isRestarted) {
      // The doctor and Peter come back after the restart, and Pia does not. That her place runs
      // out has to be remembered across it, or the stroke would stay.
      await test.platform.restart()
      for (const page of [doctor, peter]) await page.enter()
    }
    await test.moveClock(40_000)
    await doctor.next('meeting-state:participant-left')
    expect(await drawnFor(peter)).toEqual([])
  },
)

it.each(['Peter’s back', ''])(
  'keeps how the visit of a patient was called who has closed the page, when the doctor then types “%s” for the next one',
  async (typed) => {
    const browsers = fakeBrowsers()
    const { doctor, seePatient } = await openConsultingHours()
    const record = (action: string, more: object = {}) => {
      const body = { meetingId: room, ...more }
      return test.platform.call('POST', `/api/recording/${action}`, { token: doctor.settings.token, body })
    }
    const rename = (sessionName: string) => doctor.ask('meeting-state:session-update', { sessionName })
    const { sessionId } = (await doctor.snapshot()).body.snapshot
    const pia = await seePatient('Pia')
    await rename('Pia’s knee')
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    browsers[0]?.captures(1)
    const peter = await seePatient('Peter')
    await pia.closeTab()
    await doctor.next('meeting-state:participant-connection')
    // In the second case the doctor types nothing. Where a name is typed, Pia's place is still
    // kept at that moment, so it could be written onto her visit by mistake.
    if (typed) await rename(typed)
    await test.moveClock(40_000)
    await doctor.next('meeting-state:participant-left')
    browsers[0]?.captures(1)
    await test.moveClock(4 * 60_000)
    // In both cases Peter's visit ends up with the neutral title. The change may take a moment
    // after the clock has moved, so the check is repeated until it holds.
    await vi.waitFor(async () =>
      expect((await peter.snapshot()).body.snapshot.sessionName).toBe('Consultation 1'),
    )
    await doctor.ask('meeting-state:end')
    // Sorted by their start, so Pia's recording comes first. It keeps the name from her visit and
    // her name alone beside the doctor's, and the second one has Peter's.
    const saved = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    expect(
      saved.map(({ name, participants }) => [name, participants.map((one) => one.name).toSorted()]),
    ).toEqual([
      ['Pia’s knee', ['Dorian', 'Pia']],
      ['Consultation 1', ['Dorian', 'Peter']],
    ])
  },
)

it('keeps what is said to the next patient out of the transcript of one who has only closed the page', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const { sessionId } = (await doctor.snapshot()).body.snapshot
  await doctor.ask('caption-health:subscribe', { channelName: room, enabled: true })
  const say = (text: string) => {
    // The id is made from the speaker and the text, so the sentences of this test have to differ.
    const segment = { id: `${doctor.uid}|${text}`, text, speakerUid: String(doctor.uid), isFinal: true }
    return doctor.ask('meeting-state:transcript-segment', { sessionId, segment })
  }
  const pia = await seePatient('Pia')
  await say('Your knee, Pia')
  await seePatient('Peter')
  await pia.closeTab()
  await doctor.next('meeting-state:participant-connection')
  await test.moveClock(40_000)
  await doctor.next('meeting-state:participant-left')
  await say('Your back, Peter')
  await test.moveClock(5 * 60_000)
  // The platform tells the doctor's page when the visit has changed hands. Waiting for it puts the
  // last sentence after the change, while the one before was said earlier and still has to go to
  // Peter's recording.
  await doctor.next('telehealth:handoff-changed')
  await say('Get well soon, Peter')
  await doctor.ask('meeting-state:end')
  // Gives false until there are two recordings, and then the list itself, which waitUntil hands
  // back.
  const kept = await vi.waitUntil(() => {
    const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    return all.length > 1 && all
  })
  expect(kept.map(({ id }) => wordsOf(test.platform, id).segments.map(({ text }) => text))).toEqual([
    ['Your knee, Pia'],
    ['Your back, Peter', 'Get well soon, Peter'],
  ])
})

it('goes on with a patient who opens their mail on the phone when the battery of the laptop is empty', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const { invite } = await planAppointment('Check-up', undefined, 'pia@example.com')
  const pia = await seePatient('Pia', 'laptop', invite)
  await write(pia, 'My rash is back')
  const element = { id: 'findings', type: 'text', data: { text: 'An allergy' } }
  await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
  const findsAll = async (page: TestPage) => {
    expect((await page.ask('meeting-state:stage-sync')).elements).toMatchObject([{ id: 'findings' }])
    expect(await readsIn(page)).toEqual(['My rash is back'])
  }
  // Another device, and the name in small letters. What ties this page to Pia is the invite from
  // her mail, and the phone comes while the laptop is still connected.
  const phone = await seePatient('pia', 'phone', invite)
  pia.cut()
  await doctor.next('meeting-state:participant-connection')
  await test.moveClock(3 * 60_000)
  await doctor.next('meeting-state:participant-left')
  await findsAll(phone)
  phone.cut()
  await doctor.next('meeting-state:participant-connection')
  await test.moveClock(6 * 60_000)
  // A third device, after the phone was lost as well. Messages and findings must pass on from one
  // to the next.
  await findsAll(await seePatient('Pia', 'tablet', invite))
  // Her mail may also be open in the browser of somebody else.
  expect(await readsIn(await seePatient('Peter', 'laptop of Peter', invite))).toEqual([])
})

it.each(PLACES)('goes on with people of one appointment who come and go, in %s', async (place) => {
  await moveTo(place)
  const { doctor, seePatient } = await openConsultingHours()
  const [{ invite: before }, { invite }] = [await planAppointment('Before'), await planAppointment('Family')]
  const show = (id: string) =>
    doctor.ask('meeting-state:element-add', { element: { id, type: 'text', data: {} }, stageScope: '' })
  const leave = (page: TestPage) => {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    return doctor.next('meeting-state:participant-left')
  }
  const seenBy = async (page: TestPage) =>
    (await page.ask('meeting-state:stage-sync')).elements.map(({ id }: Any) => id)
  const paul = await seePatient('Paul', undefined, before)
  const pia = await seePatient('Pia', undefined, invite)
  // Paul, from the appointment before, is still in the room. The consent is shown after Pia has
  // come, so it is hers, and his departure must not take it away.
  await show('consent')
  await leave(paul)
  const husband = await seePatient('Her husband', undefined, invite)
  expect(await seenBy(husband)).toEqual(['consent'])
  await test.moveClock(10 * 60_000)
  await leave(husband)
  // Her husband has left and Pia is still there. With one of them always in the room, those who
  // join later belong to the same visit and see the consent.
  const mother = await seePatient('Her mother', undefined, invite)
  expect(await seenBy(mother)).toEqual(['consent'])
  // Her husband is back, and she has to go.
  await seePatient('Her husband', undefined, invite)
  await leave(pia)
  expect(await seenBy(mother)).toEqual(['consent'])
  const { invite: next } = await planAppointment('Next')
  expect(await seenBy(await seePatient('Peter', undefined, next))).toEqual([])
})

it.each(PLACES)(
  'goes on with a patient whose interpreter has come first and is gone, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const { invite } = await planAppointment('Check-up')
    // Ivo comes first by Pia's invite, so the visit begins with him. When he leaves, it has to go
    // on as hers, and the findings have to stay.
    const ivo = await seePatient('Ivo', undefined, invite)
    const pia = await seePatient('Pia', undefined, invite)
    const element = { id: 'findings', type: 'text', data: { text: 'An allergy' } }
    await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
    await test.moveClock(10 * 60_000)
    ivo.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    expect((await pia.ask('meeting-state:stage-sync')).elements).toMatchObject([{ id: 'findings' }])
    // The doctor has forgotten something, and calls her in once more.
    pia.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    await test.moveClock(20 * 60_000)
    // The room was empty of guests for ten minutes, but nobody else was seen in between. By the
    // same appointment Pia finds her findings again.
    const again = await seePatient('Pia', undefined, invite)
    expect((await again.ask('meeting-state:stage-sync')).elements).toMatchObject([{ id: 'findings' }])
    // The next patient has another appointment.
    const { invite: next } = await planAppointment('Next')
    expect(
      (await (await seePatient('Peter', undefined, next)).ask('meeting-state:stage-sync')).elements,
    ).toEqual([])
  },
)

it.each(PLACES)(
  'tells nobody who comes along with a patient the name of the one before, whose connection is lost, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const [first, second] = [await planAppointment('First'), await planAppointment('Second')]
    const pia = await seePatient('Pia', undefined, first.invite)
    const peter = await seePatient('Peter', undefined, second.invite)
    const element = { id: 'findings', type: 'text', data: { text: 'An allergy' } }
    await doctor.ask('meeting-state:element-add', { element, stageScope: '' })
    pia.cut()
    // She brings no appointment and comes by the invite of the sitting, while Pia's place is still
    // kept. She belongs to Peter, whom the doctor is seeing.
    const wife = await seePatient('His wife')
    const { participants } = (await wife.snapshot()).body.snapshot
    const names = Object.values<Any>(participants).map(({ name }) => name)
    expect((await peter.ask('meeting-state:stage-sync')).elements).toMatchObject([{ id: 'findings' }])
    // Compared as sets, so that the order does not matter. Pia must not be among the names, though
    // the platform still keeps her place.
    expect(new Set(names)).toEqual(new Set(['Dorian', 'Peter', 'His wife']))
  },
)

it('keeps a patient out of the next visit who was still there when it began', async () => {
  const { doctor, seePatient, inviteOfSitting } = await openConsultingHours()
  const gone = async (page: TestPage, isOnPurpose: boolean) => {
    page.tell('meeting-state:leave', isOnPurpose ? { leftOnPurpose: true } : {})
    await doctor.next('meeting-state:participant-left')
  }
  const pia = await seePatient('Pia')
  // Ravi comes at minute 0, while Pia is there, and is still in the room when Sue comes at minute
  // 10. He leaves during her visit, so it is not his to return to.
  const ravi = await seePatient('Ravi')
  await gone(pia, true)
  await test.moveClock(10 * 60_000)
  const sue = await seePatient('Sue')
  await gone(ravi, false)
  await test.moveClock(13 * 60_000)
  expect((await ravi.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  await doctor.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const doorHeaders = { 'X-Halvo-Visit-Invite': inviteOfSitting }
  // A new page with Ravi's device and the invite of the sitting, and with the waiting room off.
  // Even so he has to wait.
  const again = test.page('Ravi', { room, doorHeaders, door: ravi.settings.door })
  expect((await again.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  // The present patient has only closed the page by mistake.
  await gone(sue, false)
  await sue.enter()
})

/** The next one in the same tab finds the id and the admission of the one before there. */
const inTabOf = ({ participantId, clientSessionId, grant }: TestPage): PageSettings => ({
  participantId,
  clientSessionId,
  grant: grant ?? '',
})

it('lets a doctor stay who tries the links of several patients in one tab', async () => {
  const { doctor } = await openConsultingHours()
  for (const { invite } of [await planAppointment('First'), await planAppointment('Second')]) {
    const doorHeaders = { 'X-Halvo-Visit-Invite': invite }
    // The tab keeps the doctor's id and admission, and the invite of a patient is added. He must
    // come back under the same id and not be turned into that patient.
    const reloaded = test.page('Dorian', { ...doctor.settings, ...inTabOf(doctor), doorHeaders })
    expect((await reloaded.enter()).participantId).toBe(doctor.participantId)
  }
})

it('gives the next patient in the same tab nothing that the doctor has decided about the one before', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia', 'tablet')
  await doctor.ask('meeting-state:cohost-set', { participantId: pia.participantId, isCohost: true })
  await doctor.ask('translation:set-host-policy', { enabled: true, allowedTargets: ['es'] })
  expect(await pia.ask('translation:set-my-language', { language: 'es' })).toMatchObject({ ok: true })
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  // Peter opens the tab without knocking and finds Pia's id and admission in it. That alone must
  // not bring him in.
  const walksIn = test.page('Peter', { room, door: { registrationDevice: 'tablet' }, ...inTabOf(pia) })
  await walksIn.askDoor()
  await walksIn.connect()
  expect(await walksIn.join()).not.toBe('in')

  const peter = await seePatient('Peter', 'tablet', undefined, inTabOf(pia))
  // Gathers four lists of the doctor's decisions and keeps the entries with the id of the given
  // page. An empty result means that nothing has been decided about this person.
  const decided = async ({ participantId }: TestPage) => {
    const { cohostIds, ...lists } = (await doctor.snapshot()).body.snapshot
    const { greenRoomParticipants, lockedParticipants, shadowBannedParticipants } = lists
    const all = [cohostIds, greenRoomParticipants, lockedParticipants, shadowBannedParticipants].flat()
    return all.filter((id) => id === participantId)
  }
  expect(await decided(peter)).toEqual([])
  // Nor has he agreed to be translated from her language.
  const { settings } = await peter.ask('translation:get-state')
  expect(settings).toMatchObject({ language: null, speaking: { consented: false } })
  const { participantId } = peter
  await doctor.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
  await doctor.ask('meeting-state:participant-lock', { participantId, locked: true })
  await doctor.ask('meeting-state:shadow-ban', { participantId, banned: true })
  // Shows that the helper does find such entries: backstage, locked and shadow-banned make three.
  // Peter is no co-host, so the fourth list adds none.
  expect(await decided(peter)).toHaveLength(3)
  peter.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  expect(await decided(await seePatient('Paul', 'tablet', undefined, inTabOf(peter)))).toEqual([])
})

it.each(['denied', 'let in'])(
  'gives the next patient in the same tab nothing of one who has only waited, and was %s',
  async (how) => {
    const { lobby, inviteOfSitting: visitInvite } = await openConsultingHours()
    const own = { registrationDevice: 'tablet' }
    const doorHeaders = { 'X-Halvo-Visit-Invite': visitInvite }
    const knock = async (name: string, more: PageSettings = {}) => {
      const page = await test.page(name, { room, door: own, doorHeaders, ...more }).connect()
      page.tell('join-waiting-room', { odId: page.participantId, odName: name, visitInvite, ...own })
      // Waits for either event. The one that confirms the waiting has no field admitted, so
      // isWaiting is true just for somebody who was not answered at once.
      const heard = await page.next(['waiting-room-join-complete', 'admission-response'])
      return { page, isWaiting: heard.admitted === undefined }
    }
    const { page: pia } = await knock('Pia')
    const { participantId: odId } = pia
    await pia.ask('waiting-room-chat-to-host', { message: 'It itches' })
    if (how === 'denied') await lobby.ask('deny-participant', { odId, reason: 'Come tomorrow, Pia' })
    else await lobby.ask('admit-participant', { odId })
    pia.close()
    // Peter takes over the tab after Pia was denied or let in. He must get neither her answer nor
    // what she wrote to the doctor while waiting.
    const { page: peter, isWaiting } = await knock('Peter', inTabOf(pia))
    expect([isWaiting, await peter.ask('get-waiting-room-chat')]).toEqual([true, []])
    expect((await peter.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  },
)

it.each(['in the same session', 'once the doctor has opened the next appointment'])(
  'opens nothing to the patient before, who has kept a copy of what the tablet’s tab had stored, %s',
  async (when) => {
    const isNextSession = when !== 'in the same session'
    if (isNextSession) await moveTo('a doctor’s personal room')
    const [first, second] = [await planAppointment('First'), await planAppointment('Second')]
    const { doctor, seePatient } = await openConsultingHours({
      scheduledMeetingId: isNextSession ? first.scheduledMeetingId : null,
    })
    const pia = await seePatient('Pia', 'tablet', first.invite)
    pia.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    const { sessionId } = (await doctor.snapshot()).body.snapshot
    const join = { scheduledMeetingId: second.scheduledMeetingId }
    if (isNextSession) await test.page('Dorian', { room, token: doctor.settings.token, join }).enter()
    // Opening the second appointment begins a new session in the personal room, and in the other
    // case the session stays. This makes sure that the two rows do test different things.
    expect((await doctor.snapshot()).body.snapshot.sessionId !== sessionId).toBe(isNextSession)
    const door = { registrationDevice: 'tablet', freshRoomEntry: true }
    // The door given here replaces the one from admitPatient, so the device is named again.
    const peter = await seePatient('Peter', 'tablet', second.invite, { ...inTabOf(pia), door })
    // Asks for media access with the uid and the grant that a page holds. Peter has taken over
    // Pia's tab, but his grant works and the copy of hers is refused, both for renewing and for
    // the voice.
    const ask = async ({ grant, uid }: TestPage, path: string) => {
      const body = { channelName: room, uid, admissionGrant: grant }
      return (await test.platform.call('POST', `/api/agora/rtc-token/${path}`, { body })).status
    }
    expect(await Promise.all([ask(peter, 'renew'), ask(peter, 'voice')])).toEqual([200, 200])
    expect(await Promise.all([ask(pia, 'renew'), ask(pia, 'voice')])).toEqual([403, 403])
    expect([(await peter.snapshot()).status, (await pia.snapshot()).status]).toEqual([200, 403])
    expect((await pia.askDoor()).status).toBe(403)
  },
)

it('takes nobody for the patient before who had another name by the end, though their place is still kept', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia', 'tablet')
  await write(pia, 'My rash is back')
  // The tab remembers the name with which Pia came, while the platform knows the new one. The page
  // reloaded below still says "Pia" and has to be taken for her.
  await pia.ask('meeting-state:participant-rename', { agoraUid: pia.uid, name: 'Pia Patient' })
  pia.close()
  await doctor.next('meeting-state:participant-connection')
  // She has only reloaded the page, which still knows her first name.
  const again = await test
    .page('Pia', { room, door: { registrationDevice: 'tablet' }, ...inTabOf(pia) })
    .enter()
  expect(await readsIn(again)).toEqual(['My rash is back'])
  again.close()
  await doctor.next('meeting-state:participant-connection')
  const walksIn = test.page('Peter', { room, door: { registrationDevice: 'tablet' }, ...inTabOf(again) })
  await walksIn.askDoor()
  await walksIn.connect()
  expect(await walksIn.join()).not.toBe('in')
  // Looks at the snapshot and at what the page has ever heard. Being refused is not enough: Peter
  // must not learn her name or her words on the way either.
  expect(JSON.stringify([(await walksIn.snapshot()).body, walksIn.everHeard])).not.toMatch(/rash|Pia/)
  const peter = await seePatient('Peter', 'tablet', undefined, inTabOf(again))
  expect(await readsIn(peter)).toEqual([])
  const { participants } = (await doctor.snapshot()).body.snapshot
  expect(Object.values<Any>(participants).map(({ name }) => name)).toContain('Peter')
})

it.each<[how: string, devices: string[], more: { isSameTab?: boolean; isCutOff?: boolean }]>([
  ['goes on at her phone', ['tablet', 'phone'], {}],
  ['has come by her phone first', ['phone', 'tablet'], {}],
  ['goes on at her phone, and leaves her tab open', ['tablet', 'phone'], { isSameTab: true }],
  ['goes on at her phone, which has lost the connection', ['tablet', 'phone'], { isCutOff: true }],
])(
  'takes nobody for a patient because they sit at the tablet that she has left, with her name: she %s',
  async (_, devices, { isSameTab = false, isCutOff = false }) => {
    const { doctor, seePatient } = await openConsultingHours()
    const { invite } = await planAppointment('Check-up', undefined, 'maria@example.com')
    const pages = new Map<string, TestPage>()
    // The devices are taken in the order of the row, so the same code covers coming by the tablet
    // first and by the phone first. The map finds the pages again by their device.
    for (const device of devices) pages.set(device, await seePatient('Maria', device, invite))
    const [tablet, phone] = [pages.get('tablet')!, pages.get('phone')!]
    await write(phone, 'My rash is back')
    tablet.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
    const loseHer = async () => {
      phone.cut()
      await doctor.next('meeting-state:participant-connection')
      await test.moveClock(60_000)
    }
    // Her phone is lost exactly once in each row: here, before the next Maria sits down at the
    // tablet, or after that one has been checked.
    if (isCutOff) await loseHer()
    const next = await seePatient('Maria', 'tablet', undefined, isSameTab ? inTabOf(tablet) : {})
    expect(await readsIn(next)).toEqual([])
    if (!isCutOff) await loseHer()
    // The real Maria is recognised by the invite from her mail, on a device that she has not used
    // before.
    expect(await readsIn(await seePatient('Maria', 'laptop', invite))).toEqual(['My rash is back'])
  },
)

it('takes nobody at a tablet for an earlier patient of that name, though both came by one copied link', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const [{ invite }, next] = [await planAppointment('Check-up'), await planAppointment('Next')]
  const maria = await seePatient('Maria', 'tablet', invite)
  await write(maria, 'My rash is back')
  // The list is built before the loop starts, so Otto is already in the room when Maria leaves.
  // That makes him a patient between her and the next one at the tablet.
  for (const page of [maria, await seePatient('Otto', 'laptop', next.invite)]) {
    page.tell('meeting-state:leave', { leftOnPurpose: true })
    await doctor.next('meeting-state:participant-left')
  }
  // The name, the tablet and the invite are all the same, but the link was copied and not mailed
  // to a person. That is too little to show somebody the earlier messages.
  expect(await readsIn(await seePatient('Maria', 'tablet', invite))).toEqual([])
})

it('goes on with a patient who is back by the same mail, and types only her first name', async () => {
  const { doctor, seePatient } = await openConsultingHours()
  const { invite } = await planAppointment('Check-up', undefined, 'maria@example.com')
  const maria = await seePatient('Maria Lopez', 'laptop', invite)
  await write(maria, 'My rash is back')
  maria.tell('meeting-state:leave', { leftOnPurpose: true })
  await doctor.next('meeting-state:participant-left')
  expect(await readsIn(await seePatient('Maria', 'laptop', invite))).toEqual(['My rash is back'])
  // The same mail and laptop with the same last name, but another first name. This is taken for
  // somebody else, while "Maria" was taken for Maria Lopez.
  expect(await readsIn(await seePatient('Peter Lopez', 'laptop', invite))).toEqual([])
})

it.each(PLACES)(
  'makes a patient knock whose phone wakes up minutes later, while doctors may speak about the next one, in %s',
  async (place) => {
    await moveTo(place)
    const { doctor, seePatient } = await openConsultingHours()
    const pia = await seePatient('Pia')
    pia.cut()
    await doctor.next('meeting-state:participant-connection')
    await test.moveClock(2 * 60_000)
    // Two minutes after the cut her admission still holds, so a short loss costs her nothing. At
    // minute 20 it has run out, although no other patient has come.
    expect((await pia.askDoor()).status).toBe(200)
    await test.moveClock(20 * 60_000)
    expect((await pia.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  },
)

it('goes on with a patient who reloads the page after a colleague has opened the next appointment', async () => {
  await moveTo('a doctor’s personal room')
  const { doctor, seePatient } = await openConsultingHours()
  const pia = await seePatient('Pia', undefined, (await planAppointment('For Pia')).invite)
  const { scheduledMeetingId } = await planAppointment('For Otto')
  const token = await test.platform.signIn('klara@example.com')
  await test.page('Klara', { room, token, join: { scheduledMeetingId } }).enter()
  await test.moveClock(10_000)
  await pia.closeTab()
  await doctor.next('meeting-state:participant-connection')
  // The page was closed at second 10 and comes back at second 35. The test ends with this return,
  // so it passes or fails by whether Pia still gets in.
  await test.moveClock(35_000)
  await pia.enter()
})
