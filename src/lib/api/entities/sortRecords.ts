import type { AnyRecord } from '@protocol/fields'

function compareValues(a: unknown, b: unknown): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  return String(a).localeCompare(String(b))
}

/** Sorts records by a field, a leading "-" for descending. Records without the field come last either way. */
export function sortRecords<T>(records: readonly T[], sort?: string): T[] {
  if (!sort) return [...records]
  const field = sort.replace(/^-/, '')
  const direction = sort.startsWith('-') ? -1 : 1
  return records.toSorted((left, right) => {
    const a = (left as AnyRecord)[field]
    const b = (right as AnyRecord)[field]
    const isMissing = (value: unknown) => value === undefined || value === null
    if (isMissing(a) || isMissing(b)) return Number(isMissing(a)) - Number(isMissing(b))
    return direction * compareValues(a, b)
  })
}
