/*
 * Runs whole sessions through lost networks, hanging calls, expiring tokens and being pushed out,
 * and checks what the person then sends, sees and is told. Most tests begin with `meeting()`,
 * inject a fault or a client event, let time pass with `waits`, and compare the session and the
 * recorded calls. Faults are set before the step that should meet them, and the waiting times are
 * chosen around the engine's limits, so changing a limit can break an expectation here.
 */
import { expect, it, vi } from 'vitest'
import type { RealtimeSessionOptions } from '../session/RealtimeSessionOptions'
import { OWN_UID, startTestSession } from '../testing/startTestSession'

const BEN = 1_000_002
const CARL = 1_000_003

/**
 * Starts with Ben already present. The first join uses the token "first", so "fresh" in a later
 * join shows that a new one was fetched. `options` come last and can replace the default answer.
 */
async function meeting(options: Partial<RealtimeSessionOptions> = {}) {
  const anna = startTestSession({ onTokenExpiring: () => 'fresh', ...options })
  await anna.meets([BEN])
  return anna
}

it('keeps devices and tiles through a lost network, and is back as soon as the network is', async () => {
  const anna = await meeting()
  const { localUser } = anna.session()
  await anna.losesNetwork()
  await anna.waits(20_000)
  // The first join plus four failed attempts during the 20 seconds offline.
  expect(anna.calls('join')).toHaveLength(1 + 4)
  // Null, not undefined, is the point: undefined would mean that Ben's tile itself is gone.
  expect([anna.session().isConnectionRecovering, anna.tile(BEN)?.videoTrack]).toEqual([true, null])

  await anna.regainsNetwork()
  expect(anna.calls('join').at(-1)).toBe('join room fresh')
  expect(anna.session()).toMatchObject({ isConnectionRecovering: false, localUser })
  expect([anna.sends(), anna.sees(), anna.hears()]).toEqual([['audio', 'video'], [BEN], [BEN]])
})

it('closes the devices after a minute away, and opens again only those that were on', async () => {
  const anna = await meeting()
  await anna.session().toggleMute()
  await anna.losesNetwork()
  await anna.waits(61_000)
  expect([anna.openDevices(), anna.session().mediaConnectionLost]).toEqual([0, true])
  // Recovery must still work long after the devices were closed, here about 101 seconds into the
  // cut.
  await anna.waits(40_000)
  await anna.regainsNetwork()
  // Only the camera is sent, because the microphone was muted before the cut.
  expect([anna.sends(), anna.sees(), anna.session().mediaConnectionLost]).toEqual([['video'], [BEN], false])
})

it('is back soon after its room, though the browser never said that the network is', async () => {
  let isKnown = false
  // `holder` is null until `isKnown` is set: the room answers, but says neither yes nor no.
  const anna = await meeting({ confirmMediaSeat: () => ({ holder: isKnown || null }) })
  await anna.losesNetwork()
  await anna.isTold({ isInRoom: false })
  await anna.waits(180_000)
  // Lifts the fault directly instead of calling `regainsNetwork`, so the return to the room is the
  // signal under test.
  anna.network.faults.join = undefined
  await anna.isTold({ isInRoom: true })
  // Set after the page is told that it is in the room, so a question asked during that step still
  // gets null and has to be repeated.
  isKnown = true
  await anna.waits(3_500)
  expect([anna.sends(), anna.session().mediaConnectionLost]).toEqual([['audio', 'video'], false])
})

it('says that media are lost, not on their way, once another screen has the seat', async () => {
  let holder = true
  const anna = await meeting({ confirmMediaSeat: () => ({ holder, reason: 'moved' }) })
  await anna.losesNetwork()
  await anna.waits(61_000)
  // The seat moves only after the minute is over, so the session must drop its promise of recovery
  // while media stay lost.
  holder = false
  await anna.waits(40_000)
  expect(anna.session()).toMatchObject({ isConnectionRecovering: false, mediaConnectionLost: true })
})

it('leaves a reconnecting client alone for a while, then rejoins', async () => {
  const anna = await meeting()
  anna.client().moveTo('RECONNECTING')
  await anna.waits(19_000)
  expect(anna.tile(BEN)?.isReconnecting).toBe(true)
  anna.client().moveTo('CONNECTED')
  expect(anna.tile(BEN)?.isReconnecting).toBe(false)
  // A second break must get its full patience again. Both last 19 seconds, 38 together, without a
  // rejoin; it comes only within the next 3 seconds, so between 19 and 22 seconds of one break.
  anna.client().moveTo('RECONNECTING')
  await anna.waits(19_000)
  expect(anna.calls('join')).toHaveLength(1)
  await anna.waits(3_000)
  expect([anna.calls('join').length, anna.sees()]).toEqual([2, [BEN]])
})

it.each([
  ['the seat is still its own', { holder: true }, { joined: true, error: null }],
  ['another screen holds it', { holder: false, reason: 'moved' }, { joined: false, error: null }],
  [
    'the meeting has ended',
    { holder: false, reason: 'ended' },
    { error: 'You were disconnected from the room.' },
  ],
  ['there is no room to ask', null, { joined: false, error: 'You were disconnected from the room.' }],
])('when pushed out and %s', async (_case, answer, outcome) => {
  // A null answer passes null as the option itself, so there is no function to ask.
  const anna = await meeting({ confirmMediaSeat: answer && (() => answer) })
  anna.client().moveTo('DISCONNECTED', 'UID_BANNED')
  await anna.waits(40_000)
  expect(anna.session()).toMatchObject(outcome)
  // With the seat kept there is one more join and both devices are open. In the other cases the
  // first join stays the only one and the devices are closed.
  expect([anna.calls('join').length, anna.openDevices()]).toEqual(answer?.holder ? [2, 2] : [1, 0])
})

it.each([
  ['before', true],
  ['since', false],
])('comes back from an end by the server when the user asks, muted if they muted %s', async (_, isBefore) => {
  let holder = false
  const anna = await meeting({ confirmMediaSeat: () => ({ holder, reason: 'gone' }) })
  if (isBefore) await anna.session().toggleMute()
  anna.client().moveTo('DISCONNECTED', 'UID_BANNED')
  await anna.waits(40_000)
  // Mutes after the session has ended, when no device is open; the wish must survive until the
  // return.
  if (!isBefore) await anna.session().forceMute({ keepCapture: true })
  holder = true
  await anna.regainsNetwork()
  // The seat is available and the network is back, yet nothing may rejoin until the user asks.
  expect([anna.session().joined, anna.openDevices()]).toEqual([false, 0])

  // Not awaited at once, so that the recovering flag can be checked while the rejoin is still
  // under way.
  const isBack = anna.session().rejoinFromTerminal()
  expect(anna.session().isConnectionRecovering).toBe(true)
  await anna.waits()
  expect(await isBack).toBe(true)
  expect(anna.session()).toMatchObject({
    joined: true,
    mediaConnectionLost: false,
    error: null,
    isMuted: true,
  })
  expect([anna.sends(), anna.sees(), anna.hears()]).toEqual([['video'], [BEN], [BEN]])

  // All works as before: the next cut heals by itself, and after a leave there is no way back.
  await anna.losesNetwork()
  await anna.regainsNetwork()
  expect(anna.sees()).toEqual([BEN])
  await anna.session().leaveChannel()
  expect(await anna.session().rejoinFromTerminal()).toBe(false)
})

it('rejoins with the token it has when no answer comes to the question for a fresh one', async () => {
  // The promise never settles, so the 12 seconds below must outlast the engine's wait for a token.
  const anna = await meeting({ onTokenExpiring: () => new Promise(() => {}) })
  await anna.losesNetwork()
  await anna.waits(2_000)
  await anna.regainsNetwork()
  await anna.waits(12_000)
  expect([anna.sees(), anna.calls('join').at(-1)]).toEqual([[BEN], 'join room first'])
})

it('asks for a refused role again when the person tries their devices again', async () => {
  const anna = await meeting({ mode: 'live', role: 'audience' })
  // The mock replaces the client's method, so refused attempts do not reach the recorded calls.
  // That is why "role host" is expected just once, after `mockRestore`.
  const setRole = vi.spyOn(anna.client(), 'setClientRole').mockRejectedValue(new Error('Refused.'))
  await anna.isTold({ role: 'host' })
  await anna.waits(20_000)
  setRole.mockRestore()
  await anna.session().toggleMute({ muted: false })
  await anna.waits()
  expect(anna.calls('role')).toEqual(['role audience', 'role host'])
})

it('renews a token without a break, and rejoins when renewing fails four times', async () => {
  // The first answer is null and fails the first attempt; the next one brings "second" within the
  // second that follows.
  const onTokenExpiring = vi.fn<() => string | null>().mockReturnValueOnce(null).mockReturnValue('second')
  const anna = await meeting({ onTokenExpiring })
  anna.client().events.tell('token-privilege-will-expire')
  await anna.waits(1_000)
  await anna.isTold({ token: 'presenter' })
  expect(anna.calls('renewToken')).toEqual(['renewToken second', 'renewToken presenter'])
  expect(anna.calls('join')).toHaveLength(1)

  // Now tokens arrive but the client refuses them. `engine.token` stays "presenter", the expiring
  // one, so the rejoin is needed and fetches "second".
  anna.network.faults.renewToken = new Error('Refused.')
  anna.client().events.tell('token-privilege-will-expire')
  await anna.waits(12_000)
  expect(anna.calls('join')).toEqual(['join room first', 'join room second'])
  expect([anna.sends(), anna.sees(), anna.session().isConnectionRecovering]).toEqual([
    ['audio', 'video'],
    [BEN],
    false,
  ])
})

it('comes back from a cut line though a renewal of its token was never answered', async () => {
  const anna = await meeting()
  anna.network.faults.renewToken = 'hangs'
  anna.client().events.tell('token-privilege-will-expire')
  await anna.waits()
  await anna.losesNetwork()
  // Long enough for the deadline in `handOver` to free the recovery lock, which the rejoin needs.
  await anna.waits(10_000)
  await anna.regainsNetwork()
  expect([anna.sends(), anna.sees()]).toEqual([['audio', 'video'], [BEN]])
})

it('rejoins once, with a new client, when a call hangs for half a minute', async () => {
  const anna = await meeting()
  anna.network.faults.subscribe = 'hangs'
  await anna.meets([CARL])
  // Cleared at once, so only the call already made for Carl hangs and later ones succeed.
  anna.network.faults.subscribe = undefined
  await anna.waits(30_000)
  expect([anna.sees(), anna.clients.length]).toEqual([[BEN], 1])
  await anna.waits(60_000)
  expect([anna.sees(), anna.sends(), anna.clients.length]).toEqual([[BEN, CARL], ['audio', 'video'], 2])
})

it('is seen and heard after half a minute, with a new client, when its first publish hangs', async () => {
  // Does not use `meeting()`, because the fault must be in place before the first publish.
  const anna = startTestSession({ onTokenExpiring: () => 'fresh' })
  anna.network.faults.publish = 'hangs'
  await anna.meets([BEN])
  anna.network.faults.publish = undefined
  await anna.waits(50_000)
  expect([anna.sends(), anna.sees(), anna.clients.length]).toEqual([['audio', 'video'], [BEN], 2])
})

it('rejoins with a new client when the old one cannot even leave', async () => {
  const anna = await meeting()
  anna.network.faults.leave = 'hangs'
  anna.client().moveTo('RECONNECTING')
  // Covers both the patience with a reconnecting client and the wait for a `leave` that never
  // ends.
  await anna.waits(40_000)
  expect([anna.sends(), anna.sees(), anna.clients.length]).toEqual([['audio', 'video'], [BEN], 2])
})

it('publishes a stalled camera again, once for a run of warnings', async () => {
  const anna = await meeting()
  const publishes = () => anna.calls('publish').length
  // Joining has already published, so only the increase counts: three warnings, 2 seconds apart
  // and with two codes, may add one publish.
  const before = publishes()
  for (const code of [1002, 1001, 1001]) {
    anna.client().events.tell('exception', { code, msg: 'slow', uid: OWN_UID })
    await anna.waits(2_000)
  }
  expect(publishes()).toBe(before + 1)
})
