/*
 * Follows the status reports of the room service and brings the page back after a pause. A pause
 * sets flags on the socket, which other code shares, and stops any return under way. The first
 * healthy status clears the link flag, releases the held requests and starts the random wait,
 * after which the page syncs or joins again and reads a fresh snapshot.
 */
import { releaseHeldRoomRequests } from '../../delivery/emitRoomRequest'
import { requestMediaSeatCheck } from '../../delivery/requestMediaSeatCheck'
import type { RoomCore } from '../RoomCore'
import type { Joining } from './Joining'
import { listSeenRemovals } from './seenRemovals'
import { Timer } from './Timer'

const RECOVERY_DELAY_MS = 500
const RECOVERY_SPREAD_MS = 2_500

/**
 * Handles pauses of the room service. Afterwards each page waits a random moment, because all come
 * back at once. The returned function tells whether the service is degraded: its lists may then
 * lack something.
 */
export function followRoomService(room: RoomCore, joining: Joining): () => boolean {
  const { socket, store, inputs } = room
  const recovery = new Timer(room.stay)
  let isDegraded = false

  const comeBack = (wasServicePaused: boolean) => {
    if (!room.isLive() || socket.roomLinkPaused) return
    // A confirmed join survives a pause of the link alone, so asking for the list of people is
    // enough. After a pause of the service itself the page must join again, provided it had sent a
    // join before.
    if (socket.roomJoinConfirmed && !wasServicePaused) {
      socket.emit('meeting-state:request-participants-sync', {
        meetingId: inputs.meetingId,
        reason: 'redis-recovered',
        seenRemovalIds: listSeenRemovals(inputs.meetingId),
      })
      room.syncStage()
    } else if (joining.hasSentJoin) {
      room.sendJoin()
    }
    void room.refreshSnapshot('reconnect')
  }

  socket.on('realtime:status', (status) => {
    if (!room.isLive()) return
    if (status.roomUnavailable || status.roomLinkPaused) {
      socket.roomLinkPaused = true
      // A return still waiting from an earlier recovery must not run into the new pause.
      recovery.stop()
      joining.cancelSelfRejoin()
      if (!status.roomUnavailable) return
      socket.roomServicePaused = true
      store.set({ roomServiceUnavailable: true })
      return
    }
    if (socket.roomLinkPaused && status.adapterHealthy) {
      socket.roomLinkPaused = false
      releaseHeldRoomRequests(socket)
      const wasServicePaused = !!socket.roomServicePaused
      if (wasServicePaused) socket.cancelHandoff()
      else if (socket.roomJoinConfirmed) void requestMediaSeatCheck(socket, inputs.meetingId)
      // The wait lies between 500 and just under 3,000 ms.
      const delayMs = RECOVERY_DELAY_MS + Math.random() * RECOVERY_SPREAD_MS
      recovery.start(delayMs, () => comeBack(wasServicePaused))
    }
    const isNowDegraded = status.adapterEnabled === true && status.adapterHealthy === false
    // Statuses repeat, so only a change of this value reads the snapshot again.
    if (isNowDegraded === isDegraded) return
    isDegraded = isNowDegraded
    void room.refreshSnapshot(isDegraded ? 'realtime-degraded' : 'realtime-recovered')
  })
  return () => isDegraded
}
