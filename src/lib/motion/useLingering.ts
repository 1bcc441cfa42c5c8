import { useEffect, useState } from 'react'

/** Keeps the last value for a moment after it has gone, so that what shows it can leave with a motion. */
export function useLingering<Value>(value: Value | null | undefined, lingerMs: number) {
  const [last, setLast] = useState(value ?? null)
  if (value && value !== last) setLast(value)
  useEffect(() => {
    if (value) return undefined
    const timer = setTimeout(() => setLast(null), lingerMs)
    return () => clearTimeout(timer)
  }, [value, lingerMs])
  return { shown: value ?? last, isLeaving: !value }
}
