import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from 'socket.io'
import { MEDIA_NAMESPACE } from '@protocol/mediaSignalling'
import { io, type Socket } from 'socket.io-client'
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { guardEvents } from './guardEvents'

let platform: TestPlatform
const open: Socket[] = []
beforeAll(async () => {
  platform = await startTestPlatform()
})
afterEach(() => open.splice(0).forEach((socket) => socket.disconnect()))
afterAll(() => platform.stop())

function connect(token?: string): Socket {
  const socket = io(platform.origin, { auth: token ? { token } : {}, forceNew: true, reconnection: false })
  open.push(socket)
  return socket
}

const once = (socket: Socket, event: string) =>
  // oxlint-disable-next-line typescript/no-explicit-any
  new Promise<any>((resolve) => socket.once(event, resolve))

it('puts out exactly the sockets of a sign-in that ends', async () => {
  const [leaving, staying] = [await platform.signIn(), await platform.signIn()]
  const sockets = [connect(leaving), connect(staying), connect()]
  await Promise.all(sockets.map((socket) => once(socket, 'connect')))
  const told = once(sockets[0]!, 'meeting-state:force-disconnect')
  const closed = once(sockets[0]!, 'disconnect')
  await platform.call('POST', '/api/auth/logout', { token: leaving })
  expect(await told).toMatchObject({ reason: 'signed_out', userId: expect.any(String) })
  await closed
  expect(sockets.map((socket) => socket.connected)).toEqual([false, true, true])

  const refusal = await once(connect(leaving), 'connect_error')
  expect(refusal.data).toEqual({ code: 'SOCKET_SESSION_REVOKED' })
})

it('refuses a socket event as a test asked, and the next one no more', async () => {
  const event = 'meeting-state:chat-message'
  await platform.call('POST', '/local/faults', { body: { on: event, code: 'throttled', times: 1 } })
  const socket = connect()
  await once(socket, 'connect')
  expect(await socket.emitWithAck(event, { message: 'Hi' })).toMatchObject({ ok: false, code: 'throttled' })
  expect(await socket.emitWithAck(event, {})).toMatchObject({ code: 'not_joined' })
  const log = await platform.call('GET', '/local/log')
  expect(log.body).toContainEqual(expect.objectContaining({ on: event, content: [{ message: 'Hi' }] }))
})

it('outlives connections that send what no page does', async () => {
  const strange = { toString: 1, valueOf: 1 }
  const options = { forceNew: true, reconnection: false }
  const refused = io(platform.origin, { ...options, auth: { token: strange } })
  const media = io(platform.origin + MEDIA_NAMESPACE, options)
  open.push(refused, media)
  expect((await once(refused, 'connect_error')).data).toEqual({ code: 'INVALID_SOCKET_SESSION' })
  expect(await media.emitWithAck('join', {})).toMatchObject({ ok: false })

  const flood = connect()
  await once(flood, 'connect')
  const told = once(flood, 'meeting-state:force-disconnect')
  for (let sent = 0; sent < 4_000; sent += 1) flood.emit('meeting-state:chat-message', strange)
  expect(await told).toEqual({ reason: 'rate_limited' })
  expect((await platform.call('GET', '/health')).status).toBe(200)
})

it('answers for a listener that throws or fails later, and goes on', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = createServer().listen(0, '127.0.0.1')
  const sockets = new Server(server)
  onTestFinished(() => sockets.close())
  guardEvents(sockets.of('/'), { lasting: (work) => work() })
  sockets.on('connection', (socket) => {
    socket.on('throws', () => JSON.parse('{'))
    socket.on('rejects', () => Promise.reject(new Error('Later')))
  })
  await new Promise((listening) => server.once('listening', listening))
  const client = io(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, { reconnection: false })
  open.push(client)
  for (const event of ['throws', 'rejects'])
    expect(await client.emitWithAck(event)).toMatchObject({ reason: 'failed' })
})

it('can answer late what it has done at once', async () => {
  const event = 'meeting-state:chat-message'
  await platform.call('POST', '/local/faults', { body: { on: event, answerLateMs: 300, times: 1 } })
  const socket = connect()
  await once(socket, 'connect')
  await expect(socket.timeout(100).emitWithAck(event, {})).rejects.toThrow()
  expect(await socket.timeout(5_000).emitWithAck(event, {})).toMatchObject({ code: 'not_joined' })
})
