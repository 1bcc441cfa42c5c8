import { useEffect } from 'react'
import { heldElements, releaseElement } from './dismissals'

/**
 * Keeps an element on this page while somebody fills in its form, even if the host takes it off the
 * stage. Their entries would be lost with it.
 */
export function useHeldElement(id: string, isAtWork: boolean): void {
  useEffect(() => {
    if (!isAtWork) return undefined
    heldElements.update((ids) => [...ids, id])
    return () => releaseElement(id)
  }, [id, isAtWork])
}
