/*
 * Sends presses through a simulated bad network and checks two things: what the caller is told,
 * and what the room really did. `press` starts one with defaults, `outcomeAfter` moves the fake
 * clock and reads the result, and `room.done` and `room.arrived` hold the evidence. Pending
 * presses are kept by socket, so a new room in each test keeps them from joining or blocking one
 * another.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { cancelPresses, confirmPress, sendPressWithDelivery, type Press } from './sendPressWithDelivery'
import { createTestRoom, seededChance, type Fate } from './testing/createTestRoom'

type TestRoom = ReturnType<typeof createTestRoom>

const FATES: Fate[] = ['fine', 'lost', 'unanswered', 'late', 'doubled', 'busy']

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

/**
 * `more` is spread last, so a test can replace any default, including the socket and the session.
 */
const press = (room: TestRoom, more: Partial<Press<'meeting-state:category-assign'>> = {}) =>
  sendPressWithDelivery({
    socket: room.socket,
    key: 'press:category:ann',
    event: 'meeting-state:category-assign',
    payload: { meetingId: 'm1', participantId: 'ann', category: 'vip' },
    sessionId: 's1',
    // Read again on every turn of the press, so a test can change the session while it is on its
    // way.
    getSessionId: () => room.sessionId,
    ...more,
  })

/**
 * The outcome stands first in the race, so once settled it wins over the "pending" that is already
 * resolved.
 */
const outcomeAfter = async <Value>(ms: number, outcome: Promise<Value>): Promise<Value | 'pending'> => {
  await vi.advanceTimersByTimeAsync(ms)
  return Promise.race([outcome, Promise.resolve('pending' as const)])
}

it.each([false, true])(
  'acts once and never claims what is not so, on any bad network (asks the room: %s)',
  async (askRoom) => {
    // Seeds make every run repeatable, and the seed in the message tells which run to play again.
    for (let seed = 1; seed <= 150; seed += 1) {
      const chance = seededChance(seed)
      // The chance is below 1, so the index stays between 0 and 5: 0.5 gives 3, which is "late".
      const room = createTestRoom({ pickFate: () => FATES[Math.floor(chance() * FATES.length)] ?? 'fine' })
      const pressing = press(room, { askRoom })
      // Far beyond the 12-second deadline and its 2 seconds of grace. It also leaves time for many
      // questions to the room and for copies that arrive 4 seconds late.
      const outcome = await outcomeAfter(60_000, pressing)
      const context = `seed ${seed}: ${JSON.stringify(outcome)}`
      if (outcome === 'pending') throw new Error(context)
      expect(room.done.length, context).toBeLessThanOrEqual(1)
      // An outcome that claims certainty must match the room exactly. With `askRoom` the press
      // asks until it is answered and does not end as uncertain, so this check applies to all
      // those seeds.
      if (!outcome.uncertain) expect(room.done.length, context).toBe(outcome.ok ? 1 : 0)
    }
  },
)

it('sends again under the same stamp, which tells the moment of the press', async () => {
  const room = createTestRoom({ fates: ['busy', 'unanswered'] })
  // Pings go out but bring no time back, so the stamp cannot be given its `issuedAt` and the press
  // holds its first send.
  room.hasClock = false
  const pressedAt = Date.now()
  const pressing = press(room)
  await vi.advanceTimersByTimeAsync(3_000)
  expect(room.arrived, 'nothing goes out by a clock that may be wrong').toEqual([])
  expect(room.pings).toBeGreaterThan(0)

  room.hasClock = true
  expect(await outcomeAfter(5_000, pressing)).toEqual({ ok: true })
  // The "busy" send is put off before the room records it, so these are the unanswered send and
  // the repeat after it.
  const stamps = room.arrived.map(([, payload]) => payload.actionDelivery)
  expect(new Set(stamps.map((stamp) => stamp?.id)).size).toBe(1)
  // The send happens more than 3 seconds after the press, so a stamp made at sending time would
  // fail here.
  expect(Math.abs((stamps[0]?.issuedAt ?? 0) - pressedAt)).toBeLessThan(100)
})

it.each<[Fate, object]>([
  ['lost', { ok: false, asked: true }],
  ['unanswered', { ok: true, asked: true }],
])('asks the room what became of a press whose sends were all %s', async (fate, expected) => {
  // Sends before the deadline meet the given fate and the question after it gets through. A lost
  // press is closed by the room and reported as failed; an unanswered one was done and is reported
  // as `ok`.
  const deadline = Date.now() + 12_000
  const room = createTestRoom({ pickFate: () => (Date.now() < deadline ? fate : 'fine') })
  const pressing = press(room, { askRoom: true })
  expect(await outcomeAfter(14_000, pressing)).toEqual(expected)
  expect(room.done).toHaveLength(fate === 'lost' ? 0 : 1)
})

// "mute:ann" and "rename:ann" differ as keys but share the target "ann", which is what blocks the
// rename at once.
it('joins an equal press, refuses another one on the same target, and gives way to a newer one', async () => {
  const room = createTestRoom({ fates: ['lost'] })
  const first = press(room, { key: 'mute:ann' })
  const same = press(room, { key: 'mute:ann' })
  expect(await press(room, { key: 'rename:ann' })).toEqual({ ok: false, duplicate: true })
  // Ends `first` before looking for an equal key, so this press starts afresh. `same` was waiting
  // on `first` and gets its outcome, marked as a duplicate.
  const newer = press(room, { key: 'mute:ann', supersede: true })
  expect(await first).toEqual({ ok: false, superseded: true })
  expect(await same).toEqual({ ok: false, superseded: true, duplicate: true })
  expect(await outcomeAfter(3_000, newer)).toEqual({ ok: true })
  expect(room.done).toHaveLength(1)
})

it('can follow another one on the same target: a person is muted, then removed', async () => {
  const room = createTestRoom({ fates: ['lost'] })
  const muting = press(room, { id: 'mute', key: 'mute:ann' })
  // Without `waitsForOthers` this would come back as a duplicate, because the muting is still on
  // its way.
  const removing = press(room, { id: 'remove', key: 'remove:ann', waitsForOthers: true })
  expect(await outcomeAfter(3_000, Promise.all([muting, removing]))).toEqual([{ ok: true }, { ok: true }])
  expect(room.done).toEqual(['mute', 'remove'])
})

const CHANGED = 'Your room or access changed. The action was not retried.'

it.each<[string, (room: TestRoom) => void, object]>([
  ['another session', (room) => void (room.sessionId = 's2'), { ok: false, error: CHANGED }],
  ['leaving', (room) => cancelPresses(room.socket), { ok: false, error: CHANGED }],
  ['its echo', (room) => void confirmPress(room.socket, 'p1'), { ok: true, echoed: true }],
])('ends with %s and is not sent any more', async (_name, end, expected) => {
  // No send gets an answer, so only `end` can finish the press within this time.
  const room = createTestRoom({ pickFate: () => 'lost' })
  const onPending = vi.fn()
  const pressing = press(room, { id: 'p1', askRoom: true, onPending })
  await vi.advanceTimersByTimeAsync(1_000)
  end(room)
  // A changed session is noticed on the next turn, at most 200 ms later; the other two end the
  // press at once.
  expect(await outcomeAfter(300, pressing)).toEqual(expected)
  const arrived = room.arrived.length
  await vi.advanceTimersByTimeAsync(30_000)
  expect(room.arrived).toHaveLength(arrived)
  // Pending is reported once at the start and once at the end.
  expect(onPending.mock.calls).toEqual([[true], [false]])
})

// A press without a session carries a null one in its stamp, so neither its turns nor the test
// room compare sessions.
it.each<[string, Partial<Press<'meeting-state:category-assign'>>, string | undefined]>([
  ['no socket', { socket: null }, 'Room controls are not ready. Press again once connected.'],
  ['no session', { sessionId: null }, 'Room controls are not ready. Press again once connected.'],
  ['no session needed', { sessionId: null, sessionless: true }, undefined],
])('with %s', async (_name, more, error) => {
  const outcome = await outcomeAfter(1_000, press(createTestRoom(), more))
  expect(outcome).toEqual(error ? { ok: false, error } : { ok: true })
})

// Both rows expect the same text: a press that was not sent leaves nothing to ask the room about.
it.each([
  [false, "That didn't happen in time. Press again."],
  [true, "That didn't happen in time. Press again."],
])('gives up a press that never left (asks the room: %s)', async (askRoom, error) => {
  const room = createTestRoom()
  room.socket.roomJoinConfirmed = false
  const pressing = press(room, { askRoom })
  // Turns come every 200 ms, so the one at 12,000 ms gives up: still pending at 11,900 and ended
  // by 12,100.
  expect(await outcomeAfter(11_900, pressing)).toBe('pending')
  expect(await outcomeAfter(200, pressing)).toEqual({ ok: false, error })
  // Joining after the end must not revive the press.
  room.socket.roomJoinConfirmed = true
  await vi.advanceTimersByTimeAsync(5_000)
  expect(room.done).toEqual([])
})
