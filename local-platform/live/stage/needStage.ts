import { isStageOpenTo } from '../breakouts/breakoutAssignments'
import { type Stage, stageOf } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText, type RoomCaller } from '../socket/roomCaller'

/**
 * The stage that a payload names: the main one, or that of a breakout room. Refused to people who
 * are neither there nor hosts.
 */
export function needStage(
  { state, participant }: RoomCaller,
  payload: { stageScope?: unknown },
): { scope: string; stage: Stage } {
  const scope = shortText(payload.stageScope, 128)
  if (!isStageOpenTo(state, participant, scope)) throw new Denied('stage_closed', 'This room has closed.')
  return { scope, stage: stageOf(state, scope) }
}
