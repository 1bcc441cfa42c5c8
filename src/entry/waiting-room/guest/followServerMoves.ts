/*
 * Keeps the guest's place while servers change. On a release, the socket opens a fresh connection,
 * joins through it and waits there for an answer before the move counts as done. Moves are
 * numbered, so a later join on the old connection can cancel those begun before it.
 */
import { handshakeRetryDelay } from '@/realtime/room/socket/handshake'
import type { GuestConnection } from './GuestConnection'

const LONGEST_RETRY_MS = 15_000

/**
 * Gives 1, 2, 4 and 8 seconds for 0 to 3 failures, then 15, since 16 is over the limit.
 */
const patientDelay = (failures: number) => Math.min(1_000 * 2 ** failures, LONGEST_RETRY_MS)

/**
 * Moves the guest's place to another server when this one closes, and joins again when the room
 * service has recovered.
 */
export function followServerMoves(connection: GuestConnection): void {
  const { socket, store, isWaiting, isOurs } = connection
  let moves = 0

  const isAnswer = (event: string, notice: unknown) => {
    if (!isOurs(notice as { meetingId?: string } | undefined)) return false
    return (
      event === 'waiting-room-session-pending' ||
      event === 'waiting-room-join-complete' ||
      event === 'admission-response' ||
      event === 'waiting-room-closed'
    )
  }
  const move = () => {
    moves += 1
    const lobbyMove = { from: socket.id ?? '', attempt: moves }
    return socket.handoff({
      allowed: isWaiting,
      // The join goes out on the fresh socket, while the connection's own socket is still the old
      // one.
      join: (fresh) => connection.join({ lobbyMove }, fresh),
      ready: isAnswer,
      // These two say that the new server couldn't take the guest, unlike a denial, which is an
      // answer.
      refused: (event) => event === 'waiting-room-join-failed' || event === 'waiting-room-policy-unavailable',
      promote: () => {
        socket.roomServicePaused = false
      },
    })
  }

  socket.moveLobbyOnRelease = (fallback) =>
    socket.moveOnRelease({
      allowed: () => isWaiting() && socket.connected,
      attempt: move,
      fallback,
      retryDelay: fallback ? handshakeRetryDelay : patientDelay,
    })

  socket.on('realtime:status', ({ adapterHealthy, roomUnavailable }) => {
    if (!isWaiting()) return
    if (roomUnavailable) {
      socket.roomServicePaused = true
      store.set({ roomServiceUnavailable: true })
    } else if (adapterHealthy && socket.roomServicePaused) {
      // Recovery joins on the present connection, so a move under way is dropped first, and the
      // join names the highest move number used so far.
      socket.cancelHandoff()
      connection.join({ cancelLobbyMovesThrough: moves })
    }
  })
}
