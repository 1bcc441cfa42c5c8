import type { AnyRecord } from '@protocol/fields'
import { findRoomRecord } from '../live/rooms/roomRecords'
import type { Platform } from '../platform'
import type { Stored } from '../ground/storage/records'
import { readField } from '../ground/storage/spellings'

/** Sessions, landing pages and registrations are ordinary records: hosts edit them as such. */

export type EventRecord = Stored<AnyRecord>

export const sessionsIn = ({ records }: Pick<Platform, 'records'>) => records.of('entity:scheduled-meeting')
export const eventPagesIn = ({ records }: Pick<Platform, 'records'>) => records.of('entity:event')

/** The first of the named fields that says anything, however the record spells it. */
export const readFirst = (record: AnyRecord, ...names: string[]): unknown =>
  names
    .map((name) => readField(record, name))
    .find((value) => value !== undefined && value !== null && value !== '')

export const readText = (record: AnyRecord, ...names: string[]): string => {
  const value = readFirst(record, ...names)
  return typeof value === 'string' ? value : ''
}

/** Whether an id or a room's name leads to this session. */
export function isSessionOf(platform: Platform, session: EventRecord, name: string): boolean {
  if (session.id === name) return true
  const room = findRoomRecord(platform, name)
  return room !== null && room.id === findRoomRecord(platform, readText(session, 'room_id'))?.id
}
