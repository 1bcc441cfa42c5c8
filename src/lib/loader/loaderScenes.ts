import { LOADER_LINES } from './loaderCopy'
import { CAMERA_SCENE_PICTURE, DISH_SCENE_PICTURE, MIC_SCENE_PICTURE } from './loaderPictures'

export interface LoaderSceneSource {
  readonly id: string
  /** The whole picture as SVG text. */
  readonly picture: string
  readonly lines: readonly string[]
}

const scene = (id: string, index: number, picture: string): LoaderSceneSource => ({
  id,
  picture,
  lines: LOADER_LINES[index] ?? [],
})

/** The order is the splash's order: a stored pick is an index into this list. */
export const LOADER_SCENES: readonly LoaderSceneSource[] = [
  scene('mic', 0, MIC_SCENE_PICTURE),
  scene('camera', 1, CAMERA_SCENE_PICTURE),
  scene('dish', 2, DISH_SCENE_PICTURE),
]
