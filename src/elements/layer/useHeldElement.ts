import { useEffect } from 'react'
import { heldElements, releaseElement } from './dismissals'

/**
 * Keeps an element on this page while somebody fills in its form, even if the host takes it off the
 * stage. Their entries would be lost with it. Once the form was sent (`isSent`), the next element
 * covers it.
 */
export function useHeldElement(id: string, isAtWork: boolean, isSent = false): void {
  useEffect(() => {
    if (!isAtWork) return undefined
    heldElements.update((held) => [...held, { id, isSent }])
    return () => releaseElement(id)
  }, [id, isAtWork, isSent])
}
