/*
 * Checks who may run a live room, what hosts can decide about others, and what people find when
 * they come back. The tests drive simulated pages against a test platform: a page passes the door,
 * joins, and then sends requests and collects the notices it hears. An answer shows what the
 * caller was told, while notices and snapshots show what reached the others. Where a request is
 * sent without waiting for its answer, the test waits for a notice before it goes on, because the
 * next step needs the change. Long absences are played by moving the platform's clock.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { Any, TestPage } from '../TestPage'

/**
 * Pages, hosts, the clock and the stored records are all reached through this one object. A page
 * made without a room goes to "demo".
 */
const test = startLiveTest()

it('hands the meeting over, and gives each role its rights at once', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  // Kept as a function, because the same request is made three times: allowed to the co-host,
  // refused after the demotion, and allowed again to the host.
  const mute = () => gus.ask('meeting-state:force-mute', { participantId: nia.participantId })
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  expect(await mute()).toMatchObject({ ok: true })
  await gus.ask('meeting-state:broadcast-message', { message: 'Two minutes left' })
  // A co-host's role is called "admin" in notices and snapshots.
  expect(await nia.next('meeting-state:broadcast-message')).toMatchObject({ senderRole: 'admin' })
  expect(
    await gus.ask('meeting-state:cohost-set', { participantId: nia.participantId, isCohost: true }),
  ).toMatchObject({ reason: 'not_allowed' })
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: false })
  expect(await mute()).toMatchObject({ reason: 'not_allowed' })
  // The refusal names the demotion as its reason, not just a lack of rights.
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ reason: 'demoted_from_admin' })

  hana.tell('meeting-state:host-transfer', { newHostParticipantId: gus.participantId })
  // The transfer is sent without waiting for an answer, so this notice shows that it has happened
  // before the next mute is tried.
  expect(await nia.next('meeting-state:host-changed')).toMatchObject({ newHostName: 'Gus' })
  expect(await mute()).toMatchObject({ ok: true })
  // The owner comes back as a co-host: the room has chosen its host.
  await hana.join()
  expect((await nia.snapshot()).body.snapshot).toMatchObject({ hostId: gus.participantId })
  // The host leaves for good, so the room passes the role on at once, to the owner who waits as
  // co-host.
  gus.tell('meeting-state:leave', { leftOnPurpose: true })
  expect(await nia.next('meeting-state:host-changed')).toMatchObject({ newHostName: 'Hana' })
})

it('gives the owner the room back from a stand-in, and from the host whom a stand-in has chosen', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  // Nia stays in the room throughout, so she hears each change of host. The name picks out the
  // change that is meant.
  const isHost = (page: TestPage) =>
    nia.next('meeting-state:host-changed', (notice) => notice.newHostName === page.name)
  hana.tell('meeting-state:leave')
  await isHost(gus)
  // Gus is host only because the owner left. The one he chooses therefore holds the room no more
  // firmly than he did, and the owner gets it back on entering.
  gus.tell('meeting-state:host-transfer', { newHostParticipantId: nia.participantId })
  await isHost(nia)
  await hana.enter()
  await isHost(hana)
  // The owner also becomes the host again when the one whom they have chosen leaves, though a
  // co-host came earlier.
  hana.tell('meeting-state:host-transfer', { newHostParticipantId: nia.participantId })
  await isHost(nia)
  nia.tell('meeting-state:leave')
  // Gus heard Hana named as the new host before, when she came back. Matching the previous host
  // instead finds the change that Nia's leaving has caused.
  expect(
    await gus.next(
      'meeting-state:host-changed',
      ({ previousHostParticipantId: id }) => id === nia.participantId,
    ),
  ).toMatchObject({ newHostName: 'Hana' })
})

it('gives a colleague their own meeting back from the guest who stood in, unless they have chosen that one', async () => {
  // Ada is signed in as a colleague, and no owner is present, so the meeting starts with her as
  // its host.
  const ada = await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await ada.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const isHost = (page: TestPage) =>
    nia.next('meeting-state:host-changed', (notice) => notice.newHostName === page.name)
  ada.cut()
  // The place is kept by a timer that starts when the loss is noticed. If the clock moved before
  // this notice, that timer would not have begun yet.
  await nia.next('meeting-state:participant-connection')
  // Forty seconds outlast the time for which a lost page's place is kept. Ada then leaves with the
  // reason "connection_lost", and her co-host Gus takes over.
  await test.moveClock(40_000)
  await isHost(gus)
  await ada.enter()
  await isHost(ada)
  // This time Ada hands the room over herself, so her next entry must leave Gus as the host.
  ada.tell('meeting-state:host-transfer', { newHostParticipantId: gus.participantId })
  await isHost(gus)
  await ada.enter()
  expect((await nia.snapshot()).body.snapshot.hostName).toBe('Gus')
})

it('ends the rights that a guest who stood in for the host has given, together with their own role', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const ivy = await test.page('Ivy').enter()
  const appoint = (by: TestPage, { participantId }: TestPage, isCohost = true) =>
    by.ask('meeting-state:cohost-set', { participantId, isCohost })
  await appoint(hana, gus)
  await appoint(hana, ivy)
  hana.tell('meeting-state:leave')
  // Gus may appoint nobody while he is only a co-host, so the test waits until he has become the
  // host.
  await gus.next('meeting-state:host-changed')
  await appoint(gus, nia)
  await hana.enter()
  const rolesOf = async () => {
    const { participants } = (await hana.snapshot()).body.snapshot
    // Returning an empty list drops everybody with another role. Hana herself does not appear,
    // because the host's role is not "admin".
    return Object.values<{ name: string; role: string }>(participants).flatMap(({ name, role }) =>
      role === 'admin' ? name : [],
    )
  }
  expect((await rolesOf()).toSorted()).toEqual(['Gus', 'Ivy', 'Nia'])
  await appoint(hana, gus, false)
  // Nobody asked for Nia's demotion directly. It follows from that of Gus, who had appointed her,
  // and reaches her as a notice of its own. Ivy was appointed by the owner and stays.
  await nia.next('meeting-state:cohost-changed', ({ participantId }) => participantId === nia.participantId)
  expect(await rolesOf()).toEqual(['Ivy'])
})

it.each(['was over soon', 'of two people was over soon', 'was missed'])(
  'never names a person to the next client whose appointment %s',
  async (how) => {
    const token = await test.platform.signIn()
    // The title holds a client's name. It is this text that the next client may not see, neither
    // as the name of the session nor on a recording of their own time.
    const title = 'Burnout: Ann'
    const plan = {
      title,
      room_id: 'demo',
      scheduled_start: new Date(),
      invitees: [{ email: 'ann@example.com' }, ...(how.includes('two') ? [{ email: 'al@example.com' }] : [])],
    }
    const made = await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })
    const hana = await test.host({ join: { scheduledMeetingId: made.body.id, sessionName: title } }).enter()
    const browsers = fakeBrowsers()
    const record = (action: string, more: object = {}) =>
      test.platform.call('POST', `/api/recording/${action}`, { token, body: { meetingId: 'demo', ...more } })
    // The recording must be running before the clients change, because the test also checks how it
    // is named on both sides of the change.
    await record('start')
    await record('ready', { readyToken: browsers[0]?.readyToken })
    browsers[0]?.captures(1)
    const nameFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
    // In the missed case nobody enters for the appointment, so Bea is the first guest whom this
    // session sees.
    if (how !== 'was missed') {
      const ann = await test.page('Ann', { join: { sessionName: title } }).enter()
      expect(await nameFor(ann)).toBe(title)
      ann.tell('meeting-state:leave')
      await hana.next('meeting-state:participant-left')
    }
    // Bea's page brings a session name of its own, but the room's name is what she reads. Neither
    // the title nor the name sent by her page is used.
    expect(await nameFor(await test.page('Bea', { join: { sessionName: 'Bea' } }).enter())).toBe('demo')
    browsers[0]?.captures(5)
    // The session's id is read while the session is still running, because the recordings are
    // looked up by it after the end.
    const { sessionId } = (await hana.snapshot()).body.snapshot
    await hana.ask('meeting-state:end')
    const recordings = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    // After a visit there are two recordings, and sorting by start puts the one with the title
    // first. If the client never came, there is a single one, under the room's name.
    expect(recordings.map(({ name }) => name)).toEqual(how === 'was missed' ? ['demo'] : [title, 'demo'])
  },
)

it('begins a new session when a host opens the empty room for the next event at once', async () => {
  const token = await test.platform.signIn()
  // Plans an event in the room "demo" and enters as its host. The two calls below differ in their
  // event, and that is what must start a new session.
  const openFor = async (title: string) => {
    const body = { title, room_id: 'demo', scheduled_start: new Date().toISOString() }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return test.host({ join: { scheduledMeetingId: id, sessionName: title } }).enter()
  }
  // Puts the session's name and the chat into one list, so that a single comparison shows both
  // which meeting a page is in and whether older messages came along.
  const readsOf = async (page: TestPage) => {
    const { sessionName, chatMessages } = (await page.snapshot()).body.snapshot
    return [sessionName, ...chatMessages.map(({ message }: { message: string }) => message)]
  }
  const hana = await openFor('Call with Ann')
  const ann = await test.page('Ann').enter()
  await ann.ask('meeting-state:chat-message', { message: { id: 'm', message: 'My salary' } })
  ann.tell('meeting-state:leave')
  await hana.next('meeting-state:participant-left')
  // A page that is reloaded comes back into its meeting.
  hana.close()
  const { scheduledMeetingId } = hana.settings.join ?? {}
  // Coming back for the same event continues the session, and so the chat message is still there.
  const again = await test.host({ join: { scheduledMeetingId } }).enter()
  expect(await readsOf(again)).toEqual(['Call with Ann', 'My salary'])
  again.close()
  // Bob is early, and Ann may come back as long as the room is kept.
  const bob = test.page('Bob')
  // The closed page is noticed a little later, so the door is asked repeatedly until it answers
  // that the meeting has not started.
  await expect.poll(async () => (await bob.askDoor()).body.code).toBe('ROOM_NOT_STARTED')
  // Ann shows the id and the grant of her earlier visit. While the room is kept open for its
  // minute, these still let her in.
  expect(
    (await test.page('Ann', { participantId: ann.participantId, grant: ann.grant! }).askDoor()).status,
  ).toBe(200)
  // The clock has not been moved, so the minute that an empty room stays open is not over. It is
  // the host's other event that begins a new session.
  await openFor('Call with Bob')
  expect(await readsOf(await bob.enter())).toEqual(['Call with Bob'])
  // Ann's laptop wakes up: its page does not go on in the call with Bob.
  expect((await ann.askDoor()).body).toMatchObject({ reason: 'meeting_ended' })
})

it('makes nobody co-host again in an earlier tab after they have been demoted or put out', async () => {
  const hana = await test.host().enter()
  // Both tabs name the same browser at the door, and by this they count as one person.
  const door = { registrationDevice: 'browser of Gus' }
  const make = ({ participantId }: TestPage, isCohost: boolean) =>
    hana.ask('meeting-state:cohost-set', { participantId, isCohost })
  const earlier = await test.page('Gus', { door }).enter()
  const later = await test.page('Gus', { door }).enter()
  // Enters by the earlier tab again and looks up its id among the co-hosts in the host's snapshot,
  // which shows whether the role came back with it.
  const isCohostInEarlierTab = async () => {
    await earlier.enter()
    const { cohostIds } = (await hana.snapshot()).body.snapshot
    return cohostIds.includes(earlier.participantId)
  }
  // The role is lost in two ways, by a demotion and by being put out. Both are aimed at the later
  // tab only, while the earlier one is away.
  for (const lose of [
    () => make(later, false),
    () => hana.ask('meeting-state:kick', { participantId: later.participantId }),
  ]) {
    // Both tabs get the role, so the earlier one leaves as co-host. Without this, there would be
    // nothing that its return could bring back.
    await make(earlier, true)
    await make(later, true)
    earlier.tell('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
    await lose()
    // Whoever was put out may come back after a while.
    await test.moveClock(6 * 60_000)
    expect(await isCohostInEarlierTab()).toBe(false)
    await test.moveClock(0)
  }
})

it('lets no co-host make somebody host or co-host, however the role is written', async () => {
  const hana = await test.host().enter()
  const [gus, cora] = [await test.page('Gus').enter(), await test.page('Cora').enter()]
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const make = (role: string) =>
    gus.ask('meeting-state:role-assign', { participantId: cora.participantId, role })
  // A co-host may hand out the role of presenter. So the refusals below are about the role asked
  // for, not about the request itself.
  expect(await make('presenter')).toMatchObject({ ok: true })
  // The roles are written with a capital letter, with blanks around them, and with padding.
  // "owner", 40 blanks and an "x" make 46 characters; cut short and trimmed, this would read
  // "owner" again. A check made before such tidying would let it pass.
  for (const role of ['Moderator', ' host ', `owner${' '.repeat(40)}x`, `admin${' '.repeat(40)}x`])
    expect(await make(role), role).toMatchObject({ reason: 'not_allowed' })
})

it('gives the owner the room back when the host whom they chose has left it or the team', async () => {
  const { call, signIn } = test.platform
  const hana = await test.host().enter()
  const ada = await test.page('Ada', { token: await signIn('ada@example.com') }).enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  // Gus is there from start to end, so the changes are followed through the notices that he hears.
  const isHost = (page: TestPage) =>
    gus.next('meeting-state:host-changed', (notice) => notice.newHostName === page.name)
  const chooseAda = async () => {
    hana.tell('meeting-state:host-transfer', { newHostParticipantId: ada.participantId })
    await isHost(ada)
  }
  await chooseAda()
  hana.tell('meeting-state:leave')
  // Ada may leave only after Hana has gone. Otherwise the room would pass to Hana, and not to the
  // co-host Gus as the next step expects.
  await gus.next('meeting-state:participant-left')
  ada.tell('meeting-state:leave')
  await isHost(gus)
  // Both the owner and the host of her choice have left by now, so Gus merely stands in and has to
  // give the room back.
  await hana.enter()
  await isHost(hana)

  // The second half loses the chosen host in another way: Ada stays in the room, but her account
  // is taken off the team.
  await ada.enter()
  await chooseAda()
  const { participantId } = await test.page('Nia').enter()
  await ada.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  const { token } = hana.settings
  const { data } = (await call('GET', '/api/team/members', { token })).body
  // A membership is deleted by its own id, which is not the participant's id in the room, so it is
  // looked up by address.
  const { id } = data.find(({ email }: { email: string }) => email === 'ada@example.com')
  await call('DELETE', `/api/team/members/${id}`, { token })
  await isHost(hana)
  // The guest whom they had made co-host loses the controls, too.
  const isNia = (notice: Any) => notice.participantId === participantId && !notice.isCohost
  await gus.next('meeting-state:cohost-changed', isNia)
})

/**
 * Takes a seat in the audience instead of a place in the meeting. The door comes first, because
 * the grant that it gives is part of the request for the seat.
 */
async function watch(name: string, { room, token }: { room: string; token: string }) {
  const page = test.page(name, { room, token, door: { role: 'audience' } })
  await page.askDoor()
  await page.connect()
  const seat = { viewerSessionId: page.participantId, admissionGrant: page.grant, authToken: token }
  expect(await page.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  return page
}

it('makes people who were taken off the team while they were away knock like guests, or wait for the webinar', async () => {
  const { call, records, signIn } = test.platform
  const [lobby, show] = [test.host({ room: 'lobby' }), test.host({ room: 'show' })]
  const token = await signIn('ada@example.com')
  // Ada has a page in both rooms, because the two doors must answer differently once she is off
  // the team: one has her knock, the other has her wait for the broadcast.
  const pages = [lobby, show].map(({ room }) => test.page('Ada', { room, token }))
  const earlier = test.page('Ada', { room: 'lobby', token })
  await lobby.enter()
  await earlier.enter()
  await earlier.closeTab()
  for (const page of [show, ...pages]) await page.enter()
  for (const page of pages) page.tell('meeting-state:leave')
  // Each host hears Ada leave before the test goes on, so that she is away from both rooms when
  // her membership ends.
  for (const page of [lobby, show]) await page.next('meeting-state:participant-left')
  const watching = await watch('Ada', { room: 'lobby', token })
  watching.close()
  // The pages left in different ways: one closed its tab, two left on request, and the viewer lost
  // its connection. A hundred seconds are more than the forty after which other tests see a kept
  // place given up.
  await test.moveClock(100_000)
  const { id } = records.of(TEAM_MEMBERS).find({ email: 'ada@example.com' })!
  await call('DELETE', `/api/team/members/${id}`, { token: lobby.settings.token })
  // The answers keep the order of the pages, whichever comes first: the viewer, the closed tab,
  // the page in the lobby, and the one in the webinar.
  const answers = await Promise.all([watching, earlier, ...pages].map((page) => page.askDoor()))
  expect(answers.map(({ body }) => body.code)).toEqual([
    'WAITING_ROOM_REQUIRED',
    'WAITING_ROOM_REQUIRED',
    'WAITING_ROOM_REQUIRED',
    'WEBINAR_BROADCAST_NOT_LIVE',
  ])
})

it('keeps people out of a class for registered people who were taken off its co-hosts while they were away', async () => {
  const { platform, host, page } = test
  const [token, email] = [await platform.signIn(), 'other@example.com']
  const body = { title: 'Class', room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
  const plan = { ...body, require_registration: true, co_host_emails: [email] }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  // Cole has not registered. He gets in because the plan lists his address among the co-hosts.
  const cole = await page('Cole', { token: await platform.signIn(email) }).enter()
  await cole.closeTab()
  await hana.next('meeting-state:participant-connection')
  // His place is kept for a while after the tab is closed. The clock passes that time, so he is
  // really away when the list changes.
  await test.moveClock(40_000)
  const path = `/api/entities/scheduled-meeting/${id}`
  await platform.call('PUT', path, { token, body: { co_host_emails: [] } })
  await cole.connect()
  // His old grant no longer opens the room. He is sent back to the door, which judges him anew and
  // asks for a registration.
  expect(await cole.join()).toBe('door_changed')
  expect((await cole.askDoor()).body).toMatchObject({ code: 'WEBINAR_REGISTRATION_REQUIRED' })
})

it('removes people who are taken off the team from a rehearsal, but lets them stay in a meeting', async () => {
  const { call, records, signIn } = test.platform
  const token = await signIn('ada@example.com')
  // The two rooms differ in kind: "demo" holds an ordinary meeting, and "show" a webinar whose
  // broadcast has not begun.
  const hosts = [test.host(), test.host({ room: 'show' })]
  const [meeting, show] = ['demo', 'show'].map((room) => test.page('Ada', { room, token }))
  for (const page of [...hosts, meeting!, show!]) await page.enter()
  // Ada has a viewer's seat in the rehearsal besides her page there, so both ways of being present
  // have to end.
  const watching = await watch('Ada', { room: 'show', token })
  const { id } = records.of(TEAM_MEMBERS).find({ email: 'ada@example.com' })!
  await call('DELETE', `/api/team/members/${id}`, { token: hosts[0]!.settings.token })
  // The page on the stage is put out, while the viewer's page is told that the session has ended.
  await show!.next('meeting-state:force-disconnect')
  await watching.next('meeting-state:ended')
  // A message that is still accepted shows that she stays a full participant of the meeting,
  // though she is off the team.
  expect(
    await meeting!.ask('meeting-state:chat-message', { message: { id: '1', message: 'Bye' } }),
  ).toMatchObject({ ok: true })
})

it('protects a colleague and their controls from a guest who stands in for the host', async () => {
  const hana = await test.host().enter()
  const [gus, kim] = [await test.page('Gus').enter(), await test.page('Kim').enter()]
  for (const { participantId } of [gus, kim])
    await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  // The owner leaves without choosing anybody, so Gus merely stands in. A host whom the owner had
  // chosen would not be held back like this.
  hana.tell('meeting-state:leave')
  await gus.next('meeting-state:host-changed')
  const ada = await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
  const { participantId } = ada
  // Besides putting Ada out, taking her role is tried in both ways: directly as co-host, and by
  // assigning a lesser role.
  for (const [action, payload] of [
    ['kick', {}],
    ['ban', {}],
    ['cohost-set', { isCohost: false }],
    ['role-assign', { role: 'attendee' }],
  ] as const)
    expect(await gus.ask(`meeting-state:${action}`, { participantId, ...payload }), action).toMatchObject({
      reason: 'not_allowed',
    })
  // Kim is a co-host as well, but a guest without a standing of her own. The same request succeeds
  // for her, so it is Ada's standing that protects her.
  expect(await gus.ask('meeting-state:kick', { participantId: kim.participantId })).toMatchObject({
    ok: true,
  })
})

it('lets no co-host ban another one by a page that only watches', async () => {
  const token = await test.platform.signIn('ada@example.com')
  const hana = await test.host().enter()
  const [gus, ada] = [await test.page('Gus').enter(), await test.page('Ada', { token }).enter()]
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // The viewer's seat gets an id of its own. Ada is now in the room twice, and only the account
  // links the two.
  const admit = { token, body: { viewerSessionId: 'ada', registrationDevice: 'ada' } }
  const { admissionToken } = (await test.platform.call('POST', '/api/webinar-viewer/demo/admit', admit)).body
  const watching = await test.page('Ada').connect()
  const joining = { viewerSessionId: 'ada', admissionToken, authToken: token }
  // The bans below are aimed at this id of the seat, not at the page by which Ada takes part.
  const { participantId } = await watching.ask('meeting-state:viewer-join', joining)
  const ban = (page: TestPage) => page.ask('meeting-state:ban', { participantId })
  expect(await ban(gus)).toMatchObject({ reason: 'not_allowed' })
  // A refused ban must leave no trace, so Ada's page can still read the room.
  expect((await ada.snapshot()).status).toBe(200)
  expect(await ban(hana)).toMatchObject({ ok: true })
  // When the host bans the viewer, the ban holds for the person, and so the door is closed to her
  // other page too.
  expect((await ada.askDoor()).body.code).toBe('PARTICIPANT_BANNED')
})

it('tells hosts of a report, but not the co-host whom it is about, and says if nobody reads it', async () => {
  const hana = await test.host().enter()
  const [gus, cora] = [await test.page('Gus').enter(), await test.page('Cora').enter()]
  const { participantId } = cora
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  await gus.ask('meeting-state:report', { participantId, reason: 'Insults people' })
  expect(await hana.next('meeting-state:participant-reported')).toMatchObject({ reporterName: 'Gus' })
  // Cora is a co-host and would hear of reports otherwise. This one is about her, so it reaches
  // only Hana.
  expect(await cora.all('meeting-state:participant-reported')).toEqual([])
  const onHana = { participantId: hana.participantId }
  // A report about the host goes the other way: the co-host hears it.
  expect(await gus.ask('meeting-state:report', onHana)).toMatchObject({ ok: true })
  expect(await cora.next('meeting-state:participant-reported')).toMatchObject(onHana)
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: false })
  // With Cora demoted, the only one left to read reports is the person whom this one is about. Gus
  // is told so, instead of believing that somebody will read it.
  expect(await gus.ask('meeting-state:report', onHana)).toMatchObject({ reason: 'no_host' })
})

it('gives an audience no names of each other where the host hides the list of people', async () => {
  const room = 'show'
  const hana = await test.host({ room }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { peopleListHidden: true } })
  const gus = await test.page('Gus', { room }).enter()
  const nia = await test.page('Nia', { room }).enter()
  const namesFor = async (page: TestPage) => {
    const { participants } = (await page.snapshot()).body.snapshot
    // People are looked up by their uid in a fixed order, so that the lists below read as Hana,
    // Gus and Nia.
    return [hana, gus, nia].map(({ uid }) => participants[uid].name)
  }
  await nia.ask('meeting-state:participant-rename', { agoraUid: String(nia.uid), name: 'Nia B' })
  expect(await namesFor(hana)).toEqual(['Hana', 'Gus', 'Nia B'])
  // Gus sees the host's name and his own, but an empty one for Nia, who is in the audience like
  // him.
  expect(await namesFor(gus)).toEqual(['Hana', 'Gus', ''])
  expect(await gus.all('meeting-state:participant-joined')).toMatchObject([{ name: '' }])
  // Even the fact that somebody has changed their name is kept from him, not only the new name.
  expect(await gus.all('meeting-state:participant-renamed')).toEqual([])
  await nia.ask('meeting-state:hand-raise')
  await nia.ask('meeting-state:brb', { isAway: true })
  // Collects names from the snapshot and from the notices alike, because hiding them in one of the
  // two would not be enough.
  const marksFor = async (page: TestPage) => {
    const { raisedHands, brbParticipants } = (await page.snapshot()).body.snapshot
    const pushed = [
      ...(await page.all('meeting-state:hand-raised')),
      ...(await page.all('meeting-state:people-changed')).flatMap((lists) => lists.brbParticipants ?? []),
    ]
    return [...raisedHands, ...brbParticipants, ...pushed].map(({ name }) => name)
  }
  // Four names come together: the raised hand and the break, each once from the snapshot and once
  // from a notice.
  expect(await marksFor(hana)).toEqual(Array(4).fill('Nia B'))
  expect(await marksFor(gus)).toEqual(Array(4).fill(''))
  await nia.ask('meeting-state:reaction', { reaction: '🎉' })
  expect(await hana.next('meeting-state:reaction-broadcast')).toMatchObject({ userName: 'Nia B' })
  expect(await gus.next('meeting-state:reaction-broadcast')).toMatchObject({ userName: '' })
  const participants = [{ odId: String(nia.uid), odName: 'Nia B' }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  const breakoutsFor = async (page: TestPage) => {
    page.tell('breakout:get-session')
    const { breakoutSession } = (await page.snapshot()).body.snapshot
    const told = [breakoutSession, ...(await page.all('breakout:session-updated'))]
    return told.map(({ rooms }) => rooms[0].participants[0].odName)
  }
  // Three copies are compared: one from the snapshot, one told when the room was added, and one in
  // answer to the page's own request.
  expect(await breakoutsFor(hana)).toEqual(Array(3).fill('Nia B'))
  expect(await breakoutsFor(gus)).toEqual(Array(3).fill(''))
  // On stage everybody sees them.
  await hana.ask('meeting-state:role-assign', { participantId: nia.participantId, role: 'presenter' })
  // The new role brings the name with it as a renaming, so that pages which hold an empty one fill
  // it in.
  expect(await gus.next('meeting-state:participant-renamed')).toMatchObject({ name: 'Nia B' })
  expect(await namesFor(gus)).toEqual(['Hana', 'Gus', 'Nia B'])
})

it('shows a new co-host at once what hosts see: all names, who is silenced, and empty breakout rooms', async () => {
  const room = 'show'
  const hana = await test.host({ room }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { peopleListHidden: true } })
  const [gus, ida] = [await test.page('Gus', { room }).enter(), await test.page('Ida', { room }).enter()]
  const { participantId } = await test.page('Nia', { room }).enter()
  await hana.ask('meeting-state:shadow-ban', { participantId, banned: true })
  // The breakout room has nobody in it. Only those who run the meeting are shown such a room, so
  // seeing it proves the new rights.
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red' }] })

  const seenBy = async (page: TestPage, promote: () => unknown) => {
    // Waits for the updates that are already on their way, and then forgets them. What is found
    // afterwards was sent because of the promotion.
    await page.all('breakout:session-updated')
    page.heard = []
    await promote()
    const { participants } = await page.next('meeting-state:participants-sync')
    const { rooms } = await page.next('breakout:session-updated')
    const { shadowBannedParticipants } = await page.next('meeting-state:people-changed')
    const names = Object.values(participants as Record<string, { name: string }>).map(({ name }) => name)
    return [names.toSorted(), shadowBannedParticipants, rooms[0].roomName]
  }
  const all = [['Gus', 'Hana', 'Ida', 'Nia'], [participantId], 'Red']
  const cohost = { participantId: gus.participantId, isCohost: true }
  expect(await seenBy(gus, () => hana.ask('meeting-state:cohost-set', cohost))).toEqual(all)
  const next = { newHostParticipantId: ida.participantId }
  // Becoming the host must bring the same three notices as becoming a co-host. Otherwise a new
  // host would go on with the reduced picture of the audience.
  expect(await seenBy(ida, () => hana.tell('meeting-state:host-transfer', next))).toEqual(all)
})

it('counts reactions, effects and raised hands for pages that were away', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await gus.ask('meeting-state:reaction', { reaction: { emoji: '🎉', boosted: true } })
  const words = { reaction: { emoji: 'Leave now' } }
  // The emoji field takes no words, and a refused reaction does not count.
  expect(await gus.ask('meeting-state:reaction', words)).toMatchObject({ reason: 'invalid' })
  await gus.ask('meeting-state:effect', { effectId: 'confetti' })
  for (const press of ['raise', 'raise', 'lower', 'raise']) await gus.ask(`meeting-state:hand-${press}`)
  // The boosted reaction and the effect make two. Of the four presses only the first and the last
  // raise a hand that was down, which makes four in all. Raising a hand that is up adds nothing.
  expect((await hana.snapshot()).body.snapshot.reactionTotals).toEqual({ total: 4, boosted: 1 })
})

it('removes people, and keeps the door shut for them', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await hana.ask('meeting-state:kick', { participantId: gus.participantId })
  expect(await gus.next('meeting-state:force-disconnect')).toMatchObject({
    reason: 'removed_by_host',
    removalId: expect.any(String),
    rejoinAfterMs: 300_000,
  })
  expect(await nia.next('meeting-state:participant-left')).toMatchObject({ reason: 'removed_by_host' })
  await test.moveClock(60_000)
  const refusal = await gus.askDoor()
  expect(refusal.body).toMatchObject({ code: 'PARTICIPANT_RECENTLY_REMOVED' })
  expect(refusal.body.retryAfterSeconds).toBeGreaterThan(230)
  // Of the 300 seconds one has passed 60, so at most 240 are left. The lower bound gives the test
  // itself up to ten seconds to run.
  expect(refusal.body.retryAfterSeconds).toBeLessThanOrEqual(240)
  expect(await gus.join()).toBe('door_changed')
  await hana.ask('meeting-state:ban', { participantId: nia.participantId })
  await test.moveClock(10 * 60_000)
  // Ten minutes are more than the five for which somebody put out must wait, so Gus may come in.
  // Nia was banned, and her door stays closed.
  expect((await gus.askDoor()).status).toBe(200)
  expect((await nia.askDoor()).body).toMatchObject({ code: 'PARTICIPANT_BANNED' })
})

it('keeps a colleague who was banned from opening the room again once it is empty', async () => {
  const hana = await test.host().enter()
  const token = await test.platform.signIn('ada@example.com')
  const ada = await test.page('Ada', { token }).enter()
  await hana.ask('meeting-state:ban', { participantId: ada.participantId })
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  // Two minutes are more than the one for which an empty room stays open, so the session has
  // ended. The ban has to outlive it, or a colleague could open the room afresh.
  await test.moveClock(2 * 60_000)
  const again = test.page('Ada', { token, door: { freshRoomEntry: true } })
  expect((await again.askDoor()).body).toMatchObject({ code: 'PARTICIPANT_BANNED' })
  // The ban is not forever: with the clock moved on by seventy minutes, the same page gets in.
  await test.moveClock(70 * 60_000)
  await again.enter()
  expect((await again.askDoor()).status).toBe(200)
})

it('always shows the owner of a room in it, whoever runs the meeting', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  hana.tell('meeting-state:host-transfer', { newHostParticipantId: gus.participantId })
  await gus.next('meeting-state:host-changed')
  const { participantId } = hana
  expect(await gus.ask('meeting-state:ban', { participantId })).toMatchObject({
    ok: false,
    error: expect.stringContaining('cannot be banned'),
  })
  expect(await gus.ask('meeting-state:kick', { participantId })).toMatchObject({ ok: true })
  // The owner can be put out, but without the five minutes of waiting that others get, so she may
  // return at once.
  expect(await hana.next('meeting-state:force-disconnect')).toMatchObject({ rejoinAfterMs: 0 })
  await hana.enter()
  expect((await gus.snapshot()).body.snapshot).toMatchObject({
    // Or Gus could put her out each time.
    hostId: participantId,
    bannedParticipants: [],
    participants: { [String(hana.uid)]: { name: 'Hana' } },
  })
})

it('leaves no way open to somebody who was banned', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // A page that moves has two connections for a while.
  const former = gus.socket
  const heard: string[] = []
  await gus.connect()
  await gus.join({ retainRoomState: true })
  await hana.ask('meeting-state:ban', { participantId: gus.participantId })
  await gus.next('meeting-state:force-disconnect')
  // Listening starts after the page was put out. Whatever is heard from now on would have reached
  // somebody who is banned.
  former.onAny((event: string) => heard.push(event))
  await hana.ask('meeting-state:chat-message', { message: { id: 'm', message: 'At last' }, delivery: {} })
  // The old socket makes one round trip. A chat message sent to it before would have arrived by
  // the time of the answer, so an empty list really means that nothing came.
  await former.timeout(5_000).emitWithAck('fleet:finish-move')
  expect(heard).toEqual([])
  await test.moveClock(10 * 60_000)
  expect((await gus.snapshot()).status).toBe(403)
  // The grant dates from before the ban. It may not renew the right to hear and send media either.
  const renewal = { channelName: 'demo', uid: gus.uid, admissionGrant: gus.grant }
  expect((await test.platform.call('POST', '/api/agora/rtc-token/renew', { body: renewal })).status).toBe(403)
})

it('has somebody knock by another browser who was put out, and has switched off the waiting room as co-host', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const setLobby = (page: TestPage, waitingRoomEnabled: boolean) =>
    page.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled } })
  // The host had the waiting room switched on, and it is Gus who switches it off. So his ban must
  // not leave the door as he has set it.
  await setLobby(hana, true)
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  await setLobby(gus, false)
  await hana.ask('meeting-state:ban', { participantId: gus.participantId })
  // Bob's page brings nothing by which the door could recognise Gus. That is how Gus himself would
  // look in another browser, so newcomers have to knock.
  expect((await test.page('Bob').askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

it('gives one connection one person, whatever name it uses next', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const other = test.page('Otto')
  await other.askDoor()
  // Otto's request to join is sent over the connection of Gus. One connection stands for one
  // person, so Gus leaves the room by it.
  gus.socket.emit('meeting-state:join', other.joinPayload())
  await hana.next('meeting-state:participant-joined', ({ name }) => name === 'Otto')
  const { participants } = (await hana.snapshot()).body.snapshot
  // The keys of an object are strings and need not come in the order of entry, so both sides are
  // turned into text and sorted.
  expect(Object.keys(participants).toSorted()).toEqual([String(hana.uid), String(other.uid)].toSorted())
  // Otto hears the room, though Gus has left it on the same connection.
  await hana.ask('meeting-state:stage-layout-set', { layoutId: 'focus' })
  await gus.next('meeting-state:stage-layout-changed')
})

it('keeps somebody in the room whose phone changed the network before the old connection was missed', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  for (const page of [hana, gus]) {
    // The old connection is not closed, just as with a phone that has changed its network. For a
    // moment both exist, and the new one takes the place over.
    await page.connect()
    expect(await page.join()).toBe('in')
  }
  // Seventy seconds are longer than a lost place is kept. If the old connection's end counted
  // against the new page, both people would be gone by now.
  await test.moveClock(70_000)
  expect(await gus.ask('meeting-state:hand-raise')).toMatchObject({ ok: true })
  const { participants } = (await hana.snapshot()).body.snapshot
  const states = Object.values<Any>(participants).map(({ connectionState }) => connectionState)
  expect(states).toEqual(['connected', 'connected'])
})

it('lets a guest in who reloads the page after its connection has died, but no copy of a tab that is there', async () => {
  await test.host().enter()
  const gus = await test.page('Gus').enter()
  const { participantId, grant, uid } = gus
  // A copied tab looks just like this: it has the same id, grant and uid as the page that is still
  // open.
  const again = await test.page('Gus', { participantId, grant: grant!, join: { agoraUid: uid } }).connect()
  expect(await again.join()).toBe('active_identity_in_use')
  // By the second answer, the first connection has been heard.
  for (const event of ['a', 'b']) await gus.all(event)
  await test.moveClock(6_000)
  // Time alone does not free the place. The first page still answers, so the copy is refused
  // again.
  expect(await again.join()).toBe('active_identity_in_use')
  for (const event of ['a', 'b']) await gus.all(event)

  await gus.fallSilent()
  // Silence is not taken for a death at once, because a page may only be slow. After twelve more
  // seconds without a sign, the reload is let in.
  expect(await again.join()).toBe('active_identity_in_use')
  await test.moveClock(12_000)
  expect(await again.join()).toBe('in')
})

it('repeats a mute to somebody who comes back, until they have lifted it', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:force-mute', { participantId: gus.participantId })
  const { forceMuteVersion } = await gus.next('meeting-state:force-muted')
  await gus.join()
  // Joining again repeats the mute with the same version, marked as a replay, so the page can tell
  // it from a new one.
  expect(await gus.next('meeting-state:force-muted')).toMatchObject({ forceMuteVersion, replay: true })
  const unmute = (version: number) => gus.ask('meeting-state:self-unmuted', { forceMuteVersion: version })
  // An unmute names the mute that it lifts. One that names an older version is refused, because a
  // newer mute came in between.
  expect(await unmute(forceMuteVersion - 1)).toMatchObject({ code: 'mute_superseded' })
  expect(await unmute(forceMuteVersion)).toMatchObject({ ok: true })
  gus.heard = []
  await gus.join()
  expect(await gus.all('meeting-state:force-muted')).toEqual([])
})

// The columns are the rule, the notice for those who are there, the reason given on a return, and
// who is muted on arrival. Muting everybody includes a host's page that comes later; muting
// attendees spares it.
it.each([
  ['muteAll', 'meeting-state:force-mute-all', undefined, ['Nia', 'Hana']],
  ['muteAttendees', 'meeting-state:force-mute-attendees', 'host_microphone_locked', ['Nia']],
])('%s mutes who is there, who was away, and who comes later', async (rule, notice, reason, newcomers) => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { [rule]: true } })
  await gus.next(notice)
  await gus.join()
  expect((await gus.next('meeting-state:force-muted')).reason).toBe(reason)
  const later = [await test.page('Nia').enter(), await test.host().enter()]
  const muted = []
  // The names are gathered in the order of entry, so the guest comes before the host in the
  // expected list.
  for (const page of later) if ((await page.all('meeting-state:force-muted')).length) muted.push(page.name)
  expect(muted).toEqual(newcomers)
})

it('keeps the microphone of the person who has muted everybody on after a lost connection', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:force-mute-all')
  const comesBack = async (page: typeof gus) => {
    page.close()
    // A minute is longer than a place is kept, so both come back as people who had left, not as
    // pages that were merely reconnecting.
    await test.moveClock(60_000)
    page.heard = []
    await page.enter()
    return (await page.all('meeting-state:force-muted')).length
  }
  // Hana gave the order and is spared on her return, while Gus hears the mute once more. The two
  // absences follow one another, so the room is not empty in between.
  expect([await comesBack(hana), await comesBack(gus)]).toEqual([0, 1])
})

it('repeats to somebody who comes back that a host lets them speak, until the next mute', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const comesBack = async () => {
    gus.heard = []
    await gus.join()
    return gus.all('meeting-state:unmute-granted')
  }
  await hana.ask('meeting-state:host-controls-update', { controls: { muteAttendees: true } })
  await hana.ask('meeting-state:grant-unmute', { participantId: gus.participantId })
  // The rule for attendees is still on. Gus is an exception to it, and his page has to learn this
  // again after each join.
  expect(await comesBack()).toMatchObject([{ targetParticipantId: gus.participantId, replay: true }])
  // A mute aimed at Gus himself ends the exception, so nothing is left to repeat.
  await hana.ask('meeting-state:force-mute', { participantId: gus.participantId })
  expect(await comesBack()).toEqual([])
})

it('repeats to somebody who comes back that they may show their camera, until cameras go off again', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const comesBack = async () => {
    gus.heard = []
    await gus.join()
    return gus.all('meeting-state:camera-control')
  }
  await hana.ask('meeting-state:cameras-off-all')
  // Asking Gus for his camera makes an exception for him, as with the microphone. The next order
  // that switches off every camera ends it again.
  await hana.ask('meeting-state:camera-control', { participantId: gus.participantId, action: 'request-on' })
  expect(await comesBack()).toMatchObject([{ action: 'request-on', replay: true }])
  await hana.ask('meeting-state:cameras-off-all')
  expect(await comesBack()).toEqual([])
})

it('keeps attendees muted after they were all muted, until a host lets everybody unmute', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const rule = async () => (await hana.snapshot()).body.snapshot.hostControls.muteAttendees ?? false
  await hana.ask('meeting-state:force-mute-attendees', { presentersToo: true })
  expect(await gus.all('meeting-state:force-mute-attendees')).toMatchObject([{ presentersToo: true }])
  // The order is more than a single mute: it also switches on the rule for attendees, which then
  // applies until everybody may unmute.
  expect(await rule()).toBe(true)
  await hana.ask('meeting-state:grant-unmute-all')
  expect(await rule()).toBe(false)
})

it('mutes people who come down from the stage if the attendees are muted', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const makeGus = (role: string) =>
    hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role })
  await makeGus('presenter')
  // Gus steps down once before any rule is set. The empty list below therefore also shows that
  // stepping down alone mutes nobody.
  await makeGus('attendee')
  await makeGus('presenter')
  await hana.ask('meeting-state:host-controls-update', { controls: { muteAttendees: true } })
  expect(await gus.all('meeting-state:force-muted'), 'presenters are spared').toEqual([])
  await makeGus('attendee')
  // The rule did not touch him as a presenter. It takes effect when he becomes an attendee again,
  // though nobody has sent a new order.
  expect(await gus.next('meeting-state:force-muted')).toMatchObject({
    targetParticipantId: gus.participantId,
    reason: 'host_microphone_locked',
  })
})

it('gives the controls at once to a former member of the team who is asked to help to run the room', async () => {
  const hana = await test.host().enter()
  const remy = await test.page('Remy', { token: await test.platform.signIn('remy@example.com') }).enter()
  const mute = () => remy.ask('meeting-state:force-mute', { participantId: hana.participantId })
  expect(await mute()).toMatchObject({ reason: 'not_allowed' })
  // Remy goes on stage and down again first, so a role was already decided for him in this
  // meeting. The invitation has to count in spite of that.
  for (const role of ['presenter', 'attendee'])
    await hana.ask('meeting-state:role-assign', { participantId: remy.participantId, role })
  const room = test.platform.records.of(ROOMS).find({ name: 'demo' })
  const invite = { token: await test.platform.signIn(), body: { email: 'remy@example.com' } }
  await test.platform.call('POST', `/api/rooms/${room?.id}/cohost-invites`, invite)
  // The invitation is made through the room's settings, outside the meeting, yet the running
  // meeting hears of it without a new entry.
  expect(await hana.next('meeting-state:cohost-changed')).toMatchObject({
    participantId: remy.participantId,
    isCohost: true,
  })
  expect(await mute()).toMatchObject({ ok: true })
})

it('numbers the host controls, so that pages know the newest', async () => {
  const hana = await test.host().enter()
  const change = (controls: Record<string, unknown>, more = {}) =>
    hana.ask('meeting-state:host-controls-update', { controls, ...more })
  // The page tries to set a version and an unknown control along with a real one. The notices
  // below still show a mute version of 0.
  await change({ allowGuestChat: false, forceMuteVersion: 77, nonsense: true })
  await change({ waitingRoomEnabled: true })
  // Repeating a setting changes nothing, so it gets no number and no notice.
  expect(await change({ waitingRoomEnabled: true })).toMatchObject({ unchanged: true })
  const changes = await hana.all('meeting-state:host-controls-changed')
  const marks = changes.map(
    ({ hostControls: { __policyRevision, __waitingRoomPolicyRevision, forceMuteVersion } }) => [
      __policyRevision,
      __waitingRoomPolicyRevision,
      forceMuteVersion,
    ],
  )
  // Each change raises the first number, from 1 to 2 and then to 3. The second counts only changes
  // of the waiting room, so it stays at 1 until the second change.
  expect(marks).toEqual([
    [2, 1, 0],
    [3, 2, 0],
  ])
  // The request says which version of the rule its page has seen. That is not the current one, so
  // it is refused instead of overwriting what the page does not know.
  expect(await change({ muteAttendees: true }, { expectedMuteAttendeesVersion: 4 })).toMatchObject({
    reason: 'superseded',
  })
})

it('tells the people of a meeting that they are an audience when it becomes a webinar', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(await gus.next('meeting-state:sending-permission')).toMatchObject({ status: 'blocked' })
  expect(await hana.all('meeting-state:sending-permission')).toEqual([])
})

it('makes the people of a webinar an audience, and brings them on stage', async () => {
  const hana = await test.host({ room: 'show' }).enter()
  const gus = test.page('Gus', { room: 'show' })
  expect((await gus.askDoor()).body).toMatchObject({ code: 'WEBINAR_BROADCAST_NOT_LIVE' })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await gus.enter()
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ reason: 'disabled_by_host' })
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'presenter' })
  // The role of presenter is enough to share the screen, though Gus was refused the same a moment
  // ago as a member of the audience.
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ allowed: true })
  // A new presenter's page greets them by itself. Only others need this notice.
  expect(await gus.all('meeting-state:sending-permission')).toEqual([])
  // Taking the co-host's role away does not bring the earlier role of presenter back: Gus ends up
  // in the audience and may not send.
  for (const isCohost of [true, false])
    await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost })
  await gus.next('meeting-state:sending-permission', ({ status }) => status === 'blocked')
  const nia = await test.page('Nia', { room: 'show' }).enter()
  const end = { webinarEnd: true, admissionGrant: hana.grant }
  await test.platform.call('POST', '/api/agora/force-end-meeting/show', { body: end })
  await nia.next('meeting-state:webinar-ended')
  const { participants } = (await hana.snapshot()).body.snapshot
  // Ending the broadcast empties the room except for its host, and the door goes back to the
  // answer it gave before the start.
  expect(Object.keys(participants)).toEqual([String(hana.uid)])
  expect((await nia.askDoor()).body).toMatchObject({ code: 'WEBINAR_BROADCAST_NOT_LIVE' })
})

it('lets no co-host silence, hide or demote the host or the owner of the room', async () => {
  const hana = await test.host().enter()
  const [cora, gus] = [await test.page('Cora').enter(), await test.page('Gus').enter()]
  const { participantId } = hana
  // These three decisions put a person on a list of the room, and they share the check that
  // protects the host and the owner.
  const decisions = [
    ['shadow-ban', { banned: true }],
    ['green-room', { inGreenRoom: true }],
    ['participant-lock', { locked: true }],
  ] as const
  const tryAll = async (page: typeof cora) => {
    for (const [event, more] of decisions)
      expect(await page.ask(`meeting-state:${event}`, { participantId, ...more })).toMatchObject({
        ok: false,
      })
  }
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  await tryAll(cora)
  // Hana is now no longer the host, only the owner. Trying it all again with Gus as the host shows
  // that being the owner protects her by itself.
  hana.tell('meeting-state:host-transfer', { newHostParticipantId: gus.participantId })
  await gus.next('meeting-state:host-changed')
  await tryAll(gus)
  for (const [event, more] of [
    ['cohost-set', { isCohost: false }],
    ['role-assign', { role: 'attendee' }],
  ] as const)
    expect(await gus.ask(`meeting-state:${event}`, { participantId, ...more })).toMatchObject({ ok: false })
  // Everybody may step back themselves.
  expect(await hana.ask('meeting-state:green-room', { participantId, inGreenRoom: true })).toMatchObject({
    ok: true,
  })
})

it('lets only the host decide who may record', async () => {
  const hana = await test.host().enter()
  const cora = await test.page('Cora').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  const set = (page: typeof cora, controls: object) =>
    page.ask('meeting-state:host-controls-update', { controls })
  await set(hana, { recordingByHostOnly: true, recordingOff: true })
  for (const control of ['recordingByHostOnly', 'recordingOff'])
    expect(await set(cora, { [control]: false })).toMatchObject({ reason: 'not_allowed' })
  // A control that has nothing to do with recording is still open to Cora. So she was refused
  // because of the control, not because of her role.
  expect(await set(cora, { allowGuestChat: false })).toMatchObject({ ok: true })
})

/** Otto runs the room by his account. */
async function signInAsCohost(): Promise<string> {
  const other = test.platform.records.of(USERS).find({ email: 'other@example.com' })!
  const room = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  // The room's own record names him as co-host. His role therefore comes from his account, not
  // from a host's choice in the meeting.
  test.platform.records.of(ROOMS).update(room.id, { coHostIds: [other.id] })
  return test.platform.signIn('other@example.com')
}

it.each([
  ['banned', 'meeting-state:ban', {}],
  ['demoted', 'meeting-state:cohost-set', { isCohost: false }],
  ['made a presenter', 'meeting-state:role-assign', { role: 'presenter' }],
])('leaves a co-host by account who was %s no control of the room', async (_, event, decision) => {
  const token = await signInAsCohost()
  const [hana, otto] = [await test.host().enter(), await test.page('Otto', { token }).enter()]
  const requests = [
    ['GET', '/entities/webinar-question/session?folderId=demo'],
    ['GET', '/webinar-viewer/demo/viewers'],
    ['GET', '/recording/status/demo'],
    ['POST', '/agora/force-end-meeting/demo'],
  ] as const
  const statuses = async (asked: readonly (readonly [string, string])[]) => {
    const call = ([method, path]: readonly [string, string]) =>
      test.platform.call(method, `/api${path}`, { token, ...(method === 'POST' && { body: {} }) })
    return (await Promise.all(asked.map(call))).map(({ status }) => status)
  }
  // The last request would end the meeting, so it is left out while Otto still has the right to
  // make it.
  expect(await statuses(requests.slice(0, -1))).toEqual([200, 200, 200])
  await hana.ask(event, { participantId: otto.participantId, ...decision })
  // Afterwards all four must fail. The exact status may differ, so anything from 400 on counts as
  // a refusal.
  expect((await statuses(requests)).every((status) => status >= 400)).toBe(true)
  const lobby = await test.page('Lobby').connect()
  // The waiting room has a way in of its own for hosts. Otto's account and his earlier grant may
  // not open it any more.
  lobby.tell('host-join', { hostId: otto.participantId, authToken: token, admissionGrant: otto.grant })
  await lobby.next('waiting-room-access-denied')
  if (event === 'meeting-state:ban') return expect((await otto.snapshot()).status).toBe(403)
  // The account still stands in the room's record. Entering afresh must not bring back what the
  // host has taken away in this meeting.
  const back = await test.page('Otto', { token }).enter()
  expect(await back.ask('meeting-state:force-mute-all')).toMatchObject({ reason: 'not_allowed' })
})

it('gives a demoted co-host by account neither the host’s empty place nor another event, and no chat from the Viewer', async () => {
  const token = await signInAsCohost()
  const plan = async (require_registration: boolean) => {
    const scheduled_start = new Date(Date.now() + 3_600_000).toISOString()
    const body = {
      title: 'Plan',
      room_id: 'demo',
      duration_minutes: 30,
      scheduled_start,
      require_registration,
    }
    const asked = { token: await test.platform.signIn(), body }
    return (await test.platform.call('POST', '/api/entities/scheduled-meeting', asked)).body.id
  }
  // One event asks for a registration and the other does not. If the room changed from the first
  // to the second, its door would open to everybody.
  const [held, open] = [await plan(true), await plan(false)]
  const hana = await test.host({ join: { scheduledMeetingId: held } }).enter()
  await hana.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Welcome' } })
  const watching = test.page('Otto', { token })
  await watching.askDoor()
  await watching.connect()
  const seat = { viewerSessionId: watching.participantId, admissionGrant: watching.grant, authToken: token }
  // The seat gets the right to moderate when it is taken. This shows that there is something to
  // lose when Otto is demoted later.
  expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ canModerateChat: true })
  const otto = await test.page('Otto', { token }).enter()
  const { participantId } = otto
  // The demotion names the page by which Otto takes part. His viewer's seat has another id, but it
  // must lose its right as well.
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: false })

  expect(await watching.ask('meeting-state:message-delete', { messageId: 'm1' })).toMatchObject({ ok: false })
  hana.tell('meeting-state:leave')
  await hana.all('')
  // Otto gets in while the host is away and names the open event. He becomes neither the host, nor
  // does the room take up that event.
  expect(await otto.join({ scheduledMeetingId: open })).toBe('in')
  expect((await otto.snapshot()).body.snapshot).toMatchObject({ hostId: null })
  expect((await test.page('Sid').askDoor()).body).toMatchObject({ code: 'WEBINAR_REGISTRATION_REQUIRED' })
})

it('lets a guest run the room only while they are in it', async () => {
  const [hana, cora] = [await test.host().enter(), await test.page('Cora').enter()]
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  // Cora has no account, so her grant from the door is all that these requests can go by.
  const headers = { 'x-halvo-admission': cora.grant! }
  const ask = async (method: string, path: string) =>
    (await test.platform.call(method, `/api${path}`, { headers, ...(method === 'POST' && { body: {} }) }))
      .status
  expect(await ask('GET', '/recording/status/demo')).toBe(200)
  cora.tell('meeting-state:leave', { leftOnPurpose: true })
  await hana.next('meeting-state:participant-left')
  // The grant itself has not changed. It no longer gives her control, because she has left the
  // room.
  expect([
    await ask('GET', '/recording/status/demo'),
    await ask('POST', '/agora/force-end-meeting/demo'),
  ]).toEqual([403, 403])
})

it("opens with no settings of another workspace's session", async () => {
  const session = { title: 'Secret', duration_minutes: 30, waitingRoomEnabled: true }
  const scheduled_start = new Date(Date.now() + 3_600_000).toISOString()
  const rulesOf = async (email: string) => {
    const asked = { token: await test.platform.signIn(email), body: { ...session, scheduled_start } }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', asked)).body
    const hana = await test.host({ join: { scheduledMeetingId: id } }).enter()
    const { waitingRoomEnabled } = (await hana.snapshot()).body.snapshot.hostControls
    // The session is ended after each round, so that the second event opens a new one and cannot
    // inherit the first one's settings.
    await hana.ask('meeting-state:end', { launchedAt: null })
    return waitingRoomEnabled
  }
  // Both plans ask for a waiting room. It applies only to the plan made by the account that owns
  // the room, and the other plan opens without it.
  expect([await rulesOf('host@example.com'), await rulesOf('other@example.com')]).toEqual([true, false])
})

it('knows an account only by what the door has seen of it', async () => {
  const token = await signInAsCohost()
  const hana = await test.host().enter()
  const otto = test.page('Otto')
  await otto.askDoor()
  await otto.connect()
  // The account is first mentioned when joining, after the door was passed without it. Otto gets
  // in, but only as a guest.
  expect(await otto.join({ authToken: token })).toBe('in')
  expect(await otto.ask('meeting-state:force-mute-all')).toMatchObject({ reason: 'not_allowed' })
  const { participants } = (await hana.snapshot()).body.snapshot
  expect(participants[otto.uid]).toMatchObject({ accountUserId: null })
})

it('shows pictures of people only from its own files, and only small photos', async () => {
  const { origin, records, signIn } = test.platform
  const { id } = records.of(USERS).find({ email: 'other@example.com' })!
  const token = await signIn('other@example.com')
  const hana = await test.host().enter()
  const form = new FormData()
  form.append('avatar', new Blob([Buffer.from('89504e470d0a1a0a', 'hex')]), 'me.png')
  const { url } = (await test.platform.call('POST', '/api/upload/avatar', { token, body: form })).body
  expect(url).toContain(origin)
  const upload = async (name: string, content: string) => {
    const body = new FormData()
    body.append('file', new Blob([content]), name)
    return (await test.platform.call('POST', '/api/upload/single', { token, body })).body.file_url
  }
  // Each row pairs a picture's address with what others are shown. A drawing, a file of four
  // million characters and an address elsewhere give no picture. The last row looks like a local
  // path, but browsers read the backslash as a slash, so it would lead to another host too.
  for (const [logo, shown] of [
    [url, url],
    [await upload('me.svg', '<svg xmlns="http://www.w3.org/2000/svg"/>'), null],
    [await upload('me.png', 'x'.repeat(4_000_000)), null],
    [await upload('me.png', 'x'), expect.stringMatching(/png$/)],
    ['https://tracker.example/api/files/me.png', null],
    ['/\\tracker.example/me.png', null],
  ]) {
    records.of(USERS).update(id, { logo })
    // The picture is chosen on entering, so Otto has to enter again for each row before Hana can
    // hear what is shown.
    await test.page('Otto', { token }).enter()
    expect(await hana.next('meeting-state:participant-joined')).toMatchObject({ avatar: shown })
  }
})

it('shows hosts only addresses that people have proved', async () => {
  const hana = await test.host().enter()
  await test.page('Rita', { join: { participantEmail: 'rita@example.com' } }).enter()
  await test.page('Otto', { token: await test.platform.signIn('other@example.com') }).enter()
  const { guests } = await hana.ask('meeting-state:meeting-guests')
  // The guests come in the order of entry. Rita only typed her address, so hosts see none for her;
  // the other two are signed in.
  expect(guests.map(({ email }: { email: string | null }) => email)).toEqual([
    'host@example.com',
    null,
    'other@example.com',
  ])
})

it('keeps a locked microphone muted for somebody who comes back on a new page', async () => {
  const hana = await test.host().enter()
  const door = { registrationDevice: 'browser of Gus' }
  const gus = await test.page('Gus', { door }).enter()
  const { participantId } = gus
  await hana.ask('meeting-state:force-mute', { participantId })
  // The lock comes after the mute. Without it, Gus could lift the mute himself, as another test
  // shows.
  await hana.ask('meeting-state:participant-lock', { participantId, locked: true })
  gus.tell('meeting-state:leave', { leftOnPurpose: true })
  const back = await test.page('Gus', { door }).enter()
  const { forceMuteVersion, reason } = await back.next('meeting-state:force-muted')
  expect(reason).toBe('host_microphone_locked')
  // He names the right version, so the refusal comes from the lock and not from an outdated mute.
  expect(await back.ask('meeting-state:self-unmuted', { forceMuteVersion })).toMatchObject({ ok: false })
})

it('tells hosts that a colleague who continues on another device is still backstage', async () => {
  const hana = await test.host().enter()
  const token = await test.platform.signIn('ada@example.com')
  const { participantId } = await test.page('Ada', { token }).enter()
  await hana.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
  // The same account opens a second page, which has another participant id. What was decided about
  // the first has to move over to it.
  const ada = await test.page('Ada', { token }).enter()
  // Such notices carry only the lists that have changed, so one about something else counts as an
  // empty list here.
  const isAboutHer = ({ greenRoomParticipants = [] }: Any) =>
    greenRoomParticipants.includes(ada.participantId)
  await hana.next('meeting-state:people-changed', isAboutHer)
})

it('tells of a crowd that takes a break in steps, because everybody gets the whole list each time', async () => {
  const hana = await test.host().enter()
  const guests = []
  for (let count = 0; count < 40; count += 1) guests.push(await test.page(`Guest ${count}`).enter())
  const knowsAtOnce = async (guest: TestPage) => {
    await guest.ask('meeting-state:brb', { isAway: true })
    // Looks at the newest list that the guest has heard when their own request is answered. They
    // must be on it already, even if the crowd has to wait for the next step.
    const last = guest.everHeard.findLast(({ notice }) => notice?.brbParticipants)
    return JSON.stringify(last).includes(guest.participantId)
  }
  expect(await Promise.all(guests.map(knowsAtOnce)), 'nobody sees their own press undone').not.toContain(
    false,
  )
  // The last step has to bring the complete list, however many were skipped before it.
  await hana.next(
    'meeting-state:people-changed',
    (notice) => notice.brbParticipants?.length === guests.length,
  )
  const told = hana.everHeard.filter(({ event }) => event === 'meeting-state:people-changed')
  // Forty people pressed almost at once. Fewer than 25 notices show that several presses were told
  // together.
  expect(told.length).toBeLessThan(25)
})
