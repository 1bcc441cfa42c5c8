import { type AnyRecord, firstText, textOf } from '@protocol/fields'

const isGroup = (value: unknown): value is AnyRecord =>
  value !== null && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype

/** By what an entry of a list is recognized. */
const keyOf = (entry: unknown): string =>
  isGroup(entry) ? firstText(entry, 'id', 'email', 'type', 'code') : textOf(entry)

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
 * while it was open, also within a group of fields such as a brand's colors, and within a list: a
 * co-host who was removed meanwhile stays away. A list whose entries can't be recognized is one
 * value.
 */
export const layEditsOver = <Values extends object>(
  newest: Values,
  edited: Values,
  initial: Values,
): Values => lay(newest, edited, initial) as Values
