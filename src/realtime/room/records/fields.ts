import { idText, isRecord } from '@protocol/fields'

/** Readers for what the room sends: any value may come, none of them fails. */

export const textOrNull = (value: unknown): string | null => idText(value) || null

/** Whether both are there and name the same, as numbers and texts do for one id. */
export const isSameIdText = (id: unknown, other: unknown): boolean =>
  idText(id) !== '' && idText(id) === idText(other)

/** A list as it is, a record as the list of its values, anything else as no entries. */
export function toList<Item = unknown>(value: unknown): Item[] {
  if (Array.isArray(value)) return value as Item[]
  return isRecord(value) ? (Object.values(value) as Item[]) : []
}

/** The ids of any collection, as texts. */
export function toIdTexts(value: unknown): string[] {
  if (typeof value !== 'object' || value === null || !(Symbol.iterator in value)) return []
  return [...(value as Iterable<unknown>)].map(idText).filter(Boolean)
}

/** The same list when the item already is in it or out of it as wished, else a new one. */
export function toggleListMember<Item>(list: readonly Item[], item: Item, present: boolean): readonly Item[] {
  if (list.includes(item) === present) return list
  return present ? [...list, item] : list.filter((entry) => entry !== item)
}

/** Whether two values read from JSON hold the same; the order of fields does not matter. */
export function isSameContent(value: unknown, other: unknown): boolean {
  if (Object.is(value, other)) return true
  if (Array.isArray(value) && Array.isArray(other))
    return value.length === other.length && value.every((entry, index) => isSameContent(entry, other[index]))
  if (!isRecord(value) || !isRecord(other)) return false
  const names = Object.keys(value)
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => Object.hasOwn(other, name) && isSameContent(value[name], other[name]))
  )
}
