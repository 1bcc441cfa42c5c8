import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { showOnStage } from './changeStage'

/** Shows wheels that have turned for former guests anew: a result names people and prizes that are not the next one's. */
export function clearFormerSpins(room: LiveRoom, state: RoomState) {
  for (const [scope, stage] of Object.entries(state.stages))
    for (const wheel of stage.elements) {
      if (wheel.type !== 'spin_wheel' || !wheel.data._spinState) continue
      const { _spinState, _approvedSpinId, _wonCode, ...data } = wheel.data
      showOnStage(room, { scope, stage }, { ...wheel, data })
    }
}
