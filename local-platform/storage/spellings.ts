import { isDataMapKey, toCamelCase, toSnakeCase } from '@protocol/recordKeys'

export type AnyRecord = Record<string, unknown>

export const isRecord = (value: unknown): value is AnyRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Names that pages add to what they read. They mean the other field, unless the record has both of its own. */
const ADDED_NAMES: Readonly<Record<string, string>> = {
  _id: 'id',
  fullName: 'name',
  sortorder: 'order',
  createdDate: 'createdAt',
  updatedDate: 'updatedAt',
}

/** The one name under which a record keeps a field, whatever a request calls it. */
export function fieldName(key: string, record: AnyRecord = {}): string {
  const name = toCamelCase(key)
  return name in record ? name : (ADDED_NAMES[name] ?? name)
}

/**
 * The fields of a request body, each under one name. Pages send every key in two spellings, and an editor that
 * changed one of them sends the other as it had read it. So the value that differs from the stored one counts.
 */
export function settleBody(body: AnyRecord, stored?: AnyRecord): AnyRecord {
  const before = stored ?? {}
  const ownNames = stored ?? namesWithOwnMeaning(body)
  const settled: AnyRecord = {}
  for (const [key, value] of camelCaseFirst(body)) {
    const name = fieldName(key, ownNames)
    const isStale = name in settled && (isSame(value, before[name]) || !isSame(settled[name], before[name]))
    if (!isStale) settled[name] = value
  }
  for (const [name, value] of Object.entries(settled)) {
    if (!isDataMapKey(name)) settled[name] = settleInside(value, before[name])
  }
  return settled
}

/**
 * Inside a record's own blocks both spellings stay, for some readers get them as they are stored; both then hold
 * the value that changed.
 */
function settleInside(value: unknown, stored: unknown): unknown {
  if (Array.isArray(value)) {
    return value.map((item, index) => settleInside(item, counterpart(item, index, stored)))
  }
  if (!isRecord(value)) return value
  const before = isRecord(stored) ? stored : {}
  const settled: AnyRecord = {}
  for (const [key, own] of Object.entries(value)) {
    if (isAddedName(key, value, before)) continue
    const other = otherSpelling(key)
    const old = read(before, key)
    const winner = other in value && isSame(own, old) ? value[other] : own
    // Both changed, each to something else: the camelCase one counts.
    const camel =
      other in value && !isSame(value[other], old) && !isSame(own, old) ? value[toCamelCase(key)] : winner
    settled[key] = isDataMapKey(key) ? camel : settleInside(camel, old)
  }
  return settled
}

/** A name that a page added when it read the record, and that says nothing new. */
function isAddedName(key: string, value: AnyRecord, before: AnyRecord): boolean {
  const meaning = ADDED_NAMES[toCamelCase(key)]
  if (meaning === undefined || !(meaning in value) || key in before || otherSpelling(key) in before)
    return false
  return isSame(value[key], before[meaning] ?? value[meaning])
}

/** A new record may mean two things by "name" and "full_name": it does when they differ. */
function namesWithOwnMeaning(body: AnyRecord): AnyRecord {
  const named = Object.fromEntries(Object.entries(body).map(([key, value]) => [toCamelCase(key), value]))
  return Object.fromEntries(
    Object.entries(ADDED_NAMES)
      .filter(
        ([added, meaning]) => added in named && meaning in named && !isSame(named[added], named[meaning]),
      )
      .map(([added]) => [added, true]),
  )
}

const camelCaseFirst = (body: AnyRecord) =>
  Object.entries(body).toSorted(([a], [b]) => Number(toCamelCase(b) === b) - Number(toCamelCase(a) === a))

const otherSpelling = (key: string) => (toSnakeCase(key) === key ? toCamelCase(key) : toSnakeCase(key))

/** Items of a list are known by their id; those without one by their place. */
function counterpart(item: unknown, index: number, stored: unknown): unknown {
  if (!Array.isArray(stored)) return undefined
  const id = isRecord(item) ? item.id : undefined
  return id === undefined ? stored[index] : stored.find((other) => isRecord(other) && other.id === id)
}

/** A field in whichever spelling the record has it. */
function read(record: AnyRecord, key: string): unknown {
  if (key in record) return record[key]
  const other = otherSpelling(key)
  if (other in record) return record[other]
  const meaning = ADDED_NAMES[toCamelCase(key)]
  return meaning === undefined ? undefined : record[meaning]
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
    Object.keys(stored).every((key) => isSame(read(value, key), stored[key])) &&
    Object.keys(value).every((key) => isSame(value[key], read(stored, key)))
  )
}
