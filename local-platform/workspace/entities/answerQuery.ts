import type { AnyRecord } from '@protocol/fields'
import { readField } from '../../ground/storage/spellings'

/** What a list request asks for: fields to match, an order, and a part of the whole. */
export function answerQuery<T extends AnyRecord>(records: readonly T[], query: AnyRecord): T[] {
  const { sort, limit, skip, ...conditions } = query
  const matching = records.filter((record) =>
    Object.entries(conditions).every(([key, wanted]) => matches(readField(record, key), wanted)),
  )
  const from = count(skip) ?? 0
  return sorted(matching, sort).slice(from, from + (count(limit) ?? Infinity))
}

/** An address carries only texts, so values are compared as texts. */
function matches(value: unknown, wanted: unknown): boolean {
  if (Array.isArray(wanted)) return wanted.some((one) => matches(value, one))
  if (Array.isArray(value)) return value.some((one) => matches(one, wanted))
  return textOf(value) === (wanted === 'null' ? '' : textOf(wanted))
}

const textOf = (value: unknown) =>
  typeof value === 'string' ? value : value == null ? '' : JSON.stringify(value)

/** Records without the field come last in either direction. */
function sorted<T extends AnyRecord>(records: readonly T[], sort: unknown): readonly T[] {
  if (typeof sort !== 'string' || !sort) return records
  const direction = sort.startsWith('-') ? -1 : 1
  const key = sort.replace(/^-/, '')
  const valueOf = (record: T) => readField(record, key) ?? null
  return records.toSorted((a, b) => {
    const [left, right] = [valueOf(a), valueOf(b)]
    if (left === null || right === null) return Number(left === null) - Number(right === null)
    // Of two made at the same moment the greater id is the newer one.
    return direction * (compare(left, right) || compare(a.id, b.id))
  })
}

function compare(left: unknown, right: unknown): number {
  if (typeof left === 'number' && typeof right === 'number') return left - right
  return textOf(left).localeCompare(textOf(right), 'en')
}

function count(value: unknown): number | null {
  const number = Number(value)
  return value !== undefined && Number.isInteger(number) && number >= 0 ? number : null
}
