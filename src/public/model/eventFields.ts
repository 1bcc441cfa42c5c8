import { idText } from '@protocol/fields'

/** A webinar, a session, an event page: any record of an event, as the API sends it. */
export type EventLike = object | null | undefined

export type EventFields = Readonly<Record<string, unknown>>

export const fieldsOf = (event: EventLike): EventFields => (event ?? {}) as EventFields

/** The first of the named fields that holds anything; an empty text counts as nothing. */
export const firstFilledField = (fields: EventFields, ...names: string[]): unknown =>
  names.map((name) => fields[name]).find((value) => value !== undefined && value !== null && value !== '')

export const toKey = (value: unknown): string => idText(value).toLowerCase()

/** A time of a record in epoch milliseconds; null for an empty, zero or unreadable one. */
export function toInstant(value: unknown): number | null {
  if (value instanceof Date) return +value || null
  const instant = typeof value === 'string' ? Date.parse(value) : value
  return typeof instant === 'number' && instant ? instant : null
}

export const firstInstant = (fields: EventFields, ...names: string[]): number | null =>
  names.map((name) => toInstant(fields[name])).find((instant) => instant !== null) ?? null

export const STATUS_FIELDS = ['status', 'current_status', 'currentStatus'] as const

/** An event's id in calendar files. A later file with the same one replaces the entry in people's calendars. */
export const calendarIdOf = (eventId: string): string => `${eventId}@halvo`
