import { type AnyRecord, listOf, numberOf, textOf } from '@protocol/fields'
import { type Match, noneOf, within } from '../ground/storage/conditions'
import type { Stored } from '../ground/storage/records'
import { readField } from '../ground/storage/spellings'
import { findRoomRecord } from '../live/rooms/roomRecords'
import type { Platform } from '../platform'
import { entityKind } from '../workspace/entities/entityRules'

/** Sessions, landing pages and registrations are ordinary records: hosts edit them as such. */

export type EventRecord = Stored<AnyRecord>

export const sessionsIn = ({ records }: Pick<Platform, 'records'>) =>
  records.of(entityKind('scheduled-meeting'))
export const eventPagesIn = ({ records }: Pick<Platform, 'records'>) => records.of(entityKind('event'))

/**
 * Finds sessions that may start in this time. All series are included, because only their first
 * start is stored. A workspace may have thousands of sessions, and reading all of them would delay
 * other requests.
 */
export const startingWithin = ({ from, before }: { from: number; before?: number }): Match<AnyRecord>[] => [
  {
    scheduledStart: within({
      from: new Date(from).toISOString(),
      before: before === undefined ? undefined : new Date(before).toISOString(),
    }),
    recurringEvent: noneOf([true]),
  },
  { recurringEvent: true },
]

/**
 * Finds sessions that may still take place. A series has the status "completed" after each of its
 * meetings.
 */
export const STILL_TO_COME: Match<AnyRecord> = {
  status: noneOf(['draft', 'cancelled']),
  anyOf: [{ status: noneOf(['completed']) }, { recurringEvent: true }],
}

/** The first of the named fields that isn't empty, in any spelling. */
export const readFirst = (record: AnyRecord, ...names: string[]): unknown =>
  names
    .map((name) => readField(record, name))
    .find((value) => value !== undefined && value !== null && value !== '')

/** `readFirst` as a text; empty for anything else. */
export const readFirstText = (record: AnyRecord, ...names: string[]): string =>
  textOf(readFirst(record, ...names))

/** Whether a session is a patient's appointment in a clinic's room. */
export const isVisit = (platform: Pick<Platform, 'records'>, session: AnyRecord): boolean =>
  findRoomRecord(platform, readFirstText(session, 'room_id'))?.kind === 'visit'

/**
 * The id by which rooms know a patient's appointment. It is another one once the appointment was given to
 * another patient: the one before may still be there, or wait.
 */
export function appointmentIdOf({ id, linkVersion }: AnyRecord): string {
  const version = numberOf(linkVersion)
  return version === 0 ? textOf(id) : `${textOf(id)}.${version}`
}

/** The appointment with such an id. Null once it was given to another patient. */
export function findAppointment(platform: Pick<Platform, 'records'>, appointmentId = ''): EventRecord | null {
  const session = sessionsIn(platform).get(appointmentId.split('.')[0] ?? '')
  return session && appointmentIdOf(session) === appointmentId ? session : null
}

/**
 * Whether an id or a room's name leads to this session. If a session is moved while a room holds
 * it, that room keeps it until it ends, because its audience is still watching.
 */
export function isSessionOf(platform: Platform, session: EventRecord, name: string): boolean {
  if (session.id === name) return true
  const room = findRoomRecord(platform, name)
  // A session may name a room of another account. It doesn't belong to that room.
  if (!room || room.ownerId !== session.ownerId) return false
  return (
    session.heldInRoomId === room.id ||
    room.id === findRoomRecord(platform, readFirstText(session, 'room_id'))?.id
  )
}

/** Whether a session was moved out of a room: people still come there for it, by the links that they got before. */
export const hasLeftRoom = (platform: Platform, session: EventRecord, roomId: string): boolean =>
  listOf(session.earlierRoomIds).includes(roomId) && !isSessionOf(platform, session, roomId)
