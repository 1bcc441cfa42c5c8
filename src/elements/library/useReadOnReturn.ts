import { useEffect } from 'react'
import type { ElementLibraryStore } from './ElementLibraryStore'

/** Reads a library again whenever its screen is seen again: colleagues and other pages change it, too. */
export function useReadOnReturn(store: ElementLibraryStore): void {
  useEffect(() => {
    const listening = new AbortController()
    const readAgain = () => void (document.hidden || store.reload())
    window.addEventListener('focus', readAgain, listening)
    document.addEventListener('visibilitychange', readAgain, listening)
    return () => listening.abort()
  }, [store])
}
