import { readActiveScene } from '@/realtime/room/records/session/activeScene'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import { Denied } from '../socket/denied'
import { type Handlers, needManager } from '../socket/seat'

/** How the stage is arranged for everybody. */
export const sceneHandlers: Handlers = {
  'meeting-state:scene-change': (payload, seat) => {
    needManager(seat)
    const { state, room } = seat
    const scene = readActiveScene(payload, state.sessionType)
    Object.assign(state, scene)
    room.tell('meeting-state:scene-changed', scene)
    room.changed()
    return { ok: true }
  },

  'meeting-state:stage-layout-set': ({ layoutId }, seat) => {
    needManager(seat)
    if (layoutId !== null && !isStageLayoutId(layoutId)) throw new Denied('invalid')
    const { state, room, id, live } = seat
    const version = state.stageLayout.version + 1
    state.stageLayout = { layoutId, version, setByParticipantId: id, setAt: live.platform.clock.now() }
    room.tell('meeting-state:stage-layout-changed', state.stageLayout)
    room.changed()
    return { ok: true }
  },
}
