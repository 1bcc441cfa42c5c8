import { createLive } from './Live'

/** Whether the page shows the prejoin screen of a room: nobody is live on it yet. */
export const isAtRoomDoor = createLive(false)
