import { useEffect } from 'react'
import { holdContractShare } from './contractShare'

/** Long enough to read that the signature was recorded. */
const READ_FOR_MS = 4000

/**
 * Keeps the contract on this page while somebody signs it or writes about it, even if the host
 * shows another one or none. Their entries would be lost with it.
 */
export function useHeldShare(isAtWork: boolean): void {
  useEffect(() => {
    if (!isAtWork) return undefined
    const release = holdContractShare()
    return () => void setTimeout(release, READ_FOR_MS)
  }, [isAtWork])
}
