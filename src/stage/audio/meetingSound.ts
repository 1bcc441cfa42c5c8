import { createLive } from '@/lib/live/Live'

/** Whether the person has turned the meeting's sound off on this page: then nothing of the room is heard here. */
export const isMeetingSoundOff = createLive(false)
