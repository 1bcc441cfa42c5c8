/*
 * Builds one connection to the waiting room and attaches the handlers that keep it going. They
 * work on a shared connection object: its store holds the status, its signal ends timers and
 * listeners, and isWaiting tells each handler whether the guest still wants in. Leaving ends all
 * of it, and the object isn't used again; asking again opens a new one.
 */
import { installHandshakeRetry } from '@/realtime/room/socket/installHandshakeRetry'
import { sayGoodbye } from '@/realtime/room/socket/sayGoodbye'
import { createWaitingRoomSocket } from '../socket/createWaitingRoomSocket'
import type { WaitingRoomGateway } from '../socket/WaitingRoomGateway'
import { followAnnouncements } from './followAnnouncements'
import { followAnswers } from './followAnswers'
import { followHostChat } from './followHostChat'
import { followHostPresence } from './followHostPresence'
import { followServerMoves } from './followServerMoves'
import type { GuestConnection } from './GuestConnection'
import { isWaitingOver } from './judgeAdmission'
import { makeWaitingPayload } from './makeWaitingPayload'
import { rejoinWhenBack } from './rejoinWhenBack'

interface Opening extends Pick<GuestConnection, 'target' | 'person' | 'store'> {
  gateway: WaitingRoomGateway
  /** The id of the refusal, when the guest asks again after one. */
  deniedEventId: string | null
}

export interface OpenGuestConnection extends GuestConnection {
  /** Gives the place up. */
  readonly leave: () => void
}

export function openGuestConnection({
  target,
  person,
  store,
  gateway,
  deniedEventId,
}: Opening): OpenGuestConnection {
  const { meetingId, odId } = target
  const ending = new AbortController()
  const life = ending.signal
  // Computed on each call from signal and status, so a final answer also stops handshake retries
  // and moves without extra wiring.
  const isWaiting = () => !life.aborted && !isWaitingOver(store.get().status)
  const socket = createWaitingRoomSocket({ canMove: isWaiting, open: gateway.open })
  const stopRetrying = installHandshakeRetry(socket, { label: 'WaitingRoom', shouldRetry: isWaiting })

  const connection: GuestConnection = {
    target,
    person,
    store,
    socket,
    life,
    isWaiting,
    // The person is asked for at each join, so a changed name goes out with the next one. A move
    // passes its fresh socket here; other joins use the connection's own.
    join: (move, connection = socket) =>
      connection.emit(
        'join-waiting-room',
        makeWaitingPayload({
          target,
          person: person(),
          move,
          deniedEventId,
          authToken: person().isGuest ? null : gateway.getAuthToken(),
        }),
      ),
    isOurs: (notice) => !notice?.meetingId || notice.meetingId === meetingId,
  }
  // Comes first, as the next handler needs its function. Listeners run in the order they were
  // added, so on connect the join goes out before the question about the host.
  const joinOnceMore = followAnswers(connection)
  followHostPresence(connection, joinOnceMore)
  followHostChat(connection)
  followServerMoves(connection)
  followAnnouncements(connection)
  rejoinWhenBack(connection)

  const leave = () => {
    if (life.aborted) return
    // Aborting first makes isWaiting false, so nothing below can set off a retry or another join.
    // The goodbye comes last, when no listener is left to react to it.
    ending.abort()
    stopRetrying()
    socket.cancelReleaseMove?.()
    socket.removeAllListeners()
    void sayGoodbye(socket, 'leave-waiting-room', { meetingId, odId })
  }
  return { ...connection, leave }
}
