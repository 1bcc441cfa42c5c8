import type { Server as SocketServer, Socket } from 'socket.io'
import { laterPart } from '../effort'

/**
 * Delays what sockets send until the running work is done, and calls `beforeSending` first. If
 * changes are stored there, no page hears of them earlier, in whatever order a handler changes and
 * sends.
 */
export function holdOutgoing(sockets: SocketServer, beforeSending: () => void) {
  const held: (() => void)[] = []
  const hold = (send: () => void) => {
    if (held.push(laterPart(send)) > 1) return
    queueMicrotask(() => {
      try {
        beforeSending()
      } finally {
        for (const next of held.splice(0)) attempt(next)
      }
    })
  }
  sockets.engine.on('connection', (connection: Socket['conn']) => {
    const write = connection.write.bind(connection)
    const close = connection.close.bind(connection)
    connection.write = (...packet) => {
      hold(() => write(...packet))
      return connection
    }
    // A page whose connection is closed still gets the reason.
    connection.close = (discard) => {
      // Further packets are ignored, because thousands may have arrived together with the last one.
      connection.transport.removeAllListeners('packet')
      hold(() => close(discard))
    }
  })
}

/** If sending to one connection fails, the others still get theirs. */
function attempt(send: () => void) {
  try {
    send()
  } catch (error) {
    console.error('Something could not be sent:', error)
  }
}
