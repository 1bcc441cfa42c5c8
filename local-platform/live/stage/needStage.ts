import { type Stage, stageOf } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { asText, type Seat } from '../socket/seat'

/** The stage that a payload names: the main one, or that of a breakout room, which closes with the room. */
export function needStage(
  { state }: Seat,
  payload: { stageScope?: unknown },
): { scope: string; stage: Stage } {
  const scope = asText(payload.stageScope, 128)
  const isThere = scope === '' || state.breakouts?.rooms.some(({ roomId }) => roomId === scope)
  if (!isThere) throw new Denied('stage_closed', 'This room has closed.')
  return { scope, stage: stageOf(state, scope) }
}
