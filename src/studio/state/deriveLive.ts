import { createLiveRecord, type Live } from '@/lib/live/Live'

/** A record that is worked out from other live values. It stays the same object until one of its members changes. */
export function deriveLive<Facts extends object>(
  sources: readonly Live<unknown>[],
  read: () => Facts,
): Live<Facts> {
  const facts = createLiveRecord(read())
  let readFrom = sources.map((source) => source.get())
  return {
    get() {
      const values = sources.map((source) => source.get())
      if (values.some((value, index) => value !== readFrom[index])) facts.patch(read())
      readFrom = values
      return facts.get()
    },
    subscribe(onChange) {
      const ends = sources.map((source) => source.subscribe(onChange))
      return () => ends.forEach((end) => end())
    },
  }
}
