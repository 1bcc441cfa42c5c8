import { beforeEach, expect, it, vi } from 'vitest'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import { loadCatalog } from '@/lib/language/catalogs'
import { translate } from '@/lib/language/translate'
import { breakoutRefusalMessage } from './breakoutRefusalMessage'
import { emitRoomRequest, releaseHeldRoomRequests } from './emitRoomRequest'
import { sendPressWithDelivery } from './sendPressWithDelivery'
import { createTestRoom, type Fate } from './testing/createTestRoom'
import { transferHostWithConfirmation } from './transferHostWithConfirmation'

// The function returned here is run by Vitest after each test, so real timers come back even when
// a test fails.
beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

const clearChat = (room: ReturnType<typeof createTestRoom> | null) =>
  emitRoomRequest(room?.socket, 'meeting-state:chat-clear', { meetingId: 'm1' })

// A null refusal lets the room carry out the request. A refusal that only has a reason gets the
// general text, while one with its own `error` keeps those words.
it.each<[string, Fate, object | null, object]>([
  ['done', 'fine', null, { ok: true }],
  [
    'refused',
    'fine',
    { reason: 'not_allowed' },
    { ok: false, reason: 'not_allowed', error: 'The action was not accepted by the meeting server.' },
  ],
  ['refused in words', 'fine', { ok: false, error: 'Ask the host.' }, { ok: false, error: 'Ask the host.' }],
  [
    'unanswered',
    'unanswered',
    null,
    { ok: false, error: 'The action timed out. Check your connection and try again.' },
  ],
])('tells a request that was %s', async (_name, fate, refusal, expected) => {
  // Only the first request gets this fate and later ones are "fine", so a silent second attempt in
  // the unanswered case would show up as `ok: true`.
  const room = createTestRoom({ fates: [fate] })
  // The room reads `refusal` when the request arrives, 40 ms after sending, so it can still be set
  // on the finished room.
  room.refusal = refusal as Record<string, unknown> | null
  const reply = clearChat(room)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await reply).toEqual(expected)
})

// The catalog comes from the stubbed `fetch` and has a single entry. The same refusal goes through
// both ways of sending, and both must translate the room's words.
it('says in the language of the page why the room refuses a request or a press', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ 'Ask the host.': 'Pregunta al anfitrión.' }))
  await loadCatalog('es')
  const leave = enterLocaleScope({ depth: 1, locale: 'es' })
  const room = createTestRoom()
  room.refusal = { ok: false, error: 'Ask the host.' }
  const press = sendPressWithDelivery({
    socket: room.socket,
    key: 'press:category:ann',
    event: 'meeting-state:category-assign',
    payload: { meetingId: 'm1', participantId: 'ann', category: 'vip' },
    sessionId: 's1',
    // Has to match `sessionId`, or the press would end with the text about changed access before
    // the room could refuse it.
    getSessionId: () => room.sessionId,
  })
  const answers = Promise.all([clearChat(room), press])
  await vi.advanceTimersByTimeAsync(10_000)
  expect((await answers).map(({ error }) => error)).toEqual(Array(2).fill('Pregunta al anfitrión.'))
  // Ends the Spanish scope, since the tests below expect English texts.
  leave()
})

// Covers three cases in turn: no socket, a link that recovers in time and one that recovers too
// late.
it('holds a request until the room can answer, or never sends it', async () => {
  expect(await clearChat(null)).toEqual({ ok: false, error: 'Not connected to the meeting server.' })

  const room = createTestRoom()
  room.socket.roomLinkPaused = true
  const inTime = clearChat(room)
  // One second short of the 15 seconds after which the second half expects the request to be given
  // up.
  await vi.advanceTimersByTimeAsync(14_000)
  releaseHeldRoomRequests(room.socket)
  expect(room.arrived).toEqual([])
  room.socket.roomLinkPaused = false
  releaseHeldRoomRequests(room.socket)
  // Enough for 40 ms there and 40 ms back.
  await vi.advanceTimersByTimeAsync(100)
  expect(await inTime).toEqual({ ok: true })

  room.socket.connected = false
  const tooLate = clearChat(room)
  // The wait has run out before the socket connects again, so the release that follows must find
  // nothing to send.
  await vi.advanceTimersByTimeAsync(15_000)
  room.socket.connected = true
  releaseHeldRoomRequests(room.socket)
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await tooLate).toEqual({
    ok: false,
    error: "Room controls didn't reconnect in time, so nothing changed. Try again in a moment.",
  })
  // The one arrival is the request released in time; the expired one did not follow it.
  expect(room.arrived).toHaveLength(1)
})

type TransferSocket = NonNullable<Parameters<typeof transferHostWithConfirmation>[0]>

// `happen` plays the room's events and `currentHost` is what the records say at the timeout. The
// host given to "cid" matches neither "bob" nor uid 7, so that transfer runs until the timeout and
// stays unconfirmed.
it.each<[string, (tell: (event: string, notice?: unknown) => void) => void, string | null, object]>([
  [
    'announced',
    (tell) => tell('meeting-state:host-changed', { newHostParticipantId: 'bob' }),
    null,
    { ok: true },
  ],
  [
    'announced by media uid',
    (tell) => tell('meeting-state:host-changed', { newHostAgoraUid: '7' }),
    null,
    { ok: true },
  ],
  ['in the records only', () => undefined, 'bob', { ok: true }],
  [
    'given to somebody else',
    (tell) => tell('meeting-state:host-changed', { newHostParticipantId: 'cid', newHostAgoraUid: null }),
    'cid',
    { ok: false, error: expect.stringContaining('still unconfirmed') as string },
  ],
  [
    'cut off',
    (tell) => tell('disconnect'),
    null,
    { ok: false, error: 'Disconnected before host transfer was confirmed.' },
  ],
])('tells a host transfer that was %s', async (_name, happen, currentHost, expected) => {
  // Holds one listener for each event name, which is enough here and lets the final size show
  // whether all were removed.
  const listeners = new Map<string, (notice?: unknown) => void>()
  const socket = {
    connected: true,
    on: (event: string, listener: () => void) => listeners.set(event, listener),
    off: (event: string) => listeners.delete(event),
    emit: vi.fn(),
  } as unknown as TransferSocket
  // Passing `undefined` selects the default timeout of 15 seconds, which the clock below just
  // reaches.
  const transfer = transferHostWithConfirmation(socket, 'm1', 'bob', 7, undefined, () => currentHost)
  // The listeners exist by now, because an async function runs synchronously up to its first
  // `await`.
  happen((event, notice) => listeners.get(event)?.(notice))
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await transfer).toEqual(expected)
  expect(listeners.size).toBe(0)
})

// The limit is written in the given locale, so 1200 becomes "1,200". A limit code without its
// number, or no reply, falls back to the text passed in.
it.each([
  [{ code: 'BREAKOUT_ROOM_LIMIT', limit: 1_200 }, 'You can create up to 1,200 breakout rooms.'],
  [{ code: 'BREAKOUT_ROOM_LIMIT' }, 'Try again.'],
  [{ code: 'BREAKOUT_UNAVAILABLE' }, 'Breakout rooms are not available for this room right now.'],
  [null, 'Try again.'],
])('words a breakout refusal %j', (reply, expected) => {
  expect(breakoutRefusalMessage(translate, reply, 'Try again.', 'en-US')).toBe(expected)
})
