/*
 * Changes how the stage is arranged: the scene with its boxes, and the layouts for people and for
 * a shared screen. Both handlers admit managers only and check the payload before they touch the
 * room's state, then tell the room and mark it as changed. Scenes go through showScene, which
 * other code can call with a scene that it has already read.
 */
import { readTransitionStyle } from '@protocol/room/sceneTransitions'
import { type ActiveScene, readActiveScene } from '@/realtime/room/records/session/activeScene'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import { isShareLayout } from '@/stage/rules/layouts/shareLayouts'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { type Handlers, needManager, needSize } from '../socket/roomCaller'

const LARGEST_SCENE = 500_000

/** Shows everybody a scene, which may be the one that is there with other boxes. */
export function showScene(
  room: LiveRoom,
  state: RoomState,
  scene: ActiveScene & Pick<RoomState, 'activeSceneSince'>,
  transition?: unknown,
) {
  // The transition goes into the notice but not into the state: it belongs to this one change.
  Object.assign(state, scene)
  room.tell('meeting-state:scene-changed', { ...scene, sceneTransition: readTransitionStyle(transition) })
  room.changed()
}

/** How the stage is arranged for everybody. */
export const sceneHandlers: Handlers = {
  'meeting-state:scene-change': (payload, caller) => {
    needManager(caller)
    const { state, room, live } = caller
    const read = readActiveScene(needSize(payload, LARGEST_SCENE), state.sessionType)
    const isShown = read.activeSceneId === state.activeSceneId
    // An edit of the scene on show keeps its start. If scene a came at 100, sending a again at 200
    // leaves 100, while b would get 200.
    const activeSceneSince = isShown ? state.activeSceneSince : live.platform.clock.now()
    showScene(room, state, { ...read, activeSceneSince }, payload.sceneTransition)
    return { ok: true }
  },

  'meeting-state:stage-layout-set': ({ layoutId, shareLayoutId }, caller) => {
    needManager(caller)
    if (layoutId === undefined && shareLayoutId === undefined) throw new Denied('invalid')
    // Null or an empty id passes the checks and is stored as null, which clears that layout. A
    // field that is left out keeps its value and its version.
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
