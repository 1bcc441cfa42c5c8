import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn, STILL_TO_COME } from '../eventRecords'
import { readSchedule } from '../eventSettings'
import { announceSession } from './sessionRoutes'
import { lifecycleOf } from './showSession'
import { statusFields } from './storeSession'

/**
 * An account may have thousands of sessions and rooms. Ending more than this at once would delay
 * other requests.
 */
export const MAX_AT_ONCE = 100

function isUpcoming(platform: Platform, session: EventRecord): boolean {
  const { startMs, series } = readSchedule(session)
  const isAhead = series.recurringEvent || (startMs ?? 0) > platform.clock.now()
  return isAhead && lifecycleOf(platform, session) === 'published'
}

/**
 * Cancels an account's sessions before they are deleted, so that registrants and invited people get
 * a mail. Returns the cancelled ones.
 */
export function cancelUpcoming(platform: Platform, ownerId: string, most: number): EventRecord[] {
  const sessions = sessionsIn(platform)
  const planned = { ...STILL_TO_COME, ownerId }
  const upcoming: EventRecord[] = []
  for (const ids of sessions.listPieces(planned, { orderBy: 'scheduledStart', descending: true })) {
    upcoming.push(...sessions.getAll(ids).filter((session) => isUpcoming(platform, session)))
    if (upcoming.length >= most) break
  }
  const cancelled = upcoming.slice(0, most)
  for (const session of cancelled)
    announceSession(platform, session, sessions.update(session.id, statusFields('cancelled')))
  return cancelled
}
