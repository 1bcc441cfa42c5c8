import type { NewScene } from '@/stage/rules/scenes/scene'
import type { Studio } from '../../../state/Studio'
import { scenesOf } from '../StudioScenes'

/**
 * Stores a new scene and opens its canvas, unless another scene is being edited. Returns whether it
 * is stored.
 */
export async function createScene(studio: Studio, scene: NewScene): Promise<boolean> {
  const created = await scenesOf(studio).library.create(scene)
  if (created && !studio.panels.isDialogOpen('scene'))
    studio.panels.openDialog('scene', { part: 'canvas', sceneId: created.id })
  return created !== null
}
