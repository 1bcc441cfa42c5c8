import { createLive } from '@/lib/live/Live'

/** How many frames are drawn. A stage that can make room for a contract does so while there is one. */
export const shownFrames = createLive(0)
