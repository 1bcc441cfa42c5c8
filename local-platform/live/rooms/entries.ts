/**
 * A record that gets an entry for each person who comes. Change it only by `setEntry` and
 * `removeEntry`: they note which entries have to be stored, so that the rest is not written again.
 */
export type Entries<Value> = Readonly<Record<string, Value>>

const unsavedKeys = new WeakMap<Entries<unknown>, Set<string>>()

function noteUnsaved(entries: Entries<unknown>, keys: Iterable<string>) {
  const known = unsavedKeys.get(entries) ?? new Set()
  unsavedKeys.set(entries, known)
  for (const key of keys) known.add(key)
}

export function setEntry<Value>(entries: Entries<Value>, key: string, value: Value) {
  ;(entries as Record<string, Value>)[key] = value
  noteUnsaved(entries, [key])
}

export function removeEntry(entries: Entries<unknown>, key: string) {
  if (!Object.hasOwn(entries, key)) return
  delete (entries as Record<string, unknown>)[key]
  noteUnsaved(entries, [key])
}

/** The keys that have to be written, or deleted, where `stored` was stored last. */
export function listUnsaved(stored: Entries<unknown>, entries: Entries<unknown>): string[] {
  const unsaved = [...(unsavedKeys.get(stored) ?? [])]
  return stored === entries
    ? unsaved
    : [...new Set([...unsaved, ...Object.keys(stored), ...Object.keys(entries)])]
}

/** Takes all entries as saved. Returns a function that takes that back. */
export function markSaved(entries: Entries<unknown>): () => void {
  const saved = unsavedKeys.get(entries) ?? []
  unsavedKeys.delete(entries)
  return () => noteUnsaved(entries, saved)
}
