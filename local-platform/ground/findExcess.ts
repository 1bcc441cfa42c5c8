/**
 * No real record is nested deeper. A much deeper one would overflow the stack of functions that
 * walk through it.
 */
const DEEPEST = 64

interface MostFields {
  /** All fields, records and lists in a value. */
  together: number
  ofOneRecord: number
}

/**
 * Many functions look at each field. The longest list of registrants that our pages send has two
 * thirds of this. The fields of a single record are read again and again while it is stored, and our
 * pages send none with thousands.
 */
const MOST_FIELDS: MostFields = { together: 30_000, ofOneRecord: 5_000 }
export const ANY_NUMBER: MostFields = { together: Infinity, ofOneRecord: Infinity }

/**
 * A record with a field `toString` can't be turned into text, so pages that show it would fail. Field
 * names are also read in the other spelling.
 */
const TO_STRING = /^to(?:_+s|S)tring$/

/**
 * Returns what is wrong with a value from outside, or null. Stops after `largest` characters or
 * `most` fields.
 */
export function findExcess(
  value: unknown,
  largest = Infinity,
  most = MOST_FIELDS,
): 'too_deep' | 'too_large' | 'unreadable' | null {
  let left = largest
  let fieldsLeft = most.together
  const walk = (one: unknown, depth: number): ReturnType<typeof findExcess> => {
    left -= weightOf(one)
    if (left < 0) return 'too_large'
    if (typeof one !== 'object' || one === null || ArrayBuffer.isView(one)) return null
    if (depth > DEEPEST) return 'too_deep'
    const keys = Array.isArray(one) ? [] : Object.keys(one)
    for (const key of keys) left -= weightOf(key)
    if (keys.some((key) => TO_STRING.test(key))) return 'unreadable'
    fieldsLeft -= keys.length + 1
    if (fieldsLeft < 0 || keys.length > most.ofOneRecord) return 'too_large'
    for (const inner of Array.isArray(one) ? one : Object.values(one)) {
      const excess = walk(inner, depth + 1)
      if (excess) return excess
    }
    return null
  }
  return walk(value, 1)
}

/** About what the value itself takes as JSON, without what it holds. */
function weightOf(value: unknown): number {
  if (typeof value === 'string') return value.length + 3
  return ArrayBuffer.isView(value) ? value.byteLength : 4
}
