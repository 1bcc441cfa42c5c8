import type { Participant } from '../rooms/participant'

/**
 * Somebody is connected, or may be back in a moment, or is gone. Until they are gone they have their place in
 * `LiveRoom.participants`: so whoever has a place is there, or expected back.
 */

/** Whether somebody is there now. */
export const isConnected = ({ socket }: Pick<Participant, 'socket'>): boolean => socket !== null

/** How long the place of somebody is kept who is no longer connected. Slow phones take so long to reload a page. */
export const KEPT_PLACE_MS = 30_000

const QUICK_RELOAD_MS = 5_000

/**
 * Whether somebody with a place still counts for those who come next. Most who have closed the page don't come back, so
 * only a quick reload does.
 */
export const countsForNext = ({ isPageClosed, person }: Participant, now: number): boolean =>
  !isPageClosed || now < (person.disconnectedAt ?? 0) + QUICK_RELOAD_MS
