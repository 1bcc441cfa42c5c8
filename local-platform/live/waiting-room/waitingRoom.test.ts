/*
 * Plays guests and hosts through real connections and checks what each side of the waiting room is
 * told. A guest knocks with `wait`, a host decides over a connection that is mostly opened by
 * `manage`, and the outcome shows in the guest's events, in the host's list and in the answer of
 * the door. Knocking does not wait for an answer, so the cases take the guest's confirmation
 * before a host acts on the entry. Time passes by moving the clock, and what an admission is still
 * worth is then tested with `askDoor`, `join` or `enter`.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { TEAM_MEMBERS, type TeamMember, USERS } from '../../accounts/users/users'
import { openDatabase } from '../../ground/storage/database'
import { readMessages } from '../../testMailbox'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
/**
 * Some cases need another kind of room and shadow this name, such as `secret` for one with a
 * password and `riverside` for one with appointments.
 */
const room = 'lobby'

/**
 * Connects first, so the same page can knock again after it was closed or the platform was
 * restarted. It returns without taking the answer, because that differs by case: complete,
 * pending, failed or an admission response. The caller takes the one it expects.
 */
async function wait(guest: TestPage, more: Record<string, unknown> = {}) {
  await guest.connect()
  // `more` is spread last so that it can replace the defaults: one case sends another `odName`
  // from the same page to play a second person at that phone.
  guest.tell('join-waiting-room', { odId: guest.participantId, odName: guest.name, ...more })
  return guest
}

/**
 * The permalink must belong to an existing room. For another one the assertion hides an undefined,
 * and the case breaks later, where a property is read.
 */
const roomOf = (roomPermalink: string) => test.platform.records.of(ROOMS).find({ roomPermalink })!

/**
 * Opens a second connection for a host who already has a page. The list it returns is the one of
 * that moment, so guests who should be on it must have been confirmed before. Later states are
 * asked for with `get-waiting-list` on the returned `lobby`.
 */
async function manage(host: TestPage) {
  const lobby = await test.page('Lobby', { room: host.room }).connect()
  // The token is what proves the host. A further case sends `host-join` with the host's id alone
  // and is denied.
  lobby.tell('host-join', { hostId: host.participantId, authToken: host.settings.token })
  const { waitingList, type } = await lobby.next('waiting-room-update')
  return { lobby, waitingList, type }
}

it('brings a guest from the waiting room into the meeting', async () => {
  const gus = test.page('Gus', { room })
  await wait(gus)
  // Nobody has opened the room yet, so this first knock leads to no place on the list that the
  // host could act on. The guest knocks once more after the host has entered.
  await gus.next('waiting-room-session-pending')
  const hana = await test.host({ room }).enter()
  expect((await gus.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  await wait(gus)
  await gus.next('waiting-room-join-complete')

  const { lobby, waitingList, type } = await manage(hana)
  expect({ type, waitingList }).toMatchObject({ type: 'initial-list', waitingList: [{ odName: 'Gus' }] })
  const admit = { odId: gus.participantId, hostId: hana.participantId, issuedAt: 7 }
  expect(await lobby.ask('admit-participant', admit)).toMatchObject({ ok: true })
  // The same decision arrives twice, as after a repeated click. Both are answered with ok, but the
  // guest must be told once: the expectation below matches a list of exactly one response.
  expect(await lobby.ask('admit-participant', admit)).toMatchObject({ ok: true })
  expect(await gus.all('admission-response')).toMatchObject([{ admitted: true, eventId: expect.any(String) }])
  const { waitingList: joining } = await lobby.ask('get-waiting-list', { withRevision: true })
  expect(joining).toMatchObject([{ admissionStatus: 'joining' }])
  // The page leaves the waiting room on its way into the meeting, after the admission. This must
  // not cost it the admission, or `enter` on the next line would be refused.
  gus.tell('leave-waiting-room', { odId: gus.participantId })
  await gus.enter()
  expect((await lobby.ask('get-waiting-list', { withRevision: true })).waitingList).toEqual([])
})

it('sends announcements to people who wait, but not to people who were turned away', async () => {
  const hana = await test.host({ room }).enter()
  const [gus, mallory] = [test.page('Gus', { room }), test.page('Mallory', { room })]
  for (const page of [gus, mallory]) {
    await wait(page, { registrationDevice: page.name })
    await page.next('waiting-room-join-complete')
  }
  const { lobby } = await manage(hana)
  // The denial is awaited before the announcement goes out. Otherwise Mallory could still count as
  // waiting at that moment and would rightly get the message.
  await lobby.ask('deny-participant', { odId: mallory.participantId })
  await hana.ask('meeting-state:broadcast-message', { message: 'Five more minutes', target: 'everyone' })
  expect(await gus.all('meeting-state:broadcast-message')).toHaveLength(1)
  // This page is still connected, so its silence comes from the denial and not from a lost
  // connection.
  expect(await mallory.all('meeting-state:broadcast-message')).toEqual([])
})

it('has people who wait ask again when the room is deleted, and tells them that it is gone', async () => {
  await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  await gus.next('waiting-room-join-complete')
  const token = await test.platform.signIn()
  await test.platform.call('DELETE', `/api/rooms/${roomOf(room).id}`, { token })
  // The first message asks the page to try again and does not say that the room is gone. That
  // comes with the answer to the second knock, which fails.
  await gus.next('waiting-room-session-pending')
  await wait(gus)
  await gus.next('waiting-room-join-failed')
})

it('tells guests of a host whose account was closed that the room is off, unless a colleague can still open it', async () => {
  const { records } = test.platform
  const { ownerId } = roomOf(room)
  const team = records.of(TEAM_MEMBERS)
  // Read once, before anything is changed, so that each colleague's own `allRooms` and `roomIds`
  // can be written back later.
  const colleagues = team.list({ ownerId, status: 'active' })
  // Each call writes the remembered access of every colleague, unless `place` replaces it. So the
  // last `setTeam('active')` also undoes the step before it, which had left them with no rooms.
  const setTeam = (status: 'active' | 'suspended', place: Partial<TeamMember> = {}) =>
    colleagues.forEach(({ id, allRooms, roomIds }) =>
      team.update(id, { status, allRooms, roomIds, ...place }),
    )
  const gus = test.page('Gus', { room })
  await wait(gus)
  await gus.next('waiting-room-session-pending')
  // Called without an argument, it writes an undefined `staffBlock` and so lifts the pause again.
  const close = (staffBlock?: 'paused') => records.of(USERS).update(ownerId!, { staffBlock })
  close('paused')
  setTeam('suspended')
  // Registered before the first expectation that can fail under the pause, so that the owner's
  // account is opened again however the case ends.
  onTestFinished(() => void close())
  gus.tell('join-waiting-room', { odId: gus.participantId, odName: 'Gus' })
  expect(await gus.next('admission-response')).toMatchObject({ admitted: false, code: 'ROOM_NOT_STARTED' })
  const isOff = { reason: 'room_switched_off' }
  expect((await gus.askDoor()).body).toMatchObject(isOff)
  // Being active is not enough: a colleague must also have access to this very room. With
  // `allRooms` false and an empty list the room stays off, and the next step gives the access back
  // to show the difference.
  setTeam('active', { allRooms: false, roomIds: [] })
  expect((await gus.askDoor()).body, 'they work in other rooms').toMatchObject(isOff)
  setTeam('active')
  // Looks at the reason alone. The door may still have other things to say, since no session has
  // been started.
  expect((await gus.askDoor()).body.reason).toBeUndefined()
})

it('tells people who wait that their meeting was moved, and lets them in if its host opens the earlier room', async () => {
  const token = await test.platform.signIn()
  const path = '/api/entities/scheduled-meeting'
  const body = {
    title: 'Board',
    room_id: roomOf('demo').id,
    session_type: 'meeting',
    scheduled_start: new Date(),
  }
  const { id: webinarId } = (await test.platform.call('POST', path, { token, body })).body
  const gus = test.page('Gus')
  await wait(gus, { webinarId })
  await gus.next('waiting-room-session-pending')
  // The record moves to another room while the guest's page stays where it was. The next knock
  // from there must therefore name the move instead of leaving the guest waiting for a host who
  // will be elsewhere.
  await test.platform.call('PUT', `${path}/${webinarId}`, { token, body: { room_id: roomOf('show').id } })
  await wait(gus, { webinarId })
  expect(await gus.next('admission-response')).toEqual({ admitted: false, code: 'meeting_moved' })
  // The record points to `show` by now, but the host launches the meeting without naming that
  // room. What counts from here on is where the meeting really runs, so the same knock that was
  // refused before is let in, and the lookup by the earlier name says that it is not elsewhere.
  await test.host({ join: { launchScheduledMeetingId: webinarId } }).enter()
  await wait(gus, { webinarId })
  expect(await gus.next('admission-response')).toMatchObject({ admitted: true })
  const lookup = `/api/element/meeting-by-name?name=demo&webinarId=${webinarId}`
  expect((await test.platform.call('GET', lookup)).body.meeting.isElsewhere).toBe(false)
})

it('withdraws after a ban the admissions that nobody has used', async () => {
  const hana = await test.host({ room }).enter()
  const names = ['Mallory', 'Spare']
  const [mallory, spare] = await Promise.all(
    names.map(async (name) => {
      // The same device goes into the page's requests at the door and into the knock, which lets
      // the platform connect the two. Each name gets a device of its own, so these are two
      // different people.
      const door = { registrationDevice: `browser-of-${name}` }
      const page = await wait(test.page(name, { room, door }), door)
      await page.next('waiting-room-join-complete')
      return page
    }),
  )
  const { lobby } = await manage(hana)
  await lobby.ask('admit-all-participants')
  // Both pages close after they were let in and before either has come. Mallory then uses the
  // admission, and Spare's stays unused, which is the state the ban has to deal with.
  for (const page of [mallory!, spare!]) page.close()
  await mallory!.enter()
  await hana.ask('meeting-state:ban', { participantId: mallory!.participantId })
  // Spare shares neither name nor browser with the person who was banned and loses the admission
  // all the same. After a removal without a ban it is different: there a guest who has nothing to
  // do with it keeps theirs.
  expect((await spare!.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
})

it('sends away the page on which somebody still waits who is banned, and takes no more words from there', async () => {
  const hana = await test.host({ room }).enter()
  const { lobby } = await manage(hana)
  const door = { registrationDevice: 'browser of Mallory' }
  // Two open pages with one name and one browser keep an entry each. That leaves the second one
  // waiting after the first was let in.
  const pages = await Promise.all([1, 2].map(() => wait(test.page('Mallory', { room, door }), door)))
  for (const page of pages) await page.next('waiting-room-join-complete')
  const [first, second] = pages as [TestPage, TestPage]
  await lobby.ask('admit-participant', { odId: first.participantId })
  await first.enter()
  const write = () => second.ask('waiting-room-chat-to-host', { message: 'Hello?' })
  // Shows that writing works before the ban, so that the refusal of the same call further down can
  // be put down to the ban.
  expect(await write()).toMatchObject({ ok: true })
  await hana.ask('meeting-state:ban', { participantId: first.participantId })
  // Taken before the next message is sent, because it shows that the ban has reached this entry.
  expect(await second.next('admission-response')).toMatchObject({ code: 'PARTICIPANT_BANNED' })
  expect(await write()).toMatchObject({ ok: false })
  // Both entries are gone for different reasons: the first guest has come in, and the second was
  // sent away.
  expect((await lobby.ask('get-waiting-list')).waitingList).toEqual([])
})

it('lets nobody whom a host has removed back in by another page that was let in with the first', async () => {
  const hana = await test.host({ room }).enter()
  const pageOf = async (name: string) => {
    const door = { registrationDevice: `browser-of-${name}` }
    const page = await wait(test.page(name, { room, door }), door)
    await page.next('waiting-room-join-complete')
    return page
  }
  const mallory = await pageOf('Mallory')
  // Two more pages of the same person, let in together with the first. Each holds an admission of
  // its own, which would be a way back after the removal.
  const spare = [await pageOf('Mallory'), await pageOf('Mallory')]
  const gus = await pageOf('Gus')
  const { lobby } = await manage(hana)
  await lobby.ask('admit-all-participants')
  await mallory.enter()
  // The spare page could come in at this point. Without this check, the refusal after the removal
  // could just as well mean that it had not been let in at all.
  expect((await spare[0]!.askDoor()).status).toBe(200)
  await hana.ask('meeting-state:kick', { participantId: mallory.participantId })
  for (const page of spare)
    expect((await page.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  expect((await gus.askDoor()).status, 'who has nothing to do with them').toBe(200)
})

it('lets in somebody whom a host has removed, and lets in again once nobody else has to wait', async () => {
  const hana = await test.host({ room }).enter()
  const setWaitingRoom = (waitingRoomEnabled: boolean) =>
    hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled } })
  const door = { registrationDevice: 'browser of Gus' }
  // The room starts with a waiting room, so it is switched off to bring the guest in without any
  // decision of a host. The only history he has afterwards is his removal.
  await setWaitingRoom(false)
  const first = await test.page('Gus', { room, door }).enter()
  await hana.ask('meeting-state:kick', { participantId: first.participantId })
  await setWaitingRoom(true)
  const gus = await wait(test.page('Gus', { room, door }), door)
  await gus.next('waiting-room-join-complete')
  await setWaitingRoom(false)
  const { lobby } = await manage(hana)
  // The waiting room is off again, but the case does not rely on that. The host lets him in by
  // name, and both the door and the join must accept this in spite of the earlier removal.
  await lobby.ask('admit-participant', { odId: gus.participantId })
  expect((await gus.askDoor()).status).toBe(200)
  expect(await gus.join()).toBe('in')
})

it('tells a host who denies a guest that another one has just let them in', async () => {
  const hana = await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  const { lobby } = await manage(hana)
  // `wasPending` says how the guest looked to the host who denies. If true, that host did not know
  // of the admission and must be told about it. If false, they clear an entry they know to be
  // admitted, and that succeeds.
  const deny = (wasPending: boolean) => lobby.ask('deny-participant', { odId: gus.participantId, wasPending })
  await lobby.ask('admit-participant', { odId: gus.participantId })
  expect(await deny(true)).toMatchObject({ ok: false, code: 'already_admitted' })
  expect(await deny(false), 'who only clears the reminder').toMatchObject({ ok: true })
})

it('keeps a denial until the guest asks again, and chats with people who wait', async () => {
  const hana = await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  await gus.next('waiting-room-join-complete')
  const { lobby } = await manage(hana)
  await gus.ask('waiting-room-chat-to-host', { message: 'May I?' })
  expect(await lobby.next('waiting-room-chat-from-participant')).toMatchObject({
    senderId: gus.participantId,
  })
  expect(await gus.next('waiting-room-chat')).toMatchObject({ message: 'May I?' })
  await lobby.ask('deny-participant', { odId: gus.participantId, reason: 'Wrong room', issuedAt: 1 })
  const { eventId, reason } = await gus.next('admission-response')
  expect(reason).toBe('Wrong room')
  // A denied guest no longer counts as waiting, so an admission that comes after the denial fails
  // instead of turning it round.
  const lateAdmission = await lobby.ask('admit-participant', { odId: gus.participantId })
  expect(lateAdmission).toMatchObject({ ok: false, code: 'guest_not_waiting' })
  expect(await gus.ask('waiting-room-chat-to-host', { message: 'Why?!' })).toMatchObject({ ok: false })
  // A plain knock, as after a reload, brings back the same denial with the same `eventId`. To wait
  // again, the guest has to send that id as `retryDeniedEventId`, which shows that they have seen
  // this very denial and ask anew.
  await wait(gus)
  expect(await gus.next('admission-response')).toMatchObject({ admitted: false, eventId })
  await wait(gus, { retryDeniedEventId: eventId })
  await gus.next('waiting-room-join-complete')
})

it("keeps the chat with a guest after a restart, and limits the guest's messages", async () => {
  await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  await gus.next('waiting-room-join-complete')
  const lines = Array.from({ length: 60 }, (_, index) => `Line ${index}`)
  const answers = await Promise.all(lines.map((message) => gus.ask('waiting-room-chat-to-host', { message })))
  expect(answers.filter(({ ok }) => ok)).toHaveLength(40)

  await test.platform.restart()
  await wait(gus)
  await gus.next('waiting-room-join-complete')
  const kept = await gus.ask('get-waiting-room-chat')
  expect(kept.map(({ message }: { message: string }) => message)).toEqual(lines.slice(0, 40))

  // Only the latest messages are kept, because each host gets all of them.
  await test.moveClock(11_000)
  // Twenty messages of 2,000 characters make 40,000, well above the 25,000 checked below, so the
  // check can hold only if earlier ones were dropped. They are sent one after the other, and the
  // clock was moved first to get past the limit reached above.
  for (let count = 0; count < 20; count += 1)
    await gus.ask('waiting-room-chat-to-host', { message: 'x'.repeat(2_000) })
  expect(JSON.stringify(await gus.ask('get-waiting-room-chat')).length).toBeLessThan(25_000)
})

it('passes on to hosts only as much as their connection carries, however many people write', async () => {
  await test.host({ room }).enter()
  const crowd = await Promise.all(
    Array.from({ length: 5 }, async (_, index) => {
      const page = await wait(test.page(`Guest ${index}`, { room }), { registrationDevice: `${index}` })
      await page.next('waiting-room-join-complete')
      return page
    }),
  )
  const write = (page: TestPage, message: string) => page.ask('waiting-room-chat-to-host', { message })
  // Five guests send 40 messages each, as many as a single guest got through in the case before.
  // With 200 in all, a refusal has to come from a limit that they share.
  const flood = crowd.flatMap((page) => Array.from({ length: 40 }, () => write(page, 'x'.repeat(2_000))))
  const taken = (await Promise.all(flood)).filter(({ ok }) => ok)
  expect(taken.length).toBeLessThan(200)
})

it('gives a guest whose phone was locked their place and conversation back, and hides guests who are gone', async () => {
  const hana = await test.host({ room }).enter()
  // Everybody here joins from the device `phone`, Ida included. So the device alone cannot decide
  // who gets a place back, and the name has to count as well. Returns the texts of the chat that
  // the guest finds on joining.
  const join = async (page: TestPage, odName = page.name) => {
    await wait(page, { odName, registrationDevice: 'phone' })
    await page.next('waiting-room-join-complete')
    return (await page.ask('get-waiting-room-chat')).map(({ message }: { message: string }) => message)
  }
  const gus = test.page('Gus', { room })
  await join(gus)
  await gus.ask('waiting-room-chat-to-host', { message: 'I am early' })
  await join(test.page('Ida', { room }))
  const { lobby } = await manage(hana)
  const listed = async () =>
    (await lobby.ask('get-waiting-list', {})).waitingList.map(({ odName }: { odName: string }) => odName)

  let now = 0
  const locksPhone = async () => {
    gus.close()
    const isOffTheList = async () => {
      // Passes a running total, so each further try moves the clock another 30 seconds on.
      // `waitFor` repeats this until the closed page has dropped off the list, because the server
      // may notice the closed connection a little later.
      await test.moveClock((now += 30_000))
      expect(await listed()).toEqual(['Ida'])
    }
    await vi.waitFor(isOffTheList, { timeout: 10_000, interval: 200 })
  }
  await locksPhone()
  // The guest is hidden but not forgotten. A host cannot let in somebody who is away, yet the next
  // line finds the conversation again.
  expect(await lobby.ask('admit-participant', { odId: gus.participantId })).toMatchObject({ ok: false })
  expect(await join(gus)).toEqual(['I am early'])
  // Back in front of Ida, who came later: the place was kept and not given anew.
  expect(await listed()).toEqual(['Gus', 'Ida'])

  await locksPhone()
  // Same page and same phone under another name: this counts as a new person, who must not read
  // the earlier conversation and queues behind Ida.
  expect(await join(gus, 'Somebody else at that phone')).toEqual([])
  expect(await listed()).toEqual(['Ida', 'Somebody else at that phone'])
})

it('lists a guest once who closes the page and waits in a new one, but not two people at one browser', async () => {
  const hana = await test.host({ room }).enter()
  const { lobby } = await manage(hana)
  const come = async (name: string) => {
    const page = await wait(test.page(name, { room }), { registrationDevice: 'family' })
    await page.next('waiting-room-join-complete')
    return page
  }
  const former = await come('Eva')
  const ben = await come('Ben')
  // Both tabs are closed, but only Eva returns. Her new page replaces her former entry and is
  // listed under its own id, while Ben stays although he shares the browser with her.
  await former.closeTab()
  await ben.closeTab()
  const { participantId } = await come('Eva')
  const { waitingList } = await lobby.ask('get-waiting-list', { withRevision: true })
  expect(waitingList).toMatchObject([{ odName: 'Ben' }, { odName: 'Eva', odId: participantId }])
})

it('lets everybody in when the host opens the door, and strangers decide nothing', async () => {
  const hana = await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  await gus.next('waiting-room-join-complete')
  // Opening the door does not let in guests who require a host's decision. Gus must not be one.
  expect((await manage(hana)).waitingList).toEqual([
    expect.not.objectContaining({ requiresHostDecision: true }),
  ])
  const stranger = await test.page('Sid', { room }).connect()
  stranger.tell('host-join', { hostId: hana.participantId })
  await stranger.next('waiting-room-access-denied')
  // Knowing the host's id does not make anybody a host. Without a token the stranger was denied,
  // and decisions sent over that connection are refused too.
  expect(await stranger.ask('admit-all-participants', { issuedAt: 1 })).toMatchObject({ ok: false })
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  expect(await gus.next('admission-response')).toMatchObject({ admitted: true })
})

it('lets nobody in later because a door was open for a moment, or by an admission to a webinar that is over', async () => {
  const show = { room: 'show' }
  const hana = await test.host(show).enter()
  const set = (controls: object) => hana.ask('meeting-state:host-controls-update', { controls })
  const codeOf = async (guest: TestPage) => (await guest.askDoor()).body.code
  await set({ waitingRoomEnabled: true })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const [gus, nia, leo] = await Promise.all(['Gus', 'Nia', 'Leo'].map((name) => wait(test.page(name, show))))
  for (const guest of [gus!, nia!, leo!]) await guest.next('waiting-room-join-complete')
  const { lobby } = await manage(hana)
  // Nia is let in by a host, while the other two will get in by the open door. The rest of the
  // case depends on this difference.
  await lobby.ask('admit-participant', { odId: nia!.participantId, issuedAt: 1 })
  await set({ waitingRoomEnabled: false })
  await leo!.enter()
  // Leo has come in and Gus has not. When the door shuts, `reviewWaitingRoom` deletes the entry of
  // somebody who was let in by rule and is still on the way, so Gus meets the lock. Nia's
  // admission was a host's decision and stays, which is why she alone is listed below.
  await set({ waitingRoomEnabled: true, meetingLocked: true })
  expect(await codeOf(gus!)).toBe('MEETING_LOCKED')
  expect((await lobby.ask('get-waiting-list')).waitingList).toMatchObject([{ odName: 'Nia' }])

  await set({ meetingLocked: false })
  const end = { token: hana.settings.token!, body: { webinarEnd: true } }
  await test.platform.call('POST', '/api/agora/force-end-meeting/show', end)
  // The lock is lifted first, so it cannot be the reason here. However the three got in, their
  // admissions end with the webinar.
  for (const guest of [gus!, nia!, leo!]) expect(await codeOf(guest)).toBe('WEBINAR_BROADCAST_NOT_LIVE')
})

it('lets an attendee in under another id by email and browser, but nobody who only knows the address', async () => {
  const hana = await test.host({ room }).enter()
  const email = 'gus@example.com'
  const gus = await wait(test.page('Gus', { room, participantId: email }), {
    odEmail: email,
    registrationDevice: 'browser-of-gus',
  })
  await gus.next('waiting-room-join-complete')
  // The same id and the same email, but no device. This must neither replace the first entry nor
  // join it, so the host sees two guests.
  const mallory = await wait(test.page('Mallory', { room, participantId: email }), { odEmail: email })
  await mallory.next('waiting-room-join-complete')

  const { lobby, waitingList } = await manage(hana)
  expect(waitingList).toMatchObject([{ odName: 'Gus' }, { odName: 'Mallory' }])
  // A guest whom the host has made co-host gets this list, too.
  expect(JSON.stringify(waitingList)).not.toContain(email)
  // The id is taken from the list because both guests knocked under the same one, the email
  // address. The list names each entry with an id that tells them apart and does not show the
  // address.
  await lobby.ask('admit-participant', { odId: waitingList[0].odId, issuedAt: 1 })
  const stranger = test.page('Mallory', { room, door: { email, registrationDevice: 'another' } })
  expect((await stranger.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  // A new page that does not carry the id he waited under. Email and browser together lead to his
  // admission, and his entry leaves the list, while Mallory's stays.
  await test.page('Gus', { room, door: { email, registrationDevice: 'browser-of-gus' } }).enter()
  const { waitingList: left } = await lobby.ask('get-waiting-list', { withRevision: true })
  expect(left).toMatchObject([{ odName: 'Mallory' }])
})

it('lets in nobody who waits under the id of somebody else who is inside', async () => {
  const hana = await test.host({ room }).enter()
  const gus = test.page('Gus', { room, door: { registrationDevice: 'browser-of-gus' } })
  const own = { registrationDevice: 'browser-of-mallory', email: 'mallory@example.com' }
  // Mallory knocks first under the id of the other guest, whose own knock then finds it in use.
  // Both must be able to wait.
  const mallory = await wait(test.page('Mallory', { room, participantId: gus.participantId }), own)
  await mallory.next('waiting-room-join-complete')
  await wait(gus, gus.settings.door)
  await gus.next('waiting-room-join-complete')
  const { lobby, waitingList } = await manage(hana)
  const { odId } = waitingList.find(({ odName }: { odName: string }) => odName === 'Gus')
  await lobby.ask('admit-participant', { odId, issuedAt: 1 })
  await gus.enter()
  // Changes the door twice, and each change is a reason to look through those who wait. Mallory
  // waits under the id of somebody inside, and `reviewWaitingRoom` sets aside what the room knows
  // of that person. Otherwise the entry could pass as theirs and be let in.
  for (const meetingLocked of [true, false])
    await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked } })
  expect(await mallory.all('admission-response')).toEqual([])
  expect((await test.page('Mallory', { room, door: own }).askDoor()).body).toMatchObject({
    code: 'WAITING_ROOM_REQUIRED',
  })
})

it('keeps nobody out because others wait under their id, and lets nobody do so once they are inside', async () => {
  const hana = await test.host({ room }).enter()
  const { lobby } = await manage(hana)
  const participantId = 'guest-gus'
  const pageOf = (name: string, registrationDevice: string) => {
    const own = { registrationDevice }
    return wait(test.page(name, { room, participantId, door: own }), own)
  }
  const letIn = async (...who: Parameters<typeof pageOf>) => {
    const page = await pageOf(...who)
    await page.next('waiting-room-join-complete')
    await lobby.ask('admit-all-participants')
    return page
  }
  // Somebody else waits under this id and is even let in, but does not come. The guest after them
  // must still be let in and enter under the same id.
  await letIn('Mallory', 'browser of Mallory')
  const gus = await (await letIn('Gus', 'browser of Gus')).enter()
  expect((await gus.askDoor()).status).toBe(200)
  // Once he is inside, the id is taken. The second round sends his name as well, but from the
  // other browser, and fails in the same way: a matching name does not prove who somebody is.
  for (const name of ['Mallory', 'Gus'])
    expect(await (await pageOf(name, 'browser of Mallory')).next('waiting-room-join-failed')).toMatchObject({
      reason: 'PARTICIPANT_ID_IN_USE',
    })

  // Attendees wait under their email address. Nobody comes in under it.
  const mallory = test.page('Mallory', { room, participantId: 'ida@example.com' })
  expect((await mallory.askDoor()).body).toMatchObject({ code: 'PARTICIPANT_ID_IN_USE' })
})

it('lets nobody in instead of a guest whom a host has let in, by that one’s id and an earlier visit to the door', async () => {
  const hana = await test.host({ room }).enter()
  const shut = (waitingRoomEnabled: boolean) =>
    hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled } })
  const pageOf = (name: string, participantId?: string) =>
    test.page(name, { room, participantId, door: { registrationDevice: `browser of ${name}` } }).connect()
  const gus = await pageOf('Gus')
  const mallory = await pageOf('Mallory', gus.participantId)
  await shut(false)
  // While the door is open for a moment, she gets a yes under the other guest's id. The case is
  // about what this answer is worth after the door has been shut.
  expect((await mallory.askDoor()).status).toBe(200)
  await shut(true)
  await gus.knock()
  const { lobby } = await manage(hana)
  await lobby.ask('admit-all-participants')
  expect((await gus.askDoor()).status).toBe(200)
  // She tries before he does, while nobody is inside under that id. So the refusal cannot come
  // from the id being in use; it has to come from her earlier answer no longer counting.
  expect(await mallory.join()).toBe('door_changed')
  expect(await gus.join()).toBe('in')
})

it('keeps one guest for each connection, and shows no pictures from other servers', async () => {
  const hana = await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }), { odAvatar: 'https://tracker.example/1.png' })
  // These knocks go over the open connection under new ids. Each takes the place of the one
  // before, so a single connection cannot fill the host's list, and the last id remains.
  for (const odId of ['guest-second', 'guest-third']) gus.tell('join-waiting-room', { odId, odName: odId })
  await gus.all('waiting-room-join-complete')
  expect((await manage(hana)).waitingList).toMatchObject([{ odId: 'guest-third', odAvatar: null }])
})

it("lets a guest in whom an earlier version kept waiting for the host's decision without need", async () => {
  const hana = await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  await gus.next('waiting-room-join-complete')
  const database = openDatabase(test.platform.dataFolder)
  // Puts the field into the stored text right before `isRegistered`, so it takes effect only in a
  // row that has that key.
  const held = `replace(body, '"isRegistered"', '"requiresHostDecision":true,"isRegistered"')`
  database.exec(`UPDATE session_parts SET body = ${held} WHERE name LIKE 'waiting %'`)
  database.close()
  await test.platform.restart()
  await hana.connect()
  await hana.join()
  // Makes sure that the changed row was really read after the restart. Without this, the case
  // would also pass if the update had matched nothing.
  expect((await manage(hana)).waitingList).toMatchObject([{ requiresHostDecision: true }])
  await gus.connect()
  // The new knock has to work out the flag again. `reviewWaitingRoom` passes over guests who
  // require a host's decision, so if the stored value survived, opening the door below would not
  // let him in.
  gus.tell('join-waiting-room', { odId: gus.participantId, odName: 'Gus' })
  await gus.next('waiting-room-join-complete')
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  expect(await gus.next('admission-response')).toMatchObject({ admitted: true })
})

it('asks for the room’s password, and for an account in a private room, even when nobody has to wait any more', async () => {
  const room = 'secret'
  test.platform.records.of(ROOMS).update(roomOf(room).id, { waitingRoomEnabled: true })
  const hana = await test.host({ room }).enter()
  const gus = await wait(test.page('Gus', { room }))
  await gus.next('waiting-room-join-complete')
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  // He is let in before he has given the password, because `reviewWaitingRoom` judges those who
  // wait as if they knew it. The door does not take that for granted and asks for it on the next
  // line.
  expect(await gus.next('admission-response')).toMatchObject({ admitted: true })
  expect((await gus.askDoor()).body).toMatchObject({ code: 'ROOM_PASSWORD_REQUIRED' })
  const verify = { body: { name: room, password: 'open sesame' } }
  const { accessToken } = (await test.platform.call('POST', '/api/element/verify-room-password', verify)).body
  const knock = async (privacyMode: boolean) => {
    test.platform.records.of(ROOMS).update(roomOf(room).id, { privacyMode })
    return (await gus.askDoor({ roomPasswordToken: accessToken })).body.code
  }
  // The calls run in this order: the first makes the room private and the second makes it public
  // again. The password token is the same in both, so only the privacy setting explains the
  // different answers.
  expect([await knock(true), await knock(false)]).toEqual(['PRIVACY_AUTH_REQUIRED', undefined])
})

it('makes a patient who is early wait for the doctor, whatever else opens the door, but nobody else', async () => {
  const room = 'riverside'
  const token = await test.platform.signIn('dorian@example.com')
  const appointment = {
    title: 'Check-up',
    room_id: roomOf(room).id,
    scheduled_start: new Date(Date.now() + 3_600_000).toISOString(),
    duration_minutes: 30,
    invitees: [{ email: 'pia@example.com' }],
    meeting_link: `/Studio?room=${room}`,
  }
  await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body: appointment })
  const [mail] = await readMessages(test.platform, 'pia@example.com')
  const link = new URL(/http\S+/.exec(mail?.text ?? '')?.[0] ?? '')
  // The invitation stands in the fragment of the link, behind the `#`, which is cut off before
  // parsing. It is then sent with the requests at the door and with the knock.
  const visitInvite = new URLSearchParams(link.hash.slice(1)).get('visitInvite') ?? ''
  const doctor = await test.page('Dorian', { room, token }).enter()
  const set = (controls: object) => doctor.ask('meeting-state:host-controls-update', { controls })
  const pia = test.page('Pia', { room, doorHeaders: { 'X-Halvo-Visit-Invite': visitInvite } })
  await wait(pia, { visitInvite })
  await pia.next('waiting-room-join-complete')
  const { waitingList } = await manage(doctor)
  expect(waitingList).toMatchObject([{ odName: 'Pia', requiresHostDecision: true }])
  // Each of these changes would give other guests a chance to be let in by rule.
  // `requiresHostDecision` makes the review skip her each time, so she hears nothing at all.
  for (const controls of [{ waitingRoomEnabled: false }, { meetingLocked: true }, { meetingLocked: false }])
    await set(controls)
  expect(await pia.all('admission-response')).toEqual([])
  expect((await pia.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })

  // The visit before theirs ends: they wait on for their own.
  await doctor.ask('meeting-state:end')
  // `closeWaitingRoom` tells those who require a host's decision that a session is pending,
  // whatever it tells the others. So her page waits on for her own appointment instead of being
  // closed.
  await pia.next('waiting-room-session-pending')
  expect(await pia.all('waiting-room-closed')).toEqual([])
})

it('makes an earlier guest wait who has only shut the laptop, once the host sees the next one', async () => {
  const hana = await test.host({ room }).enter()
  const { lobby } = await manage(hana)
  const knock = async (guest: TestPage) => {
    await wait(guest, guest.settings.door)
    await guest.next('waiting-room-join-complete')
    await lobby.ask('admit-participant', { odId: guest.participantId })
    return guest.enter()
  }
  const letIn = (name: string) =>
    knock(test.page(name, { room, door: { registrationDevice: `browser of ${name}` } }))
  const shutLaptop = async (guest: TestPage, aheadMs: number) => {
    // Cuts the connection, as a shut laptop does, instead of leaving. The host first hears of the
    // lost connection, and the guest counts as gone only once time has passed. Hence the clock
    // moves between the two messages.
    guest.cut()
    await hana.next('meeting-state:participant-connection')
    await test.moveClock(aheadMs)
    await hana.next('meeting-state:participant-left')
  }
  const wakeUp = async (guest: TestPage) => {
    await guest.connect()
    return guest.join()
  }
  const ada = await letIn('Ada')
  await shutLaptop(ada, 60_000)
  // She was gone, but the host has seen nobody else since, so her earlier admission still works
  // without another knock.
  expect(await wakeUp(ada), 'nobody else has come meanwhile').toBe('in')
  await shutLaptop(ada, 120_000)

  const bea = await letIn('Bea')
  // Bea was let in after Ada had gone, and that ends Ada's way back. Otherwise her laptop could
  // wake up in the middle of Bea's talk.
  expect(await wakeUp(ada)).toBe('door_changed')
  expect((await ada.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  await letIn('Cem')
  await shutLaptop(bea, 180_000)
  // Bea was gone as well, but Cem came while she was still there and has stayed. The talk she
  // belongs to goes on, so she may return to it.
  expect(await wakeUp(bea), 'others of her talk are there').toBe('in')
  // What Ada lost is the old admission and not the right to ask: she can knock, be let in and
  // enter again.
  await knock(ada)
})

it('asks the host about people who continue on another device in a locked class', async () => {
  const { platform, page, host } = test
  const plan = { title: 'Class', room_id: 'demo', session_type: 'meeting', require_registration: true }
  const asked = { token: await platform.signIn(), body: { ...plan, scheduled_start: new Date() } }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', asked)).body
  const email = 'rita@example.com'
  await platform.call('POST', '/api/auth/pre-register', { body: { meetingId: id, email, firstName: 'Rita' } })
  const [mail] = await readMessages(platform, email)
  const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1]
  const link = { registrationToken, webinarId: id }
  // One registration on two devices: the link stays the same, while the device and the switch to
  // it change.
  const on = (device: string) =>
    page('Rita', { door: { ...link, registrationDevice: device, registrationSwitch: device } })

  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  const laptop = await on('laptop').enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  laptop.close()
  const phone = on('phone')
  // The registration is valid and the class is locked. She is neither let straight in nor turned
  // away for good: the door sends her to the waiting room, so a host can decide.
  expect((await phone.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  await wait(phone, phone.settings.door)
  await phone.next('waiting-room-join-complete')
  const { lobby } = await manage(hana)
  await lobby.ask('admit-participant', { odId: phone.participantId })
  // The class is still locked. The host's admission has to count for more than the lock.
  await phone.enter()
})

it('makes a guest ask again who was let in and never came, once the host sees somebody else', async () => {
  const hana = await test.host({ room }).enter()
  const { lobby } = await manage(hana)
  const letIn = async (name: string) => {
    const guest = test.page(name, { room, door: { registrationDevice: `browser of ${name}` } })
    await wait(guest, guest.settings.door)
    await guest.next('waiting-room-join-complete')
    await lobby.ask('admit-participant', { odId: guest.participantId })
    return guest
  }
  // Let in one after the other without moving the clock, and neither comes. Cem will go to the
  // door once before somebody else arrives and Ada will not, which gives the two kinds of unused
  // admission.
  const [ada, cem] = [await letIn('Ada'), await letIn('Cem')]
  for (const guest of [ada, cem]) guest.close()
  await test.moveClock(60_000)
  expect((await cem.askDoor()).status, 'a slow page').toBe(200)
  await test.moveClock(30 * 60_000)
  await (await letIn('Bea')).enter()
  expect((await ada.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  // Cem already had a yes from the door a minute after he was let in. It does not help him either
  // once Bea is with the host: he has to ask again like Ada.
  expect(await (await cem.connect()).join(), 'who has been at the door').toBe('door_changed')

  // The host sees somebody else a minute later, and the page of the first one is still open.
  const dan = await letIn('Dan')
  const eva = await letIn('Eva')
  expect((await eva.askDoor()).status).toBe(200)
  await test.moveClock(34 * 60_000)
  // The clock goes from 30 to 34 minutes here, and a page that slow still gets through the door.
  // Fay is let in next, and at 60 minutes, after 26 of her own, her admission no longer opens it.
  expect((await dan.askDoor()).status, 'a slow page').toBe(200)
  const fay = await letIn('Fay')
  await test.moveClock(60 * 60_000)
  for (const late of [dan, eva]) expect(await late.join()).toBe('door_changed')
  expect((await fay.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  const body = { viewerSessionId: fay.participantId, ...fay.settings.door }
  // Watching is another way into the room with a request of its own. It must refuse an outdated
  // admission just as the door does.
  const watching = await test.platform.call('POST', `/api/webinar-viewer/${room}/admit`, { body })
  expect(watching.body).toMatchObject({ code: 'WEBINAR_WAITING_ROOM_REQUIRED' })
  await wait(fay, fay.settings.door)
  await fay.next('waiting-room-join-complete')
  await lobby.ask('admit-participant', { odId: fay.participantId })
  await fay.enter()
})

it('makes people ask again who have only watched and were gone before the next guest came', async () => {
  const hana = await test.host({ room }).enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // The host's own page decides here, without a separate connection from `manage`.
  hana.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  const letIn = async (name: string) => {
    const guest = await test
      .page(name, { room, door: { registrationDevice: `browser of ${name}` } })
      .connect()
    await wait(guest, guest.settings.door)
    await guest.next('waiting-room-join-complete')
    await hana.ask('admit-participant', { odId: guest.participantId })
    // Asks for the grant that `watch` sends along later. So each of these guests has been at the
    // door, also those who then do not come.
    await guest.askDoor()
    return guest
  }
  const watch = async (guest: TestPage) => {
    const seat = { viewerSessionId: guest.participantId, admissionGrant: guest.grant, name: guest.name }
    // Gives the reason of a refusal, or `watches` if there is none, so that the result can be
    // compared with that of `join`.
    return (await guest.ask('meeting-state:viewer-join', seat)).reason ?? 'watches'
  }
  const late = await letIn('Lea')
  await test.moveClock(3 * 3_600_000)
  const vic = await letIn('Vic')
  expect(await watch(vic)).toBe('watches')
  // Vic has only watched, and this is enough to count as the next guest: Lea's unused admission is
  // gone.
  expect((await late.askDoor()).body, 'who has not come').toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  vic.tell('viewer:leave')
  await test.moveClock(4 * 3_600_000)
  const ann = await letIn('Ann')
  await ann.join()
  const wanda = await letIn('Wanda')
  expect(await watch(wanda)).toBe('watches')
  await test.moveClock(5 * 3_600_000)
  // Vic had left before Ann came. His grant must fail both ways, as a viewer and as a participant,
  // or watching would be a way round the waiting room.
  expect([await watch(vic), await vic.join()]).toEqual(['door_changed', 'door_changed'])
  expect((await vic.askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })

  // Who is there goes on, also after a lost connection.
  expect(await watch(wanda)).toBe('watches')
  wanda.close()
  await test.moveClock(6 * 3_600_000)
  // Wanda was there when the others were shut out, so her grant lasts. An hour without a
  // connection does not change that, because nobody else has been let in meanwhile.
  expect(await watch(await wanda.connect())).toBe('watches')
})
