import { noneOf, oneOf, sameText } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { EventRecord } from '../eventRecords'
import { readRegistrationSettings } from '../eventSettings'
import { registrationsIn, STATUSES_WITHOUT_SEAT, type StoredRegistration } from './registration'

/**
 * Counts the changes of an event's list and of its attendance, so that open lists know when to
 * reload.
 */
interface Versions {
  webinarId: string
  list: number
  attendance: number
}

const VERSIONS = recordKind<Versions>('registration-versions', ['webinarId'])

/** Notes that a registration has changed. */
export function raiseVersion(
  { records }: Platform,
  { webinarId, ownerId }: Pick<StoredRegistration, 'webinarId' | 'ownerId'>,
  which: 'list' | 'attendance' = 'list',
) {
  const all = records.of(VERSIONS)
  const versions = all.find({ webinarId }) ?? all.create({ ownerId, webinarId, list: 0, attendance: 0 })
  all.update(versions.id, { [which]: versions[which] + 1 })
}

function countRegistered(platform: Platform, webinarId: string): number {
  const registrations = registrationsIn(platform)
  const withoutSeat = registrations.count({ webinarId, status: oneOf(STATUSES_WITHOUT_SEAT) })
  // With `sameText`, the database counts in the index alone. Otherwise a rush would read all
  // registrations for each new one.
  return registrations.count({ webinarId: sameText(webinarId) }) - withoutSeat
}

/** Replays have no limited seats. */
function countTakenSeats(platform: Platform, webinarId: string): number {
  const forReplay = { webinarId, type: 'replay', status: noneOf(STATUSES_WITHOUT_SEAT) } as const
  return countRegistered(platform, webinarId) - registrationsIn(platform).count(forReplay)
}

/** Null for an event without a limit. */
export function countFreeSeats(platform: Platform, session: EventRecord): number | null {
  const { capacity } = readRegistrationSettings(session)
  return capacity === null ? null : Math.max(0, capacity - countTakenSeats(platform, session.id))
}

/** The counts of an event as its host's lists read them. A `limit` of 0 means none. */
export function countRegistrations(platform: Platform, session: EventRecord) {
  const webinarId = session.id
  const count = (status: string) => registrationsIn(platform).count({ webinarId, status })
  const registered = countRegistered(platform, webinarId)
  const limit = readRegistrationSettings(session).capacity ?? 0
  const taken = limit > 0 ? countTakenSeats(platform, webinarId) : registered
  const versions = platform.records.of(VERSIONS).find({ webinarId })
  return {
    registered,
    need_approval: count('pending_approval'),
    waitlisted: count('waitlisted'),
    partial: false,
    seats: { limit, taken, full: limit > 0 && taken >= limit },
    version: versions?.list ?? 0,
    attendance_version: versions?.attendance ?? 0,
  }
}
