import type { Writable } from 'node:stream'
import type { Socket } from 'socket.io'
import { laterPart } from '../effort'

/**
 * Writes all that a connection gets in one round of the event loop at once. Writing a message costs
 * more than making it, and when a thousand people chat, each one is written a thousand times.
 */
export function writeTogether(connection: Socket['conn']) {
  connection.on('flush', () => {
    // Pages that use ordinary requests have no permanent connection.
    const { socket: page } = connection.transport as { socket?: { _socket?: Writable } }
    const line = page?._socket
    if (!line || line.writableCorked > 0) return
    line.cork()
    setImmediate(laterPart(() => line.uncork()))
  })
}
