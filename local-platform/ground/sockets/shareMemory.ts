import { getHeapStatistics } from 'node:v8'
import type { Socket } from 'socket.io'
import { largestFirst } from '../largestFirst'

type Connection = Socket['conn']

/** A quarter of the memory that the platform may use. In characters, which need up to two bytes. */
const MAX_OF_ALL = getHeapStatistics().heap_size_limit / 4

/** Frees the memory at once. An orderly end would wait until the page has read everything. */
export function cutOff(connection: Connection) {
  const { socket: line } = connection.transport as { socket?: { terminate: () => void } }
  if (line) line.terminate()
  else connection.close(true)
}

export type SharedMemory = ReturnType<typeof shareMemory>

/**
 * Limits what waits in memory for all connections together: answers that pages haven't read, and
 * messages that haven't had their turn. If it is too much, connections are closed at the address
 * that needs the most.
 */
export function shareMemory(most = MAX_OF_ALL) {
  const sizes = new Map<Connection, number>()
  let sum = 0
  const forget = (connection: Connection) => {
    sum -= sizes.get(connection) ?? 0
    sizes.delete(connection)
  }
  return {
    enter(connection: Connection) {
      sizes.set(connection, 0)
      connection.once('close', () => forget(connection))
    },
    /** Notes that more waits, or less if the size is negative. */
    add(connection: Connection, size: number) {
      const before = sizes.get(connection)
      if (before === undefined) return
      sizes.set(connection, before + size)
      sum += size
      if (sum <= most) return
      for (const largest of largestFirst(sizes, ({ remoteAddress }) => remoteAddress)) {
        if (sum <= most) return
        forget(largest)
        cutOff(largest)
      }
    },
  }
}
