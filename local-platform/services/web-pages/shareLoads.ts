import { tooManyTries } from '../../ground/refusal'

/** How many different pages somebody may load at once. A site can send 15 MB in a few packed bytes. */
const MAX_AT_ONCE = 10

interface Asker {
  /** What they load counts together. */
  id: string
  /** Their network address. */
  ip: string
}

/** Loads something once for all who ask for it in the same moment, and limits how much one asker loads. */
export function shareLoads<Wanted extends object, Loaded>(
  load: (asker: Asker, wanted: Wanted) => Promise<Loaded>,
) {
  const loading = new Map<string, Promise<Loaded>>()
  /** How many pages somebody loads now. */
  const counts = new Map<string, number>()

  async function loadFor(asker: Asker, wanted: Wanted): Promise<Loaded> {
    const count = counts.get(asker.id) ?? 0
    if (count >= MAX_AT_ONCE) throw tooManyTries(1, 'Too many webpage requests.', 'rate_limited')
    counts.set(asker.id, count + 1)
    try {
      return await load(asker, wanted)
    } finally {
      const left = (counts.get(asker.id) ?? 1) - 1
      if (left > 0) counts.set(asker.id, left)
      else counts.delete(asker.id)
    }
  }

  return async (asker: Asker, wanted: Wanted): Promise<Loaded> => {
    const key = JSON.stringify(wanted)
    const loaded = loading.get(key) ?? loadFor(asker, wanted)
    loading.set(key, loaded)
    return loaded.finally(() => loading.delete(key))
  }
}
