import type { AnyRecord } from '@protocol/fields'

const isGroup = (value: unknown): value is AnyRecord =>
  value !== null && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype

function lay(newest: unknown, edited: unknown, initial: unknown): unknown {
  if (JSON.stringify(edited) === JSON.stringify(initial)) return newest
  if (!isGroup(newest) || !isGroup(edited) || !isGroup(initial)) return edited
  const fields = Object.keys({ ...newest, ...edited }).map(
    (field) => [field, lay(newest[field], edited[field], initial[field])] as const,
  )
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/**
 * A record's newest values, with the edits over them. So the form keeps what a colleague saved
 * while it was open, also within a group of fields such as a brand's colors. A list is one value.
 */
export const layEditsOver = <Values extends object>(
  newest: Values,
  edited: Values,
  initial: Values,
): Values => lay(newest, edited, initial) as Values
