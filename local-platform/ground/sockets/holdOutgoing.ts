import type { Server as SocketServer, Socket } from 'socket.io'

/**
 * Holds back what sockets send until the running work is done, and calls `beforeSending` first. Whoever stores changes
 * there has stored them before any page hears of them, in whichever order a handler changes and tells.
 */
export function holdOutgoing(sockets: SocketServer, beforeSending: () => void) {
  const held: (() => void)[] = []
  const hold = (send: () => void) => {
    if (held.push(send) > 1) return
    queueMicrotask(() => {
      beforeSending()
      for (const next of held.splice(0)) next()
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
    connection.close = (discard) => hold(() => close(discard))
  })
}
