import { idText, isRecord } from '@protocol/fields'
import type { MeetingSnapshot } from '@protocol/room/records'

/** The scene that stands for "no scene". */
const DEFAULT_SCENE_ID = 'scene-1'
const NO_ITEMS: ActiveScene['activeSceneCanvasItems'] = []
const LAYOUT_ID = /^[\w-]{1,64}$/

/** The id of a scene, given by itself or as a record; null for none. */
export function normalizeSceneId(scene: unknown): string | null {
  const id = idText(isRecord(scene) ? (scene.id ?? scene._id) : scene)
  return id && id !== DEFAULT_SCENE_ID ? id : null
}

export function defaultLayoutForSessionType(sessionType: unknown): 'webinar' | 'gallery' {
  return idText(sessionType).toLowerCase() === 'webinar' ? 'webinar' : 'gallery'
}

function normalizeLayoutId(layout: unknown, sessionType: unknown): string {
  const id = idText(layout)
  return LAYOUT_ID.test(id) ? id : defaultLayoutForSessionType(sessionType)
}

export type ActiveScene = Pick<
  MeetingSnapshot,
  'activeSceneId' | 'activeLayout' | 'activeSceneCanvasItems' | 'activeSceneBackgroundUrl'
>

/** What the stage's scene is. Layout, canvas and background belong to a scene and count only while there is one. */
export function readActiveScene(
  source: Partial<Record<keyof ActiveScene | 'sceneBackgroundUrl' | 'backgroundUrl', unknown>>,
  sessionType: unknown,
): ActiveScene {
  const activeSceneId = normalizeSceneId(source.activeSceneId)
  if (!activeSceneId)
    return {
      activeSceneId,
      activeLayout: defaultLayoutForSessionType(sessionType),
      activeSceneCanvasItems: NO_ITEMS,
      activeSceneBackgroundUrl: '',
    }
  const backgrounds = [source.activeSceneBackgroundUrl, source.sceneBackgroundUrl, source.backgroundUrl]
  return {
    activeSceneId,
    activeLayout: normalizeLayoutId(source.activeLayout, sessionType),
    activeSceneCanvasItems: Array.isArray(source.activeSceneCanvasItems) ? source.activeSceneCanvasItems : [],
    activeSceneBackgroundUrl: backgrounds.map(idText).find(Boolean) ?? '',
  }
}

/**
 * The scene on the stage that this page shows. A breakout room shows none: its people would see only
 * those for whom the scene has a place.
 */
export const sceneOfStage = (room: ActiveScene & { stageScope: string; sessionType: unknown }): ActiveScene =>
  room.stageScope === '' ? room : readActiveScene({}, room.sessionType)
