import { sceneCanvasTemplate } from '@/stage/rules/scenes/canvasTemplates'
import { DEFAULT_SCENE_COLOR, type SceneFields } from '@/stage/rules/scenes/scene'

/** One segment of a show. */
export type PackScene = Pick<
  SceneFields,
  | 'name'
  | 'description'
  | 'type'
  | 'layout_preset'
  | 'group'
  | 'duration_sec'
  | 'color'
  | 'layout_config'
  | 'sources_config'
  | 'scene_canvas'
>

/** Completes a segment with usual values. `canvasId` is the id of its canvas template. */
export const buildPackScene = ({
  canvasId = 'blank',
  ...own
}: Pick<PackScene, 'name' | 'description'> & Partial<PackScene> & { canvasId?: string }): PackScene => ({
  type: 'teaching',
  layout_preset: 'solo',
  group: '',
  duration_sec: 300,
  color: DEFAULT_SCENE_COLOR,
  layout_config: {},
  sources_config: {},
  scene_canvas: sceneCanvasTemplate(canvasId),
  ...own,
})
