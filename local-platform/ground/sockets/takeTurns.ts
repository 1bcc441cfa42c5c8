import type { Socket } from 'socket.io'
import { USUAL_EVENT_SIZE } from '@protocol/room/limits'
import { crowdFrom, Effort } from '../effort'
import { openTurns } from '../openTurns'
import type { SharedMemory } from './shareMemory'

type Connection = Socket['conn']

/**
 * More than a page sends at once. It includes the last messages of a closing page, which must be
 * handled before its connection ends.
 */
const MAX_PER_TURN = 10
/** What a message needs beside its own characters while it waits. */
const PLACE = 500

const efforts = new WeakMap<Connection, Effort>()

/** The work that a page causes, over all of its sockets. */
export function effortOf(connection: Connection): Effort {
  const effort = efforts.get(connection) ?? new Effort(crowdFrom(connection.remoteAddress))
  efforts.set(connection, effort)
  return effort
}

/**
 * Reads and handles what a connection sends in several turns. Otherwise nobody else would get an
 * answer until all of it is done. Reading one large message takes as long as many requests.
 */
export function takeTurns(connection: Connection, memory: SharedMemory) {
  const begin = openTurns(MAX_PER_TURN)
  const effort = effortOf(connection)
  // The socket library is the first to listen.
  const [read] = connection.listeners('data') as ((data?: string | Buffer) => void)[]
  if (!read) return
  const readInTurn = (data?: string | Buffer) => {
    const size = PLACE + (data?.length ?? 0)
    memory.add(connection, size)
    begin(() => {
      effort.begin(() => {
        memory.add(connection, -size)
        if (effort.behind === 0) webSocketOf(connection)?.resume()
        if (connection.readyState === 'open') effort.count(() => read(data))
      }, size > USUAL_EVENT_SIZE)
      // Receives nothing more until all that waits is handled.
      if (effort.behind > 0) webSocketOf(connection)?.pause()
    })
  }
  connection.off('data', read)
  // `off` finds the wrapped function by its `listener` property.
  connection.on('data', Object.assign(readInTurn, { listener: read }))
}

/** Undefined if the page uses ordinary requests. */
const webSocketOf = ({ transport }: Connection) =>
  (transport as { socket?: { pause: () => void; resume: () => void } }).socket
