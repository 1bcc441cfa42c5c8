import { isRecord, type AnyRecord } from '@protocol/fields'
import { isDataMapKey, toCamelCase, toSnakeCase } from '@protocol/recordKeys'

/** Where a record has one of two such names, pages that read it find both. */
const SAME_MEANING: readonly (readonly [string, string])[] = [
  ['id', '_id'],
  ['name', 'full_name'],
  ['order', 'sortorder'],
  ['created_at', 'created_date'],
  ['updated_at', 'updated_date'],
]
const COUNTERPARTS = new Map(
  SAME_MEANING.flatMap(([one, other]) => [[one, other] as const, [other, one] as const]),
)

/** A record's field by any of its names, or undefined. */
export function readField(record: AnyRecord, name: string): unknown {
  const key = keyOf(record, name) ?? keyOf(record, COUNTERPARTS.get(toSnakeCase(name)))
  return key === undefined ? undefined : record[key]
}

/**
 * The fields of a request body, each under one name. Pages send every key in two spellings, and an editor that
 * changed one of them sends the other as it had read it. So the value that differs from the stored one counts.
 */
export function settleBody(body: AnyRecord, stored: AnyRecord = {}): AnyRecord {
  return settle(body, stored, (keys) => {
    const [first = ''] = keys
    return [keyOf(stored, first) ?? keys.find((key) => key !== toSnakeCase(key)) ?? toCamelCase(first)]
  })
}

/** Inside a record's own blocks all spellings stay, for some readers get them as they are stored. */
function settleInside(value: unknown, stored: unknown): unknown {
  if (Array.isArray(value)) {
    return value.map((item, index) => settleInside(item, findItem(item, index, stored)))
  }
  return isRecord(value) ? settle(value, isRecord(stored) ? stored : {}, (keys) => keys) : value
}

/** Gives each field its one value, and stores it under the names that are chosen for its keys. */
function settle(record: AnyRecord, stored: AnyRecord, namesFor: (keys: string[]) => string[]): AnyRecord {
  const settled: AnyRecord = {}
  for (const [meaning, keys] of groupKeys(record, stored)) {
    const before = readField(stored, meaning)
    const [first = meaning] = keys
    const sent = record[keys.find((key) => !isSame(record[key], before)) ?? first]
    const value = isDataMapKey(meaning) ? sent : settleInside(sent, before)
    const ownKeys = keys.filter((key) => toSnakeCase(key) === meaning)
    for (const name of namesFor(ownKeys.length > 0 ? ownKeys : [meaning])) settled[name] = value
  }
  return settled
}

/** The keys that spell one field, under its name in snake_case; those in camelCase come first. */
function groupKeys(record: AnyRecord, stored: AnyRecord): Map<string, string[]> {
  const groups = new Map<string, string[]>()
  for (const key of Object.keys(record)) {
    const meaning = meaningOf(toSnakeCase(key), record, stored)
    const keys = groups.get(meaning) ?? []
    if (key === toSnakeCase(key)) keys.push(key)
    else keys.unshift(key)
    groups.set(meaning, keys)
  }
  return groups
}

/** A name that the stored record lacks means its counterpart there. In a new record the two are one while they agree. */
function meaningOf(name: string, record: AnyRecord, stored: AnyRecord): string {
  const counterpart = COUNTERPARTS.get(name)
  if (counterpart === undefined || keyOf(stored, name) !== undefined) return name
  if (keyOf(stored, counterpart) !== undefined) return counterpart
  const [own, other] = [keyOf(record, name), keyOf(record, counterpart)]
  const isOneField = own !== undefined && other !== undefined && isSame(record[own], record[other])
  return isOneField && SAME_MEANING.some(([main]) => main === counterpart) ? counterpart : name
}

/** The key under which a record has a field, in whichever spelling. */
function keyOf(record: AnyRecord, name: string | undefined): string | undefined {
  if (name === undefined) return undefined
  const snake = toSnakeCase(name)
  const usual = [name, toCamelCase(name), snake].find((key) => Object.hasOwn(record, key))
  return usual ?? Object.keys(record).find((key) => toSnakeCase(key) === snake)
}

/** Items of a list are known by their id; those without one by their place. */
function findItem(item: unknown, index: number, stored: unknown): unknown {
  if (!Array.isArray(stored)) return undefined
  const id = isRecord(item) ? item.id : undefined
  return id === undefined ? stored[index] : stored.find((other) => isRecord(other) && other.id === id)
}

/** Whether a value is what was stored, apart from the names that pages add when they read. */
function isSame(value: unknown, stored: unknown): boolean {
  if (Array.isArray(value)) {
    if (!Array.isArray(stored) || value.length !== stored.length) return false
    return value.every((item, index) => isSame(item, stored[index]))
  }
  if (!isRecord(value)) return Object.is(value ?? null, stored ?? null)
  if (!isRecord(stored)) return false
  return (
    Object.keys(stored).every((key) => isSame(readField(value, key), stored[key])) &&
    Object.keys(value).every((key) => isSame(value[key], readField(stored, key)))
  )
}
