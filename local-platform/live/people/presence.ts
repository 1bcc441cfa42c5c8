import type { Participant } from '../rooms/participant'

/**
 * Somebody is connected, or may be back in a moment, or is gone. Until they are gone they have their place in
 * `LiveRoom.participants`: so whoever has a place is there, or expected back.
 */

/** Whether somebody is there now. */
export const isConnected = ({ socket }: Pick<Participant, 'socket'>): boolean => socket !== null

const LOST_LINK_MS = 30_000
/** Who has closed the page only comes back if they have reloaded it. Slow phones take so long. */
const RELOAD_MS = 20_000

/** How long the place of somebody is kept who is no longer connected. */
export const keptPlaceMs = ({ isPageClosed }: Participant): number =>
  isPageClosed ? RELOAD_MS : LOST_LINK_MS
