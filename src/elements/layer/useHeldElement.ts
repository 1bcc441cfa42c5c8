import { useEffect } from 'react'
import { heldElements, releaseElement } from './dismissals'

/**
 * Keeps an element on this page while somebody fills in its form, even if the host takes it off the
 * stage. Their entries would be lost with it. Once the form was sent (`isSent`), the next element
 * covers it. What is `isOnlyForStage` goes with the stage, but no later element covers it before.
 */
export function useHeldElement(
  id: string,
  isAtWork: boolean,
  { isSent = false, isOnlyForStage = false } = {},
): void {
  useEffect(() => {
    if (!isAtWork) return undefined
    heldElements.update((held) => [...held, { id, isSent, isOnlyForStage }])
    return () => releaseElement(id)
  }, [id, isAtWork, isSent, isOnlyForStage])
}
