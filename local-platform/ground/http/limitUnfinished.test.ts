/*
 * Runs `limitUnfinished` with a limit of 6 MB on a real server that takes both requests and socket
 * connections. The tests use different loopback addresses to play different people, fill the
 * server's memory with unfinished uploads, events or unread answers, and check whose connections
 * are closed. Each client connection puts its own cleanup into `open`, which is emptied after each
 * test.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { Server } from 'socket.io'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { limitUnfinished, noteShared } from './limitUnfinished'

const server = createServer((request, response) => {
  if (request.url === '/shared') noteShared(response)
  request.resume().on('end', () => response.end(request.method === 'GET' ? 'x'.repeat(1_000_000) : 'done'))
})
/**
 * An event of 3 MB must fit here, or the socket library itself would close the connection and the
 * limit wouldn't be tested.
 */
const sockets = new Server(server, { maxHttpBufferSize: 10_000_000 })
const open: (() => void)[] = []
let port = 0

beforeEach(async () => {
  limitUnfinished(server, 6_000_000)
  await new Promise<void>((ready) => server.listen(0, '0.0.0.0', ready))
  ;({ port } = server.address() as AddressInfo)
})
afterEach(async () => {
  // The clients go first, because the server finishes closing only when its connections have
  // ended.
  for (const close of open.splice(0)) close()
  await sockets.close()
})

/** Begins a request, and sends half a megabyte less than it says. */
function sendPart(localAddress: string, megabytes: number): Socket {
  const line = connect({ port, host: '127.0.0.1', localAddress })
  open.push(() => line.destroy())
  // A connection that the server cuts may report an error, which would be thrown if nobody
  // listened.
  line.on('error', () => {})
  line.write(`POST / HTTP/1.1\r\nHost: x\r\nContent-Length: ${megabytes * 1_000_000 + 500_000}\r\n\r\n`)
  line.write(Buffer.alloc(megabytes * 1_000_000))
  return line
}

/** Opens a connection for events, and sends a part of one that never ends. */
async function sendPartOfEvent(localAddress: string, megabytes: number) {
  const line = new WebSocket(`ws://127.0.0.1:${port}/socket.io/?EIO=4&transport=websocket`, { localAddress })
  open.push(() => line.terminate())
  line.on('error', () => {})
  await once(line, 'open')
  // Without `fin` the message stays incomplete, so the server sees no `message` event and keeps
  // counting its bytes.
  line.send('x'.repeat(megabytes * 1_000_000), { fin: false })
  return line
}

it('closes the connections of people who fill the memory with unfinished requests, and of nobody else', async () => {
  const honest = [sendPart('127.0.0.1', 1), await sendPartOfEvent('127.0.0.1', 1)]
  const closed: unknown[] = []
  for (const line of honest) line.on('close', () => closed.push(line))
  const untilClosed = (line: Socket | WebSocket) =>
    new Promise<void>((resolve) => line.once('close', () => resolve()))
  // Three parts of 3 MB and the honest 2 MB make 11 MB. Two of the three already exceed the limit,
  // so one closed connection is enough to go on.
  await Promise.race([
    untilClosed(sendPart('127.0.0.2', 3)),
    untilClosed(sendPart('127.0.0.2', 3)),
    sendPartOfEvent('127.0.0.2', 3).then(untilClosed),
  ])
  expect(closed).toEqual([])
  // The missing half megabyte completes the honest request, which must still be answered.
  const [request] = honest
  ;(request as Socket).write(Buffer.alloc(500_000))
  const [answer] = await once(request as Socket, 'data')
  expect(String(answer)).toContain('200 OK')
})

it('closes the connections of people who fill the memory with answers that they never read', async () => {
  const ask = (localAddress: string, path: string, requests: number) => {
    // A paused connection reads nothing, so its answers pile up on the server.
    const line = connect({ port, host: '127.0.0.1', localAddress }).pause()
    open.push(() => line.destroy())
    line.on('error', () => {})
    line.write(`GET ${path} HTTP/1.1\r\nHost: x\r\n\r\n`.repeat(requests))
    return line
  }
  const closed = new Promise((resolve) =>
    server.on('connection', (line: Socket) => line.once('close', () => resolve(line.remoteAddress))),
  )
  ask('127.0.0.1', '/own', 2)
  // These 40 MB are more than the 30 MB below. If shared answers counted, this address would be
  // closed first.
  ask('127.0.0.3', '/shared', 40)
  ask('127.0.0.2', '/own', 30)
  expect(await closed).toBe('127.0.0.2')
})
