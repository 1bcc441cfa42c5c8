import { isRecord, listOf, type AnyRecord } from '@protocol/fields'
import { isDataMapKey, toCamelCase, toSnakeCase } from '@protocol/recordKeys'

const otherSpellings = (key: string) => [toSnakeCase(key), toCamelCase(key)].filter((other) => other !== key)

const isSame = (value: unknown, other: unknown) =>
  value === other || JSON.stringify(value) === JSON.stringify(other)

/** The stored entry with the same id, else the one at the same index. */
function storedEntryFor(entry: unknown, index: number, stored: readonly unknown[]): unknown {
  const id = isRecord(entry) ? entry.id : undefined
  return (id !== undefined && stored.find((other) => isRecord(other) && other.id === id)) || stored[index]
}

/**
 * The API answers every key in two spellings, and an editor changes only one of them. Where the two
 * now differ, this drops the one that still has the stored value, at every depth.
 */
function dropStaleSpellings(edited: unknown, stored: unknown): unknown {
  if (Array.isArray(edited)) {
    return edited.map((entry: unknown, index) =>
      dropStaleSpellings(entry, storedEntryFor(entry, index, listOf(stored))),
    )
  }
  if (!isRecord(edited)) return edited
  const before = isRecord(stored) ? stored : {}
  const isStale = (key: string) =>
    isSame(edited[key], before[key]) &&
    otherSpellings(key).some(
      (other) =>
        other in edited && !isSame(edited[other], edited[key]) && !isSame(edited[other], before[other]),
    )
  return Object.fromEntries(
    Object.keys(edited)
      .filter((key) => !isStale(key))
      .map((key) => [key, isDataMapKey(key) ? edited[key] : dropStaleSpellings(edited[key], before[key])]),
  )
}

/** An editor's fields laid over an element's stored data. What the editor does not know stays. */
export function mergeElementEdit(stored: AnyRecord, edit: AnyRecord): AnyRecord {
  const written = dropStaleSpellings(edit, stored) as AnyRecord
  // Signing turns the settings in `signatures` into a list, which the editor must not overwrite.
  if (Array.isArray(stored.signatures) && stored.signatures.length > 0) delete written.signatures
  const replaced = new Set(Object.keys(written).flatMap(otherSpellings))
  const kept = Object.entries(stored).filter(([key]) => !replaced.has(key))
  return { ...Object.fromEntries(kept), ...written }
}
