import { type Entries, setEntry } from '../rooms/entries'
import type { RoomState } from '../rooms/roomState'
import { isSamePerson, type PersonKey } from './personKey'

type PersonKeys = Entries<readonly PersonKey[]>

/** Finds ids by key, without a look at everybody who was ever in the session. */
class IdsByKey {
  readonly #ids = new Map<PersonKey, Set<string>>()
  /** In which order the ids were first noted. */
  readonly #order = new Map<string, number>()

  add(id: string, keys: readonly PersonKey[]) {
    if (!this.#order.has(id)) this.#order.set(id, this.#order.size)
    for (const key of keys) this.#ids.set(key, (this.#ids.get(key) ?? new Set()).add(id))
  }

  find(keys: readonly PersonKey[]): string[] {
    const found = new Set(keys.flatMap((key) => [...(this.#ids.get(key) ?? [])]))
    const placeOf = (id: string) => this.#order.get(id) ?? 0
    return [...found].toSorted((one, other) => placeOf(one) - placeOf(other))
  }
}

const indexes = new WeakMap<PersonKeys, IdsByKey>()

function indexOf(personKeys: PersonKeys): IdsByKey {
  const known = indexes.get(personKeys)
  if (known) return known
  const index = new IdsByKey()
  for (const [id, keys] of Object.entries(personKeys)) index.add(id, keys)
  indexes.set(personKeys, index)
  return index
}

/** Notes who somebody is. Only this changes `personKeys`. */
export function noteKeys({ personKeys }: RoomState, id: string, keys: readonly PersonKey[]) {
  indexOf(personKeys).add(id, keys)
  setEntry(personKeys, id, keys)
}

/** The ids under which the owner of these keys may have been in the session, the earliest first. */
export const idsWith = (personKeys: PersonKeys, keys: readonly PersonKey[] = []): string[] =>
  // Under the same id, somebody may have other keys by now.
  indexOf(personKeys)
    .find(keys)
    .filter((id) => isSamePerson(personKeys[id], keys))
