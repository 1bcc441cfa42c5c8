import type { Server } from 'node:http'
import type { Socket } from 'node:net'
import { shareSpace } from '../shareSpace'

/**
 * Each connection may also have a file open that it reads. The platform needs the rest for its
 * database and for other programs.
 */
const SHARE_OF_CONNECTIONS = 3 / 8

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
  return closeAll
}
