import { isRecord, numberOrNull, recordOf } from '@protocol/fields'
import { normalizeWebAddress } from '@/lib/forms/fieldChecks'

/** Reads one stored value. What breaks the rule becomes the field's default: nothing is shortened or converted. */
export type FieldRule<Value> = (value: unknown) => Value

type Rules = Record<string, FieldRule<unknown>>
type Checked<Fields extends Rules> = { [Name in keyof Fields]: ReturnType<Fields[Name]> }

/** The name of a font: 1 to 80 letters or digits of any script, spaces, dots, hyphens and underscores. */
export const FONT_NAME_PATTERN = /^[\p{L}\p{N} ._-]{1,80}$/u

export const textRule =
  (longest: number, fallback = ''): FieldRule<string> =>
  (value) =>
    typeof value === 'string' && value.length <= longest ? value : fallback

export const optionalTextRule =
  (longest: number): FieldRule<string | undefined> =>
  (value) =>
    typeof value === 'string' && value.length <= longest ? value : undefined

export const linkRule: FieldRule<string> = (value) => {
  const address = normalizeWebAddress(textRule(2048)(value))
  return address.ok ? address.url : ''
}

export const colorRule: FieldRule<string | undefined> = (value) =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : undefined

export const fontRule: FieldRule<string | undefined> = (value) =>
  typeof value === 'string' && FONT_NAME_PATTERN.test(value.trim()) ? value.trim() : undefined

export const flagRule: FieldRule<boolean> = (value) => value === true

export const numberRule =
  <Fallback extends number | null>(min: number, max: number, fallback: Fallback) =>
  (value: unknown): number | Fallback => {
    const number = numberOrNull(value)
    return number !== null && number >= min && number <= max ? number : fallback
  }

export const integerRule =
  <Fallback extends number | null>(min: number, max: number, fallback: Fallback) =>
  (value: unknown): number | Fallback =>
    Number.isInteger(value) ? numberRule(min, max, fallback)(value) : fallback

/** A record of exactly these fields; those that come out absent are left out. */
export const recordRule =
  <Fields extends Rules>(fields: Fields): FieldRule<Checked<Fields>> =>
  (value) => {
    const checked = Object.entries(fields).map(([name, rule]) => [name, rule(recordOf(value)[name])])
    return Object.fromEntries(checked.filter(([, field]) => field !== undefined)) as Checked<Fields>
  }

/** The first records of a list, unknown fields included. Any other item makes the list empty. */
export const listRule =
  <Fields extends Rules>(fields: Fields, most: number): FieldRule<Checked<Fields>[]> =>
  (value) =>
    Array.isArray(value) && value.every(isRecord)
      ? value.slice(0, most).map((item) => ({ ...item, ...recordRule(fields)(item) }))
      : []
