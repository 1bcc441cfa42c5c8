/** Tolerant readers for records from outside, in pages and on the platform: any value may come, none of them fails. */

export type AnyRecord = Record<string, unknown>

/** Whether the value is a record: an object that is no list. */
export const isRecord = (value: unknown): value is AnyRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A record as it is; anything else as a record without fields. */
export const recordOf = (value: unknown): AnyRecord => (isRecord(value) ? value : {})

/** A list as it is; anything else as no entries. */
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])

/** A text as it is; anything else, numbers too, as the empty text. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** A text without the white space around it; anything else as the empty text. */
export const trimmedTextOf = (value: unknown): string => textOf(value).trim()

/** An id, which may come as text or number, as trimmed text; empty for none. */
export const idText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

/** A finite number as it is; null for anything else, texts too. */
export const numberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

/** A finite number that may also come as text; the fallback for anything else, the empty text too. */
export function numberOf(value: unknown, fallback = 0): number {
  return numberOrNull(trimmedTextOf(value) ? Number(value) : value) ?? fallback
}

/** The value when it is one of the choices, else the fallback. */
export function choiceOf<const Choice, const Fallback>(
  value: unknown,
  choices: readonly Choice[],
  fallback: Fallback,
): Choice | Fallback {
  return choices.includes(value as Choice) ? (value as Choice) : fallback
}

/** The first of the named fields that is neither null nor missing. */
export const firstField = (record: AnyRecord, ...names: string[]): unknown =>
  names.map((name) => record[name]).find((value) => value !== undefined && value !== null)

/** The first of the named fields that holds a text or a number, as trimmed text; empty for none. */
export const firstText = (record: unknown, ...names: string[]): string =>
  names.map((name) => idText(recordOf(record)[name])).find(Boolean) ?? ''

/** The first of the values that is a text with content; empty when none is. */
export const firstFilled = (...values: unknown[]): string => values.map(textOf).find(Boolean) ?? ''

/** The parsed text; undefined when it is not JSON. */
export function parseJson(source: string | null): unknown {
  try {
    return JSON.parse(source ?? '')
  } catch {
    return undefined
  }
}

/** The words with a capital at their start. */
export const capitalize = (words = ''): string => words.replace(/^./u, (first) => first.toUpperCase())

/** The first `longest` characters of a text, counted by code point, so that no emoji is cut in half. */
export const cutText = (text: string, longest: number): string =>
  text.length <= longest
    ? text
    : Array.from(text.slice(0, longest * 2))
        .slice(0, longest)
        .join('')
