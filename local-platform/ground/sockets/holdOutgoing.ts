import type { Server as SocketServer, Socket } from 'socket.io'
import { laterPart } from '../effort'

/**
 * Holds back what sockets send until the running work is done, and calls `beforeSending` first. Whoever stores changes
 * there has stored them before any page hears of them, in whichever order a handler changes and tells.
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
    // A page that is put out still hears why.
    connection.close = (discard) => {
      // But nothing is read any more: thousands of packets may have come with the one that ends it.
      connection.transport.removeAllListeners('packet')
      hold(() => close(discard))
    }
  })
}

/** One connection that fails keeps nothing from all others. */
function attempt(send: () => void) {
  try {
    send()
  } catch (error) {
    console.error('Something could not be sent:', error)
  }
}
