import { type AnyRecord, firstText, textOf } from '@protocol/fields'

const isGroup = (value: unknown): value is AnyRecord =>
  value !== null && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

/**
 * By what an entry of a list is recognized. Discounts have a code and a type, which several of them
 * share.
 */
const KEYS = ['id', 'email', 'code', 'type', 'name', 'question']
const keyOf = (entry: unknown): string => (isGroup(entry) ? firstText(entry, ...KEYS) : textOf(entry))

/** Values by the field that says what they are in. */
const MEASURED_IN = new Map([
  ['currency', ['price', 'compareAtPrice']],
  // Of a discount: percent, or an amount.
  ['type', ['value']],
  ['increment_type', ['bid_increment']],
  ['timezone', ['scheduled_start', 'scheduled_time', 'start_time', 'deadline']],
])

/**
 * The fields that the form decides together. If a colleague has changed the currency meanwhile, a
 * price that was edited here would otherwise change its worth.
 */
function listReadTogether(newest: AnyRecord, edited: AnyRecord, initial: AnyRecord): string[] {
  const isEdited = (field: string) => !isSame(edited[field], initial[field])
  return [...MEASURED_IN].flatMap(([unit, values]) => {
    const fields = [unit, ...values].filter((field) => field in edited)
    const hasNewUnit = isEdited(unit) || !isSame(newest[unit], initial[unit])
    return hasNewUnit && fields.some(isEdited) ? fields : []
  })
}

function hasKeys(value: unknown): value is unknown[] {
  const keys = new Set(Array.isArray(value) ? value.map(keyOf) : [''])
  return Array.isArray(value) && !keys.has('') && keys.size === value.length
}

/** What was added or removed on either side stays so. */
function layList(newest: unknown[], edited: unknown[], initial: unknown[]): unknown[] {
  const find = (list: unknown[], wanted: unknown) => list.find((entry) => keyOf(entry) === keyOf(wanted))
  const kept = edited.filter((entry) => find(newest, entry) || !find(initial, entry))
  const added = newest.filter((entry) => !find(initial, entry) && !find(edited, entry))
  return [...kept.map((entry) => lay(find(newest, entry), entry, find(initial, entry))), ...added]
}

function lay(newest: unknown, edited: unknown, initial: unknown): unknown {
  if (isSame(edited, initial)) return newest
  if (hasKeys(newest) && hasKeys(edited) && hasKeys(initial)) return layList(newest, edited, initial)
  if (!isGroup(newest) || !isGroup(edited) || !isGroup(initial)) return edited
  const together = listReadTogether(newest, edited, initial)
  const fields = Object.keys({ ...newest, ...edited }).map((field) => {
    const isWhole = together.includes(field)
    return [field, isWhole ? edited[field] : lay(newest[field], edited[field], initial[field])] as const
  })
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/**
 * A record's newest values, with the edits over them. So the form keeps what a colleague saved
 * while it was open, also within a group of fields such as a brand's colors, and within a list: a
 * co-host who was removed meanwhile stays away. A list whose entries can't be recognized is one
 * value.
 */
export const layEditsOver = <Values extends object>(
  newest: Values,
  edited: Values,
  initial: Values,
): Values => lay(newest, edited, initial) as Values
