import type { Socket } from 'socket.io'
import { crowdFrom, Effort } from '../effort'
import { openTurns } from '../openTurns'

/** More than a page sends at once, its farewell included, which must be done before its connection closes. */
const MOST_IN_A_TURN = 10
/** Half a minute of drawing without a pause. */
const MOST_BEHIND = 2_000

const efforts = new WeakMap<Socket['conn'], Effort>()

/** What the page behind a socket makes the platform do, whichever of its sockets asks for it. */
export function effortOf({ conn }: Socket): Effort {
  const effort = efforts.get(conn) ?? new Effort(crowdFrom(conn.remoteAddress))
  efforts.set(conn, effort)
  return effort
}

/**
 * What a connection sends in one go is done in several turns: else nobody else would be heard until all of it is. Whoever
 * sends far more than can be done is put out.
 */
export function takeTurns(socket: Socket, putOut: (socket: Socket) => void) {
  const begin = openTurns(MOST_IN_A_TURN)
  const effort = effortOf(socket)
  socket.use((_, pass) =>
    begin(() => {
      if (effort.behind >= MOST_BEHIND) return putOut(socket)
      effort.begin(() => {
        if (effort.behind === 0) webSocketOf(socket)?.resume()
        if (socket.connected) pass()
      })
      // What it sends meanwhile stays with the sender: only to read it all would keep the platform busy.
      if (effort.behind > 0) webSocketOf(socket)?.pause()
    }),
  )
}

/** None while a page only asks by requests. */
const webSocketOf = ({ conn }: Socket) =>
  (conn.transport as { socket?: { pause: () => void; resume: () => void } }).socket
