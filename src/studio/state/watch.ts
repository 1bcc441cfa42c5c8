import { createLiveRecord, type Live } from '@/lib/live/Live'

/** Calls `onChange` now, and each time the selected value has changed, until the signal aborts. */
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

/**
 * Like `watch`, for a record that is read from several live values. Calls `onChange` when one of
 * its members has changed.
 */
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
