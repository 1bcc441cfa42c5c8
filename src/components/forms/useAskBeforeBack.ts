import { numberOf, recordOf } from '@protocol/fields'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { holdHistorySteps } from '@/lib/guards/historySteps'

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
    let isAsking = false
    const letGo = holdHistorySteps((event) => {
      event.stopImmediatePropagation()
      const steps = positionOf(event.state) - own
      if (steps === 0) return
      history.go(-steps)
      if (isAsking) return
      isAsking = true
      void ask.current().then((isSure) => {
        isAsking = false
        if (!isSure) return
        letGo()
        history.go(steps)
      })
    })
    return letGo
  }, [isUnsaved])
}
