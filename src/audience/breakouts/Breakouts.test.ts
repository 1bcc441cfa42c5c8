/*
 * Checks the breakout code as one page uses it: a live room record is patched by hand, and the
 * tests read what the page publishes and what it asks the room to do. One pure reader and one
 * limit function are checked with plain tables. The emit functions are mocks placed in the room
 * record, so their calls stand for the traffic to the room.
 */
import { expect, it, vi } from 'vitest'
import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'
import { createLiveRecord } from '@/lib/live/Live'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { readActiveBreakoutState } from './activeBreakoutState'
import { BreakoutHost, roomLimitOf } from './BreakoutHost'
import { Breakouts } from './Breakouts'

/**
 * The name equals the id, so a test can expect countdownRoomName to be the same string that it
 * passed as the room.
 */
const roomOf = (roomId: string, endsAt: number | null = null, isActive = true): BreakoutRoom => ({
  roomId,
  roomName: roomId,
  isActive,
  endsAt,
  timerDuration: null,
  sourceRoomId: null,
  moderatorId: null,
  visitingHostUids: [],
  participants: [],
})

const sessionOf = (...rooms: BreakoutRoom[]): BreakoutSession => ({
  meetingId: 'demo',
  status: 'active',
  startedAt: 1,
  endsAt: null,
  settings: { timerEnabled: true, individualTimers: true },
  rooms,
})

/**
 * The signal never aborts, so the subscription lasts for the whole test. The follow call reads the
 * given state at once, which is why a session passed here counts before the first patch.
 */
function startHost(given: Partial<MeetingStateValue>) {
  const room = createLiveRecord({ ...DISCONNECTED.get(), ...given })
  const breakouts = new Breakouts(room)
  breakouts.follow(new AbortController().signal)
  return { room, breakouts, host: new BreakoutHost(breakouts) }
}

it.each([
  [null, 'early', true],
  ['late', 'late', false],
  ['endless', null, false],
])(
  'with a timer for each room, somebody in %s counts down with %s',
  (own, countdownRoomName, countdownIsNextRoom) => {
    // The closed room ends first, at 1, but is skipped because it is not active. Somebody in no
    // room therefore gets the smaller of 9 and 5, which is early. Somebody in endless has only a
    // room without an end time, so nothing is left to count.
    const session = sessionOf(
      roomOf('closed', 1, false),
      roomOf('late', 9),
      roomOf('early', 5),
      roomOf('endless'),
    )
    expect(readActiveBreakoutState(session, own)).toMatchObject({ countdownRoomName, countdownIsNextRoom })
  },
)

it('takes the smaller of the two room limits', () => {
  // Only 5 gets through. Null, 0 and -1 count as no limit of their own, and 5,000 is cut to 1,000.
  const limits = [null, 0, -1, 5, 5_000].map((breakoutRoomLimit) => roomLimitOf({ breakoutRoomLimit }))
  expect(limits).toEqual([1_000, 1_000, 1_000, 5, 1_000])
})

it('lets a host visit open rooms only, and brings them back when the room or the session ends', () => {
  const move = vi.fn<MeetingStateValue['emitBreakoutHostRoomTransition']>()
  const breakoutSession = sessionOf(roomOf('a'), roomOf('b'), roomOf('closed', 1, false))
  const { room, breakouts } = startHost({ breakoutSession, emitBreakoutHostRoomTransition: move })
  // The closed and the unknown room fail the check for open rooms, and the second a is already the
  // visited one, so four calls give a single move.
  for (const roomId of ['closed', 'unknown', 'a', 'a']) breakouts.handleJoinBreakoutRoom(roomId)
  expect(breakouts.channel.get()).toBe('demo-breakout-a')
  room.patch({ breakoutSession: sessionOf(roomOf('b')) })
  expect(breakouts.channel.get()).toBeNull()
  breakouts.handleJoinBreakoutRoom('b')
  // An ended session clears the visit without telling the room, so the expected moves stop at b
  // with no null after it.
  room.patch({ breakoutSession: { ...sessionOf(), status: 'closed' } })
  expect(breakouts.channel.get()).toBeNull()
  expect(move.mock.calls.flat()).toEqual(['a', null, 'b'])
})

it('opens nothing past the limit, and can open again after a failure', () => {
  const start = vi.fn<MeetingStateValue['emitBreakoutStart']>(() => true)
  const { room, host } = startHost({ breakoutRoomLimit: 1, emitBreakoutStart: start })
  host.handleStartBreakout()
  expect(start).not.toHaveBeenCalled()
  room.patch({ breakoutRoomLimit: 2 })
  host.handleStartBreakout()
  host.handleStartBreakout()
  expect(start).toHaveBeenCalledTimes(1)
  // The attempt stays pending until this callback runs, which is what makes the third start go
  // through.
  start.mock.calls[0]?.[1]?.onFailed?.()
  host.handleStartBreakout()
  expect(start).toHaveBeenCalledTimes(2)
  room.patch({ breakoutSession: sessionOf(roomOf('a')) })
  expect(host.busy.get()).toBeNull()
})

it.each([
  ['is not sent', null, 'Hello'],
  ['is refused', { success: false }, 'Hello'],
  ['is taken', { success: true }, ''],
])('clears a message only when the room took it: it %s', async (_, answer, text) => {
  // A null answer plays the unsent case: the callback stays silent and the result is false.
  const send = vi.fn<MeetingStateValue['emitBreakoutBroadcastMessage']>((_text, _rooms, onAnswer) => {
    if (answer) onAnswer?.(answer)
    return !!answer
  })
  const { host } = startHost({
    breakoutSession: sessionOf(roomOf('a'), roomOf('b')),
    emitBreakoutBroadcastMessage: send,
  })
  // The session has no room called deleted, so only b may be passed on.
  host.message.set({ text: 'Hello', roomIds: ['deleted', 'b'] })
  await host.handleBreakoutBroadcast()
  expect(send.mock.calls[0]?.[1]).toEqual(['b'])
  expect(host.message.get().text).toBe(text)
})
