import type { Socket } from 'socket.io'
import { crowdFrom, Effort } from '../effort'
import { openTurns } from '../openTurns'

/**
 * More than a page sends at once. It includes the last messages of a closing page, which must be
 * handled before its connection ends.
 */
const MAX_PER_TURN = 10
/** Half a minute of drawing without a pause. */
const MAX_BEHIND = 2_000

const efforts = new WeakMap<Socket['conn'], Effort>()

/** The work that a page causes, over all of its sockets. */
export function effortOf({ conn }: Socket): Effort {
  const effort = efforts.get(conn) ?? new Effort(crowdFrom(conn.remoteAddress))
  efforts.set(conn, effort)
  return effort
}

/**
 * Handles what a connection sends in several turns. Otherwise nobody else would get an answer until
 * all of it is done. Connections that send far too much are closed.
 */
export function takeTurns(socket: Socket, putOut: (socket: Socket) => void) {
  const begin = openTurns(MAX_PER_TURN)
  const effort = effortOf(socket)
  socket.use((_, pass) =>
    begin(() => {
      if (effort.behind >= MAX_BEHIND) return putOut(socket)
      effort.begin(() => {
        if (effort.behind === 0) webSocketOf(socket)?.resume()
        if (socket.connected) pass()
      })
      // Stops reading until the waiting events are handled. Reading alone could keep the platform
      // busy.
      if (effort.behind > 0) webSocketOf(socket)?.pause()
    }),
  )
}

/** Undefined if the page uses ordinary requests. */
const webSocketOf = ({ conn }: Socket) =>
  (conn.transport as { socket?: { pause: () => void; resume: () => void } }).socket
