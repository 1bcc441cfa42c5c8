import { createStillWanted } from '@/lib/async/stillWanted'
import { Timer } from '@/realtime/room/client/connection/Timer'
import type { GuestConnection } from './GuestConnection'

const HOST_STATUS_EVERY_MS = 10_000
export const HOST_STATUS_TIMEOUT_MS = 5_000

/**
 * Follows whether a host is in the room: from the server's notices, and by asking every ten
 * seconds.
 */
export function followHostPresence(connection: GuestConnection, joinOnceMore: () => void): void {
  const { socket, store, life, isOurs } = connection
  const { meetingId } = connection.target
  const poll = new Timer(life)
  // A notice that comes after a question is newer than its answer, so it ends the question.
  const questions = createStillWanted(life)

  const ask = (hasJustJoined: boolean) => {
    const question = questions.begin()
    socket
      .timeout(HOST_STATUS_TIMEOUT_MS)
      .emit('get-waiting-room-host-status', { meetingId }, (error, answer) => {
        if (question.aborted || error || answer?.meetingId !== meetingId) return
        if (typeof answer.online !== 'boolean') return
        store.set({ hostOnline: answer.online })
        // A guest who has just joined may already have a place before the locked room. Joining
        // again after each answer would never end.
        if (answer.meetingLocked && !hasJustJoined) joinOnceMore()
      })
    return false
  }

  socket.on('connect', () => {
    ask(false)
    poll.repeat(HOST_STATUS_EVERY_MS, () => ask(false))
  })
  // A guest who waited for the session learns at once that the host is there.
  socket.on('waiting-room-join-complete', () => ask(true))
  socket.on('disconnect', () => {
    questions.end()
    poll.stop()
    if (!socket.releaseMoving) store.set({ hostOnline: null })
  })
  socket.on('host-status', (notice) => {
    if (!isOurs(notice)) return
    questions.end()
    store.set({ hostOnline: notice.online })
  })
}
