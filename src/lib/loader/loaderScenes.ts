// Read by the page shell's splash at build time as well as by the application: no React, no browser, no imports
// that do anything.

export interface LoaderSceneSource {
  readonly id: 'mic' | 'camera' | 'dish'
  /** The whole picture as SVG text. */
  readonly picture: string
  /** The lines that take turns under the picture. */
  readonly lines: readonly [string, string, string, string]
}

export const LOADER_STATUS_TEXT = 'Loading…'
/** Every scene animation fits a whole number of times into this loop, so one page clock keeps them all in step. */
export const LOADER_LOOP_MS = 12_000
export const LOADER_LINE_MS = 3_200
export const LOADER_SCENE_STORAGE_KEY = 'halvo:loader-scene'
export const LOADER_SPLASH_ID = 'sl-boot'

export const wrapLoaderScenePicture = (drawing: string): string =>
  `<svg class="sl-svg" viewBox="0 0 160 120" fill="none" aria-hidden="true" focusable="false">${drawing}</svg>`

export const MIC_SCENE_PICTURE = wrapLoaderScenePicture('')
export const CAMERA_SCENE_PICTURE = wrapLoaderScenePicture('')
export const DISH_SCENE_PICTURE = wrapLoaderScenePicture('')

/** In the order of the splash's pictures: the stored pick is an index into this list. */
export const LOADER_SCENES: readonly [LoaderSceneSource, LoaderSceneSource, LoaderSceneSource] = [
  {
    id: 'mic',
    picture: MIC_SCENE_PICTURE,
    lines: [
      'Mic check, one two…',
      'Tapping the mic. Is this thing on?',
      'Warming up the vocal cords…',
      'Shushing the background hum…',
    ],
  },
  {
    id: 'camera',
    picture: CAMERA_SCENE_PICTURE,
    lines: [
      'Finding your good side…',
      'Polishing the lens…',
      'Lights, camera, almost action…',
      'Untangling a few cables…',
    ],
  },
  {
    id: 'dish',
    picture: DISH_SCENE_PICTURE,
    lines: [
      'Pointing the dish just right…',
      'Bouncing off a satellite or two…',
      'Chasing down a strong signal…',
      'Lining up the stars…',
    ],
  },
]

/** Which line of a scene shows at a time of the page clock. */
export const loaderLineIndex = (pageClockMs: number): number => Math.floor(pageClockMs / LOADER_LINE_MS) % 4

/** The value of `--sl-t` that puts every animation of a loader at the phase of the page clock. */
export const loaderPhase = (pageClockMs: number): string => `${-Math.round(pageClockMs % LOADER_LOOP_MS)}ms`
