import { getHeapStatistics } from 'node:v8'
import type { Socket } from 'socket.io'
import { limitMemory } from '../limitMemory'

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
 * messages that haven't had their turn.
 */
export function shareMemory(most = MAX_OF_ALL) {
  const addressOf = ({ remoteAddress }: Connection) => remoteAddress
  const { enter, leave, add } = limitMemory({ most, addressOf, end: cutOff })
  return {
    add,
    enter(connection: Connection) {
      enter(connection)
      connection.once('close', () => leave(connection))
    },
  }
}
