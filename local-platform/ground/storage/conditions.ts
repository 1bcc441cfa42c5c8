import type { AnyRecord } from '@protocol/fields'
import { plainLetters } from '@protocol/plainLetters'

/** A value that a field can be compared with. Null also stands for a missing field. */
export type Plain = string | number | boolean | null

/** A piece of SQL with the values of its question marks. */
export interface Sql {
  text: string
  values: readonly (string | number)[]
}

/**
 * A condition for one field, other than "equals". It is a class, so that no data from a request can
 * look like one.
 */
export class Condition {
  /** Gets the SQL that reads the field, and the field's JSON path. */
  readonly toSql: (field: string, path: string) => Sql
  /** Whether an index over the field finds the matching records. */
  readonly usesIndex: boolean

  constructor(toSql: Condition['toSql'], usesIndex = false) {
    this.toSql = toSql
    this.usesIndex = usesIndex
  }
}

/**
 * A search for records: every named field equals its value or meets its condition, and one of
 * `anyOf` matches.
 */
export type Match<T> = { [Field in keyof T]?: T[Field] | null | Condition } & { anyOf?: readonly Match<T>[] }

/** The field equals one of the values. */
export const oneOf = (values: readonly Plain[]) =>
  new Condition((field) => isAmong(field, values), !values.includes(null))

/** The field equals none of the values. */
export const noneOf = (values: readonly Plain[]) =>
  new Condition((field) => wrap(isAmong(field, values), (text) => `${text} IS NOT TRUE`))

/** From `from` on and below `before`; an end that is left out is open. For numbers and ISO times. */
export const within = ({ from, before }: { from?: string | number; before?: string | number }) =>
  new Condition(
    (field) =>
      allOf([
        { text: `${field} IS NOT NULL`, values: [] },
        ...(from === undefined ? [] : [{ text: `${field} COLLATE NOCASE >= ?`, values: [from] }]),
        ...(before === undefined ? [] : [{ text: `${field} COLLATE NOCASE < ?`, values: [before] }]),
      ]),
    true,
  )

/** The field is this text, ignoring the case of A to Z. */
export const sameText = (text: string) =>
  new Condition((field) => ({ text: `${field} COLLATE NOCASE = ?`, values: [text] }), true)

const LONGEST_SEARCH = 200

/** Each more form of a letter takes time, for every letter of every record. What people type of a name is shorter. */
const LONGEST_WITHOUT_ACCENTS = 25
/** For each plain letter, its accented ones in both cases; for the straight apostrophe, the curly ones. */
const VARIANTS = new Map<string, string[]>([["'", ['‘', '’']]])
for (let code = 0xc0; code <= 0xff; code++) {
  const letter = String.fromCharCode(code)
  const plain = plainLetters(letter)
  VARIANTS.set(plain, [...(VARIANTS.get(plain) ?? []), letter])
}

function formsOf(letter: string): string[] {
  const plain = plainLetters(letter)
  return [plain, plain.toUpperCase(), ...(VARIANTS.get(plain) ?? [])]
}

/**
 * The field's text contains these letters, in any case; up to the length of a name, also with other
 * accents. For search boxes.
 */
export function containing(text: string): Condition {
  const isShort = text.length <= LONGEST_WITHOUT_ACCENTS
  const letters = Array.from(text.slice(0, LONGEST_SEARCH), (letter) => {
    const cases = [letter, letter.toLowerCase(), letter.toUpperCase()]
    const forms = [...new Set(isShort ? [...cases, ...formsOf(letter)] : cases)]
    const fitting = forms.filter((one) => one.length === letter.length)
    return fitting.length > 1 || '*?['.includes(letter) ? `[${fitting.join('')}]` : letter
  })
  return new Condition((field) => ({ text: `${field} GLOB ?`, values: [`*${letters.join('')}*`] }))
}

/** For `id`: the record has this text anywhere, in any case of A to Z. */
export function mentioning(text: string): Condition {
  const inJson = JSON.stringify(text).slice(1, -1)
  const pattern = `%${inJson.replace(/[%_\\]/g, '\\$&')}%`
  return new Condition(() => ({ text: `body LIKE ? ESCAPE '\\'`, values: [pattern] }))
}

/** The field is a list that holds one of the values, or is one of them itself. */
export const holding = (values: readonly Plain[]) =>
  new Condition((field, path) =>
    anyOf([
      isAmong(field, values),
      wrap(
        isAmong('value', values),
        (text) =>
          `json_type(body, ${path}) = 'array' AND EXISTS (SELECT 1 FROM json_each(body, ${path}) WHERE ${text})`,
      ),
    ]),
  )

/** The field is a list that holds this text. An index over it finds the records whose list holds anything. */
export const listHolding = (text: string) =>
  new Condition(
    (field, path) => ({
      text: `${field} COLLATE NOCASE >= '["' AND ${field} COLLATE NOCASE < '[]' AND EXISTS (SELECT 1 FROM json_each(body, ${path}) WHERE value = ?)`,
      values: [text],
    }),
    true,
  )

/** The WHERE clause of a match. */
export function matchSql({ anyOf: choices, ...fields }: AnyRecord): Sql {
  const tests = Object.entries(fields).map(([name, wanted]) =>
    wanted instanceof Condition
      ? wanted.toSql(fieldSql(name), pathSql(name))
      : equals(fieldSql(name), wanted),
  )
  return allOf(Array.isArray(choices) ? [...tests, anyOf(choices.map(matchSql))] : tests)
}

/** Whether a text can name a field in a search. Names become part of the SQL, so nothing else may. */
export const isFieldName = (name: string) => /^\w{1,100}$/.test(name)

/** The SQL that reads a field of a record. */
export function fieldSql(name: string): string {
  if (name === 'id') return 'id'
  return name === 'ownerId' ? 'owner_id' : `json_extract(body, ${pathSql(name)})`
}

function pathSql(name: string): string {
  if (!isFieldName(name)) throw new Error(`"${name}" cannot name a field of a record.`)
  return `'$.${name}'`
}

/**
 * Indexes ignore letter case, because they are also used for sorting. So the first comparison uses
 * the index, and the second is exact.
 */
function equals(field: string, wanted: unknown): Sql {
  if (wanted === null || wanted === undefined) return { text: `${field} IS NULL`, values: [] }
  const value = storedValue(wanted)
  if (isColumn(field)) return { text: `${field} = ?`, values: [value] }
  return { text: `${field} COLLATE NOCASE = ? AND +${field} = ?`, values: [value, value] }
}

function isAmong(field: string, wanted: readonly Plain[]): Sql {
  const list = JSON.stringify(wanted.filter((value) => value !== null).map(storedValue))
  const among = { text: `${field} IN (SELECT value FROM json_each(?))`, values: [list] }
  const found = isColumn(field)
    ? among
    : allOf([wrap(among, (text) => text.replace(' IN ', ' COLLATE NOCASE IN ')), among])
  return wanted.includes(null) ? anyOf([found, equals(field, null)]) : found
}

/** Whether `fieldSql` returned a column of the table, not a query of the record's JSON. */
export const isColumn = (field: string) => !field.includes('(')

function storedValue(value: unknown): string | number {
  if (typeof value === 'string' || typeof value === 'number') return value
  if (typeof value === 'boolean') return Number(value)
  throw new Error('Records are searched by texts, numbers, flags and null.')
}

const wrap = ({ text, values }: Sql, change: (text: string) => string): Sql => ({
  text: change(text),
  values,
})

const join = (parts: readonly Sql[], word: string, none: string): Sql => ({
  text: `(${parts.map(({ text }) => `(${text})`).join(` ${word} `) || none})`,
  values: parts.flatMap(({ values }) => values),
})
const allOf = (parts: readonly Sql[]) => join(parts, 'AND', 'TRUE')
const anyOf = (parts: readonly Sql[]) => join(parts, 'OR', 'FALSE')
