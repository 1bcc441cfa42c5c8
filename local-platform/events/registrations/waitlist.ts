import { dueKind } from '../../ground/dueWork'
import { noneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { readRegistrationSettings } from '../eventSettings'
import { registrationsIn } from './registration'
import { countFreeSeats } from './seats'

/**
 * Work that gives free seats to the people who have waited longest. `moveUpWaitlist.ts` does it.
 */
export const FREE_SEATS = dueKind<{ sessionId: string; isLaterRound?: boolean }>('waitlist-seats')

/**
 * Finds the people who get the next free seats. If the host has put somebody on the waitlist by
 * hand, only the host moves them.
 */
export const inLine = (webinarId: string) => ({
  webinarId,
  status: 'waitlisted',
  manualStatusOverride: noneOf([true]),
})

/**
 * Whether free seats are given to the waitlist automatically. If hosts approve each registration,
 * they also choose from the waitlist.
 */
export const movesByItself = (session: EventRecord): boolean =>
  readRegistrationSettings(session).approvalMode === 'auto'

/**
 * Whether newcomers have to wait: all seats are taken, or the free ones belong to people on the
 * waitlist.
 */
export function isFullForNewcomers(platform: Platform, session: EventRecord): boolean {
  const free = countFreeSeats(platform, session)
  if (free === null || free === 0) return free === 0
  return movesByItself(session) && registrationsIn(platform).count(inLine(session.id)) >= free
}

/** Call it in the transaction that may have freed a seat. */
export function offerFreeSeats(platform: Platform, sessionId: string): void {
  const session = sessionsIn(platform).get(sessionId)
  if (!session || !movesByItself(session) || countFreeSeats(platform, session) === 0) return
  if (registrationsIn(platform).find(inLine(sessionId))) platform.due.add(FREE_SEATS, { sessionId })
}
