import { isRecord, type AnyRecord } from '@protocol/fields'
import { isDataMapKey, toCamelCase, toSnakeCase } from '@protocol/recordKeys'
import { ANY_NUMBER, findExcess } from '../findExcess'
import { tooLarge } from '../refusal'

/** Fields with two names. If a record has one of them, pages that read it get both. */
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

/** A page may send two spellings of a field, and two of its other name. */
const MAX_SPELLINGS = 4
const LARGEST_MERGED = 8_000_000
const NOTHING: AnyRecord = Object.freeze({})

/** In snake_case or camelCase. Others, such as "pollID", are rare. */
const USUAL_KEY = /^[a-z0-9_]*$|^[a-z0-9]+(?:[A-Z][a-z0-9]+)*$/
const NO_KEYS: ReadonlyMap<string, string> = new Map()
const unusualKeys = new WeakMap<AnyRecord, ReadonlyMap<string, string>>()

/**
 * The record's unusual keys, by their names in snake_case. They are only looked for once, because an
 * event's settings are read a hundred times, and its host may have stored thousands of fields.
 */
function unusualKeysOf(record: AnyRecord): ReadonlyMap<string, string> {
  const known = unusualKeys.get(record)
  if (known) return known
  const unusual = Object.keys(record).filter((key) => !USUAL_KEY.test(key))
  const found =
    unusual.length > 0 ? new Map(unusual.toReversed().map((key) => [toSnakeCase(key), key])) : NO_KEYS
  unusualKeys.set(record, found)
  return found
}

/** The other name of a field that has two, in snake_case. */
export const counterpartOf = (name: string) => COUNTERPARTS.get(toSnakeCase(name))

/** A record's field by any of its names, or undefined. */
export const readField = (record: AnyRecord, name: string): unknown => new Spellings().read(record, name)

/**
 * Returns the fields of a request body, each under one name.
 * Pages send every key in two spellings. An editor changes one of them and sends the other one
 * unchanged. So the value that differs from the stored one counts.
 */
export function mergeSpellings(body: AnyRecord, stored: AnyRecord = NOTHING): AnyRecord {
  const spellings = new Spellings()
  const merged = spellings.merge(body, stored, (keys) => {
    const [first = ''] = keys
    return [
      spellings.keyOf(stored, first) ?? keys.find((key) => key !== toSnakeCase(key)) ?? toCamelCase(first),
    ]
  })
  // Blocks keep both spellings, so a small body can double at each level.
  if (findExcess(merged, LARGEST_MERGED, ANY_NUMBER)) throw tooLarge()
  return merged
}

/**
 * Compares two records. Each record and list is indexed once, so that the work doesn't grow faster
 * than the records.
 */
class Spellings {
  readonly #filledKeys = memoize((record: AnyRecord) =>
    Object.keys(record).filter((key) => record[key] != null),
  )
  readonly #itemsById = memoize(
    (list: unknown[]) =>
      new Map(
        list
          .filter(isRecord)
          .toReversed()
          .map((item) => [item.id, item]),
      ),
  )

  read(record: AnyRecord, name: string): unknown {
    const key = this.keyOf(record, name) ?? this.keyOf(record, counterpartOf(name))
    return key === undefined ? undefined : record[key]
  }

  /** The key under which a record has a field, in whichever spelling. */
  keyOf(record: AnyRecord, name: string | undefined): string | undefined {
    if (name === undefined || record === NOTHING) return undefined
    if (Object.hasOwn(record, name)) return name
    const snake = toSnakeCase(name)
    const usual = [toCamelCase(name), snake, toCamelCase(snake)].find((key) => Object.hasOwn(record, key))
    return usual ?? unusualKeysOf(record).get(snake)
  }

  /** Gives each field one value, under the names that `namesFor` chooses for its keys. */
  merge(record: AnyRecord, stored: AnyRecord, namesFor: (keys: string[]) => string[]): AnyRecord {
    const merged: AnyRecord = {}
    for (const [meaning, keys] of this.#groupKeys(record, stored)) {
      const before = this.read(stored, meaning)
      const [first = meaning] = keys
      const sent = record[keys.find((key) => !this.#isSame(record[key], before)) ?? first]
      const value = isDataMapKey(meaning) ? sent : this.#mergeInside(sent, before)
      const ownKeys = keys.filter((key) => toSnakeCase(key) === meaning)
      for (const name of namesFor(ownKeys.length > 0 ? ownKeys : [meaning])) merged[name] = value
    }
    return merged
  }

  /** Inside a record's nested blocks all spellings stay, because some readers get them as they are stored. */
  #mergeInside(value: unknown, stored: unknown): unknown {
    if (Array.isArray(value)) {
      return value.map((item, index) => this.#mergeInside(item, this.#findItem(item, index, stored)))
    }
    return isRecord(value) ? this.merge(value, isRecord(stored) ? stored : NOTHING, (keys) => keys) : value
  }

  /** The keys that spell one field, under its name in snake_case; those in camelCase come first. */
  #groupKeys(record: AnyRecord, stored: AnyRecord): Map<string, string[]> {
    const groups = new Map<string, string[]>()
    for (const key of Object.keys(record)) {
      const snake = toSnakeCase(key)
      const meaning = this.#meaningOf(snake, record, stored)
      const keys = groups.get(meaning) ?? []
      if (keys.length < MAX_SPELLINGS) groups.set(meaning, key === snake ? [...keys, key] : [key, ...keys])
    }
    return groups
  }

  /**
   * If the stored record only has the field's other name, that one is meant. In a new record, both
   * names are one field as long as their values agree.
   */
  #meaningOf(name: string, record: AnyRecord, stored: AnyRecord): string {
    const counterpart = COUNTERPARTS.get(name)
    if (counterpart === undefined || this.keyOf(stored, name) !== undefined) return name
    if (this.keyOf(stored, counterpart) !== undefined) return counterpart
    const [own, other] = [this.keyOf(record, name), this.keyOf(record, counterpart)]
    const isOneField = own !== undefined && other !== undefined && this.#isSame(record[own], record[other])
    return isOneField && SAME_MEANING.some(([main]) => main === counterpart) ? counterpart : name
  }

  /** Finds an item of a list by its id, or without one by its index. */
  #findItem(item: unknown, index: number, stored: unknown): unknown {
    if (!Array.isArray(stored)) return undefined
    const id = isRecord(item) ? item.id : undefined
    return id === undefined ? stored[index] : this.#itemsById(stored).get(id)
  }

  /** Whether a value is what was stored, apart from the names that pages add when they read. */
  #isSame(value: unknown, stored: unknown): boolean {
    if (Array.isArray(value)) {
      if (!Array.isArray(stored) || value.length !== stored.length) return false
      return value.every((item, index) => this.#isSame(item, stored[index]))
    }
    if (!isRecord(value)) return Object.is(value ?? null, stored ?? null)
    if (!isRecord(stored)) return false
    return (
      this.#filledKeys(stored).every((key) => this.read(value, key) != null) &&
      Object.keys(value).every((key) => this.#isSame(value[key], this.read(stored, key)))
    )
  }
}

/** Computes the answer for each source only once. */
function memoize<Source extends object, Answer>(make: (source: Source) => Answer) {
  const answers = new Map<Source, Answer>()
  return (source: Source): Answer => {
    const answer = answers.get(source) ?? make(source)
    answers.set(source, answer)
    return answer
  }
}
