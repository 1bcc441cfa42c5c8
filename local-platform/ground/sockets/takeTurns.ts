import type { Socket } from 'socket.io'

/** More than a page sends at once, its farewell included, which must be done before its connection closes. */
const MOST_IN_A_TURN = 10

/** What a connection sends in one go is done in several turns: else nobody else would be heard until all of it is. */
export function takeTurns(socket: Socket) {
  const waiting: (() => void)[] = []
  let taken = 0
  const nextTurn = () => {
    const due = socket.connected ? waiting.splice(0, MOST_IN_A_TURN) : []
    taken = due.length
    if (taken > 0) setImmediate(nextTurn)
    for (const pass of due) pass()
  }
  socket.use((_, pass) => {
    if (taken === 0) setImmediate(nextTurn)
    if (taken === MOST_IN_A_TURN) return void waiting.push(pass)
    taken += 1
    pass()
  })
}
