import { useCallback, useState } from 'react'

type Scoped<Value> = Readonly<Record<string, Value>>

/** Leaves the entries of the named scopes, and always that of the main stage, whose key is empty. */
function keepScopes<Value>(entries: Scoped<Value>, keepKeys: readonly string[]): Scoped<Value> {
  const kept = Object.entries(entries).filter(([key]) => key === '' || keepKeys.includes(key))
  return kept.length === Object.keys(entries).length ? entries : Object.fromEntries(kept)
}

/**
 * A state for each stage: gives the value of the current one, a setter that names the stage it means, and a way to
 * drop stages that are gone.
 */
export function useScopedState<Value>(currentKey: string | null | undefined, defaultValue: Value) {
  const [entries, setEntries] = useState<Scoped<Value>>({})
  const [initial] = useState(() => defaultValue)

  const set = useCallback(
    (key: string | null | undefined, next: Value | ((previous: Value) => Value)) =>
      setEntries((current) => {
        const scope = key ?? ''
        const previous = Object.hasOwn(current, scope) ? (current[scope] as Value) : initial
        const value = typeof next === 'function' ? (next as (previous: Value) => Value)(previous) : next
        return Object.is(value, previous) ? current : { ...current, [scope]: value }
      }),
    [initial],
  )
  const prune = useCallback(
    (keepKeys: readonly string[]) => setEntries((current) => keepScopes(current, keepKeys)),
    [],
  )
  const scope = currentKey ?? ''
  const value = Object.hasOwn(entries, scope) ? (entries[scope] as Value) : initial
  return [value, set, prune] as const
}
