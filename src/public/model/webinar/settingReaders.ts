import { listOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { isSetFlag } from '../join/isOpenAccessWebinar'

/** The most seats that a webinar can have. */
export const MAX_WEBINAR_CAPACITY = 1000

/** A switch of a record; the default when the record says nothing. */
export const readFlag = (value: unknown, fallback: boolean): boolean =>
  value === undefined || value === null ? fallback : isSetFlag(value) || value === 1

/** Addresses trimmed and lower-cased, each once. Takes a list of texts or of people, or one text with separators. */
export function normalizeEmailList(list: unknown): string[] {
  const entries = typeof list === 'string' ? list.split(/[\s,;]+/) : listOf(list)
  const addresses = entries.map((entry) =>
    (trimmedTextOf(entry) || trimmedTextOf(recordOf(entry).email)).toLowerCase(),
  )
  return [...new Set(addresses.filter(Boolean))]
}

/** The whole number with which a typed text begins; NaN for none. */
export const leadingWholeNumber = (value: unknown): number =>
  typeof value === 'number' ? Math.trunc(value) : Number.parseInt(textOf(value), 10)

/** A number of seats from 1 to the maximum; null means no limit. */
export function normalizeCapacity(value: unknown, maximum = MAX_WEBINAR_CAPACITY): number | null {
  const seats = leadingWholeNumber(value)
  return seats >= 1 ? Math.min(seats, maximum) : null
}

/** The calendar day with which a text begins; null for none. */
export const readDay = (value: unknown): string | null =>
  /^\d{4}-\d{2}-\d{2}/.exec(textOf(value))?.[0] ?? null

/** The digits of a passcode, at most four. */
export const passcodeDigits = (typed: string): string => typed.replaceAll(/\D/g, '').slice(0, 4)

/** The host's alert switches, by name. */
export const readHostAlerts = (value: unknown): Record<string, boolean> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).filter(
      (entry): entry is [string, boolean] => typeof entry[1] === 'boolean',
    ),
  )
