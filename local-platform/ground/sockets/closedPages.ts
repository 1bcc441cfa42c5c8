import type { Socket } from 'socket.io'

type Connection = Socket['conn']

/** With this code a browser closes the lines of a page that is closed or loaded anew. A line that breaks has none. */
const GOING_AWAY = 1001

interface Closing {
  prependListener(event: 'close', listener: (code: number) => void): void
}

const closed = new WeakSet<Connection>()

export function noteClosedPage(connection: Connection) {
  const follow = (transport: object) => {
    const { socket } = transport as { socket?: Closing }
    // First, for whoever hears that the connection is over asks at once.
    socket?.prependListener('close', (code) => code === GOING_AWAY && closed.add(connection))
  }
  if (connection.transport.name === 'websocket') follow(connection.transport)
  connection.on('upgrade', follow)
}

/** Whether a connection is over because its page is. */
export const hasClosedPage = ({ conn }: Socket): boolean => closed.has(conn)
