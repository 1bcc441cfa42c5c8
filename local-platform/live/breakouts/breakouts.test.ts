/*
 * Plays breakout rooms through from the pages of hosts and guests: the tests send socket events,
 * ask for media tokens, and look at the notices and snapshots that come back. Most of them fill
 * rooms with breakout:add-rooms and then open them, as people get their seats in the first step
 * and clocks start with the second. They share one test platform and the list of media lines,
 * which is emptied after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { screenShareUidFor } from '@protocol/mediaUids'
import { askForClient, LOUD, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
const lines: TestLine[] = []
// splice(0) empties the list as it hands over the lines, so the next test starts with none and no
// socket is cut twice.
afterEach(() => lines.splice(0).forEach(({ socket }) => socket.disconnect()))

/** The media of a page that goes to a breakout room. */
async function sitIn({ grant }: TestPage, roomId: string) {
  // The channel is named after the room's id. What the page shows at the door is its grant for the
  // parent room; no separate one is sent.
  const channel = {
    channelName: `demo-breakout-${roomId}`,
    parentChannelName: 'demo',
    parentAdmissionGrant: grant,
  }
  const { body } = await test.platform.call('POST', '/api/agora/rtc-token', { body: channel })
  const line = new TestLine(test.platform.origin)
  // Listed before it joins, so that it is cut after the test even when joining fails.
  lines.push(line)
  await line.join(body, LOUD)
  return line
}

it('gives people rooms of their own, with doors, stages and an end', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  hana.tell('breakout:create-session')
  const { rooms } = await hana.ask('breakout:add-rooms', {
    rooms: [
      { name: 'Red', participants: [{ odId: String(gus.uid), odName: 'Gus' }] },
      { name: 'Blue', participants: [] },
    ],
  })
  const [red] = rooms
  const settings = { timerEnabled: true, timerDuration: 600, autoCloseOnTimerEnd: true }
  hana.tell('breakout:update-settings', { settings })
  expect(await hana.ask('breakout:open-rooms')).toMatchObject({ success: true })
  const session = await gus.next('breakout:session-updated', ({ status }) => status === 'active')
  // 600 seconds are 600 000 milliseconds. The exact match needs the start and the deadline to come
  // from the same moment of the clock.
  expect(session.endsAt - session.startedAt).toBe(600_000)

  const channelName = `demo-breakout-${red.roomId}`
  const enter = (page: typeof gus) =>
    test.platform.call('POST', '/api/agora/rtc-token', {
      body: { channelName, parentChannelName: 'demo', parentAdmissionGrant: page.grant },
    })
  expect((await enter(gus)).body).toMatchObject({ mediaChannel: channelName, uid: gus.uid })
  // Nia's grant is good for the main room, but she has no seat in Red.
  expect((await enter(nia)).status).toBe(403)

  const element = { id: 'e', type: 'timer', data: {} }
  // stageScope names the stage by the room's id. Hana can fill it without visiting the room first.
  await hana.ask('meeting-state:element-add', { element, stageScope: red.roomId })
  expect(await gus.ask('meeting-state:stage-sync', { stageScope: red.roomId })).toMatchObject({
    elements: [{ id: 'e' }],
  })
  // The first scope is a name that plain objects inherit, so a bare lookup would find something
  // where no stage exists. The second is a real stage, asked for by somebody without a seat there.
  // Both get the same refusal.
  for (const [page, stageScope] of [
    [gus, '__proto__'],
    [nia, red.roomId],
  ] as const) {
    expect(await page.ask('meeting-state:stage-sync', { stageScope })).toMatchObject({
      reason: 'stage_closed',
    })
  }

  // A reaction stays in the room where it was made.
  await gus.ask('meeting-state:reaction', { reaction: '🎉' })
  expect(await nia.all('meeting-state:reaction-broadcast')).toEqual([])

  // joinedAt marks this stay in the room, and a call for help has to name it.
  const { joinedAt } = session.rooms[0].participants[0]
  expect(await gus.ask('breakout:request-help', { roomId: red.roomId, joinedAt })).toMatchObject({
    success: true,
  })
  await hana.ask('breakout:respond-help', { roomId: red.roomId, odId: String(gus.uid) })
  await gus.next('breakout:help-resolved')
  // One second past the 600 of the timer. Nobody asks to close the rooms, so the update that
  // follows has to come from the timer.
  await test.moveClock(601_000)
  await gus.next('breakout:session-updated', ({ status }) => status === 'closed')
})

it('ends when the host deletes the last room that is still open', async () => {
  const hana = await test.host().enter()
  // Red gets one minute. Blue gets no time, neither here nor in the settings below, so it stays
  // open until the host acts.
  const { rooms } = await hana.ask('breakout:add-rooms', {
    rooms: [{ name: 'Red', timerMinutes: 1 }, { name: 'Blue' }],
  })
  const settings = { timerEnabled: true, individualTimers: true, autoCloseOnTimerEnd: true }
  hana.tell('breakout:update-settings', { settings })
  await hana.ask('breakout:open-rooms')
  await test.moveClock(61_000)
  // A room whose time is up keeps its place in the list while the session runs, marked by
  // isActive, so index 0 is still Red.
  const isRedClosed = (session: { rooms: { isActive: boolean }[] }) => session.rooms[0]?.isActive === false
  expect(await hana.next('breakout:session-updated', isRedClosed)).toMatchObject({ status: 'active' })
  // Blue was all that kept the session active. With it gone, only the closed Red is left, and that
  // counts as the end.
  await hana.ask('breakout:remove-room', { roomId: rooms[1].roomId })
  await hana.next('breakout:session-updated', ({ status }) => status === 'closed')
})

it('closes a room that was added later when its own time is up, and ends with it', async () => {
  const hana = await test.host().enter()
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', timerMinutes: 10 }] })
  const settings = {
    timerEnabled: true,
    timerDuration: 600,
    individualTimers: true,
    autoCloseOnTimerEnd: true,
  }
  hana.tell('breakout:update-settings', { settings })
  await hana.ask('breakout:open-rooms')
  await test.moveClock(300_000)
  // Blue comes in when 300 of Red's 600 seconds are over. With the 600 seconds of the settings
  // counted from now, its end is at 900 000.
  await hana.ask('breakout:add-room', { roomName: 'Blue' })
  // Past Red's end at 600 000 but before Blue's at 900 000, so one room closes and the session
  // goes on. The move to 960 000 passes Blue's end too, and with no open room left the session
  // closes.
  await test.moveClock(601_000)
  const isRedClosed = (session: { rooms: { isActive: boolean }[] }) => session.rooms[0]?.isActive === false
  expect((await hana.next('breakout:session-updated', isRedClosed)).rooms[1]).toMatchObject({
    isActive: true,
  })
  await test.moveClock(960_000)
  await hana.next('breakout:session-updated', ({ status }) => status === 'closed')
})

it('says how many rooms there may be', async () => {
  const hana = await test.host().enter()
  const rooms = Array.from({ length: 101 }, (_, index) => ({ name: `Room ${index}`, participants: [] }))
  // The number isn't fixed here: the refusal has to name the same limit that get-limit gives, and
  // 101 rooms have to exceed it.
  const { limit } = await hana.ask('breakout:get-limit')
  expect(await hana.ask('breakout:add-rooms', { rooms })).toMatchObject({
    code: 'BREAKOUT_ROOM_LIMIT',
    limit,
  })
})

it('accepts a call for help only for the present stay, and forgets a visit when the host starts again', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const odId = String(gus.uid)
  const { rooms } = await hana.ask('breakout:add-rooms', {
    rooms: [{ name: 'Red', participants: [{ odId }] }],
  })
  await hana.ask('breakout:open-rooms')
  const { roomId, participants } = rooms[0]
  const { joinedAt } = participants[0]
  const isTaken = async (...request: Parameters<typeof gus.ask>) => (await gus.ask(...request)).success
  // One millisecond off stands for another stay in the same room. It is refused, although Gus does
  // sit there.
  expect(await isTaken('breakout:request-help', { roomId, joinedAt: joinedAt - 1 })).toBe(false)
  expect(await isTaken('breakout:request-help', { roomId, joinedAt })).toBe(true)
  // Gus is no host, so he can't answer his own call; he takes it back with breakout:cancel-help
  // below.
  expect(await isTaken('breakout:respond-help', { roomId, odId })).toBe(false)

  hana.tell('breakout:host-joined-room', { roomId })
  await gus.next('breakout:session-updated', (session) => session.rooms[0]?.visitingHostUids.length === 1)
  // A host's page that registers with visitingRoomId null is visiting nobody, so the visit from
  // before has to go.
  hana.tell('breakout:register-host', { visitingRoomId: null })
  // The limit isn't used. Waiting for this answer gives the message before it, which was told
  // without waiting, time to take effect.
  await hana.ask('breakout:get-limit')
  await gus.ask('breakout:cancel-help')
  await gus.ask('meeting-state:participant-rename', { agoraUid: gus.uid, name: 'Gus Vega' })
  // Just the last update counts. It has to show three changes together: the visit forgotten, the
  // call taken back, and the new name on a seat that was filled with an id alone.
  expect((await gus.all('breakout:session-updated')).at(-1).rooms).toMatchObject([
    { visitingHostUids: [], participants: [{ odName: 'Gus Vega', helpRequestedAt: null }] },
  ])
})

it('keeps no seat and no call for help of somebody who has left, but the seat of a lost connection', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  // The order matters: seat 0 is Gus's and seat 1 is Nia's, and the loop below finds the joinedAt
  // of each page by that index.
  const participants = [gus, nia].map(({ uid }) => ({ odId: String(uid) }))
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  const [{ roomId }] = rooms
  for (const [index, page] of [gus, nia].entries())
    await page.ask('breakout:request-help', { roomId, joinedAt: rooms[0].participants[index].joinedAt })
  await gus.ask('meeting-state:leave', { leftOnPurpose: true })
  // Leaving on purpose frees the seat without the clock being moved.
  await hana.next('breakout:session-updated', (session) => session.rooms[0]?.participants.length === 1)
  nia.socket.disconnect()
  // The lost connection has to be noticed before the clock moves, or the 31 seconds would pass
  // while Nia still counts as connected.
  await hana.next('meeting-state:participant-connection')
  await test.moveClock(31_000)
  await hana.next('meeting-state:participant-left', ({ agoraUid }) => agoraUid === String(nia.uid))
  // Nia's seat outlasts her departure, but her call for help doesn't, as nobody is there to be
  // helped.
  expect((await hana.snapshot()).body.snapshot.breakoutSession.rooms[0].participants).toMatchObject([
    { odId: String(nia.uid), helpRequestedAt: null },
  ])
})

it('ends everything of a breakout room for somebody who is moved out of it, and tells nobody else about its stage', async () => {
  const [hana, ann, bo, gus] = [
    await test.host().enter(),
    await test.page('Ann').enter(),
    await test.page('Bo').enter(),
    await test.page('Gus').enter(),
  ]
  const participants = [ann, bo].map(({ uid }) => ({ odId: String(uid) }))
  const { rooms } = await hana.ask('breakout:add-rooms', {
    rooms: [{ name: 'Red', participants }, { name: 'Blue' }],
  })
  await hana.ask('breakout:open-rooms')
  const [{ roomId: red }, { roomId: blue }] = rooms
  const [annLine, boLine] = [await sitIn(ann, red), await sitIn(bo, red)]
  // Shows that Bo can hear Ann to begin with; without this, the false further down would prove
  // nothing.
  expect(await boLine.overhears(annLine)).toBe(true)

  const show = (id: string) =>
    hana.ask('meeting-state:element-add', {
      stageScope: red,
      element: { id, type: 'text', data: { text: id } },
    })
  // Collects the ids of everything heard so far, so a page that is told nothing new keeps the same
  // list.
  const seenBy = async (page: TestPage) =>
    (await page.all('meeting-state:element-added')).map(({ id }: { id: string }) => id)
  await show('for Red')
  // Hana learns about Red's stage as host, without a seat there. Gus, in the main room, doesn't.
  expect([await seenBy(hana), await seenBy(ann), await seenBy(gus)]).toEqual([['for Red'], ['for Red'], []])

  await hana.ask('breakout:assign-participant', { roomId: blue, odId: String(bo.uid) })
  // The media side may follow the move a little later than the answer to the host, hence the
  // polling.
  await expect.poll(() => annLine.wanted.get(boLine.stay)).toBeNull()
  expect([await boLine.overhears(annLine), annLine.wanted.get(boLine.stay)]).toEqual([false, null])
  // Bo sits in Blue now, so his list must stay as it was.
  await show('after Bo')
  expect(await seenBy(bo)).toEqual(['for Red'])
  // Blue has no elements yet, and Red's stage must not be left over from before the move.
  expect((await bo.snapshot()).body.snapshot.roomStages).toEqual({})
})

it('keeps people who are sent to a breakout room from hearing the main one until they are back', async () => {
  const [hana, ann, gus] = [
    await test.host().enter(),
    await test.page('Ann').enter(),
    await test.page('Gus').enter(),
  ]
  const newLine = () => new TestLine(test.platform.origin)
  const [annLine, gusLine, gusScreen] = [newLine(), newLine(), newLine()]
  lines.push(annLine, gusLine, gusScreen)
  await annLine.join((await ann.askDoor()).body, LOUD)
  await gusLine.join((await gus.askDoor()).body, LOUD)
  expect(await gusLine.overhears(annLine)).toBe(true)
  const screenShareAgoraUid = screenShareUidFor(gus.uid)
  // Sharing takes two requests: the first gives a reservation, and the second confirms it with the
  // uid of the screen, once that has joined as a client of its own.
  const { reservationId } = await gus.ask('meeting-state:screen-share-start')
  await gusScreen.join(await askForClient(gus, screenShareAgoraUid), LOUD)
  await gus.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  const participants = [{ odId: String(gus.uid) }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  await expect.poll(() => annLine.wanted.get(gusLine.stay)).toBeNull()
  // Gus stops hearing the main room, while his shared screen, which joined on a line of its own,
  // can still be heard there.
  expect([await gusLine.overhears(annLine), await annLine.overhears(gusScreen)]).toEqual([false, true])
  await hana.ask('breakout:close-rooms')
  // Two entries: one from before the rooms opened, and one from the return to the main room.
  await expect.poll(() => gusLine.from(ann)).toEqual(['on', 'on'])
  expect(await gusLine.overhears(annLine)).toBe(true)
})

it('keeps people in their breakout room when their page comes back with another media uid', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const participants = [{ odId: String(gus.uid) }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  // Asks at the door for a different uid, which the page then joins with. Seats name people by
  // uid, so his has to be carried over.
  await gus.askDoor({ uid: 4_711 })
  expect(await gus.join()).toBe('in')
  const { breakoutAssignments } = (await hana.snapshot()).body.snapshot
  // The assignments are keyed by uid, so the entry has to be found under the new one.
  expect(breakoutAssignments).toMatchObject({ 4711: { roomName: 'Red' } })
})

it('brings people who open the link again back to their breakout room', async () => {
  const hana = await test.host().enter()
  // The device is what both pages have in common. The second page comes with a uid of its own, so
  // the uid can't show that this is Bob again.
  const device = { door: { registrationDevice: 'bob', freshRoomEntry: true } }
  const bob = await test.page('Bob', device).enter()
  const participants = [{ odId: String(bob.uid), odName: 'Bob' }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Alone', participants }] })
  await hana.ask('breakout:open-rooms')
  await bob.ask('meeting-state:leave', { leftOnPurpose: true })
  const again = await test.page('Bob', device).enter()
  // Waits until a seat carries the new uid. The count below shows that the old seat was taken
  // over, with no second one beside it.
  const { rooms } = await hana.next('breakout:session-updated', (session) =>
    session.rooms[0].participants.some(({ odId }: { odId: string }) => odId === String(again.uid)),
  )
  expect(rooms[0].participants).toHaveLength(1)
})

it('brings people who left right after opening the link again back to their breakout room', async () => {
  const hana = await test.host().enter()
  const device = { door: { registrationDevice: 'bob', freshRoomEntry: true } }
  const first = await test.page('Bob', device).enter()
  const bob = await test.page('Bob', device).enter()
  // The older page goes while the newer one is still in the room, so its end must not undo what
  // ties Bob's device to his present page.
  await first.closeTab()
  const participants = [{ odId: String(bob.uid), odName: 'Bob' }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Alone', participants }] })
  await hana.ask('breakout:open-rooms')
  await bob.ask('meeting-state:leave', { leftOnPurpose: true })
  const { uid } = await test.page('Bob', device).enter()
  const { breakoutAssignments } = (await hana.snapshot()).body.snapshot
  expect(breakoutAssignments[uid]).toMatchObject({ roomName: 'Alone' })
})

it('brings people who come back to the room where a host has moved them meanwhile', async () => {
  const hana = await test.host().enter()
  const device = { door: { registrationDevice: 'bob', freshRoomEntry: true } }
  const bob = await test.page('Bob', device).enter()
  const member = { odId: String(bob.uid), odName: 'Bob' }
  const rooms = [{ name: 'A', participants: [member] }, { name: 'B' }]
  const [, { roomId }] = (await hana.ask('breakout:add-rooms', { rooms })).rooms
  await hana.ask('breakout:open-rooms')
  await bob.closeTab()
  await test.moveClock(60_000)
  // Names Bob by the uid of a page that is closed already. His seat can still be moved, and his
  // next page has to land in B, not in A where he was when he left.
  await hana.ask('breakout:assign-participant', { ...member, roomId })
  const again = await test.page('Bob', device).enter()
  const assignmentOf = async ({ uid }: TestPage) =>
    (await hana.snapshot()).body.snapshot.breakoutAssignments[uid]
  expect(await assignmentOf(again)).toMatchObject({ roomName: 'B' })

  // After a host has moved Bob to the main room, his earlier pages put him in no breakout room.
  await hana.ask('breakout:assign-participant', { odId: String(again.uid), roomId: null })
  const third = await test.page('Bob', device).enter()
  expect(await assignmentOf(third)).toBeUndefined()
  // Puts him in B again, so that more than one earlier page has a past in a breakout room.
  await hana.ask('breakout:assign-participant', { odId: String(third.uid), roomId })
  const fourth = await test.page('Bob', device).enter()
  // These pages go after the fourth has come. Then the clock moves on and the host sends the
  // fourth to the main room; none of the older pages may bring the seat in B back.
  for (const page of [again, third]) await page.closeTab()
  await test.moveClock(120_000)
  await hana.ask('breakout:assign-participant', { odId: String(fourth.uid), roomId: null })
  await fourth.closeTab()
  expect(await assignmentOf(await test.page('Bob', device).enter())).toBeUndefined()
})

it('ends the visit of a co-host with their role', async () => {
  const [hana, ann, cora] = [
    await test.host().enter(),
    await test.page('Ann').enter(),
    await test.page('Cora').enter(),
  ]
  const makeCohost = (isCohost: boolean) =>
    hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost })
  await makeCohost(true)
  const participants = [{ odId: String(ann.uid) }]
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  const [{ roomId }] = rooms
  await hana.ask('breakout:open-rooms')
  await cora.ask('breakout:host-joined-room', { roomId })
  // Ann gets in by her seat and Cora by her visit, both with their grants for the main room.
  const [annLine, coraLine] = [await sitIn(ann, roomId), await sitIn(cora, roomId)]
  expect(await coraLine.overhears(annLine)).toBe(true)
  await makeCohost(false)
  // Losing the role has to end the sound as well as the stage, without Cora's page asking to
  // leave.
  await expect.poll(() => annLine.wanted.get(coraLine.stay)).toBeNull()
  expect(await cora.ask('meeting-state:stage-sync', { stageScope: roomId })).toMatchObject({
    reason: 'stage_closed',
  })
})

it('sends no notice about calls for help that change nothing, and not a flood of them', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const participants = [{ odId: String(gus.uid), odName: 'Gus' }]
  const [{ roomId }] = (await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] }))
    .rooms
  await hana.ask('breakout:open-rooms')
  const { rooms } = await gus.next('breakout:session-updated', ({ status }) => status === 'active')
  const call = { roomId, joinedAt: rooms[0].participants[0].joinedAt }
  // Brings in the notices still on their way from opening the rooms, so that they don't land in
  // the list emptied next.
  await hana.all('breakout:session-updated')
  hana.heard = []
  // Gus has neither called for help nor visited as a host, so neither request has anything to
  // change.
  for (const vain of ['breakout:cancel-help', 'breakout:host-left-room']) await gus.ask(vain)
  expect(await hana.all('breakout:session-updated')).toEqual([])
  // 60 rounds make 120 requests, and as call and cancel alternate, each has something to change.
  // They are told without waiting, so they arrive in a burst.
  for (let count = 0; count < 60; count += 1) {
    gus.tell('breakout:request-help', call)
    gus.tell('breakout:cancel-help')
  }
  // Waits for the burst to be worked through. Fewer than 40 notices may then stand for the 120
  // requests.
  await gus.ask('breakout:cancel-help')
  expect((await hana.all('breakout:session-updated')).length).toBeLessThan(40)
})

it('accepts nothing for the main stage from people in a breakout room', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  await hana.ask('breakout:add-rooms', {
    rooms: [{ name: 'Red', participants: [{ odId: String(gus.uid) }] }],
  })
  await hana.ask('breakout:open-rooms')
  // No stage is named, so the request is for the main one, which Gus can't use from Red. Once the
  // rooms are closed, the same request passes.
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ reason: 'stage_closed' })
  await hana.ask('breakout:close-rooms')
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ allowed: true })
})

it('keeps the spotlights of the main room and of a breakout room apart', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red' }] })
  // Gives the scopes of the spotlights as Gus is told of them; undefined stands for the main room.
  const spotlight = async (action: string) => {
    await hana.ask('meeting-state:spotlight', { participantId: gus.participantId, action })
    const { spotlightedParticipants } = await gus.next('meeting-state:people-changed')
    return spotlightedParticipants.map(({ stageScope }: { stageScope?: string }) => stageScope)
  }
  expect(await spotlight('spotlight')).toEqual([undefined])
  await hana.ask('breakout:open-rooms')
  await hana.ask('breakout:host-joined-room', { roomId: rooms[0].roomId })
  // Hana now acts from Red, so the same person gets a second spotlight there. The unspotlight that
  // follows comes from Red as well and takes just that one away.
  expect(await spotlight('spotlight')).toEqual([undefined, rooms[0].roomId])
  expect(await spotlight('unspotlight')).toEqual([undefined])
})

it('closes with its webinar: speakers who come back for another run are in the main room', async () => {
  const hana = await test.host({ room: 'show' }).enter()
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Prep' }] })
  await hana.ask('breakout:open-rooms')
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // Ends the webinar, not the rooms: nobody sends breakout:close-rooms here, so their closing has
  // to follow from the end of the show.
  const body = { webinarEnd: true, admissionGrant: hana.grant }
  await test.platform.call('POST', '/api/agora/force-end-meeting/show', { body })
  expect(await hana.next('breakout:session-updated', ({ status }) => status === 'closed')).toBeTruthy()
})

it('lets people go back to the main room by themselves only while no host is there', async () => {
  const [hana, gus, nia] = [
    await test.host().enter(),
    await test.page('Gus').enter(),
    await test.page('Nia').enter(),
  ]
  const participants = [gus, nia].map(({ uid }) => ({ odId: String(uid) }))
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  // The first page asks and the second is the one to be moved, so a guest can also try it for
  // somebody else.
  const goBack = (page: TestPage, { uid }: TestPage) =>
    page.ask('breakout:assign-participant', { odId: String(uid), roomId: null })
  expect(await goBack(gus, gus)).toMatchObject({ ok: false })
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  // Without a host, Gus may move himself but still not Nia.
  expect(await goBack(gus, nia)).toMatchObject({ ok: false })
  expect(await goBack(gus, gus)).toMatchObject({ ok: true })
  expect(await goBack(gus, gus), 'who is back tells nobody again').toMatchObject({ ok: false })
  // A host who comes back finds Nia's seat kept and Gus's gone.
  const returned = await test.host().enter()
  const { breakoutAssignments } = (await returned.snapshot()).body.snapshot
  expect(Object.keys(breakoutAssignments)).toEqual([String(nia.uid)])
})
