import type { Socket } from 'socket.io'

type Connection = Socket['conn']

/** Browsers send this code when a page is closed or reloaded. A lost connection has no code. */
const GOING_AWAY = 1001

interface Closing {
  prependListener(event: 'close', listener: (code: number) => void): void
}

const closed = new WeakSet<Connection>()

export function noteClosedPage(connection: Connection) {
  const follow = (transport: object) => {
    const { socket } = transport as { socket?: Closing }
    // Added before all other listeners, because these ask at once why the connection has ended.
    socket?.prependListener('close', (code) => code === GOING_AWAY && closed.add(connection))
  }
  if (connection.transport.name === 'websocket') follow(connection.transport)
  connection.on('upgrade', follow)
}

/** Whether a connection ended because its page was closed. */
export const hasClosedPage = ({ conn }: Socket): boolean => closed.has(conn)
