import { isDataMapKey, toCamelCase, toSnakeCase } from '@protocol/recordKeys'

/** Deeper than any real record; only a structure gone wrong reaches it. */
const DEPTH_LIMIT = 64

/** Other names under which the application reads a field of an answer. */
const ANSWER_ALIASES = new Map<string, readonly string[]>([
  ['_id', ['id']],
  ['id', ['_id']],
  ['createdAt', ['created_at', 'created_date']],
  ['updatedAt', ['updated_at', 'updated_date']],
  ['created_date', ['createdAt']],
  ['updated_date', ['updatedAt']],
  ['sortorder', ['order']],
  ['name', ['full_name']],
  ['full_name', ['name']],
])

type PlainRecord = Readonly<Record<string, unknown>>

interface CopyRules {
  readonly aliasesOf: (key: string) => readonly string[]
  readonly atDepthLimit: (value: object) => unknown
}

/** Stands for a value that contains itself. */
const CYCLE = Symbol('cycle')

function isPlainRecord(value: object): value is PlainRecord {
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

const noAliases = (): readonly string[] => []

const spellingsOf = (key: string): readonly string[] => [toSnakeCase(key), toCamelCase(key)]

function copyRecord(record: PlainRecord, rules: CopyRules, path: readonly object[]): PlainRecord {
  const copy: Record<string, unknown> = {}
  for (const [key, value] of Object.entries(record)) {
    // As a field name it would replace the copy's prototype.
    if (key === '__proto__') continue
    const valueRules = isDataMapKey(key) ? { ...rules, aliasesOf: noAliases } : rules
    const copied = copyValue(value, valueRules, path)
    if (copied === CYCLE) continue
    copy[key] = copied
    for (const alias of rules.aliasesOf(key)) {
      // A field that was really sent keeps its own value, whatever order the fields came in.
      if (!Object.hasOwn(record, alias) && !Object.hasOwn(copy, alias)) copy[alias] = copied
    }
  }
  return copy
}

function copyValue(value: unknown, rules: CopyRules, path: readonly object[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  const isList = Array.isArray(value)
  if (!isList && !isPlainRecord(value)) return value
  if (path.includes(value)) return CYCLE
  if (path.length >= DEPTH_LIMIT) return rules.atDepthLimit(value)
  const innerPath = [...path, value]
  if (!isList) return copyRecord(value, rules, innerPath)
  return value.map((item: unknown) => {
    const copied = copyValue(item, rules, innerPath)
    return copied === CYCLE ? null : copied
  })
}

/** A copy of an answer whose fields can be read in either naming style. Maps whose keys are data stay as they are. */
export function normalizeApiRecord(value: unknown): unknown {
  return copyValue(
    value,
    {
      aliasesOf: (key) => [...spellingsOf(key), ...(ANSWER_ALIASES.get(key) ?? [])],
      atDepthLimit: (inner) => inner,
    },
    [],
  )
}

/** A copy of a request's body that names each field in both styles. Throws when something would have to be left out. */
export function sanitizeRequestBody(value: unknown): unknown {
  return copyValue(
    value,
    {
      aliasesOf: spellingsOf,
      atDepthLimit: () => {
        throw new Error('This record is nested too deeply to be saved.')
      },
    },
    [],
  )
}
