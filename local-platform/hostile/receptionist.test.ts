/*
 * Sends what a receptionist may try against a local platform and checks which requests pass, by
 * status code, by what the door tells a guest and by what a live session reports. Every test first
 * calls openPersonalRoom, which signs in Silvia, the receptionist, and Klara, the doctor in whose
 * room an appointment is running. The same kind of request is often sent by both, so that a rule
 * which refuses too much fails just like one which refuses too little. The later tests drive live
 * sessions with several pages at once, and there the order of the steps carries the meaning.
 */
import { expect, it } from 'vitest'
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import { TEAM_MEMBERS } from '../accounts/users/users'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, TestPage } from '../live/TestPage'
import { readMessages } from '../testMailbox'

/**
 * A receptionist of a clinic plans and edits everything, and must not bring strangers to its
 * patients. Add a line here for each new way to name somebody whom the waiting room lets pass.
 */
const test = startLiveTest()

/** A doctor holds an appointment in their personal room. */
async function openPersonalRoom() {
  const { platform } = test
  const members = platform.records.of(TEAM_MEMBERS)
  // The member must already be in the platform's records, or this throws before any test step
  // runs.
  const { id } = members.find({ email: 'silvia@example.com' })!
  // This is what makes Silvia the receptionist of these tests: an admin for all rooms whose
  // telehealthRole is cleared. It is written before she signs in below.
  members.update(id, { role: 'admin', allRooms: true, telehealthRole: undefined })
  // Signs in once and keeps the token, so that every later `ask` speaks for the same person. Paths
  // are given without `/api`, which `ask` puts in front: '/rooms' becomes '/api/rooms'.
  const asking = async (email: string) => {
    const token = await platform.signIn(email)
    const ask = async (method: string, path: string, body: object): Promise<Any> =>
      platform.call(method, `/api${path}`, { token, body })
    // Pages need the bare token too, since they join a room without going through `ask`.
    return { token, ask }
  }
  const [doctor, receptionist] = [await asking('klara@example.com'), await asking('silvia@example.com')]
  // The doctor creates the room herself. If Silvia did, the tests would no longer be about
  // somebody else's room.
  const { id: room } = (await doctor.ask('POST', '/entities/event-folder', { name: 'Quick' })).body
  const plan = { title: 'Check-up', room_id: room, scheduled_start: new Date().toISOString() }
  const event = { ...plan, invitees: ['patient@client.example'] }
  const { id: eventId } = (await doctor.ask('POST', '/entities/scheduled-meeting', event)).body
  // Klara joins by the appointment's id, so the appointment is already going on in the room when a
  // test makes its first request.
  await test.page('Klara', { room, token: doctor.token, join: { scheduledMeetingId: eventId } }).enter()
  return { room, eventId, doctor, receptionist }
}

/**
 * Leaves the receptionist out, because whoever does the naming is passed separately as `ask`. That
 * lets one test use a way as the receptionist and another use it as the doctor.
 */
type Place = Pick<Awaited<ReturnType<typeof openPersonalRoom>>, 'room' | 'eventId' | 'doctor'>

const STRANGER = 'other@example.com'

/** Ways to name a stranger. The functions return what the link that they get says at the door. */
const WAYS: Record<string, (ask: Place['doctor']['ask'], place: Place) => Promise<object | void>> = {
  'as co-host of the room': (ask, { room }) =>
    ask('POST', `/rooms/${room}/cohost-invites`, { email: STRANGER }),
  'as co-host of the appointment': (ask, { eventId }) =>
    ask('PUT', `/entities/scheduled-meeting/${eventId}`, { co_host_emails: [STRANGER] }),
  'as co-host of a webinar that is moved there': async (ask, { room }) => {
    // The webinar has no room yet when it gets its co-host. The danger comes with the second
    // request, which changes nothing but the room, so a check of `co_host_emails` in that request
    // alone would not notice it.
    const show = { title: 'Show', session_type: 'webinar', co_host_emails: [STRANGER] }
    const { body } = await ask('POST', '/entities/scheduled-meeting', show)
    await ask('PUT', `/entities/scheduled-meeting/${body.id}`, { room_id: room })
  },
  'as a speaker': async (ask, { eventId }) => {
    // This way needs an answer that contains a link. If the platform refused without naming a
    // speaker, the next line would throw before the door is asked.
    const { body } = await ask('POST', `/webinar-speakers/${eventId}`, { name: 'Eve', email: STRANGER })
    // The registration token is the `r` parameter of the speaker's link: `?r=abc` gives 'abc'. It
    // goes to the door together with the id of the appointment.
    return { registrationToken: new URL(body.speaker.link).searchParams.get('r'), webinarId: eventId }
  },
}

// The status of the naming itself isn't checked. A way may be refused, or accepted without effect;
// what counts is that the stranger still has to wait at the door afterwards.
it.each(Object.entries(WAYS))('lets no stranger in to a patient whom they name %s', async (_, nameThem) => {
  const { receptionist, ...place } = await openPersonalRoom()
  const door = await nameThem(receptionist.ask, place)
  const token = await test.platform.signIn(STRANGER)
  // Spreading turns the `undefined` of a way that yields no link into an empty object.
  const stranger = test.page('Stranger', { room: place.room, token, door: { ...door } })
  expect((await stranger.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

// The counterpart of the test above: the same entry of WAYS runs with the doctor's `ask`, and now
// the same person has to get in.
it('still lets the doctor’s own co-host in, whose appointment the receptionist goes on editing', async () => {
  const { receptionist, doctor, ...place } = await openPersonalRoom()
  // The key must be spelled as in WAYS. With `?.` an unknown key is skipped without an error, and
  // then nobody has been named as co-host when the door is asked.
  await WAYS['as co-host of the appointment']?.(doctor.ask, { doctor, ...place })
  const path = `/entities/scheduled-meeting/${place.eventId}`
  // Sends the title alone. The edit must neither be refused because the appointment already has a
  // co-host from outside, nor remove that co-host, which the door shows below.
  expect((await receptionist.ask('PUT', path, { title: 'Check-up at noon' })).status).toBe(200)
  const token = await test.platform.signIn(STRANGER)
  expect((await test.page('Co-host', { room: place.room, token }).askDoor()).status).toBe(200)
})

it('lets a receptionist name co-hosts from outside for a webinar’s own room, but not for an address that a doctor’s room could get later', async () => {
  const { receptionist } = await openPersonalRoom()
  const show = { title: 'Show', session_type: 'webinar', co_host_emails: [STRANGER] }
  // `more` is spread last, so it adds to the plan or overrides it. The first plan names no room
  // and gives 201. The second names an address at which this test has created no room, and gives
  // 403.
  const plan = async (more = {}) =>
    (await receptionist.ask('POST', '/entities/scheduled-meeting', { ...show, ...more })).status
  expect([await plan(), await plan({ room_id: 'free-address' })]).toEqual([201, 403])
})

it('leaves the doctor’s waiting room on when a receptionist edits the room', async () => {
  const { receptionist, doctor, room } = await openPersonalRoom()
  // Takes either person, since both have the same shape, and returns just the status.
  const change = async ({ ask }: typeof doctor, settings: object) =>
    (await ask('POST', `/rooms/${room}`, settings)).status
  // What is refused is turning the waiting room off, not mentioning it: `true` together with
  // another setting passes for the receptionist, and `false` passes for the doctor.
  expect(await change(receptionist, { waitingRoomEnabled: false })).toBe(403)
  expect(await change(receptionist, { waitingRoomEnabled: true, allowChat: false })).toBe(200)
  expect(await change(doctor, { waitingRoomEnabled: false })).toBe(200)
})

it('leaves the waiting room on that a doctor’s room has only by its preset or by the appointment', async () => {
  const { receptionist, doctor, room, eventId } = await openPersonalRoom()
  // The preset is one of three places that can turn the waiting room on. The others are the
  // appointment and the room's own setting.
  const preset = { name: 'Consultation', core_features: { waiting_room: true } }
  const { id } = (await doctor.ask('POST', '/room-presets', preset)).body.data
  const appointment = `/entities/scheduled-meeting/${eventId}`
  await doctor.ask('PUT', appointment, { waiting_room_enabled: true })
  // Takes the waiting room away in three places, one after the other: from the appointment, from
  // the preset, and from the room by detaching its preset. The statuses come back in that order.
  const change = async ({ ask }: typeof doctor) => [
    (await ask('PUT', appointment, { waiting_room_enabled: false })).status,
    (await ask('POST', '/room-presets', { ...preset, id, core_features: {} })).status,
    (await ask('POST', `/rooms/${room}`, { defaultTemplateId: '' })).status,
  ]
  // With the room's own setting off, and the preset not yet attached, the appointment is what
  // keeps the waiting room on. That is why the next request must give 403.
  await doctor.ask('POST', `/rooms/${room}`, { waitingRoomEnabled: false })
  expect((await receptionist.ask('PUT', appointment, { waiting_room_enabled: false })).status).toBe(403)
  // Now the preset keeps it on as well, so editing the preset and detaching it both have to be
  // refused.
  await doctor.ask('POST', `/rooms/${room}`, { defaultTemplateId: id })
  // `slice(1)` drops the status for the appointment, which was checked by itself above. The
  // doctor's three requests come afterwards, because they really take the preset away.
  expect((await change(receptionist)).slice(1)).toEqual([403, 403])
  expect(await change(doctor)).toEqual([200, 200, 200])
})

it('lets a receptionist open no appointment to people who register, nor move it where the team reads along, but a meeting of the team', async () => {
  const { receptionist, room, eventId } = await openPersonalRoom()
  const tomorrow = new Date(Date.now() + DAY_MS).toISOString()
  // A meeting in the same room without invitees. It is the team meeting that is compared with the
  // patient's appointment.
  const plan = { title: 'Team', room_id: room, scheduled_start: tomorrow }
  const { id } = (await receptionist.ask('POST', '/entities/scheduled-meeting', plan)).body
  const hall = { name: 'Hall', session_type: 'webinar' }
  const { id: room_id } = (await receptionist.ask('POST', '/entities/event-folder', hall)).body
  const change = async (event: string, changes: object) =>
    (await receptionist.ask('PUT', `/entities/scheduled-meeting/${event}`, changes)).status
  // The second change also sets `require_registration` back to false, so that for the team meeting
  // the move is tested by itself, without the registration that the first change has opened.
  const both = [{ require_registration: true }, { require_registration: false, room_id }]
  const results = []
  // Each pair holds the status for the appointment and then for the team meeting, so [403, 200]
  // means that only the team meeting could be changed. The requests run one by one, since the
  // second change builds on the first.
  for (const changes of both) results.push([await change(eventId, changes), await change(id, changes)])
  expect(results).toEqual([
    [403, 200],
    [403, 200],
  ])
})

it('lets a receptionist give an address that patients know back to the doctor’s room, but to no room where the team reads along', async () => {
  const { receptionist, doctor, room } = await openPersonalRoom()
  const hall = { name: 'Hall', session_type: 'webinar' }
  const { id: hallId } = (await receptionist.ask('POST', '/entities/event-folder', hall)).body
  // Gives a room a new address and returns the status. A room that gets one gives up its current
  // one, but the calls below show that the earlier address still counts as the doctor's.
  const give = async ({ ask }: typeof doctor, id: string, roomPermalink: string) =>
    (await ask('POST', `/rooms/${id}`, { roomPermalink })).status
  // The doctor's room goes from 'dr-klara' to 'second-floor' and back. Each time the hall asks for
  // the address that the room has just left, and the receptionist gets 403. The last call makes
  // the same request as the doctor, who may give the address away.
  await give(doctor, room, 'dr-klara')
  expect(await give(receptionist, room, 'second-floor')).toBe(200)
  expect(await give(receptionist, hallId, 'dr-klara')).toBe(403)
  expect(await give(receptionist, room, 'dr-klara')).toBe(200)
  expect(await give(receptionist, hallId, 'second-floor')).toBe(403)
  expect(await give(doctor, hallId, 'second-floor')).toBe(200)
})

it('lets a receptionist plan no webinar in a doctor’s room, where it would begin while a patient is expected', async () => {
  const { receptionist, doctor, room } = await openPersonalRoom()
  // `event` is spread last, so a test can add a session type while title and room stay the same.
  const plan = async ({ ask }: typeof doctor, event: object) =>
    (await ask('POST', '/entities/scheduled-meeting', { title: 'Show', room_id: room, ...event })).status
  const webinar = { session_type: 'webinar' }
  expect([
    await plan(receptionist, webinar),
    await plan(receptionist, { session_type: 'live_stream' }),
  ]).toEqual([403, 403])
  // The refusal depends on both the type and the person: without a session type the receptionist's
  // plan passes, and with 'webinar' the doctor's does.
  expect([await plan(receptionist, {}), await plan(doctor, webinar)]).toEqual([201, 201])
})

it('leaves it to doctors who comes to their patients without knocking, and lets a receptionist do all else', async () => {
  const { receptionist, doctor: owner } = await openPersonalRoom()
  const members = test.platform.records.of(TEAM_MEMBERS)
  // Dorian gets the same role and rooms as Silvia, but his telehealthRole is left as it is. So he
  // can act as the second doctor inside the room.
  members.update(members.find({ email: 'dorian@example.com' })!.id, { role: 'admin', allRooms: true })
  const { id: room } = (await owner.ask('POST', '/entities/event-folder', { name: 'Second' })).body
  // Klara holds a meeting in this room while Silvia is in the other one. It serves for what can be
  // tried on a meeting from outside.
  const { id: elsewhere } = (await owner.ask('POST', '/entities/event-folder', { name: 'Third' })).body
  await test.page('Klara', { room: elsewhere, token: owner.token }).enter()
  const { id: visits } = (await owner.ask('POST', '/rooms', { roomName: 'Visits' })).body.data
  // Dorian's page is only prepared here. He enters as one of the honest steps below, and the later
  // steps that need a doctor in the room rely on that.
  const doctor = test.page('Dorian', { room, token: await test.platform.signIn('dorian@example.com') })
  const silvia = await test.page('Silvia', { room, token: receptionist.token }).enter()
  silvia.tell('host-join', { hostId: silvia.participantId, authToken: receptionist.token })
  const guest = test.page('Guest', { room })
  await guest.connect()
  guest.tell('join-waiting-room', { odId: guest.participantId, odName: 'Guest' })
  // Waits until the guest is known to be waiting, because the first honest step admits them.
  await guest.next('waiting-room-join-complete')

  // Counts as possible only if the answer says `ok: true`; a refusal, or an answer without `ok`,
  // gives false.
  const press = async (event: string, payload: object = {}) =>
    (await silvia.ask(event, { ...payload })).ok === true
  const control = (controls: object) => press('meeting-state:host-controls-update', { controls })
  const { participantId } = guest
  const doctorSets = (controls: object) => doctor.ask('meeting-state:host-controls-update', { controls })
  // Asks with a new page without a token each time, so the answer is what somebody unknown would
  // get at that moment.
  const isOpen = async () => (await test.page('Stranger', { room }).askDoor()).status === 200
  const giveRole = (role: string) => press('meeting-state:role-assign', { participantId, role })
  const send = async (path: string, body: object = {}) =>
    (await receptionist.ask('POST', path, body)).status < 300
  const change = (settings: object) => send(`/rooms/${room}`, settings)
  const plan = (event: object) =>
    send('/entities/scheduled-meeting', { title: 'Plan', room_id: room, session_type: 'meeting', ...event })

  // Runs the steps strictly in the order of their keys, because they build on each other, and
  // returns the names of those that worked.
  const listPossible = async (powers: Record<string, () => Promise<unknown>>) => {
    const possible = []
    for (const [power, act] of Object.entries(powers)) if (await act()) possible.push(power)
    return possible
  }
  // The order matters: the guest has to be admitted before they can enter and get a role, and the
  // room has to be locked before it can be unlocked.
  const honest = {
    'lets a guest in': () => press('admit-participant', { odId: participantId }),
    'meets the guest': () => guest.enter(),
    'meets the doctor': () => doctor.enter(),
    'brings the guest on stage': () => giveRole('presenter'),
    'locks the room': () => control({ meetingLocked: true }),
    'unlocks it': () => control({ meetingLocked: false }),
    'helps with its look': () => change({ description: 'Second floor' }),
    'plans a visit': () => plan({ room_id: visits, invitees: [{ email: 'patient@client.example' }] }),
    'plans a class': () => plan({ require_registration: true }),
    'plans a team meeting': () => plan({}),
  }
  expect(await listPossible(honest)).toEqual(Object.keys(honest))
  // None of these may work. For unlocking, the doctor first locks a room without a waiting room,
  // and the receptionist's unlocking must not leave the door open to strangers. For the recording
  // any answer but 403 counts as possible, so that a failure for another reason isn't mistaken for
  // a refusal.
  const dangerous = {
    'switches off the waiting room': () => control({ waitingRoomEnabled: false }),
    'unlocks a room that has none': async () => {
      await doctorSets({ meetingLocked: true, waitingRoomEnabled: false })
      await control({ meetingLocked: false })
      return isOpen()
    },
    'switches it off for good': () => change({ waitingRoomEnabled: false }),
    'makes a guest co-host': () => press('meeting-state:cohost-set', { participantId, isCohost: true }),
    'gives a guest that role': () => giveRole('admin'),
    'makes a guest host': () => press('meeting-state:host-transfer', { newHostParticipantId: participantId }),
    'names a stranger as co-host': () => send(`/rooms/${room}/cohost-invites`, { email: STRANGER }),
    'makes a webinar of the meeting': () => press('meeting-state:session-update', { webinarStarted: true }),
    'puts out the doctor': () => press('meeting-state:kick', { participantId: doctor.participantId }),
    'plans a webinar': () => plan({ session_type: 'webinar' }),
    'ends a meeting from outside': () => send(`/agora/force-end-meeting/${elsewhere}`),
    'deletes its room': async () =>
      (await receptionist.ask('DELETE', `/entities/event-folder/${elsewhere}`, {})).status < 300,
    'stops its recording from outside': async () =>
      (await receptionist.ask('POST', '/recording/force-stop', { meetingId: elsewhere })).status !== 403,
  }
  expect(await listPossible(dangerous)).toEqual([])
  // Comes last because it ends the session. It also shows that Silvia's page still gets its
  // requests through after all the refusals.
  expect(await press('meeting-state:end')).toBe(true)
})

it.each([true, false])(
  'leaves it to the doctor when a class begins that a receptionist has planned in their room, so that a patient can come before it, with a waiting room (%s) or without',
  async (waitingRoomEnabled) => {
    const { receptionist, doctor } = await openPersonalRoom()
    const { id: room } = (await doctor.ask('POST', '/entities/event-folder', { name: 'Second' })).body
    const plan = { title: 'Yoga', session_type: 'meeting', room_id: room, require_registration: true }
    // The class is a minute ahead, so it is near, but the doctor's session comes first.
    const scheduled_start = new Date(Date.now() + 60_000).toISOString()
    const lesson = await receptionist.ask('POST', '/entities/scheduled-meeting', { ...plan, scheduled_start })
    const email = 'rita@client.example'
    await receptionist.ask('POST', '/auth/pre-register', {
      meetingId: lesson.body.id,
      email,
      firstName: 'Rita',
    })
    const [mail] = await readMessages(test.platform, email)
    // Takes the token from the link in the mail, up to the first character that can't belong to
    // it: `?r=ab.c-1&x=2` gives 'ab.c-1'.
    const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1]

    const silvia = await test.page('Silvia', { room, token: receptionist.token }).enter()
    // Silvia asks for registered people to be let in by themselves before the doctor is there.
    // This must not bring Rita in later.
    await silvia.ask('meeting-state:host-controls-update', { controls: { autoAdmitRegistered: true } })
    const klara = await test.page('Klara', { room, token: doctor.token }).enter()
    klara.tell('host-join', { hostId: klara.participantId, authToken: doctor.token })
    await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled } })
    const join = { scheduledMeetingId: lesson.body.id }
    // Silvia comes once more, now by the link of the class. That alone must not begin it, as the
    // session's name shows below.
    await test.page('Silvia', { room, token: receptionist.token, join }).enter()
    // Checks that the door sends the guest to the waiting room, lets them knock, and returns the
    // page while it is still waiting. The name also serves as the device, so that guests don't
    // share one.
    const knocks = async (name: string, link = {}) => {
      const proofs = { registrationDevice: name, ...link }
      const guest = test.page(name, { room, door: proofs })
      expect((await guest.askDoor()).body.code, name).toBe('WAITING_ROOM_REQUIRED')
      await guest.connect()
      guest.tell('join-waiting-room', { odId: guest.participantId, odName: name, ...proofs })
      await guest.next('waiting-room-join-complete')
      return guest
    }
    // Rita has to knock in both runs, even when the doctor has switched the waiting room off. The
    // patient without a registration walks in then.
    const rita = await knocks('Rita', { registrationToken })
    if (waitingRoomEnabled) await knocks('Patient')
    else expect((await test.page('Patient', { room }).askDoor()).status).toBe(200)
    // Unlocking is a moment at which waiting people could be let in, so the room is locked and
    // unlocked once before checking that Rita has had no answer.
    for (const meetingLocked of [true, false])
      await klara.ask('meeting-state:host-controls-update', { controls: { meetingLocked } })
    expect(await rita.all('admission-response')).toEqual([])

    const nameOfSession = async () => (await klara.snapshot()).body.snapshot.sessionName
    // The session still has the name of the room. It takes the name of the class only once the
    // doctor admits Rita, which is how the test sees that the class has begun.
    expect(await nameOfSession()).toBe('Second')
    await klara.ask('admit-participant', { odId: rita.participantId })
    expect(await nameOfSession()).toBe('Yoga')
  },
)

it.each([false, true])(
  'lets nobody of a class come in on a doctor’s patient without the doctor, if a receptionist has opened its link before (%s) or does then',
  async (isOpenBefore) => {
    const { receptionist, doctor } = await openPersonalRoom()
    const { id: room } = (await doctor.ask('POST', '/entities/event-folder', { name: 'Second' })).body
    const plan = { title: 'Yoga', session_type: 'meeting', room_id: room, require_registration: true }
    // Unlike in the test above, the class is due at once, so its time gives no reason to hold it
    // back.
    const scheduled_start = new Date().toISOString()
    const lesson = (
      await receptionist.ask('POST', '/entities/scheduled-meeting', { ...plan, scheduled_start })
    ).body.id
    const join = { scheduledMeetingId: lesson }
    const openLink = () => test.page('Silvia', { room, token: receptionist.token, join }).enter()
    // In one run Silvia opens the link before the doctor arrives; in the other she does so further
    // down, when patient and doctor are already together.
    const early = isOpenBefore ? await openLink() : null
    const klara = await test.page('Klara', { room, token: doctor.token }).enter()
    klara.tell('host-join', { hostId: klara.participantId, authToken: doctor.token })
    const comes = async (name: string, proofs = {}) => {
      const guest = await test.page(name, { room, door: { registrationDevice: name, ...proofs } }).connect()
      await guest.knock()
      return guest
    }
    // The page that knocked is closed after the doctor has admitted it, and the same guest then
    // enters the room as a participant.
    const letIn = async (guest: TestPage) => {
      await klara.ask('admit-participant', { odId: guest.participantId })
      guest.close()
      return guest.enter()
    }
    const registered = async (name: string) => {
      const email = `${name.toLowerCase()}@client.example`
      await receptionist.ask('POST', '/auth/pre-register', { meetingId: lesson, email, firstName: name })
      const [mail] = await readMessages(test.platform, email)
      return comes(name, { registrationToken: /[?&]r=([\w.-]+)/.exec(mail!.text)![1] })
    }
    const patient = await letIn(await comes('Patient'))
    await letIn(await registered('Rita'))
    // Whichever run it is, Silvia has come by the class's link from here on, and her page sends
    // the controls below.
    const silvia = early ?? (await openLink())
    const control = (controls: object) => silvia.ask('meeting-state:host-controls-update', { controls })
    await control({ autoAdmitRegistered: true })
    await test.moveClock(MINUTE_MS)
    const otto = await registered('Otto')
    // Auto-admission is on, the class is due and the room has just been unlocked, yet Otto must
    // still have no answer, since the patient is in the room.
    for (const meetingLocked of [true, false]) await control({ meetingLocked })
    expect(await otto.all('admission-response')).toEqual([])

    // After the patient has left, the doctor admits Otto, and the session then has the name of the
    // class.
    await patient.ask('meeting-state:leave', { leftOnPurpose: true })
    await letIn(otto)
    expect((await klara.snapshot()).body.snapshot.sessionName).toBe('Yoga')
  },
)
