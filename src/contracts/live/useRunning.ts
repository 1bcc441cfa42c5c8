import { useEffect } from 'react'

/** Runs a memoised store for as long as the component shows it. */
export function useRunning<Store extends { run: (life: AbortSignal) => void } | null>(store: Store): Store {
  useEffect(() => {
    const life = new AbortController()
    store?.run(life.signal)
    return () => life.abort()
  }, [store])
  return store
}
