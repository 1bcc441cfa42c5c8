/*
 * Runs the retry against a test server that refuses handshakes or closes connections, through a
 * socket from `createHandoffSocket`. The first test covers a refused token, the second covers
 * refusals that keep the token, closings by the server and the owner's stop.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createHandoffSocket } from './createHandoffSocket'
import { createSocketAuthSource } from './createSocketAuthSource'
import { installHandshakeRetry } from './installHandshakeRetry'
import { startTestRoomServer, until } from './testing/startTestRoomServer'

afterEach(() => void vi.useRealTimers())

async function enter(...refusals: string[]) {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const server = await startTestRoomServer()
  server.refuse(...refusals)
  const authSource = createSocketAuthSource(() => 'session')
  const socket = createHandoffSocket(() => server.open(authSource))
  // Read anew through the callbacks below at each retry, so a test can change it while the socket
  // is running.
  const owner = { isStopped: false, closedDelayMs: 1_000, onRejected: vi.fn() }
  installHandshakeRetry(socket, {
    label: 'Test',
    shouldRetry: () => !owner.isStopped,
    authSource,
    closedDelayMs: () => owner.closedDelayMs,
    onRejected: owner.onRejected,
  })
  socket.connect()
  return { server, socket, owner }
}

test('comes back as a guest at once when the server refuses the session', async () => {
  const { server, socket, owner } = await enter('SOCKET_AUTH_UNAVAILABLE')
  await until(() => expect(socket.connected).toBe(true))
  expect(server.handshakes).toEqual([{ token: 'session' }, {}])
  expect(owner.onRejected).toHaveBeenCalledExactlyOnceWith({
    code: 'SOCKET_AUTH_UNAVAILABLE',
    kind: 'credential',
    credentialDropped: true,
    delayMs: 250,
  })
})

test('comes back after other refusals and after the server closed the connection, until its owner stops', async () => {
  // Retry delays run by the test's clock, while other timer functions stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { server, socket, owner } = await enter('SERVER_FULL', 'SERVER_FULL')
  const waitUntil = (isConnected: boolean) => until(() => expect(socket.connected).toBe(isConnected))
  const closeByServer = async () => {
    server.pages()[0]?.disconnect()
    await waitUntil(false)
  }
  for (const [refusals, delayMs] of [1_000, 2_000].entries()) {
    // The retry timer is already set when `onRejected` is called; moving the clock earlier would
    // miss it.
    await until(() => expect(owner.onRejected).toHaveBeenCalledTimes(refusals + 1))
    await vi.advanceTimersByTimeAsync(delayMs)
  }
  await waitUntil(true)
  expect(server.handshakes).toEqual(Array(3).fill({ token: 'session' }))

  for (const delayMs of [1_000, 2_500]) {
    owner.closedDelayMs = delayMs
    await closeByServer()
    await vi.advanceTimersByTimeAsync(delayMs - 100)
    expect(socket.active).toBe(false)
    await vi.advanceTimersByTimeAsync(100)
    await waitUntil(true)
  }

  await closeByServer()
  // The timer for the next try is already running; `shouldRetry` is asked again when it fires and
  // holds the connect back.
  owner.isStopped = true
  await vi.advanceTimersByTimeAsync(60_000)
  expect(socket.active).toBe(false)
  // Three from the start and two after the first two closings; the last closing adds none.
  expect(server.handshakes).toHaveLength(5)
})
