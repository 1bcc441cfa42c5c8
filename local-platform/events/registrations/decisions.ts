import type { Platform } from '../../platform'
import { sessionsIn } from '../eventRecords'
import type { Delivery } from '../mails/deliver'
import { mailRegistrant } from '../mails/registrantMails'
import { forgetEarlierAttendance } from './attendance'
import { putOutOfRoom, putOutOfWaitingRoom } from './putOutOfRoom'
import { announceRegistration } from './register'
import {
  approvalOf,
  hasSeat,
  type Registration,
  registrationsIn,
  type StoredRegistration,
  TURNED_AWAY_STATUSES,
} from './registration'
import { countFreeSeats, raiseVersion } from './seats'
import { offerFreeSeats } from './waitlist'

/**
 * What hosts decide about registrants. The routes check who asks; these functions keep seats, links
 * and room correct.
 */

export interface Decision {
  /** "skipped": it was so already. */
  outcome: 'approved' | 'declined' | 'cancelled' | 'removed' | 'no_seat' | 'skipped'
  registration: StoredRegistration
  /** Null when nobody was mailed. */
  mail: Delivery | null
}

/** Announced because the event's pages show the free seats. */
function announceRecord(
  { events }: Platform,
  name: 'record.updated' | 'record.deleted',
  { id, ownerId, webinarId }: StoredRegistration,
) {
  events.announce(name, ownerId ?? '', { kind: 'webinar-registration', id, webinarId })
}

function putOut(platform: Platform, registration: StoredRegistration) {
  putOutOfRoom(platform, registration)
  putOutOfWaitingRoom(platform, registration)
}

/** Changes fields that don't affect seats: a note, attendance, or the campaigns that were sent. */
export function changeRegistration(
  platform: Platform,
  id: string,
  changes: Partial<Registration>,
  version: 'list' | 'attendance' = 'list',
): StoredRegistration {
  return platform.records.transaction(() => {
    const changed = registrationsIn(platform).update(id, changes)
    raiseVersion(platform, changed, version)
    return changed
  })
}

/** Moves somebody to any status and mails nobody. Null, with nothing changed, when that takes a seat and none is free. */
export function setRegistrationStatus(
  platform: Platform,
  id: string,
  status: string,
  more: Partial<Registration> = {},
): StoredRegistration | null {
  const before = registrationsIn(platform).need(id)
  const getsSeat = hasSeat({ status }) && !hasSeat(before)
  const changed = platform.records.transaction(() => {
    const session = sessionsIn(platform).need(before.webinarId)
    if (getsSeat && (more.type ?? before.type) !== 'replay' && countFreeSeats(platform, session) === 0)
      return null
    const losesSeat = hasSeat(before) && !hasSeat({ status })
    const comesBack = TURNED_AWAY_STATUSES.includes(before.status) && !TURNED_AWAY_STATUSES.includes(status)
    const after = changeRegistration(platform, id, {
      ...more,
      status,
      ...(getsSeat && { seatedAt: platform.clock.isoNow() }),
      approvalStatus: approvalOf(status),
      registrationVersion: (before.registrationVersion ?? 0) + 1,
      linkVersion: (before.linkVersion ?? 0) + Number(comesBack),
    })
    if (losesSeat) offerFreeSeats(platform, after.webinarId)
    return after
  })
  if (changed && getsSeat) announceRegistration(platform, 'registration.approved', changed)
  if (changed) announceRecord(platform, 'record.updated', changed)
  if (changed && !hasSeat(changed)) putOut(platform, changed)
  return changed
}

/** Declines somebody who waits; cancels somebody who is in, which frees the seat and ends the link. Both are told. */
export function turnAwayRegistration(platform: Platform, registration: StoredRegistration): Decision {
  if (TURNED_AWAY_STATUSES.includes(registration.status))
    return { outcome: 'skipped', registration, mail: null }
  const outcome = hasSeat(registration) ? 'cancelled' : 'declined'
  const changed =
    setRegistrationStatus(platform, registration.id, outcome === 'declined' ? 'rejected' : outcome) ??
    registration
  return { outcome, registration: changed, mail: mailRegistrant(platform, changed, outcome) }
}

/** As if the person had never registered; nobody is mailed. */
export function removeRegistration(platform: Platform, registration: StoredRegistration): Decision {
  platform.records.transaction(() => {
    registrationsIn(platform).remove(registration.id)
    forgetEarlierAttendance(platform, registration.id)
    raiseVersion(platform, registration)
    if (hasSeat(registration)) offerFreeSeats(platform, registration.webinarId)
  })
  announceRecord(platform, 'record.deleted', registration)
  putOut(platform, registration)
  return { outcome: 'removed', registration, mail: null }
}
