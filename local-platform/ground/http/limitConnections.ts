import type { Server, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { shareSpace } from '../shareSpace'

/** The platform needs the rest for its database, for files and for other programs. */
const SHARE_OF_CONNECTIONS = 3 / 4

/** How many files and connections the system lets this process have open at once. Node asks for as many as it can get. */
function mostOpen(): number {
  const { userLimits } = process.report.getReport() as { userLimits?: { open_files?: { soft?: unknown } } }
  return Number(userLimits?.open_files?.soft) || Infinity
}

/**
 * Limits connections, so that the platform can still open its own files. Returns a function that
 * closes all connections.
 */
export function limitConnections(server: Server): () => void {
  const { enter, closeAll } = shareSpace(mostOpen() * SHARE_OF_CONNECTIONS)
  server.on('connection', (connection: Socket) => {
    const { remoteAddress } = connection
    // The other side has already hung up.
    if (remoteAddress === undefined) connection.destroy()
    else enter(remoteAddress, connection, () => connection.destroy())
  })
  // A file that somebody downloads is open as long as they take.
  server.on('request', ({ socket }, answer: ServerResponse) => {
    // Many parts of the platform wait for the end of an answer.
    answer.setMaxListeners(20)
    answer.once('pipe', () => enter(socket.remoteAddress ?? '', answer, () => socket.destroy()))
  })
  return closeAll
}
