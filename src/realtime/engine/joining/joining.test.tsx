/*
 * Plays whole sessions against a simulated media network and checks what a user would send, see
 * and hear from joining to leaving. Each test starts its own session, changes its inputs with
 * `isTold` or makes the network fail through `faults`, and then moves the clock with `waits`. The
 * results are read from the session's state, the open devices and the record of calls to the
 * client. Because the timers are fake, a wait must cover the retry pause or time limit under test.
 */
import { expect, it, vi } from 'vitest'
import { SIGNED_OUT_EVENT } from '@/lib/session/endSession'
import { OWN_UID, startTestSession } from '../testing/startTestSession'

const BEN = 1_000_002

it('joins, sends, receives, and leaves nothing behind', async () => {
  const anna = startTestSession()
  await anna.meets([BEN])
  expect(anna.session()).toMatchObject({
    joined: true,
    connectionState: 'CONNECTED',
    localUser: { uid: OWN_UID },
  })
  expect([anna.sends(), anna.sees(), anna.hears()]).toEqual([['audio', 'video'], [BEN], [BEN]])

  // Teardown stops sending at once, but Ben stays audible until the channel is left.
  anna.session().beginTeardown()
  expect(anna.sends()).toEqual([])
  expect(anna.hears()).toEqual([BEN])

  const onCaptureReleased = vi.fn<() => void>()
  await anna.session().leaveChannel({ onCaptureReleased })
  // The extra time would expose a second release callback or a timer that outlived the session.
  await anna.waits(20_000)
  expect(onCaptureReleased).toHaveBeenCalledOnce()
  expect(anna.session()).toMatchObject({ joined: false, participants: [], remoteUsers: [] })
  expect([anna.openDevices(), anna.client().isReleased, vi.getTimerCount()]).toEqual([0, true, 0])
  expect(anna.calls('join')).toHaveLength(1)
})

it('opens no device for the audience, nor one that the prejoin switched off', async () => {
  const anna = startTestSession({ enabled: false })
  await anna.isTold({ initialCameraOn: false })
  await anna.isTold({ enabled: true })
  // This arrives after the start, so the camera stays off: the prejoin choice counts only at the
  // beginning.
  await anna.isTold({ initialCameraOn: true })
  expect(anna.sends()).toEqual(['audio'])
  anna.stop()

  const viewer = startTestSession({ mode: 'live', role: 'audience' })
  await viewer.meets([BEN])
  expect([viewer.calls('role'), viewer.openDevices(), viewer.sees()]).toEqual([['role audience'], 0, [BEN]])
})

it('moves to another channel with its token, and stays muted there', async () => {
  const anna = startTestSession()
  await anna.waits()
  await anna.session().toggleMute()
  await anna.isTold({ channelName: 'breakout', token: 'second' })
  expect(anna.calls('join')).toEqual(['join room first', 'join breakout second'])
  expect(anna.sends()).toEqual(['video'])
})

it('reaches the other channel with a new client when the old one cannot leave', async () => {
  const anna = startTestSession()
  await anna.waits()
  anna.network.faults.leave = 'hangs'
  await anna.isTold({ channelName: 'breakout', token: 'second' })
  await anna.waits(15_000)
  expect(anna.calls('join')).toEqual(['join room first', 'join breakout second'])
  expect([anna.session().joined, anna.sends()]).toEqual([true, ['audio', 'video']])
})

it('leaves the errors of the last channel behind', async () => {
  const anna = startTestSession()
  await anna.waits()
  anna.client().moveTo('RECONNECTING')
  // Not awaited, so that the clock can move on while the mute is still undecided.
  void anna.session().toggleMute()
  await anna.waits(3_500)
  expect(anna.session().error).toContain('re-established')
  // With the join hanging, a successful join cannot be what clears the error.
  anna.network.faults.join = 'hangs'
  await anna.isTold({ channelName: 'breakout' })
  expect(anna.session()).toMatchObject({ joined: false, error: null })
})

it('tries a failed join again with growing pauses, and a hanging one on a new client', async () => {
  const anna = startTestSession()
  anna.network.faults.join = new Error('Refused.')
  // Joins run at 0, 1,000 and 3,000 ms; the fourth is due at 7,000, one millisecond after this
  // wait.
  await anna.waits(1_000 + 2_000 + 4_000 - 1)
  expect(anna.calls('join')).toHaveLength(3)
  expect(anna.session().isConnectionRecovering).toBe(true)

  anna.network.faults.join = 'hangs'
  await anna.waits()
  anna.network.faults.join = undefined
  // The fourth join hangs for 15 seconds before it is given up, then an 8-second pause precedes
  // the fifth, on the second client.
  await anna.waits(15_000 + 8_000)
  expect(anna.clients.map(({ isReleased }) => isReleased)).toEqual([true, false])
  expect(anna.session()).toMatchObject({ joined: true, isConnectionRecovering: false })
})

it('stops trying when another screen holds the seat, says so, and comes back when the seat is free', async () => {
  let holder = false
  // The answer is read from `holder` at each call, so changing the variable later frees the seat.
  const anna = startTestSession({ confirmMediaSeat: () => ({ holder }) })
  anna.network.faults.join = new Error('Refused.')
  await anna.waits(60_000)
  expect(anna.calls('join')).toHaveLength(1)
  expect(anna.session()).toMatchObject({ isConnectionRecovering: false, mediaConnectionLost: true })

  holder = true
  await anna.regainsNetwork()
  expect(anna.session()).toMatchObject({ joined: true, mediaConnectionLost: false })
})

it('opens nothing for somebody who leaves while joining', async () => {
  const anna = startTestSession()
  anna.network.faults.join = 'hangs'
  await anna.waits()
  await anna.session().leaveChannel()
  // Long enough for a retry to show up as a second join.
  await anna.waits(60_000)
  expect([anna.openDevices(), anna.calls('join').length, anna.session().joined]).toEqual([0, 1, false])
})

it('lets go of devices and channel at a sign-out', async () => {
  const anna = startTestSession()
  await anna.waits()
  window.dispatchEvent(new Event(SIGNED_OUT_EVENT))
  // Checked without any wait: the devices must close while the event is being dispatched, whereas
  // leaving the channel may take time.
  expect(anna.openDevices()).toBe(0)
  await anna.waits(60_000)
  expect(anna.client().connectionState).toBe('DISCONNECTED')
})
