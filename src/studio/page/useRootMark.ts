import { useLayoutEffect } from 'react'

/**
 * Marks the document's root for as long as the component stands: dialogs and notices lie outside the Studio's element
 * and follow its layout too. A `:root:has(…)` would search the whole page at each change of it, even at a key press.
 */
export function useRootMark(attribute: string, value: string | null): void {
  useLayoutEffect(() => {
    if (value === null) return undefined
    document.documentElement.setAttribute(attribute, value)
    return () => document.documentElement.removeAttribute(attribute)
  }, [attribute, value])
}
