/**
 * No real record is nested deeper. A much deeper one would overflow the stack of functions that
 * walk through it.
 */
const DEEPEST = 64
/**
 * The most fields, records and lists in a value, because many functions look at each. The longest
 * list of registrants that our pages send has two thirds of this.
 */
const MAX_FIELDS = 30_000

/**
 * Returns what is wrong with a value from outside, or null. Stops after `largest` characters or
 * `mostFields`.
 */
export function findExcess(
  value: unknown,
  largest = Infinity,
  mostFields = MAX_FIELDS,
): 'too_deep' | 'too_large' | null {
  let left = largest
  let fieldsLeft = mostFields
  const walk = (one: unknown, depth: number): ReturnType<typeof findExcess> => {
    left -= weightOf(one)
    if (left < 0) return 'too_large'
    if (typeof one !== 'object' || one === null || ArrayBuffer.isView(one)) return null
    if (depth > DEEPEST) return 'too_deep'
    const keys = Array.isArray(one) ? [] : Object.keys(one)
    for (const key of keys) left -= weightOf(key)
    fieldsLeft -= keys.length + 1
    if (fieldsLeft < 0) return 'too_large'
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
