import type { IncomingMessage, Server } from 'node:http'
import type { Socket } from 'node:net'
import { placeOf } from '../effort'

/** Of all who are sending something now: a hundred of the largest messages that there are. */
const MOST_BYTES = 400_000_000
const LOOK_EACH_MS = 1_000

/** The socket library notes there what a connection has become. */
type Upgraded = IncomingMessage & { websocket?: { on: (event: 'message', listener: () => void) => void } }

/**
 * A request or a message stays in memory until its last byte is there, and nobody has to send that one. When all of them
 * take too much, those give way who send the most from one address.
 */
export function limitUnfinished(server: Server, most = MOST_BYTES) {
  /** How many bytes a connection had brought when what it sends now began. */
  const beginnings = new Map<Socket, number>()
  const upgraded = new Map<Socket, Upgraded>()
  const begin = (connection: Socket) => beginnings.set(connection, connection.bytesRead)
  const sizeOf = (connection: Socket) => connection.bytesRead - (beginnings.get(connection) ?? 0)

  server.on('connection', (connection: Socket) =>
    connection.once('close', () => [beginnings, upgraded].forEach((all) => all.delete(connection))),
  )
  server.on('request', (request: IncomingMessage) => {
    // A file goes to the disk as it comes.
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
    const places = new Map<string, Socket[]>()
    for (const connection of beginnings.keys()) {
      const place = placeOf(connection.remoteAddress ?? '')
      places.set(place, [...(places.get(place) ?? []), connection])
    }
    const weigh = (connections: Socket[]) => connections.reduce((sum, one) => sum + sizeOf(one), 0)
    const [largest = []] = [...places.values()].toSorted((one, other) => weigh(other) - weigh(one))
    for (const connection of largest.toSorted((one, other) => sizeOf(other) - sizeOf(one))) {
      if (excess <= 0) return
      excess -= sizeOf(connection)
      connection.destroy()
    }
  }
  const timer = setInterval(look, LOOK_EACH_MS).unref()
  server.once('close', () => clearInterval(timer))
}
