import { Server, type Socket } from 'socket.io'
import { io } from 'socket.io-client'
import { onTestFinished, vi } from 'vitest'
import type { ClientToServerEvents, ServerToClientEvents } from '@protocol/room/events'
import type { SocketAuthSource } from '../createSocketAuthSource'
import type { SocketConnection } from '../HandoffSocket'
import { socketHandshakeOptions } from '../handshake'

type ServerSide = Socket<ClientToServerEvents, ServerToClientEvents>

export interface TestRoomServer {
  /** Everything that pages sent, in order: event, then values. */
  readonly received: (readonly [event: string, ...values: unknown[]])[]
  /** The credentials of each handshake, refused ones too. */
  readonly handshakes: Record<string, unknown>[]
  /** Pages connected now. */
  readonly pages: () => ServerSide[]
  readonly open: (authSource?: SocketAuthSource) => SocketConnection
  readonly tell: Server<ClientToServerEvents, ServerToClientEvents>['emit']
  /** Refuses the next handshakes, one for each code. */
  readonly refuse: (...codes: string[]) => void
  /** Answers joins with a refusal. */
  readonly refuseJoins: (reason: string) => void
  /** Breaks the connection of every page, as a network does. */
  readonly cut: () => void
  /** Puts the clock ahead and makes answers to pings slow. */
  readonly setClock: (clock: { aheadMs?: number; delayMs?: number }) => void
}

/** Waits until a check holds: real connections take their time on a busy machine. */
export const until = <Value>(check: () => Value): Promise<Value> =>
  vi.waitFor(check, { timeout: 20_000, interval: 5 })

/**
 * For tests: a room server of its own in this process, with the behavior that connections rely on. It ends with the
 * test. Two of them are a fleet.
 */
export async function startTestRoomServer(): Promise<TestRoomServer> {
  const server = new Server<ClientToServerEvents, ServerToClientEvents>()
  const received: [string, ...unknown[]][] = []
  const handshakes: Record<string, unknown>[] = []
  const refusals: string[] = []
  let joinRefusal = ''
  let clock = { aheadMs: 0, delayMs: 0 }

  server.use((socket, next) => {
    handshakes.push(socket.handshake.auth)
    const code = refusals.shift()
    next(code === undefined ? undefined : Object.assign(new Error('Refused'), { data: { code } }))
  })
  server.on('connection', (socket) => {
    socket.onAny((event: string, ...values) => received.push([event, ...values]))
    socket.on('halvo:ping', ({ t0 }) => {
      const answer = () =>
        socket.emit('halvo:pong', { t0, tServer: Date.now() + clock.aheadMs, fleetHandoff: 2 })
      setTimeout(answer, clock.delayMs)
    })
    socket.on('meeting-state:join', ({ joinAttemptId }) => {
      if (joinRefusal) socket.emit('meeting-state:admission-required', { reason: joinRefusal, joinAttemptId })
      else socket.emit('meeting-state:join-saved', { joinAttemptId })
    })
    socket.on('fleet:finish-move', (...values: unknown[]) => (values.at(-1) as () => void)())
  })
  server.listen(0)
  const port = await until(() => {
    const address = server.httpServer.address()
    if (typeof address !== 'object' || !address) throw new Error('The test server does not listen yet')
    return address.port
  })

  const opened: SocketConnection[] = []
  onTestFinished(async () => {
    for (const connection of opened) connection.disconnect()
    await server.close()
  })
  return {
    received,
    handshakes,
    pages: () => [...server.sockets.sockets.values()],
    open(authSource) {
      const options = { ...socketHandshakeOptions(authSource), autoConnect: false, forceNew: true }
      const connection = io(`http://127.0.0.1:${port}`, options) as SocketConnection
      opened.push(connection)
      return connection
    },
    tell: (event, ...values) => server.emit(event, ...values),
    refuse: (...codes) => void refusals.push(...codes),
    refuseJoins: (reason) => void (joinRefusal = reason),
    cut: () => server.sockets.sockets.forEach((socket) => socket.conn.close()),
    setClock: (change) => void (clock = { ...clock, ...change }),
  }
}
