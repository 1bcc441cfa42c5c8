import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { largestFirst } from '../largestFirst'

/** The limit for all unfinished messages together: a thousand people may come back to a full room at once. */
const MAX_BYTES = 1_000_000_000
const LOOK_EACH_MS = 250

/** The socket library sets `websocket` here when the connection becomes one. */
type Upgraded = IncomingMessage & { websocket?: { on: (event: 'message', listener: () => void) => void } }

const shared = new WeakSet<ServerResponse>()

/**
 * Marks an answer whose content is in memory once for everybody. A full hall may read it slowly at
 * the same time.
 */
export const noteShared = (answer: ServerResponse) => shared.add(answer)

/**
 * A message stays in memory until its last byte has arrived. Somebody may never send that, or never
 * read an answer. If all unfinished messages need too much memory, connections are closed at the
 * address that needs the most.
 */
export function limitUnfinished(server: Server, most = MAX_BYTES) {
  /** The bytes that a connection had received before its current message. */
  const beginnings = new Map<Socket, number>()
  const upgraded = new Map<Socket, Upgraded>()
  /** One connection may wait for many. */
  const answers = new Map<Socket, Set<ServerResponse>>()
  const begin = (connection: Socket) => beginnings.set(connection, connection.bytesRead)

  server.on('connection', (connection: Socket) =>
    connection.once('close', () => [beginnings, upgraded, answers].forEach((all) => all.delete(connection))),
  )
  server.on('request', (request: IncomingMessage, answer: ServerResponse) => {
    const own = answers.get(request.socket) ?? new Set()
    answers.set(request.socket, own.add(answer))
    answer.once('close', () => own.delete(answer))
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
    const sizes = new Map<Socket, number>()
    const add = (connection: Socket, bytes: number) =>
      sizes.set(connection, (sizes.get(connection) ?? 0) + bytes)
    for (const [connection, before] of beginnings) add(connection, connection.bytesRead - before)
    for (const [connection, own] of answers)
      for (const answer of own) if (!shared.has(answer)) add(connection, answer.writableLength)
    let excess = [...sizes.values()].reduce((sum, size) => sum + size, -most)
    if (excess <= 0) return
    for (const connection of largestFirst(sizes, ({ remoteAddress }) => remoteAddress)) {
      if (excess <= 0) return
      excess -= sizes.get(connection) ?? 0
      connection.destroy()
    }
  }
  const timer = setInterval(look, LOOK_EACH_MS).unref()
  server.once('close', () => clearInterval(timer))
}
