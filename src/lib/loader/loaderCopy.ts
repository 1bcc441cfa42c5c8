/** Marks a sentence for the texts script; the splash is built without the translator. */
const text = (sentence: string): string => sentence

export const LOADER_STATUS_TEXT = text('Loading…')

/** The lines that take turns under each scene, in the order of the scenes. */
export const LOADER_LINES: readonly (readonly string[])[] = [
  [
    text('Mic check, one two…'),
    text('Tapping the mic. Is this thing on?'),
    text('Warming up the vocal cords…'),
    text('Shushing the background hum…'),
  ],
  [
    text('Finding your good side…'),
    text('Polishing the lens…'),
    text('Lights, camera, almost action…'),
    text('Untangling a few cables…'),
  ],
  [
    text('Pointing the dish just right…'),
    text('Bouncing off a satellite or two…'),
    text('Chasing down a strong signal…'),
    text('Lining up the stars…'),
  ],
]
