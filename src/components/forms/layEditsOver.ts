import { type AnyRecord, textOf } from '@protocol/fields'

const isGroup = (value: unknown): value is AnyRecord =>
  value !== null && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype

/** By what an entry of a list is recognized: its text, or the address of a person. */
const keyOf = (entry: unknown): string => textOf(isGroup(entry) ? entry.email : entry)

const hasKeys = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.every((entry) => keyOf(entry) !== '')

/** Whoever was added or removed on either side stays so. */
function layList(newest: unknown[], edited: unknown[], initial: unknown[]): unknown[] {
  const find = (list: unknown[], wanted: unknown) => list.find((entry) => keyOf(entry) === keyOf(wanted))
  const kept = edited.filter((entry) => find(newest, entry) || !find(initial, entry))
  const added = newest.filter((entry) => !find(initial, entry) && !find(edited, entry))
  return [...kept.map((entry) => lay(find(newest, entry), entry, find(initial, entry))), ...added]
}

function lay(newest: unknown, edited: unknown, initial: unknown): unknown {
  if (JSON.stringify(edited) === JSON.stringify(initial)) return newest
  if (hasKeys(newest) && hasKeys(edited) && hasKeys(initial)) return layList(newest, edited, initial)
  if (!isGroup(newest) || !isGroup(edited) || !isGroup(initial)) return edited
  const fields = Object.keys({ ...newest, ...edited }).map(
    (field) => [field, lay(newest[field], edited[field], initial[field])] as const,
  )
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/**
 * A record's newest values, with the edits over them. So the form keeps what a colleague saved
 * while it was open, also within a group of fields such as a brand's colors. In a list of texts or
 * of people, a co-host who was removed meanwhile stays away. Any other list is one value.
 */
export const layEditsOver = <Values extends object>(
  newest: Values,
  edited: Values,
  initial: Values,
): Values => lay(newest, edited, initial) as Values
