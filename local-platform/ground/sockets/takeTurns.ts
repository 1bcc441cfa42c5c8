import type { Socket } from 'socket.io'
import { openTurns } from '../openTurns'

/** More than a page sends at once, its farewell included, which must be done before its connection closes. */
const MOST_IN_A_TURN = 10

/** What a connection sends in one go is done in several turns: else nobody else would be heard until all of it is. */
export function takeTurns(socket: Socket) {
  const begin = openTurns(MOST_IN_A_TURN)
  socket.use((_, pass) => begin(() => socket.connected && pass()))
}
