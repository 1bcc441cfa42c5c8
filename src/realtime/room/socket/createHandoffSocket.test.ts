/*
 * Runs a handoff socket against real test servers and checks what its owner notices of a move.
 * Most tests enter a fleet of two, call handoff and then compare three things: what the listeners
 * heard, what each server received and which pages each still has open. Because the traffic is
 * asynchronous, results are polled with until. Where a test expects silence, it first waits for
 * something that must arrive, so that the silence means something.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { JoinPayload } from '@protocol/room/events'
import type { ChatRecord } from '@protocol/room/records'
import { createHandoffSocket } from './createHandoffSocket'
import type { SocketHandoff, HandoffSocket } from './HandoffSocket'
import { startTestRoomServer, type TestRoomServer, until } from './testing/startTestRoomServer'

const joinOf = (joinAttemptId: number) => ({ meetingId: 'demo', joinAttemptId }) as JoinPayload
const messageOf = (id: string) => ({ meetingId: 'demo', message: { id } as unknown as ChatRecord })

/**
 * The join goes out as attempt 2, and the move counts as ready when the server reports that join
 * as saved. Tests spread this object and replace single steps.
 */
const ordinaryMove: SocketHandoff = {
  join: (fresh) => void fresh.emit('meeting-state:join', joinOf(2)),
  ready: (event) => event === 'meeting-state:join-saved',
}

// Runs even after a failed test, so faked timeouts cannot stall the tests that follow.
afterEach(() => void vi.useRealTimers())

async function connected(socket: HandoffSocket): Promise<HandoffSocket> {
  // connect returns nothing to wait for, so the state is polled.
  socket.connect()
  await until(() => expect(socket.connected).toBe(true))
  return socket
}

/** A page that is connected to the first server of a fleet and moves to the second. */
async function enterFleet() {
  const [first, second] = [await startTestRoomServer(), await startTestRoomServer()]
  const replaced: (string | undefined)[] = []
  // The factory gets the id of the connection to be replaced. It is undefined for the very first
  // one, which opens on the first server; with an id the second server is used, also for later
  // moves.
  const socket = createHandoffSocket((replacedId) => {
    replaced.push(replacedId)
    return (replacedId ? second : first).open()
  })
  return { first, second, replaced, socket: await connected(socket) }
}

test('moves to another server: listeners come along, and the old connection closes', async () => {
  const { first, second, replaced, socket } = await enterFleet()
  const heard: string[] = []
  // A property set by the owner, to be found again after the move.
  const owned = Object.assign(socket, { roomJoinConfirmed: true })
  socket.on('meeting-state:chat-message-broadcast', ({ message }) => heard.push(String(message.id)))
  socket.on('handoff:promoted', () => heard.push('promoted'))
  socket.on('disconnect', () => heard.push('disconnect'))
  // Read before the move, because the new connection has an id of its own.
  const oldId = socket.id

  expect(await socket.handoff({ ...ordinaryMove, promote: () => heard.push('promote') })).toBe(true)
  await until(() => expect(first.pages()).toHaveLength(0))
  second.tell('meeting-state:chat-message-broadcast', messageOf('after'))
  // The exact list also shows that closing the old connection raises no "disconnect", and that
  // promote runs before the "handoff:promoted" listeners.
  await until(() => expect(heard).toEqual(['promote', 'promoted', 'after']))

  expect(replaced).toEqual([undefined, oldId])
  // The last thing the old server got is the notice that the move is finished.
  expect(first.received.at(-1)?.[0]).toBe('fleet:finish-move')
  expect(owned.roomJoinConfirmed).toBe(true)
  socket.emit('meeting-state:mic-state', { meetingId: 'demo', micMuted: true })
  await until(() => expect(second.received.at(-1)?.[0]).toBe('meeting-state:mic-state'))
})

test('delivers what both servers sent during a move once, and what only one sent as well', async () => {
  const { first, second, socket } = await enterFleet()
  // One listener throws on purpose below, so console.error is silenced.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  socket.on('meeting-state:chat-message-broadcast', ({ message }) => {
    // The id is noted before the throw, so 'fresh' is in the list, and 'last' after it shows that
    // a failing listener does not stop the delivery.
    heard.push(String(message.id))
    if (message.id === 'fresh') throw new Error('A listener that fails')
  })
  socket.on('halvo:pong', () => heard.push('pong'))

  const hasMoved = socket.handoff({
    join(fresh) {
      // The expected list has no 'pong', so an answer to this ping on the fresh connection must
      // not reach the listener.
      fresh.emit('halvo:ping', { t0: Date.now() })
      // 'both' comes from each server but is expected once. 'old' comes from the first alone, and
      // 'fresh', 'skipped' and 'last' from the second alone.
      first.tell('meeting-state:chat-message-broadcast', messageOf('both'))
      first.tell('meeting-state:chat-message-broadcast', messageOf('old'))
      second.tell('meeting-state:chat-message-broadcast', messageOf('both'))
      second.tell('meeting-state:chat-message-broadcast', messageOf('fresh'))
      second.tell('meeting-state:chat-message-broadcast', messageOf('skipped'))
      second.tell('meeting-state:chat-message-broadcast', messageOf('last'))
      // The old server's events arrive before the join is confirmed.
      setTimeout(() => fresh.emit('meeting-state:join', joinOf(2)), 100)
    },
    ready: ordinaryMove.ready,
    // Turns away 'skipped' and nothing else, which is why that id is missing from the expected
    // list.
    replay: (_event, first) =>
      (first as { message?: ChatRecord }).message?.id !== ('skipped' as unknown as ChatRecord['id']),
  })

  expect(await hasMoved).toBe(true)
  await until(() => expect(heard).toEqual(['both', 'old', 'fresh', 'last']))
  // The failing listener did not keep the old connection open.
  await until(() => expect(first.pages()).toHaveLength(0))
})

test('hears refusals of what went out before the move until the old connection closes', async () => {
  const { first, second, socket } = await enterFleet()
  const heard: string[] = []
  socket.on('meeting-state:chat-message-rejected', ({ messageId }) => heard.push(messageId))
  const [oldPage] = first.pages()
  // Takes away the old server's reaction to the finish notice, so the old connection still stands
  // after the move and can deliver a refusal.
  oldPage?.removeAllListeners('fleet:finish-move')

  await socket.handoff(ordinaryMove)
  first.tell('meeting-state:chat-message-rejected', { messageId: 'sent before', reason: 'late' })
  second.tell('meeting-state:chat-message-rejected', { messageId: 'sent after', reason: 'late' })
  // Sorted, because two connections guarantee no order between their events.
  await until(() => expect(heard.toSorted()).toEqual(['sent after', 'sent before']))

  // One call must close the lingering old connection as well as the current one.
  socket.disconnect()
  await until(() => expect([...first.pages(), ...second.pages()]).toHaveLength(0))
})

// Each row gives a name, the misbehavior and changes to the ordinary move. An empty join leaves
// the move waiting for its confirmation, so that the drain or the cut strikes in the middle of it.
test.each<[string, (second: TestRoomServer) => void, Partial<SocketHandoff>?]>([
  ['refuses the handshake', (second) => second.refuse('SERVER_FULL')],
  ['refuses the join', (second) => second.refuseJoins('room_finishing')],
  ['drains as well', (second) => second.tell('server:draining', {}), { join: () => {} }],
  ['breaks the link', (second) => second.cut(), { join: () => {} }],
  ['sends what the owner takes for a refusal', () => {}, { refused: (event) => /join-saved/.test(event) }],
  ['is ready when nobody wants to move any more', () => {}, { allowed: () => false }],
])('stays where it is when the other server %s', async (_what, misbehave, change) => {
  const { first, second, socket } = await enterFleet()
  const { id } = socket
  const isReached = vi.fn()
  // Refusals must be set up before the move begins. Rows with their own join misbehave later, once
  // the fresh page has reached the second server.
  if (!change?.join) misbehave(second)
  const hasMoved = socket.handoff({
    ...ordinaryMove,
    ...change,
    promote: isReached,
  })
  if (change?.join) {
    await until(() => expect(second.pages()).toHaveLength(1))
    misbehave(second)
  }

  // A failed move leaves no trace: promote never ran, the id is the same, the first server keeps
  // its page and the fresh one is closed.
  expect(await hasMoved).toBe(false)
  expect(isReached).not.toHaveBeenCalled()
  expect(socket.id).toBe(id)
  expect(first.pages()).toHaveLength(1)
  await until(() => expect(second.pages()).toHaveLength(0))
})

test('gives up on a server that never confirms the join', async () => {
  const { second, socket } = await enterFleet()
  // Faked only after the fleet is connected, and only the timeouts, so the 8 seconds pass at once
  // while the network traffic stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const hasMoved = socket.handoff({ ...ordinaryMove, join: () => {} })
  await until(() => expect(second.pages()).toHaveLength(1))
  await vi.advanceTimersByTimeAsync(8_000)
  expect(await hasMoved).toBe(false)
  expect(socket.connected).toBe(true)
})

test('moves one at a time, and only from a working connection', async () => {
  const { replaced, socket } = await enterFleet()
  // The second call comes while the first move is under way and gets false instead of waiting its
  // turn.
  const moves = await Promise.all([socket.handoff(ordinaryMove), socket.handoff(ordinaryMove)])
  expect(moves).toEqual([true, false])

  const cancelled = socket.handoff(ordinaryMove)
  socket.cancelHandoff()
  expect(await cancelled).toBe(false)
  expect(socket.connected).toBe(true)

  socket.disconnect()
  expect(await socket.handoff(ordinaryMove)).toBe(false)
  // One opening for the entry and one for the move that worked, so the other three calls together
  // opened just one more.
  expect(replaced).toHaveLength(3)
})

test('sends nothing from a broken connection ahead of the next join', async () => {
  const server = await startTestRoomServer()
  const socket = createHandoffSocket(() => server.open())
  // Added before connecting, so the join goes out as soon as the connection stands.
  socket.on('connect', () => socket.emit('meeting-state:join', joinOf(1)))
  const answer = vi.fn()
  // Emitted before there is a connection. If it were kept and sent later, the server would receive
  // it beside the join and the list below would differ.
  socket.emit('meeting-state:mic-state', { meetingId: 'demo', micMuted: true })
  socket
    .timeout(50)
    .emit('meeting-state:press-close', { meetingId: 'demo', id: '1', sessionId: null, issuedAt: 1 }, answer)

  await connected(socket)
  await until(() => expect(server.received).not.toHaveLength(0))
  expect(server.received.map(([event]) => event)).toEqual(['meeting-state:join'])
  // The timed message is dropped too, but its callback still learns of it through the time limit
  // of 50 ms.
  await until(() => expect(answer).toHaveBeenCalledWith(new Error('operation has timed out')))
})

test('forgets a listener wherever it listens', async () => {
  const { first, second, socket } = await enterFleet()
  const heard = vi.fn()
  const stillHeard = vi.fn()
  // Keeps the old connection open after the move, so that there are two places where the listener
  // has to be removed.
  first.pages()[0]?.removeAllListeners('fleet:finish-move')
  socket.on('meeting-state:action-denied', heard).on('meeting-state:action-denied', stillHeard)
  await socket.handoff(ordinaryMove)

  socket.off('meeting-state:action-denied', heard)
  first.tell('meeting-state:action-denied', {})
  second.tell('meeting-state:action-denied', {})
  // Two calls, one for each server, prove that both events arrived; only then does the silence of
  // the removed listener count.
  await until(() => expect(stillHeard).toHaveBeenCalledTimes(2))
  expect(heard).not.toHaveBeenCalled()
})
