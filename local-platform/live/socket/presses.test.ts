/*
 * Drives a live room through simulated pages and checks that a press takes effect once, that
 * refusals carry the right reason, and that a person keeps or loses a place as connections change.
 * Pages come from the shared `test`, which also injects faults and moves the clock, so grace
 * periods and join limits pass without real waiting. Each case lets people enter first, then sends
 * requests and reads the acknowledgement or the notices that other pages heard. Many steps build
 * on the one before, so their order within a case matters.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()
/**
 * A null `sessionId` skips the session comparison in `OnceOnly.run`, so a press made this way
 * counts in whatever session is running. Cases about a changed session pass one explicitly.
 */
const press = (id: string, sessionId: string | null = null) => ({
  actionDelivery: { id, sessionId, issuedAt: 1 },
})

it('carries a press out once, however often it arrives', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await gus.ask('meeting-state:hand-raise')
  const target = { participantId: gus.participantId }
  // Nobody waits for this first copy. The second has the same person and id, hence the same key,
  // and gets the first one's answer, whether that is already stored or still being worked out.
  hana.tell('meeting-state:force-mute', { ...target, ...press('p1') })
  expect(await hana.ask('meeting-state:force-mute', { ...target, ...press('p1') })).toMatchObject({
    ok: true,
  })
  // `toMatchObject` compares the length of arrays too, so a second run of the press would fail
  // here as an extra notice.
  expect(await gus.all('meeting-state:force-muted')).toMatchObject([{ forceMuteVersion: 1 }])
})

it('can say whether a press was carried out, and then ignores a late copy', async () => {
  const hana = await test.host().enter()
  const lock = { controls: { meetingLocked: true }, ...press('p1') }
  const close = (id: string) => hana.ask('meeting-state:press-close', { id, sessionId: null, issuedAt: 1 })
  // No press `p1` has arrived yet, so closing it stores `{ ok: false, reason: 'closed' }` under
  // its key. The lock request below finds that answer and its work never runs.
  expect(await close('p1')).toMatchObject({ ok: false })
  expect(await hana.ask('meeting-state:host-controls-update', lock)).toMatchObject({ ok: false })
  // The later spread replaces the `actionDelivery` inside `lock`: the same request under a fresh
  // id, which does run and locks the meeting.
  await hana.ask('meeting-state:host-controls-update', { ...lock, ...press('p2') })
  expect(await close('p2')).toMatchObject({ ok: true })
  // A refused press has not happened, and may still succeed.
  const raise = () =>
    hana.ask('meeting-state:force-mute', { participantId: gus.participantId, ...press('p4') })
  // Gus has an id but has not entered, so the first `raise` finds nobody. `raise` reads `gus` only
  // when called, which is why it may be defined above this line.
  const gus = test.page('Gus')
  expect(await raise()).toMatchObject({ reason: 'not_found' })
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: false } })
  await gus.enter()
  // Same id `p4` as in the refused attempt. Refusals are not kept as answers, so the work runs
  // again and now finds Gus.
  expect(await raise()).toMatchObject({ ok: true })
  // The id must be new: `run` looks for a known answer before it compares sessions, so a repeat of
  // `p2` would get its old answer instead of `session_changed`.
  const late = { ...lock, ...press('p3', 'demo-another-session') }
  expect(await hana.ask('meeting-state:host-controls-update', late)).toMatchObject({
    reason: 'session_changed',
  })
})

it('stores no answer to a question that is sent as a press, because a whole stage may be in it', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const show = (content: string) =>
    hana.ask('meeting-state:element-add', { element: { id: 'text', type: 'text', data: { content } } })
  const read = async () => (await gus.ask('meeting-state:stage-sync', press('p1'))).elements[0].data.content
  // 2,000 characters exceed the 1,000 that a stored answer may have, so the answer to the next
  // read is handed out but not kept.
  await show('x'.repeat(2_000))
  await read()
  await show('Hello')
  // Both reads use the id `p1`. Had the first answer been stored, this one would return the 2,000
  // letters again.
  expect(await read()).toBe('Hello')
})

it('refuses each request from people who may not send it, and from people outside', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const target = { participantId: hana.participantId }
  const forManagers: [string, Record<string, unknown>][] = [
    ['meeting-state:host-controls-update', { controls: { muteAll: true } }],
    ['meeting-state:force-mute', target],
    ['meeting-state:kick', target],
    ['meeting-state:role-assign', { ...target, role: 'attendee' }],
    ['meeting-state:green-room', { ...target, inGreenRoom: true }],
    ['meeting-state:scene-change', { activeSceneId: 's' }],
    ['meeting-state:chat-clear', {}],
    ['meeting-state:end', {}],
    ['breakout:add-rooms', { rooms: [{ name: 'A', participants: [] }] }],
  ]
  for (const [event, payload] of forManagers) {
    // The second argument of `expect` names the event in the failure message, since one assertion
    // serves the whole list.
    expect(await gus.ask(event, payload), event).toMatchObject({ ok: false, reason: 'not_allowed' })
  }
  // Connected but never joined, so there is no caller for this socket. The refusal is retryable
  // because a join could still be under way.
  const outside = await test.page('Olga').connect()
  expect(await outside.ask('meeting-state:chat-clear')).toMatchObject({
    reason: 'not_joined',
    retryable: true,
  })
  expect(await hana.ask('meeting-state:make-coffee')).toMatchObject({ reason: 'not_available' })
  // Nonsense is refused, and breaks nothing.
  for (const payload of [null, 7, { meetingId: 'demo', controls: [[]] }]) {
    hana.socket.emit('meeting-state:host-controls-update', payload)
  }
  // Sent on the same connection after the nonsense, so an answer also shows that the socket is
  // still being served. An object as id matches no participant.
  expect(await hana.ask('meeting-state:force-mute', { participantId: {} })).toMatchObject({
    reason: 'not_found',
  })
})

it('limits how often people can join, because each join is answered with everything that the room holds', async () => {
  await test.host().enter()
  const gus = await test.page('Gus').enter()
  const ends = []
  for (let count = 0; count < 42; count += 1) ends.push(await gus.join())
  // Entering took one join already: 1 + 39 makes 40 that pass, and the last three of the 42 are
  // refused.
  expect([ends.filter((end) => end === 'in').length, ends.at(-1)]).toEqual([39, 'state_unavailable'])
  await test.moveClock(10_000)
  expect(await gus.join()).toBe('in')
})

it('moves a page to another connection without anybody noticing', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // `connect` gives the page a new socket, so the former one is kept here to finish the move and
  // close it later.
  const old = gus.socket
  await test.fault({ switch: 'room.drain', handoff: true, participantId: gus.participantId })
  await gus.next('server:draining')
  // Drops what was heard while people entered, so that the last check sees only news from the move
  // itself.
  hana.heard = []
  await gus.connect()
  expect(await gus.join({ retainRoomState: true })).toBe('in')
  expect(old.connected).toBe(true)
  // The participant now belongs to the new socket, so this releases the old one. Its disconnect
  // then finds no caller and does not count as a lost link.
  expect(await old.timeout(1_000).emitWithAck('fleet:finish-move')).toBeTruthy()
  old.disconnect()
  // A message through the room proves that Gus hears it on the new connection, and gives any news
  // of the move time to reach Hana before her list is read.
  await hana.ask('meeting-state:chat-message', { message: { id: 'm', message: 'Hello' }, delivery: {} })
  await gus.next('meeting-state:chat-message-broadcast')
  const news = hana.heard.map(({ event }) => event)
  expect(news.filter((event) => event.includes('participant'))).toEqual([])
})

it('keeps the place of a lost connection for a while, and tells the others', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await test.fault({ switch: 'room.close', participantId: gus.participantId, abrupt: true })
  expect(await hana.next('meeting-state:participant-connection')).toMatchObject({
    connectionState: 'disconnected',
  })
  // The place outlasts the disconnect itself; after 31 seconds it is given up and the others hear
  // that Gus left.
  await test.moveClock(31_000)
  expect(await hana.next('meeting-state:participant-left')).toMatchObject({ agoraUid: String(gus.uid) })
})

it('moves a person with an account to the newest page', async () => {
  const old = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const fresh = await test.host().enter()
  const notice = await old.next('meeting-state:force-disconnect')
  expect(notice).toMatchObject({
    reason: 'joined-from-another-device',
    clientSessionId: fresh.clientSessionId,
  })
  // The role of host follows the account to the new page's participant id.
  expect((await gus.snapshot()).body.snapshot).toMatchObject({ hostId: fresh.participantId })
})

it('keeps somebody on the page where they continued, even if their earlier device wakes up', async () => {
  const phone = await test.host().enter()
  phone.close()
  await test.moveClock(60_000)
  const laptop = await test.host().enter()
  await phone.connect()
  expect(await phone.join()).toBe('active_identity_in_use')
  const { clientSessionId } = laptop
  const notice = { reason: 'joined-from-another-device', clientSessionId }
  // The refusal of the join is the last thing heard, so the notice naming the laptop's session is
  // the one before it.
  expect(phone.everHeard.at(-2)).toMatchObject({ event: 'meeting-state:force-disconnect', notice })
  expect(await laptop.ask('meeting-state:hands-lower-all')).toMatchObject({ ok: true })
  // Reloaded, the phone's page is the newest. Once it has left, the laptop's may come back.
  const { participantId, grant } = phone
  // Passing the phone's participant id and grant to a new page stands for a reload.
  const again = await test.host({ participantId, grant: grant! }).enter()
  await laptop.next('meeting-state:force-disconnect')
  await again.ask('meeting-state:leave', { leftOnPurpose: true })
  // With the reloaded page gone, no page holds this identity, so the join that was refused earlier
  // goes through.
  await phone.connect()
  expect(await phone.join()).toBe('in')
})

it('pauses the whole service, refuses handshakes, and starts sessions anew as tests ask', async () => {
  const hana = await test.host().enter()
  await test.fault({ switch: 'room.pause' })
  expect(await hana.next('realtime:status')).toMatchObject({ roomUnavailable: true })
  expect(await test.page('Gus').askDoor()).toMatchObject({
    status: 503,
    body: { code: 'ROOM_DOOR_UNAVAILABLE' },
  })
  await test.platform.call('DELETE', '/local/faults')
  expect(await hana.next('realtime:status')).toMatchObject({ adapterHealthy: true, roomUnavailable: false })

  await test.fault({ switch: 'room.refuse-handshake', code: 'SOCKET_AUTH_UNAVAILABLE', times: 1 })
  await expect(test.page('Gus').connect()).rejects.toMatchObject({
    data: { code: 'SOCKET_AUTH_UNAVAILABLE' },
  })

  // Taken before the restart, to compare start times and to join with the id of a session that has
  // ended.
  const before = (await hana.snapshot()).body.snapshot
  await test.fault({ switch: 'room.restart-session', room: 'demo' })
  const reset = await hana.next('meeting-state:session-reset')
  expect(reset.meetingStartedAt).toBeGreaterThan(before.meetingStartedAt)
  expect(await hana.join({ resumeSessionId: before.sessionId })).toBe('in')
})
