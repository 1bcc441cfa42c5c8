/*
 * Walks through each stage scope of a room and resets only what is held under the given
 * participant id. The contract lead and the laser pointer are changed and told to the room here,
 * while a screen share goes through `setShare`.
 */
import type { LiveRoom } from '../rooms/liveRoom'
import { emptySurface, type RoomState } from '../rooms/roomState'
import { setShare } from './screenShares'

/** Frees what somebody held on the stages: their screen share, the lead of a contract and the laser pointer. */
export function clearPersonFromStages(room: LiveRoom, state: RoomState, participantId: string) {
  for (const [scope, stage] of Object.entries(state.stages)) {
    const empty = emptySurface()
    if (stage.screenShare.presenterId === participantId) {
      setShare(room, { scope, stage }, empty.screenShare)
    }
    if (stage.contractShare?.leaderParticipantId === participantId) {
      // Only the two leader fields go, so the rest of the contract share stays.
      const { leaderName: _, leaderParticipantId: __, ...contractShare } = stage.contractShare
      stage.contractShare = contractShare
      room.tell('meeting-state:contract-share-changed', { contractShare, _stageScope: scope })
    }
    if (stage.laserPointer.ownerParticipantId === participantId) {
      // Without carrying over `disabled`, the empty value would replace it.
      stage.laserPointer = { ...empty.laserPointer, disabled: stage.laserPointer.disabled }
      room.tell('meeting-state:laser-pointer-changed', {
        laserPointer: stage.laserPointer,
        _stageScope: scope,
      })
    }
  }
}
