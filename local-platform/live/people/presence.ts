import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'

/**
 * Somebody is connected, or may be back in a moment, or is gone. Until they are gone they have their place in
 * `LiveRoom.participants`: so whoever has a place is there, or expected back.
 */

/** Whether somebody is there now. */
export const isConnected = ({ socket }: Pick<Participant, 'socket'>): boolean => socket !== null

const LOST_LINK_MS = 30_000
/** Who has closed the page only comes back if they have reloaded it. */
const RELOAD_MS = 10_000

/**
 * How long the place of somebody is kept who is no longer connected. In a clinic, a slow reload has time, too: it would
 * end a patient's visit, and the next patient ends the place anyway.
 */
export const keptPlaceMs = (room: LiveRoom, { isPageClosed }: Participant): number =>
  isPageClosed && !room.isForPatients() ? RELOAD_MS : LOST_LINK_MS
