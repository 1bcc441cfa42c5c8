import type { Server as SocketServer, Socket } from 'socket.io'

/**
 * Holds back what sockets send until the running work is done, and calls `beforeSending` first. Whoever stores changes
 * there has stored them before any page hears of them, in whichever order a handler changes and tells.
 */
export function holdOutgoing(sockets: SocketServer, beforeSending: () => void) {
  const held: (() => void)[] = []
  const release = () => {
    if (held.length === 0) return
    beforeSending()
    for (const send of held.splice(0)) send()
  }
  sockets.engine.on('connection', (connection: Socket['conn']) => {
    const write = connection.write.bind(connection)
    const close = connection.close.bind(connection)
    connection.write = (...packet) => {
      if (held.push(() => write(...packet)) === 1) queueMicrotask(release)
      return connection
    }
    // A page that is put out still hears why.
    connection.close = (discard) => {
      release()
      close(discard)
    }
  })
}
