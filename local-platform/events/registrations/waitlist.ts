import { dueKind } from '../../ground/dueWork'
import { noneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { readRegistrationSettings } from '../eventSettings'
import { registrationsIn } from './registration'
import { countFreeSeats } from './seats'

/** Free seats go to those who wait for one, the first in line first: `moveUpWaitlist.ts` does it. */
export const FREE_SEATS = dueKind<{ sessionId: string; isLaterRound?: boolean }>('waitlist-seats')

/** Who waits for a seat. Whom the host has put there by hand waits for the host. */
export const inLine = (webinarId: string) => ({
  webinarId,
  status: 'waitlisted',
  manualStatusOverride: noneOf([true]),
})

/** Where hosts approve each registration, they also choose whom of the waitlist they let in. */
export const movesByItself = (session: EventRecord): boolean =>
  readRegistrationSettings(session).approvalMode === 'auto'

/** Whether all seats are taken, or belong to those who have waited for one: newcomers stand behind them. */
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
