import { createLiveRecord, type Live } from '@/lib/live/Live'

/** Calls back now, and whenever the selection of a live value is another one, until the signal aborts. */
export function watch<Value, Selected>(
  live: Live<Value>,
  select: (value: Value) => Selected,
  onChange: (selected: Selected) => void,
  signal: AbortSignal,
): void {
  if (signal.aborted) return
  let last = select(live.get())
  const unsubscribe = live.subscribe(() => {
    const selected = select(live.get())
    if (Object.is(selected, last)) return
    last = selected
    onChange(selected)
  })
  signal.addEventListener('abort', unsubscribe, { once: true })
  onChange(last)
}

/** The same for a record that is read from several live values: calls back when one of its members is another. */
export function watchAll<Facts extends object>(
  sources: readonly Live<unknown>[],
  read: () => Facts,
  onChange: (facts: Facts) => void,
  signal: AbortSignal,
): void {
  if (signal.aborted) return
  const facts = createLiveRecord(read())
  for (const source of sources) {
    const unsubscribe = source.subscribe(() => facts.patch(read()))
    signal.addEventListener('abort', unsubscribe, { once: true })
  }
  watch(facts, (all) => all, onChange, signal)
}
