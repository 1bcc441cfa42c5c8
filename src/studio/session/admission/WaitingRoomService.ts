import { openHostConnection } from '@/entry/waiting-room/host/openHostConnection'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { service } from '../../places/service'
import { followArrivals } from '../../side-panel/arrivals/followArrivals'
import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'

/** Keeps a manager connected to the waiting room, from the moment the room has taken them in. */
function followWaitingRoom({ waitingRoom, room }: Studio, signal: AbortSignal): void {
  let hasEntered = false
  const enter = (isInRoom: boolean) => {
    if (!isInRoom || hasEntered) return
    hasEntered = true
    signal.addEventListener('abort', waitingRoom.enter(openHostConnection))
  }
  watch(room, ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed, enter, signal)
  watch(
    studioSettings,
    ({ waitingRoomJoinSound }) => waitingRoomJoinSound,
    (isOn) => waitingRoom.setArrivalSound(isOn),
    signal,
  )
}

/**
 * For those who let guests in: the connection to the waiting room, and what is said of who comes.
 */
export default service((studio, signal) => {
  followWaitingRoom(studio, signal)
  followArrivals(studio, signal)
})
