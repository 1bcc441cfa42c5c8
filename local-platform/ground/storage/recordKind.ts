import type { AnyRecord } from '@protocol/fields'
import { Condition, fieldSql, isColumn } from './conditions'

/** What the store adds to every record. */
interface RecordMarks {
  id: string
  /** The account that owns the record: the id of the user who owns the workspace. */
  ownerId: string | null
  createdAt: string
  updatedAt: string
}

export type Stored<T> = T & RecordMarks

export type FieldOf<T> = keyof Stored<T> & string

/** One kind of record, and the fields that it is searched by. */
export interface RecordKind<T> {
  readonly name: string
  readonly searches: readonly (readonly string[])[]
  /** What an account may have of them. */
  readonly mostBytes?: number
  /** Never set: it only carries the type. */
  readonly fields?: T
}

/** All that were declared so far. */
export const declaredKinds: RecordKind<unknown>[] = []

/**
 * The limit for records that people create by hand. Ten thousand short ones fit, far more than
 * anybody creates, and they can be read in a moment.
 */
export const MADE_BY_HAND = { mostBytes: 10_000_000 }

/**
 * Declares a kind of record. Each entry of `searchBy` becomes an index: a field, or several fields
 * that are matched together, and last the one that sorts the result. `id` and `ownerId` need no
 * entry.
 * Records that people only create by hand are `MADE_BY_HAND` and can be listed at once. All others
 * must be read in pieces.
 */
export function recordKind<T extends object = AnyRecord>(
  name: string,
  searchBy: readonly (FieldOf<T> | readonly FieldOf<T>[])[] = [],
  limits: Pick<RecordKind<T>, 'mostBytes'> = {},
): RecordKind<T> {
  if (!/^[a-z][a-z0-9:-]*$/.test(name)) throw new Error(`"${name}" cannot name a kind of record.`)
  const searches = searchBy.map((fields) => (typeof fields === 'string' ? [fields] : fields))
  const kind = { name, searches, ...limits }
  declaredKinds.push(kind)
  return kind
}

/** The statements that make the indexes of a kind, where they are missing. */
export const indexSql = ({ name, searches }: RecordKind<unknown>): string[] =>
  searches.map((fields) => {
    const columns = [...fields, 'id'].map(sortedSql).join(', ')
    return `CREATE INDEX IF NOT EXISTS ${indexName(name, fields)} ON records (${columns}) WHERE kind = '${name}'`
  })

/** A field as indexes and lists order it: texts without regard to letter case. */
export function sortedSql(name: string): string {
  const field = fieldSql(name)
  return isColumn(field) ? field : `${field} COLLATE NOCASE`
}

/**
 * The best index for a search, or null for the table's own order. SQLite can't choose well, because
 * it doesn't know how many records each kind has.
 * Throws if a search would read every record of its kind.
 */
export function chooseIndex(kind: RecordKind<unknown>, match: AnyRecord, orderBy: string): string | null {
  const narrows = (field: string) => {
    const wanted = match[field]
    return Object.hasOwn(match, field) && (!(wanted instanceof Condition) || wanted.usesIndex)
  }
  if (narrows('id')) return null
  const worthOf = (fields: readonly string[]) => {
    const firstOpen = fields.findIndex((field) => !narrows(field))
    const used = firstOpen < 0 ? fields : fields.slice(0, firstOpen)
    // An account has many records. Any other value is assumed to be in few.
    const narrowing = used.reduce((sum, field) => sum + (field === 'ownerId' ? 2 : 4), 0)
    return narrowing + Number((fields[used.length] ?? 'id') === orderBy || used.at(-1) === orderBy)
  }
  const [best] = [
    { name: 'records_of_owner', worth: narrows('ownerId') ? worthOf(['ownerId']) : 0 },
    ...kind.searches.map((fields) => ({ name: indexName(kind.name, fields), worth: worthOf(fields) })),
  ].toSorted((one, other) => other.worth - one.worth)
  if (best && best.worth > 0) return best.name
  const plain = Object.keys(match).filter(narrows)
  if (plain.length === 0) return null
  throw new Error(
    `Records of "${kind.name}" are searched by "${plain.join('", "')}": declare it in recordKind.`,
  )
}

const indexName = (kind: string, fields: readonly string[]) => `"${kind} by ${fields.join(', ')}"`
