/** Strict readers for contract records, in pages and on the platform: a value fits whole, or is refused whole. */
import { type AnyRecord, isRecord } from '../fields'
import { isValidContractExpiry } from './expiry'
import { isContractId, isDigest, isRevision, isRoleId, isTime } from './formats'

/** Returns the value, rebuilt from its known members, or throws a `Mismatch`. */
export type Reader<T> = (value: unknown) => T

class Mismatch extends Error {}

/** For conditions inside a reader. Throws a `Mismatch` when one isn't met. */
export function demand(isMet: unknown): asserts isMet {
  if (!isMet) throw new Mismatch()
}

/** Reads a value; `refusal` makes the error for one that does not fit. */
export function readWhole<T>(reader: Reader<T>, value: unknown, refusal: () => Error): T {
  try {
    return reader(value)
  } catch (error) {
    throw error instanceof Mismatch ? refusal() : error
  }
}

/** A value that passes the test. */
export const passing =
  <T>(test: ((value: unknown) => value is T) | ((value: unknown) => boolean)): Reader<T> =>
  (value) => {
    demand(test(value))
    return value as T
  }

/** Accepts any value unchecked. */
export const passedOn = <T>(): Reader<T> => passing<T>(() => true)

/** Checks a value with the reader, but returns it unchanged, with unknown members. */
export const asReceived =
  <T>(reader: Reader<unknown>): Reader<T> =>
  (value) => {
    reader(value)
    return value as T
  }

/** With these marks, a page could show "15 %" where the signed PDF says "51 %". */
const TURNING_MARKS = /\p{Bidi_Control}/gu

export const anyText =
  (longest = Infinity): Reader<string> =>
  (value) => {
    demand(typeof value === 'string' && value.length <= longest)
    return String(value).replace(TURNING_MARKS, '')
  }

/** A text with something in it besides white space. */
export const filledText = (longest = Infinity): Reader<string> =>
  suchThat(anyText(longest), (read) => read.trim())

export const wholeNumber = (least = -Infinity, most = Infinity) =>
  passing<number>((value) => Number.isSafeInteger(value) && Number(value) >= least && Number(value) <= most)

export const choice = <const T>(choices: readonly T[]) => passing<T>((value) => choices.includes(value as T))
export const exactly = <const T>(wanted: T) => choice([wanted])

export const flag = passing<boolean>((value) => typeof value === 'boolean')
export const finiteNumber = passing<number>(Number.isFinite)
export const recordId = passing(isContractId)
export const roleId = passing(isRoleId)
export const digest = passing(isDigest)
export const revisionNumber = passing(isRevision)
export const time = passing(isTime)
export const expiry = passing(isValidContractExpiry)

export const orNull =
  <T>(reader: Reader<T>): Reader<T | null> =>
  (value) =>
    value === null ? null : reader(value)

export const optional =
  <T>(reader: Reader<T>): Reader<T | undefined> =>
  (value) =>
    value === undefined ? undefined : reader(value)

/** An absent value is read as if `fallback` had come. */
export const absentAs =
  <T>(fallback: unknown, reader: Reader<T>): Reader<T> =>
  (value) =>
    reader(value === undefined ? fallback : value)

/** Adds a rule over what the reader answered. */
export const suchThat =
  <T>(reader: Reader<T>, rule: (read: T) => unknown): Reader<T> =>
  (value) => {
    const read = reader(value)
    demand(rule(read))
    return read
  }

export const areDistinct = (values: readonly unknown[]): boolean => new Set(values).size === values.length

/** A list of `least` to `most` items; no two of them share the member named in `unique`. */
export const list =
  <T>(
    item: Reader<T>,
    { least = 0, most = Infinity, unique }: { least?: number; most?: number; unique?: keyof T } = {},
  ): Reader<T[]> =>
  (value) => {
    demand(Array.isArray(value) && value.length >= least && value.length <= most)
    const items = value.map((one) => item(one))
    demand(unique === undefined || areDistinct(items.map((one) => one[unique])))
    return items
  }

/** A record with any keys, such as ids. */
export const table =
  <T>(key: Reader<string>, entry: Reader<T>, most: number): Reader<Record<string, T>> =>
  (value) => {
    demand(isRecord(value) && Object.keys(value).length <= most)
    return Object.fromEntries(Object.entries(value).map(([name, one]) => [key(name), entry(one)]))
  }

type Members = Record<string, Reader<unknown>>
type MayBeAbsent<M extends Members> = {
  [K in keyof M]: undefined extends ReturnType<M[K]> ? K : never
}[keyof M]
type Shape<M extends Members> = { [K in Exclude<keyof M, MayBeAbsent<M>>]: ReturnType<M[K]> } & {
  [K in MayBeAbsent<M>]?: ReturnType<M[K]>
}

/** A record with these members and no others; absent ones stay absent. */
export const shape =
  <M extends Members>(members: M): Reader<Shape<M>> =>
  (value) => {
    demand(isRecord(value))
    const read = Object.entries(members).map(([name, reader]) => [name, reader(value[name])] as const)
    return Object.fromEntries(read.filter(([, member]) => member !== undefined)) as Shape<M>
  }

/** A new record with those of the named members that are present. */
export function pickFields<T extends object, Name extends keyof T & string>(
  record: T,
  names: readonly Name[],
): Pick<T, Name> {
  const present = names.filter((name) => record[name] !== undefined)
  return Object.fromEntries(present.map((name) => [name, record[name]])) as AnyRecord as Pick<T, Name>
}
