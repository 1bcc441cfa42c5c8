/*
 * Runs a room client against a fake server and checks what its actions send, how their promises
 * settle and what the store then holds. Events from the room go in through `say`, requests are
 * answered by `server.onEvent`, and `pass` lets time go by. Actions that wait for the room are
 * started first and their promise is kept; the test then lets time pass and awaits it last,
 * because retries and timeouts need the clock to move. Tests that need the plain state of an
 * entered room start with `enterRoom`; those that must act before that point build the room
 * themselves.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { toast } from '@/lib/toasts/toast'
import { recordServerClockSample } from '../../socket/serverClock'
import { DISCONNECTED } from '../MeetingStateValue'
import { createFakeRoom } from '../testing/createFakeRoom'

// Timers are shared by the tests of this file, so a faked clock would otherwise carry over into
// the next test. `void` drops what the call returns.
afterEach(() => void vi.useRealTimers())

/**
 * The order matters: the client is held, then let in, and only then hears of its session `demo-1`.
 * The clock sample gives the same time for both sides, so presses that depend on the server's time
 * need not ask for it first.
 */
function enterRoom() {
  const room = createFakeRoom()
  room.client.hold()
  room.admit()
  room.say('meeting-state:started-at', { meetingStartedAt: 5, sessionId: 'demo-1' })
  recordServerClockSample(Date.now(), Date.now())
  return room
}

describe('a screen share', () => {
  const share = { isSharing: true, presenterId: 'ben', startedAt: 4 }

  // Only an explicit `success: true` ends the share. With no answer the stop resolves as
  // `timeout`, with `{}` as `empty_response`, and in both cases the store keeps `isSharing` true,
  // since the room may still be showing the share.
  it.each([
    ['goes on while nobody knows whether it ended', undefined, { success: false, reason: 'timeout' }, true],
    ['goes on after an answer that says nothing', {}, { success: false, reason: 'empty_response' }, true],
    ['ends with the room’s word', { success: true }, { success: true }, false],
  ])('%s', async (_what, answer, outcome, isSharing) => {
    const { server, client, say, pass } = enterRoom()
    say('meeting-state:screen-share-changed', { screenShare: share })
    server.onEvent = (event) => (event === 'meeting-state:screen-share-stop' ? answer : undefined)
    const stopped = client.actions.emitScreenShareStop()
    await pass(3)
    await expect(stopped).resolves.toMatchObject(outcome)
    expect(client.store.get().stages['']?.screenShare.isSharing).toBe(isSharing)
  })

  it('asks again until the room answers, and what became of it once an answer was lost', async () => {
    const { server, client, pass, timesOf } = enterRoom()
    // The start itself gets no answer here, so `allowed: true` can only come from the recover
    // request. One start in the log shows that the client asked what became of it instead of
    // sending the start again.
    server.onEvent = (event) =>
      event === 'meeting-state:screen-share-recover' ? { allowed: true } : undefined
    const confirmed = client.actions.emitScreenShareStart({ reservationId: 'r1', screenShareAgoraUid: 9 })
    await pass(4)
    await expect(confirmed).resolves.toMatchObject({ allowed: true })
    expect(timesOf('meeting-state:screen-share-start')).toHaveLength(1)
  })

  it('is given up when another session begins', async () => {
    const { client, say, pass } = enterRoom()
    const asked = client.actions.emitScreenShareStart({ sessionId: 'demo-1' })
    // The request names `demo-1`, so the notice of `demo-2` makes it void while it still waits. It
    // resolves with a reason and does not reject, so callers have to look at `allowed`.
    say('meeting-state:started-at', { meetingStartedAt: 6, sessionId: 'demo-2' })
    await pass(4)
    await expect(asked).resolves.toEqual({ allowed: false, reason: 'session_changed' })
  })
})

describe('breakout rooms', () => {
  const plan = (count: number) => ({
    rooms: Array.from({ length: count }, (_, index) => ({ name: `Room ${index}` })),
  })

  it('are cleared again when one of many is not made', async () => {
    const { client, pass, timesOf } = enterRoom()
    const onFailed = vi.fn()
    // `true` comes back at once and says nothing about the rooms themselves; a later failure is
    // told through `onFailed`.
    expect(client.actions.emitBreakoutStart(plan(25), { onFailed })).toBe(true)
    // Moving the clock does not load a module. The dynamic import has to settle first, or time
    // would pass before the code that sets the timers has run.
    await vi.dynamicImportSettled()
    await pass(9)
    expect(onFailed).toHaveBeenCalledOnce()
    expect(timesOf('breakout:add-room')).toEqual([])
    expect(timesOf('breakout:clear-rooms').at(-1)).toBe(8)
  })

  it('are cleared when nobody can say whether they opened', async () => {
    const { server, client, pass, timesOf } = enterRoom()
    // Both rooms of the plan are reported as made, so the start gets past that step and fails at a
    // later one. The rooms may then exist, which is why they have to be cleared.
    server.onEvent = (event) =>
      event === 'breakout:add-rooms' ? { success: true, rooms: [{}, {}] } : undefined
    const onFailed = vi.fn()
    client.actions.emitBreakoutStart(plan(2), { onFailed })
    await vi.dynamicImportSettled()
    await pass(30)
    expect(onFailed).toHaveBeenCalledOnce()
    expect(timesOf('breakout:clear-rooms')).toHaveLength(2)
  })
})

describe('a laser pointer', () => {
  it('comes to rest once after a move', async () => {
    const { client, pass, timesOf } = enterRoom()
    // Five moves go out without a pause, with x at 0, 0.1, 0.2, 0.3 and 0.4. Each is sent, but the
    // whole run leads to a single rest.
    for (let turn = 0; turn < 5; turn += 1) client.actions.emitLaserPointerMove({ x: turn / 10, y: 0.5 })
    await pass(5)
    expect(timesOf('laser-pointer:move')).toHaveLength(5)
    expect(timesOf('meeting-state:laser-pointer-rest')).toEqual([0.4])
  })

  it('of somebody else is not covered by one that nobody moved yet', () => {
    const { client, say, timesOf } = enterRoom()
    const laserPointer = { isActive: true, target: 'screen', ownerParticipantId: 'ana', x: 0.1, y: 0.1 }
    say('meeting-state:laser-pointer-changed', { laserPointer })
    // `seed` makes the difference: ana's pointer is active, so the call returns false and sends
    // nothing.
    expect(client.actions.emitLaserPointerMove({ x: 0.5, y: 0.5, seed: true })).toBe(false)
    expect(timesOf('laser-pointer:move')).toEqual([])
  })
})

it('mutes that come before the Studio listens are delivered in order, even when it fails at one', () => {
  const { client, say } = enterRoom()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  say('meeting-state:force-muted', { targetParticipantId: 'ben', forceMuteVersion: 1 })
  say('meeting-state:force-muted', { targetParticipantId: 'ben', forceMuteVersion: 2 })
  const versions: number[] = []
  // Registering hands over the waiting mutes before it returns, so `versions` can be read without
  // waiting. The handler throws at version 1, yet version 2 still arrives and both are counted.
  client.actions.registerMuteCallbacks({
    onForceMuted: ({ forceMuteVersion }) => {
      versions.push(forceMuteVersion)
      if (forceMuteVersion === 1) throw new Error('not ready')
    },
  })
  expect(versions).toEqual([1, 2])
  expect(client.actions.getLocalMuteActions().individual).toBe(2)
})

it('nobody is told that their seat is gone while a new connection still waits to be let in', async () => {
  const { server, client, connection, admit, pass } = createFakeRoom()
  let isSeated = true
  // Set before the client is let in, so that a probe sent on entry is answered too. A probe asks
  // whether the check is supported; the other form asks about the seat and reads `isSeated` at
  // that moment.
  server.onEvent = (event, { probe }: { probe?: boolean }) => {
    if (event !== 'meeting-state:media-seat-check') return undefined
    return probe ? { supported: true } : { holder: isSeated, reason: 'gone' }
  }
  client.hold()
  admit()
  await pass(0)
  await expect(client.actions.confirmMediaSeat()).resolves.toMatchObject({ holder: true })

  isSeated = false
  connection.disconnect('transport close')
  connection.connect()
  // The server would already say that the seat is gone, but this connection has not been admitted.
  // `null` means unknown, and a page must not take it for `false`, which comes only after `admit`.
  await expect(client.actions.confirmMediaSeat()).resolves.toEqual({ holder: null })
  admit()
  await pass(0)
  await expect(client.actions.confirmMediaSeat()).resolves.toEqual({ holder: false, reason: 'gone' })
})

it('outside of a room nothing is there, and what is tried says so', async () => {
  const value = DISCONNECTED.get()
  expect(value).toMatchObject({
    activeLayout: 'gallery',
    isConnected: false,
    snapshot: null,
    confirmMediaSeat: null,
  })
  // `in` also finds keys that hold undefined, so these names must be absent altogether, unlike
  // `confirmMediaSeat`, which is there as null.
  for (const name of ['socket', 'meetingId', 'presenterKey', 'liveSessionId', 'bindCheckoutOrder'])
    expect(name in value).toBe(false)
  await expect(value.emitScreenShareStart({})).resolves.toEqual({ allowed: false, reason: 'not_connected' })
})

it('runs an element only after it has gone on stage, however long its press waits', async () => {
  const { client, server, pass, timesOf, admit } = createFakeRoom()
  client.hold()
  admit()
  // By now the server's time is uncertain, and a press first asks for it.
  vi.setSystemTime(Date.now() + 60_000)
  server.onEvent = (event) => (event === 'meeting-state:element-add' ? { ok: true } : undefined)
  const added = client.actions.emitElementAdd({ id: 'deck', type: 'presentation', data: {} })
  for (const currentSlide of [2, 3])
    client.actions.emitElementRuntime('deck', { _presentationRuntime: { currentSlide } })
  // This element has no add on its way, so its change goes out at once. The two for `deck` wait
  // for their add, which gives one runtime event now and three after the add is confirmed.
  client.actions.emitElementRuntime('other', { _timerRuntime: {} })
  expect(timesOf('meeting-state:element-add')).toEqual([])
  expect(timesOf('meeting-state:element-runtime')).toHaveLength(1)
  // A fresh sample makes the server's time certain again, and that releases the waiting press.
  recordServerClockSample(Date.now(), Date.now())
  await pass(1)
  await expect(added).resolves.toMatchObject({ ok: true })
  expect(timesOf('meeting-state:element-add')).toHaveLength(1)
  expect(timesOf('meeting-state:element-runtime')).toHaveLength(3)
})

it.each([
  ['says that a co-host has not got the teleprompter', 'admin', 1],
  ['says nothing of a co-host who has left', undefined, 0],
])('%s', async (_what, role, times) => {
  const { client, server, say, pass } = enterRoom()
  const shown = vi.spyOn(toast, 'error')
  // Without a role, spreading undefined adds nothing, so ana is missing from the participants
  // although `cohostIds` still names her. The notice thus depends on who is present, not on that
  // list alone.
  const participants = {
    7: { participantId: 'ben', agoraUid: '7', role: 'owner' },
    ...(role && { 8: { participantId: 'ana', agoraUid: '8', role } }),
  }
  say('meeting-state:participants-sync', { participants, hostId: 'ben', cohostIds: ['ben', 'ana'] })
  server.onEvent = (event) =>
    event === 'meeting-state:prompter-sync' ? { ok: true, delivered: false } : undefined
  const shared = client.actions.emitPrompterSync({ content: 'Welcome' })
  await pass(1)
  await shared
  expect(shown).toHaveBeenCalledTimes(times)
})

it.each([
  ['once it has got the present one', true, 1],
  ['never if it could not get that', false, 0],
])('asks the room for its teleprompter %s', async (_, ok, times) => {
  const { client, server, pass, timesOf } = enterRoom()
  vi.spyOn(toast, 'error').mockReturnValue('')
  const shared = client.actions.emitPrompterSync({ content: 'Welcome' })
  // The sync is still unanswered, so this request is held back: an older teleprompter could
  // otherwise come back over the new text. The outcome of the sync then decides, and `ok: false`
  // drops the request.
  client.actions.emitPrompterRequest()
  await pass(2)
  expect(timesOf('meeting-state:prompter-request')).toEqual([])
  server.onEvent = (event) => (event === 'meeting-state:prompter-sync' ? { ok, delivered: true } : undefined)
  await pass(4)
  await shared
  expect(timesOf('meeting-state:prompter-request')).toHaveLength(times)
})

it('asks the room for its teleprompter again after a second try has brought the present one', async () => {
  const { client, server, say, pass, timesOf } = enterRoom()
  const shown = vi.spyOn(toast, 'error').mockReturnValue('')
  const participants = {
    7: { participantId: 'ben', agoraUid: '7', role: 'owner' },
    8: { participantId: 'ana', agoraUid: '8', role: 'admin' },
  }
  say('meeting-state:participants-sync', { participants, hostId: 'ben', cohostIds: ['ben', 'ana'] })
  // The handler reads `ok` on each call, so changing it later makes the second try succeed without
  // a new handler.
  let ok = false
  server.onEvent = (event) => (event === 'meeting-state:prompter-sync' ? { ok, delivered: true } : undefined)
  const shared = client.actions.emitPrompterSync({ content: 'Welcome' })
  await pass(4)
  await shared
  ok = true
  // The failure notice carries the retry as its action. Clicking it sends the sync again, and its
  // success lifts the block that the failed one had left on requests.
  const options = shown.mock.lastCall?.[1] as unknown as { action: { onClick: () => void } }
  options.action.onClick()
  await pass(4)
  client.actions.emitPrompterRequest()
  await pass(0)
  expect(timesOf('meeting-state:prompter-request')).toHaveLength(1)
})

it('ties an order to its buyer once they are back, if they have paid on another page', async () => {
  const { client, connection, admit, pass, timesOf } = enterRoom()
  connection.disconnect('transport close')
  client.actions.bindCheckoutOrder('order')
  connection.connect()
  await pass(1)
  // A connection alone is not enough. The order is kept through the break and sent once, after the
  // room has let this person in again.
  expect(timesOf('checkout:bind-order')).toEqual([])
  admit()
  await pass(0)
  expect(timesOf('checkout:bind-order')).toHaveLength(1)
})
