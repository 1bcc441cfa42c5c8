import { numberOf, recordOf } from '@protocol/fields'
import { useEffect, useLayoutEffect, useRef } from 'react'

/** Where an entry of the browser's history stands; the router counts them. */
const positionOf = (state: unknown) => numberOf(recordOf(state).idx)

/**
 * While something is unsaved, the browser's Back and Forward ask first. They have already changed the address when
 * the page hears of it, so it goes back to its own entry, asks, and repeats the press once that is wanted.
 */
export function useAskBeforeBack(isUnsaved: boolean, maySafelyLeave: () => Promise<boolean>) {
  const ask = useRef(maySafelyLeave)
  useLayoutEffect(() => {
    ask.current = maySafelyLeave
  })
  useEffect(() => {
    if (!isUnsaved) return undefined
    const own = positionOf(history.state)
    const life = new AbortController()
    let isAsking = false
    const hold = (event: PopStateEvent) => {
      event.stopImmediatePropagation()
      const steps = positionOf(event.state) - own
      if (steps === 0) return
      history.go(-steps)
      if (isAsking) return
      isAsking = true
      void ask.current().then((isSure) => {
        isAsking = false
        if (!isSure || life.signal.aborted) return
        life.abort()
        history.go(steps)
      })
    }
    // Before the router, which hears of it on the same window.
    window.addEventListener('popstate', hold, { capture: true, signal: life.signal })
    return () => life.abort()
  }, [isUnsaved])
}
