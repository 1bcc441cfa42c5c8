// What splash and application agree on, so that a loader that takes over from another shows the same picture at the
// same phase with the same line. The splash script is part of every page: keep this file small.

export const LOADER_SPLASH_ID = 'sl-boot'
/** Where the splash keeps the index of the scene it showed last. */
export const LOADER_SCENE_STORAGE_KEY = 'halvo:loader-scene'

/** Every scene animation fits a whole number of times into this loop. */
export const LOADER_LOOP_MS = 12_000
const LOADER_LINE_MS = 3_200

/**
 * Puts every endless animation of a loader at the phase of the page clock. The delay alone isn't enough: an animation
 * starts with the next frame that is painted, which on a busy page comes late.
 */
export function keepPageTime(loader: HTMLElement, pageClockMs = performance.now()): void {
  loader.style.setProperty('--sl-t', `${-(pageClockMs % LOADER_LOOP_MS)}ms`)
  for (const animation of loader.getAnimations?.({ subtree: true }) ?? []) {
    if (animation.effect?.getTiming().iterations === Infinity) animation.startTime = pageClockMs
  }
}

/** Which line of a scene shows at a time of the page clock. */
export const loaderLineIndex = (pageClockMs: number, lineCount = 4): number =>
  Math.floor(pageClockMs / LOADER_LINE_MS) % lineCount

/** How long to wait for the next line; a little past the boundary, so that a timer firing early never repeats one. */
export const msToNextLoaderLine = (pageClockMs: number): number =>
  LOADER_LINE_MS - (pageClockMs % LOADER_LINE_MS) + 20
