import type { IncomingMessage, Server } from 'node:http'
import type { Socket } from 'node:net'
import { networkOf } from '../effort'

/** The limit for all unfinished messages together, enough for a hundred of the largest ones. */
const MAX_BYTES = 400_000_000
const LOOK_EACH_MS = 1_000

/** The socket library sets `websocket` here when the connection becomes one. */
type Upgraded = IncomingMessage & { websocket?: { on: (event: 'message', listener: () => void) => void } }

/**
 * A message stays in memory until its last byte has arrived, and a sender may never send that. If
 * all unfinished messages need too much memory, connections are closed at the address that sends
 * the most.
 */
export function limitUnfinished(server: Server, most = MAX_BYTES) {
  /** The bytes that a connection had received before its current message. */
  const beginnings = new Map<Socket, number>()
  const upgraded = new Map<Socket, Upgraded>()
  const begin = (connection: Socket) => beginnings.set(connection, connection.bytesRead)
  const sizeOf = (connection: Socket) => connection.bytesRead - (beginnings.get(connection) ?? 0)

  server.on('connection', (connection: Socket) =>
    connection.once('close', () => [beginnings, upgraded].forEach((all) => all.delete(connection))),
  )
  server.on('request', (request: IncomingMessage) => {
    // Uploaded files are written to the disk directly, so they need no memory.
    if (request.headers['content-type']?.startsWith('multipart/')) return
    begin(request.socket)
    request.once('close', () => beginnings.delete(request.socket))
  })
  server.on('upgrade', (request: Upgraded, connection: Socket) => {
    begin(connection)
    upgraded.set(connection, request)
  })

  const look = () => {
    for (const [connection, { websocket }] of upgraded) {
      if (!websocket) continue
      upgraded.delete(connection)
      websocket.on('message', () => begin(connection))
    }
    let excess = [...beginnings.keys()].reduce((sum, connection) => sum + sizeOf(connection), -most)
    if (excess <= 0) return
    const networks = new Map<string, Socket[]>()
    for (const connection of beginnings.keys()) {
      const network = networkOf(connection.remoteAddress ?? '')
      networks.set(network, [...(networks.get(network) ?? []), connection])
    }
    const weigh = (connections: Socket[]) => connections.reduce((sum, one) => sum + sizeOf(one), 0)
    const [largest = []] = [...networks.values()].toSorted((one, other) => weigh(other) - weigh(one))
    for (const connection of largest.toSorted((one, other) => sizeOf(other) - sizeOf(one))) {
      if (excess <= 0) return
      excess -= sizeOf(connection)
      connection.destroy()
    }
  }
  const timer = setInterval(look, LOOK_EACH_MS).unref()
  server.once('close', () => clearInterval(timer))
}
