import { mayManageStage } from '@protocol/room/stageRights'
import { text } from '@/lib/language/text'
import { roleOf } from '../rooms/roles'
import { Denied } from '../socket/denied'
import { needManager, type RoomCaller } from '../socket/roomCaller'

/** Refuses people who may not change who is on stage, or in its spotlight. */
export function needStageManager(caller: RoomCaller) {
  needManager(caller)
  const { state, id } = caller
  if (!mayManageStage(roleOf(state, id), state.hostControls))
    throw new Denied('not_allowed', text('Only the host manages the stage in this session.'))
}

/**
 * Refuses to bring an attendee on stage where the host has ruled that out. Speakers who came down
 * from there may always come back.
 */
export function needStageAccess(caller: RoomCaller, participantId: string) {
  needStageManager(caller)
  const { hostControls, shareBlocks } = caller.state
  if (hostControls.stageAccessOff && !(participantId in shareBlocks))
    throw new Denied('disabled_by_host', text('Attendees stay off the stage in this session.'))
}
