import type { Live } from '@/lib/live/Live'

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
