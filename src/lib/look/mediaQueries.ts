import { useCallback, useSyncExternalStore } from 'react'

const NARROW_BREAKPOINT = 768
const COARSE_POINTER_QUERY = '(hover: none) and (pointer: coarse)'
const REDUCED_MOTION_QUERY = '(prefers-reduced-motion: reduce)'
const NARROW_QUERY = `(max-width: ${NARROW_BREAKPOINT - 1}px)`
// In em as well: with a larger font fewer things fit beside each other.
const WIDE_LAYOUT_QUERY = '(min-width: 768px) and (min-width: 48em)'
const ROOMY_LAYOUT_QUERY = `${WIDE_LAYOUT_QUERY} and (min-height: 30em)`

/** Whether a media query matches now; false where the page has no media queries. */
export function matchesMediaQuery(query: string): boolean {
  if (typeof window === 'undefined' || typeof window.matchMedia !== 'function') return false
  return window.matchMedia(query).matches
}

function subscribeToMediaQuery(query: string, onChange: () => void): () => void {
  if (typeof window === 'undefined' || typeof window.matchMedia !== 'function') return () => {}
  const list = window.matchMedia(query)
  if (typeof list.addEventListener === 'function') {
    list.addEventListener('change', onChange)
    return () => list.removeEventListener('change', onChange)
  }
  // Older phone browsers know only this form.
  list.addListener(onChange)
  return () => list.removeListener(onChange)
}

/** Whether the media query matches, kept up to date. */
export function useMediaQuery(query: string): boolean {
  const subscribe = useCallback((onChange: () => void) => subscribeToMediaQuery(query, onChange), [query])
  return useSyncExternalStore(
    subscribe,
    () => matchesMediaQuery(query),
    () => false,
  )
}

/** Whether the device is used by touch first, asked once: for event handlers. */
export const hasCoarsePointer = () => matchesMediaQuery(COARSE_POINTER_QUERY)

/** True on devices used by touch first. */
export const useIsCoarsePointer = () => useMediaQuery(COARSE_POINTER_QUERY)

/** True for people who ask for less motion. */
export const usePrefersReducedMotion = () => useMediaQuery(REDUCED_MOTION_QUERY)

/** True below 768 px of width. */
export const useIsNarrowViewport = () => useMediaQuery(NARROW_QUERY)

/** True unless the page is wide enough for two columns at the person's own font size. */
export const useIsNarrowLayout = () => !useMediaQuery(WIDE_LAYOUT_QUERY)

/** True unless the page is wide and also tall enough for bars above and below the content. */
export const useIsCompactLayout = () => !useMediaQuery(ROOMY_LAYOUT_QUERY)
