import { useEffect } from 'react'
import type { ElementLibraryStore } from './ElementLibraryStore'

/** Reads a library again whenever its screen is seen again: colleagues and other pages change it, too. */
export function useReadOnReturn(store: ElementLibraryStore): void {
  useEffect(() => {
    const listening = new AbortController()
    let isReading = false
    async function readAgain() {
      if (document.hidden || isReading) return
      isReading = true
      await store.reload()
      isReading = false
    }
    // Whoever comes back from another window causes only the first event, from another tab often both.
    window.addEventListener('focus', () => void readAgain(), listening)
    document.addEventListener('visibilitychange', () => void readAgain(), listening)
    return () => listening.abort()
  }, [store])
}
