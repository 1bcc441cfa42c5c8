import { useLayoutEffect, type RefObject } from 'react'

/**
 * Writes the loader's distance from the window's top into `--sl-top`. The loader leaves the same
 * height free at the bottom, so its scene stands in the middle of the window, like the splash's.
 */
export function useWindowCenter(rootRef: RefObject<HTMLElement | null>, isEnabled: boolean): void {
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
