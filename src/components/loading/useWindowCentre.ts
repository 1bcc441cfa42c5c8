import { useLayoutEffect, type RefObject } from 'react'

/**
 * Tells a loader how far below the window's top it begins (`--sl-top`). Its height leaves out that much at the bottom
 * too, so its scene stands in the middle of the window, where the splash stood.
 */
export function useWindowCentre(rootRef: RefObject<HTMLElement | null>, isEnabled: boolean): void {
  useLayoutEffect(() => {
    const root = rootRef.current
    if (!root || !isEnabled) return
    const measure = () => {
      const top = Math.max(0, Math.round(root.getBoundingClientRect().top + window.scrollY))
      root.style.setProperty('--sl-top', `${top}px`)
    }
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
  }, [rootRef, isEnabled])
}
