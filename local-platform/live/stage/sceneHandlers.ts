import { readTransitionStyle } from '@protocol/room/sceneTransitions'
import { readActiveScene } from '@/realtime/room/records/session/activeScene'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import { isShareLayout } from '@/stage/rules/layouts/shareLayouts'
import { Denied } from '../socket/denied'
import { type Handlers, needManager, needSize } from '../socket/roomCaller'

const LARGEST_SCENE = 500_000

/** How the stage is arranged for everybody. */
export const sceneHandlers: Handlers = {
  'meeting-state:scene-change': (payload, caller) => {
    needManager(caller)
    const { state, room, live } = caller
    const read = readActiveScene(needSize(payload, LARGEST_SCENE), state.sessionType)
    const isShown = read.activeSceneId === state.activeSceneId
    const activeSceneSince = isShown ? state.activeSceneSince : live.platform.clock.now()
    const scene = { ...read, activeSceneSince }
    Object.assign(state, scene)
    room.tell('meeting-state:scene-changed', {
      ...scene,
      sceneTransition: readTransitionStyle(payload.sceneTransition),
    })
    room.changed()
    return { ok: true }
  },

  'meeting-state:stage-layout-set': ({ layoutId, shareLayoutId }, caller) => {
    needManager(caller)
    if (layoutId === undefined && shareLayoutId === undefined) throw new Denied('invalid')
    if (layoutId && !isStageLayoutId(layoutId)) throw new Denied('invalid')
    if (shareLayoutId && !isShareLayout(shareLayoutId)) throw new Denied('invalid')
    const { state, room, id, live } = caller
    const { version, shareLayoutVersion = 0 } = state.stageLayout
    state.stageLayout = {
      ...state.stageLayout,
      ...(layoutId !== undefined && { layoutId: layoutId || null, version: version + 1 }),
      ...(shareLayoutId !== undefined && {
        shareLayoutId: shareLayoutId || null,
        shareLayoutVersion: shareLayoutVersion + 1,
      }),
      setByParticipantId: id,
      setAt: live.platform.clock.now(),
    }
    room.tell('meeting-state:stage-layout-changed', { stageLayout: state.stageLayout })
    room.changed()
    return { ok: true }
  },
}
