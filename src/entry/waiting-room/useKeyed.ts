import { useState } from 'react'

/** An object that lives as long as its key stays the same. */
export function useKeyed<Value>(key: string, make: () => Value): Value {
  const [held, setHeld] = useState(() => ({ key, value: make() }))
  if (held.key === key) return held.value
  const next = { key, value: make() }
  setHeld(next)
  return next.value
}
