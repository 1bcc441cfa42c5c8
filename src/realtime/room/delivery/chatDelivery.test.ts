/*
 * Follows chat messages from writing to confirmation, refusal or expiry, on a test room whose
 * network mistreats them as each test orders. `openChat` lays every reported change over the shown
 * message, so the tests read what a person would see and compare it with what the room received
 * and carried out. The fake clock has to be moved for anything to be repeated: the delivery takes
 * a turn every 250 ms, offers a retry 15 seconds after the first sending of a try, and gives a
 * stamp up after 120 seconds.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { RoomChatMessage } from '../records/chat/chatMessages'
import {
  confirmChatDeliveries,
  forgetChatDeliveries,
  rejectChatDelivery,
  retryChatDelivery,
  sendChatWithDelivery,
} from './chatDelivery'
import { createTestRoom, seededChance, type Fate } from './testing/createTestRoom'

const FATES: Fate[] = ['fine', 'lost', 'unanswered', 'late', 'doubled', 'busy']
const UNCONFIRMED = 'Delivery was not confirmed.'
const EXPIRED =
  'Delivery was not confirmed. Retry has expired; check the conversation before sending a new message.'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

/** A person at a page that shows their own messages as the delivery reports them. */
function openChat(options?: Parameters<typeof createTestRoom>[0]) {
  const room = createTestRoom(options)
  const shown = new Map<string, RoomChatMessage>()
  const page = {
    room,
    isInRoom: true,
    shown: (id = 'c1') => shown.get(id),
    write(id = 'c1') {
      const message = { id, userId: 'ann', channel: 'Everyone', message: 'Hello', _own: true }
      shown.set(id, message)
      sendChatWithDelivery({
        socket: room.socket,
        meetingId: 'm1',
        sessionId: room.sessionId,
        message,
        // Both are asked again at each turn, so a test can change the page or the session while a
        // message is on its way.
        isReady: () => page.isInRoom,
        getSessionId: () => room.sessionId,
        onUpdate: (messageId, changes) =>
          shown.set(messageId, { ...(shown.get(messageId) as RoomChatMessage), ...changes }),
      })
    },
  }
  return page
}

const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)

it('never loses or doubles a message, however bad the network and however often somebody retries', async () => {
  for (let seed = 1; seed <= 120; seed += 1) {
    // The fates are drawn from the seed, so the seed in a failure's context brings the same ones
    // back. A first draw of 0.75 keeps the network dead for 100 seconds, one of 0.5 or less not at
    // all.
    const chance = seededChance(seed)
    // Some networks are dead for minutes, and then bad.
    const aliveAt = Date.now() + Math.max(0, chance() * 400_000 - 200_000)
    const badness = chance()
    const pickFate = (): Fate => {
      if (Date.now() < aliveAt) return 'unanswered'
      return chance() < badness ? (FATES[Math.floor(chance() * FATES.length)] ?? 'lost') : 'fine'
    }
    const chat = openChat({ pickFate })
    chat.write()
    // Sixteen steps of 15 seconds make 240 seconds, twice the life of a stamp, so that no message
    // is still undecided at the end.
    for (let minutes = 0; minutes < 4; minutes += 0.25) {
      await after(15_000)
      if (chat.shown()?._retryable) retryChatDelivery(chat.room.socket, 'c1')
    }
    const context = `seed ${seed}: ${JSON.stringify(chat.shown())}`
    const message = chat.shown()
    expect(chat.room.done.length, context).toBeLessThanOrEqual(1)
    // A server time must mean that the room has the message once. Without one it may still have
    // arrived with its answers lost, which is why the expired text asks the person to check the
    // conversation.
    if (message?.serverTs) expect(chat.room.done, context).toEqual(['c1'])
    else expect(message, context).toMatchObject({ _delivery: 'failed', _deliveryError: EXPIRED })
  }
})

it('says that it is sending, and keeps what the page noted to itself', async () => {
  const chat = openChat({ fates: ['lost'] })
  chat.write()
  await after(900)
  expect(chat.shown()).toMatchObject({ _pending: true, _delivery: null })
  await after(200)
  expect(chat.shown()?._delivery).toBe('sending')
  await after(2_000)
  expect(chat.shown()).toMatchObject({
    _pending: false,
    _delivery: null,
    serverTs: expect.any(Number) as number,
  })
  expect(Object.keys(chat.room.arrived[0]?.[1].message ?? {})).toEqual(['id', 'userId', 'channel', 'message'])
})

// A minute of waiting fails nothing, because the 15 seconds count from the first sending, and
// nothing is sent before the stamp has a session.
it('waits for the room and its session', async () => {
  const chat = openChat()
  chat.room.sessionId = null
  chat.write()
  await after(60_000)
  expect(chat.shown()).toMatchObject({ _waiting: true, _pending: true })
  chat.room.sessionId = 's1'
  await after(500)
  expect(chat.shown()).toMatchObject({ _waiting: false, _pending: false })
  expect(chat.room.done).toEqual(['c1'])
})

it('does not count the time in which the room service is down', async () => {
  const chat = openChat({ fates: ['lost'] })
  chat.write()
  await after(1_000)
  chat.room.socket.roomServicePaused = true
  // Far more than the 15 seconds, but each turn during the pause resets the start of the count,
  // and the next sending begins it anew.
  await after(40_000)
  expect(chat.shown()?._delivery).toBe('sending')
  chat.room.socket.roomServicePaused = false
  await after(1_000)
  expect(chat.shown()?._pending).toBe(false)
})

it('offers a retry under the first stamp, until the room may have forgotten it', async () => {
  const chat = openChat({ pickFate: () => 'unanswered' })
  chat.write()
  await after(16_000)
  expect(chat.shown()).toMatchObject({ _delivery: 'failed', _retryable: true, _deliveryError: UNCONFIRMED })
  retryChatDelivery(chat.room.socket, 'c1')
  await after(16_000)
  const stamps = chat.room.arrived.map(([, { delivery }]) => JSON.stringify(delivery))
  expect(new Set(stamps).size).toBe(1)

  // The stamp is now about 152 seconds old. The retry meets the expiry check in its first turn,
  // before it could send, so the room receives nothing more.
  await after(120_000)
  const arrived = chat.room.arrived.length
  retryChatDelivery(chat.room.socket, 'c1')
  await after(5_000)
  expect(chat.shown()).toMatchObject({ _retryable: false, _deliveryError: EXPIRED })
  expect(chat.room.arrived).toHaveLength(arrived)
})

it("takes the room's own copy as proof, but nobody else's", async () => {
  const chat = openChat({ pickFate: () => 'unanswered' })
  chat.write()
  await after(16_000)
  const copy = { id: 'c1', channel: 'Everyone', message: 'Hello', serverTs: 5 }
  confirmChatDeliveries(chat.room.socket, [{ ...copy, userId: 'bob' }])
  expect(chat.shown()?._delivery).toBe('failed')
  confirmChatDeliveries(chat.room.socket, [{ ...copy, userId: 'ann' }])
  expect(chat.shown()).toMatchObject({ _delivery: null, _deliveryError: null, _pending: false, serverTs: 5 })
})

it('says why a message was refused, and keeps saying it', async () => {
  const chat = openChat()
  chat.room.refusal = { ok: false, reason: 'disabled_by_host' }
  chat.write()
  await after(500)
  const refused = { _delivery: 'failed', _retryable: false, _deliveryError: 'Chat is disabled by the host.' }
  expect(chat.shown()).toMatchObject(refused)
  // True although the message is already refused: its delivery stays known until a later send
  // sweeps it out.
  expect(rejectChatDelivery(chat.room.socket, 'c1', 'disabled_by_host')).toBe(true)
  expect(rejectChatDelivery(chat.room.socket, 'somebody-elses')).toBe(false)
  await after(130_000)
  // Sending another message sweeps out the old one. Only an unconfirmed message is told that its
  // retry expired, so a refused one keeps its reason.
  chat.write('c2')
  expect(chat.shown()).toMatchObject(refused)
})

// Both messages carry the stamp of session `s1`, so the turn after the change to `s2` cancels
// them. The text depends on whether anything was ever sent.
it.each([
  ['a message on its way', true, 'The room or your access changed. This message was not retried.'],
  ['one that never left', false, 'Not sent: you are not in the room yet.'],
])('takes %s into no other session', async (_name, isInRoom, text) => {
  const chat = openChat({ pickFate: () => 'lost' })
  chat.isInRoom = isInRoom
  chat.write()
  await after(2_000)
  chat.room.sessionId = 's2'
  await after(300)
  expect(chat.shown()).toMatchObject({ _pending: false, _delivery: 'failed', _deliveryError: text })
  expect(chat.room.done).toEqual([])
})

it('sends nothing more once the room was left', async () => {
  const chat = openChat({ pickFate: () => 'unanswered' })
  chat.write()
  await after(2_000)
  forgetChatDeliveries(chat.room.socket)
  // Counted after the forgetting, which stops the timers at once; 20 seconds would otherwise hold
  // several repeats.
  const arrived = chat.room.arrived.length
  await after(20_000)
  expect(chat.room.arrived).toHaveLength(arrived)
  expect(chat.shown()?._delivery).toBe('failed')
})
