import { choiceOf, numberOf, type AnyRecord } from '@protocol/fields'

const isPresent = (value: unknown) =>
  value !== undefined && value !== null && (typeof value !== 'string' || value.trim() !== '')

/** The first candidate that holds a value; a blank text holds none. */
export const firstPresent = (...candidates: unknown[]): unknown => candidates.find(isPresent)

/** The first of a record's fields that holds a value. */
export const presentField = (record: AnyRecord, ...names: string[]): unknown =>
  firstPresent(...names.map((name) => record[name]))

/** A text or number as text, untrimmed; the fallback for a blank text and anything else. */
export const textOr = (value: unknown, fallback = ''): string =>
  (typeof value === 'string' || typeof value === 'number') && isPresent(value) ? String(value) : fallback

/** A finite number, which may come as text. */
export function numberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  const number = numberOf(value, Number.NaN)
  return Number.isNaN(number) ? fallback : number
}

/** The value as a number held between two bounds. */
export function clampNumberOr<Fallback extends number | null>(
  value: unknown,
  min: number,
  max: number,
  fallback: Fallback,
): number | Fallback {
  const number = numberOr(value, fallback)
  return number === null ? fallback : Math.min(max, Math.max(min, number))
}

/** The value when it is one of the allowed texts. */
export const pickAllowed = <Choice extends string>(
  value: unknown,
  allowed: readonly Choice[],
  fallback: Choice,
) => choiceOf(textOr(value), allowed, fallback)
