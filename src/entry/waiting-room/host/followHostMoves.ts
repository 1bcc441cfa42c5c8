/*
 * Hooks two behaviours onto the socket: a move to another server, and a new join after a pause of
 * the room service. Both send a join, and the list that answers it shows whether the host was
 * accepted. They share `roomServicePaused`, which loosens the check on that list.
 */
import type { WaitingRoomNotices } from '@protocol/room/waitingRoom'
import type { WaitingRoomConnection } from '../socket/createWaitingRoomSocket'
import type { FollowedList } from './followWaitingList'
import type { HostConnection } from './HostConnection'

type Update = WaitingRoomNotices['waiting-room-update']

/**
 * Moves the manager's connection to another server when this one closes, and joins again when the
 * room service has recovered.
 */
export function followHostMoves(
  connection: HostConnection,
  list: FollowedList,
  isStopped: () => boolean,
): void {
  const { socket, store, life } = connection
  let hasResumed = false

  // A list without a safe integer as its revision can't be ordered against others, so it passes
  // only during a pause.
  const isWholeList = ({ type, revision }: Update) =>
    type === 'initial-list' && (Number.isSafeInteger(revision) || socket.roomServicePaused === true)

  const joinOn = (fresh: WaitingRoomConnection) => {
    const judge = (update: Update) => {
      if (update.type !== 'initial-list') return
      fresh.off('waiting-room-update', judge)
      if (!isWholeList(update)) fresh.disconnect()
    }
    fresh.on('waiting-room-update', judge)
    connection.join(fresh)
  }

  socket.moveLobbyOnRelease = (fallback) =>
    socket.moveOnRelease({
      allowed: () => !life.aborted && !isStopped() && socket.connected && socket.hostChecked === true,
      fallback,
      attempt: () =>
        socket.handoff({
          join: joinOn,
          ready: (event, update) => event === 'waiting-room-update' && isWholeList(update as Update),
          promote: () => {
            // Must run before the flag is cleared. Otherwise the old revision would stay, and
            // lists from a server that counts from the start would be ignored as outdated.
            if (socket.roomServicePaused) list.forgetRevision()
            socket.roomServicePaused = false
          },
        }),
    })

  socket.on('realtime:status', ({ adapterHealthy, roomUnavailable }) => {
    if (roomUnavailable) {
      socket.roomServicePaused = true
      hasResumed = false
      store.set({ roomServiceUnavailable: true })
    } else if (adapterHealthy && socket.roomServicePaused && !hasResumed) {
      // Repeated healthy reports join only once per pause; the next report of an unavailable room
      // resets this.
      hasResumed = true
      socket.cancelHandoff()
      connection.join()
    }
  })
}
