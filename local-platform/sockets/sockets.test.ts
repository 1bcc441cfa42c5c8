/*
 * Checks with real connections to a test platform that signing out ends the sockets of that
 * sign-in and leaves others alone. Sockets are made through connect, which notes them in `open` so
 * that they are closed after the test.
 */
import { io, type Socket } from 'socket.io-client'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../testing'

let platform: TestPlatform
const open: Socket[] = []
beforeAll(async () => {
  platform = await startTestPlatform()
})
afterEach(() => open.splice(0).forEach((socket) => socket.disconnect()))
afterAll(() => platform.stop())

function connect(token?: string): Socket {
  // Without forceNew, sockets to one origin could share a connection. Reconnecting would blur the
  // final check of who is still connected.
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
  // Both listeners must be in place before the logout, or the events could pass unheard and the
  // test would hang.
  const told = once(sockets[0]!, 'meeting-state:force-disconnect')
  const closed = once(sockets[0]!, 'disconnect')
  await platform.call('POST', '/api/auth/logout', { token: leaving })
  expect(await told).toMatchObject({ reason: 'signed_out', userId: expect.any(String) })
  await closed
  expect(sockets.map((socket) => socket.connected)).toEqual([false, true, true])

  const refusal = await once(connect(leaving), 'connect_error')
  expect(refusal.data).toEqual({ code: 'SOCKET_SESSION_REVOKED' })
})
