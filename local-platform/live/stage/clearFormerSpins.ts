import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { showOnStage } from './changeStage'

/** Resets wheels that have turned for former guests, because a result names people and prizes. */
export function clearFormerSpins(room: LiveRoom, state: RoomState) {
  for (const [scope, stage] of Object.entries(state.stages))
    for (const wheel of stage.elements) {
      if (wheel.type !== 'spin_wheel' || !wheel.data._spinState) continue
      const { _spinState, _approvedSpinId, _wonCode, ...data } = wheel.data
      showOnStage(room, { scope, stage }, { ...wheel, data })
    }
}
