import { useEffect } from 'react'
import { holdContractShare } from './contractShare'

/**
 * Keeps the contract on this page while somebody signs it or writes about it, even if the host
 * shows another one or none. Their entries would be lost with it. `readForMs` is how long they are
 * left to read what has come of it.
 */
export function useHeldShare(isAtWork: boolean, readForMs = 0): void {
  useEffect(() => {
    if (!isAtWork) return undefined
    const release = holdContractShare()
    return () => void setTimeout(release, readForMs)
  }, [isAtWork, readForMs])
}
