import type { ScreenShareState } from '@protocol/room/records'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { shareRefusal } from '../rooms/rights'
import { emptySurface, type Stage } from '../rooms/roomState'

export interface OnStage {
  scope: string
  stage: Stage
}

/** Drawings belong to the share under them, and go with it. */
export function setShare(room: LiveRoom, { scope, stage }: OnStage, screenShare: ScreenShareState) {
  stage.screenShare = screenShare
  room.tell('meeting-state:screen-share-changed', { screenShare, _stageScope: scope })
  if (stage.annotation.strokes.length > 0) room.tell('meeting-state:annotation-clear', { _stageScope: scope })
  stage.annotation = { shareId: null, strokes: [] }
  room.changed()
}

/** Ends a share. The others get its picture no more, whatever its page does. */
export const endShare = (room: LiveRoom, on: OnStage) => setShare(room, on, emptySurface().screenShare)

/**
 * Ends the shares of people who may not share any more, after a change of roles or controls, and
 * that of whoever has just come down from the stage.
 */
export function endForbiddenShares(room: LiveRoom, fromStage?: Participant) {
  const { state } = room
  for (const [scope, stage] of Object.entries(state?.stages ?? {})) {
    const { isSharing, presenterId } = stage.screenShare
    if (!state || !isSharing || !presenterId) continue
    if (presenterId === fromStage?.person.participantId || shareRefusal(state, presenterId))
      endShare(room, { scope, stage })
  }
}
