import { useEffect } from 'react'

/** Lets the browser ask before the page is left, for as long as there is something to lose. */
export function useLeaveWarning(hasUnsavedWork: boolean) {
  useEffect(() => {
    if (!hasUnsavedWork) return undefined
    const life = new AbortController()
    window.addEventListener('beforeunload', (event) => event.preventDefault(), { signal: life.signal })
    return () => life.abort()
  }, [hasUnsavedWork])
}
