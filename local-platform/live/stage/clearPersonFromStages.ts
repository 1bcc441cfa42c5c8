import type { LiveRoom } from '../rooms/liveRoom'
import { emptySurface, type RoomState } from '../rooms/roomState'
import { setShare } from './screenShares'

/** Frees what somebody held on the stages: their screen share and the laser pointer. */
export function clearPersonFromStages(room: LiveRoom, state: RoomState, participantId: string) {
  for (const [scope, stage] of Object.entries(state.stages)) {
    const empty = emptySurface()
    if (stage.screenShare.presenterId === participantId) {
      setShare(room, { scope, stage }, empty.screenShare)
    }
    if (stage.laserPointer.ownerParticipantId === participantId) {
      stage.laserPointer = { ...empty.laserPointer, disabled: stage.laserPointer.disabled }
      room.tell('meeting-state:laser-pointer-changed', {
        laserPointer: stage.laserPointer,
        _stageScope: scope,
      })
    }
  }
}
