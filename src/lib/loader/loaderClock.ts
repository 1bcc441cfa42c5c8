// Splash and application read the same page clock, so a loader that takes over from another is at the same picture,
// the same phase and the same line.

/** Every scene animation fits a whole number of times into this loop. */
export const LOADER_LOOP_MS = 12_000
export const LOADER_LINE_MS = 3_200

/** The value of `--sl-t` that puts every animation of a loader at the phase of the page clock. */
export const loaderPhase = (pageClockMs: number): string => `${-Math.round(pageClockMs % LOADER_LOOP_MS)}ms`

/** Which line of a scene shows at a time of the page clock. */
export const loaderLineIndex = (pageClockMs: number, lineCount = 4): number =>
  Math.floor(pageClockMs / LOADER_LINE_MS) % lineCount

/** How long to wait for the next line; a little past the boundary, so that a timer firing early never repeats one. */
export const msToNextLoaderLine = (pageClockMs: number): number =>
  LOADER_LINE_MS - (pageClockMs % LOADER_LINE_MS) + 20
