import { createLive } from '@/lib/live/Live'

/** How many frames are drawn. A stage that can make room for a contract does so while there is one. */
export const shownFrames = createLive(0)

/** The part of the stage that is kept for a frame, in pixels; null: all of it. */
export const framePlace = createLive<Record<'x' | 'y' | 'width' | 'height', number> | null>(null)
