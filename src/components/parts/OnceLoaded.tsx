import { useDeferredValue, type ReactNode } from 'react'

/**
 * Shows a lazy part the moment that its code is there. Put it inside the part's boundary: a boundary that has shown
 * its fallback, even an empty one, keeps it up for 300 ms.
 */
export function OnceLoaded({ children }: { children: ReactNode }) {
  return useDeferredValue(true, false) ? children : null
}
