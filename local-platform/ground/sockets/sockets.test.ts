/*
 * Drives real clients, some of them raw WebSockets, TCP lines or HTTP requests, against running
 * servers and checks who is refused, who is cut off and who is still served. Some tests use the
 * one full platform that starts before them all, others a small server from `openGuarded` with
 * only a few guards and adjustable limits. Clients made by the helpers go into `open` and are
 * disconnected after each test. Where a test waits for an event, it creates the promise before the
 * step that triggers the event, because an earlier event would be missed.
 */
import { createServer } from 'node:http'
import { type AddressInfo, connect as connectPlainly } from 'node:net'
import { Server } from 'socket.io'
import { io, type Socket } from 'socket.io-client'
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { MEDIA_NAMESPACE } from '@protocol/mediaSignaling'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { closeWhenUnread } from './closeWhenUnread'
import { guardEvents } from './guardEvents'
import { shareMemory } from './shareMemory'
import { takeTurns } from './takeTurns'

/**
 * Its log and its faults outlast a single test. Two tests order a fault for the same event, so
 * each orders it for one time and uses it up.
 */
let platform: TestPlatform
const open: Socket[] = []
beforeAll(async () => {
  platform = await startTestPlatform()
})
// `splice(0)` empties the list and returns its clients in one step, so the next test starts with
// none.
afterEach(() => open.splice(0).forEach((socket) => socket.disconnect()))
afterAll(() => platform.stop())

function connect(token?: string): Socket {
  // Without `forceNew`, clients of the same address could share one connection, and a test
  // couldn't end them separately. Without reconnection, a client that was put out stays out, so
  // `connected` can be checked afterwards.
  const socket = io(platform.origin, { auth: token ? { token } : {}, forceNew: true, reconnection: false })
  open.push(socket)
  return socket
}

/**
 * Resolves with the first argument of the next such event. What came before the call is lost, and
 * the promise would then wait until the test times out.
 */
const once = (socket: Socket, event: string) =>
  // oxlint-disable-next-line typescript/no-explicit-any
  new Promise<any>((resolve) => socket.once(event, resolve))

it('disconnects exactly the sockets of a sign-in that ends', async () => {
  const [leaving, staying] = [await platform.signIn(), await platform.signIn()]
  const sockets = [connect(leaving), connect(staying), connect()]
  await Promise.all(sockets.map((socket) => once(socket, 'connect')))
  const told = once(sockets[0]!, 'meeting-state:force-disconnect')
  const closed = once(sockets[0]!, 'disconnect')
  await platform.call('POST', '/api/auth/logout', { token: leaving })
  expect(await told).toMatchObject({ reason: 'signed_out', userId: expect.any(String) })
  await closed
  // The other sign-in and the guest stay, because only the socket group of the ended sign-in is
  // disconnected.
  expect(sockets.map((socket) => socket.connected)).toEqual([false, true, true])

  // The platform still knows the ended token through `findAny`, so the code differs from the one
  // for a token that was never valid.
  const refusal = await once(connect(leaving), 'connect_error')
  expect(refusal.data).toEqual({ code: 'SOCKET_SESSION_REVOKED' })
})

it('refuses a socket event as a test asked, and accepts the next one', async () => {
  const event = 'meeting-state:chat-message'
  await platform.call('POST', '/local/faults', { body: { on: event, code: 'throttled', times: 1 } })
  const socket = connect()
  await once(socket, 'connect')
  expect(await socket.emitWithAck(event, { message: 'Hi' })).toMatchObject({ ok: false, code: 'throttled' })
  // The fault is used up, so this event reaches its listener, which refuses it because the socket
  // has joined no room.
  expect(await socket.emitWithAck(event, {})).toMatchObject({ code: 'not_joined' })
  const log = await platform.call('GET', '/local/log')
  // Events are logged before a fault strikes, so the refused one is there too. Its callback is
  // missing from `content`, because functions are filtered out.
  expect(log.body).toContainEqual(expect.objectContaining({ on: event, content: [{ message: 'Hi' }] }))
})

it('survives connections that send what no page sends', async () => {
  // Turning this object into a string throws a TypeError, since neither of the two properties can
  // be called.
  const strange = { toString: 1, valueOf: 1 }
  const options = { forceNew: true, reconnection: false }
  const refused = io(platform.origin, { ...options, auth: { token: strange } })
  const media = io(platform.origin + MEDIA_NAMESPACE, options)
  open.push(refused, media)
  expect((await once(refused, 'connect_error')).data).toEqual({ code: 'INVALID_SOCKET_SESSION' })
  // The data of a connection stays in memory as long as the connection.
  const heavy = io(platform.origin + MEDIA_NAMESPACE, { ...options, auth: { more: 'x'.repeat(20_000) } })
  open.push(heavy)
  // The 20,000 characters exceed `LARGEST_AUTH`, which is 10,000. This refusal carries the same
  // code as an unusable token.
  expect((await once(heavy, 'connect_error')).data).toEqual({ code: 'INVALID_SOCKET_SESSION' })
  expect(await media.emitWithAck('join', {})).toMatchObject({ ok: false })

  for (const flood of [connect(), media]) {
    // `media` has connected long ago, and waiting for a second "connect" would never end.
    if (!flood.connected) await once(flood, 'connect')
    const told = once(flood, 'meeting-state:force-disconnect')
    // More than the 3,000 events that one socket may send in ten seconds. No listener is needed,
    // because events are counted before they are handed on.
    for (let sent = 0; sent < 4_000; sent += 1) flood.emit('any event', strange)
    expect(await told).toEqual({ reason: 'rate_limited' })
  }
  expect((await platform.call('GET', '/health')).status).toBe(200)
})

// An error that nothing catches would end the process and fail this run.
it('survives strangers who send an empty packet, or hang up after asking for an unknown protocol', async () => {
  const { host, port, hostname } = new URL(platform.origin)
  const line = new WebSocket(`ws://${host}/socket.io/?EIO=4&transport=websocket`)
  await new Promise((opened) => line.once('open', opened))
  // The digit is the type of a message, and nothing follows it.
  line.send('4')
  await new Promise((closed) => line.once('close', closed))
  const stranger = connectPlainly(Number(port), hostname)
  await new Promise((sent) =>
    stranger.write(`GET / HTTP/1.1\r\nHost: ${host}\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n`, sent),
  )
  // Far less than `destroyUpgradeTimeout`, so the platform still holds the unanswered upgrade when
  // the line breaks.
  await new Promise((heard) => setTimeout(heard, 50))
  // Sends a reset instead of an orderly end, which the other side sees as an error on its socket.
  stranger.resetAndDestroy()
  await new Promise((hungUp) => setTimeout(hungUp, 50))
  expect((await platform.call('GET', '/health')).status).toBe(200)
})

/** A connection by requests alone, as somebody could write it. */
async function openByRequests() {
  const address = `${platform.origin}/socket.io/?EIO=4&transport=polling`
  // The first character is the packet type, and the rest is JSON with the id that later requests
  // must name.
  const { sid } = JSON.parse((await (await fetch(address)).text()).slice(1))
  return (packets: string[]) =>
    fetch(`${address}&sid=${sid}`, { method: 'POST', body: packets.join('\u001E') })
}

it('serves others while strangers send as many packets as fit into one message', async () => {
  const line = new WebSocket(`${platform.origin.replace('http', 'ws')}/socket.io/?EIO=4&transport=websocket`)
  await new Promise((opened) => line.once('open', opened))
  const send = await openByRequests()
  // The payload below has 1,000,000 digits and 999,999 separators, about 2 MB. That is under the
  // size limit of 4 MB, so only the count of packets can stop it.
  const startedAt = performance.now()
  // Reading all of it would keep the platform busy for ten seconds or more.
  await send(Array<string>(1_000_000).fill('4'))
  const isClosed = new Promise((closed) => line.once('close', closed))
  // Each one asks to open a socket. The eleventh is over `MAX_OPENED` and closes the connection.
  for (let sent = 0; sent < 10_000; sent += 1) line.send('40')
  await isClosed
  expect((await platform.call('GET', '/health')).status).toBe(200)
  expect(performance.now() - startedAt).toBeLessThan(5_000)
})

it('keeps no large parts of an event that may never be complete', async () => {
  const line = new WebSocket(`${platform.origin.replace('http', 'ws')}/socket.io/?EIO=4&transport=websocket`)
  await new Promise((opened) => line.once('open', opened))
  const isClosed = new Promise((closed) => line.once('close', closed))
  line.send('40')
  // Announces an event with two binary parts. Only the first is sent, so the event stays
  // incomplete.
  line.send('452-["sounds",{"_placeholder":true,"num":0},{"_placeholder":true,"num":1}]')
  line.send(Buffer.alloc(1_000_000))
  await isClosed
})

it('reads nothing that comes after what ends a connection', async () => {
  const send = await openByRequests()
  await send(['40'])
  // All three arrive in one request. The empty packet in the middle ends the connection, while the
  // event ahead of it is still logged.
  await send(['42["before"]', '4', '42["behind"]'])
  const { body } = await platform.call('GET', '/local/log')
  const events = body.map(({ on }: { on: string }) => on)
  expect(events).toContain('before')
  expect(events).not.toContain('behind')
})

/** A server of its own, whose connections get these listeners. */
async function openGuarded(
  listeners: Record<string, (answer: (value: unknown) => void) => unknown>,
  mostUnread?: number,
  mostOfAll?: number,
) {
  const server = createServer().listen(0, '127.0.0.1')
  const sockets = new Server(server)
  onTestFinished(() => sockets.close())
  guardEvents(sockets.of('/'), { lasting: (work) => work() })
  // If a limit is left out, `undefined` selects the default of the guard itself.
  const memory = shareMemory(mostOfAll)
  sockets.engine.on('connection', (connection) => {
    memory.enter(connection)
    takeTurns(connection, memory)
    closeWhenUnread(connection, memory, mostUnread)
  })
  sockets.on('connection', (socket) => {
    for (const [event, listener] of Object.entries(listeners)) socket.on(event, listener)
  })
  // No `await` may come before this, or the server could be listening already and the event would
  // be missed.
  await new Promise((listening) => server.once('listening', listening))
  // Memory is shared out by remote address, so clients with different local addresses count as
  // different people.
  return (transports = ['websocket'], localAddress = '127.0.0.1') => {
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    // The client hands `localAddress` on to its WebSocket, but its types don't know it.
    const options = { forceNew: true, reconnection: false, transports, localAddress }
    const client = io(address, options)
    open.push(client)
    return client
  }
}

it('answers for a listener that throws or fails later, and continues', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const enter = await openGuarded({
    throws: () => JSON.parse('{'),
    rejects: () => Promise.reject(new Error('Later')),
  })
  const client = enter()
  for (const event of ['throws', 'rejects'])
    expect(await client.emitWithAck(event)).toMatchObject({ reason: 'failed' })
})

it.each(['websocket', 'polling'])(
  'serves others while a connection by %s has much to do',
  async (transport) => {
    const done: string[] = []
    const enter = await openGuarded({
      work: () => {
        // Blocks the whole process for 5 ms, so 300 of these take at least 1.5 seconds.
        const until = performance.now() + 5
        while (performance.now() < until);
        done.push('work')
      },
      ask: (answer) => {
        done.push('ask')
        answer(true)
      },
    })
    const [busy, other] = [enter([transport]), enter()]
    await Promise.all([once(busy, 'connect'), once(other, 'connect')])
    for (let sent = 0; sent < 300; sent += 1) busy.emit('work')
    await vi.waitFor(() => expect(done).toContain('work'))
    await other.emitWithAck('ask')
    // In plain order of arrival, "ask" would come after nearly all 300. It must overtake at least
    // 100 of them.
    expect(done.indexOf('ask')).toBeLessThan(200)
    await vi.waitFor(() => expect(done).toHaveLength(301), 20_000)
  },
)

it('serves others while many connections send large messages, which take long to read', async () => {
  const enter = await openGuarded({ ask: (answer) => answer(true) })
  const other = enter()
  const crowd = Array.from({ length: 60 }, () => enter(['websocket'], '127.0.0.2'))
  await Promise.all([other, ...crowd].map((client) => once(client, 'connect')))
  let read = 0
  for (const client of crowd) {
    client.on('meeting-state:action-denied', () => (read += 1))
    const { ws } = client.io.engine.transport as unknown as { ws: WebSocket }
    // Goes past the client's own encoder. The text has about 900,000 characters, just under the
    // library's default limit of one million, and yields 300,000 objects. It has no callback, so
    // the refusal comes as an event, which `read` counts.
    ws.send(`42["work",[${'{},'.repeat(300_000)}1]]`)
  }
  // Looks every millisecond, so that the question goes out while most of the 60 messages still
  // wait.
  await vi.waitFor(() => expect(read).toBeGreaterThan(0), { timeout: 10_000, interval: 1 })
  await other.emitWithAck('ask')
  expect(read).toBeLessThan(40)
})

/** The page reads nothing from now on. */
function stopReading({ io: { engine } }: Socket): WebSocket {
  const { ws } = engine.transport as unknown as { ws: WebSocket }
  // A paused line can't finish an orderly close, so it is ended by force.
  onTestFinished(() => ws.terminate())
  ws.pause()
  return ws
}

it.each([
  ['texts', 'x'.repeat(400_000)],
  ['sounds', new ArrayBuffer(400_000)],
])('stops storing %s for a page that reads none', async (_, longAnswer) => {
  let given = 0
  let putOut = () => {}
  const isPutOut = new Promise<void>((resolve) => {
    putOut = resolve
  })
  const enter = await openGuarded(
    {
      ask: (answer) => {
        given += 1
        answer(longAnswer)
      },
      disconnect: putOut,
    },
    1_000_000,
  )
  const client = enter()
  await once(client, 'connect')
  stopReading(client)
  // The callback makes the server answer. Three answers of 400,000 exceed the limit of 1,000,000,
  // but network buffers may take some first, so the check below allows for more than three.
  for (let sent = 0; sent < 400; sent += 1) client.emit('ask', () => {})
  await isPutOut
  expect(given).toBeLessThan(200)
})

it('cuts off those who fill the memory with many pages that read nothing, and nobody else', async () => {
  const longAnswer = 'x'.repeat(2_000_000)
  let closed = 0
  const enter = await openGuarded(
    { ask: (answer) => answer(longAnswer), disconnect: () => (closed += 1) },
    Infinity,
    40_000_000,
  )
  const ask = async (address: string, count: number) => {
    const client = enter(['websocket'], address)
    await once(client, 'connect')
    const line = stopReading(client)
    let answered = 0
    for (let sent = 0; sent < count; sent += 1) client.emit('ask', () => (answered += 1))
    // A function, because the number changes after this returns.
    return { line, countAnswers: () => answered }
  }
  // Somebody with a poor connection waits for more than each of the many pages.
  const honest = await ask('127.0.0.1', 5)
  // These 80 answers need 160 million characters, four times the shared limit. Each page waits for
  // 8 million and the honest one for 10, so ending the fullest connection first would hit the
  // wrong one.
  for (let count = 0; count < 20; count += 1) await ask('127.0.0.2', 4)
  await vi.waitFor(() => expect(closed).toBeGreaterThan(5), 20_000)
  honest.line.resume()
  await vi.waitFor(() => expect(honest.countAnswers()).toBe(5), 5_000)
})

it('can delay the answer to an event that it has carried out at once', async () => {
  const event = 'meeting-state:chat-message'
  await platform.call('POST', '/local/faults', { body: { on: event, answerLateMs: 300, times: 1 } })
  const socket = connect()
  await once(socket, 'connect')
  // The answer comes after 300 ms, so waiting for 100 must fail.
  await expect(socket.timeout(100).emitWithAck(event, {})).rejects.toThrow()
  expect(await socket.timeout(5_000).emitWithAck(event, {})).toMatchObject({ code: 'not_joined' })
})
