import { createContext, useContext, useState, type ReactNode } from 'react'

const FloatingContainer = createContext<HTMLElement | null>(null)

/**
 * Menus, lists, popovers and tooltips opened inside are rendered inside too: above a dialog that lies higher than
 * they do on a page, reachable for screen readers while the rest of the page is hidden from them, and visible when
 * only this part of the page fills the screen.
 *
 * The element around must not cut off or transform what is fixed inside it.
 */
export function FloatingLayer({ children }: { children: ReactNode }) {
  const [container, setContainer] = useState<HTMLElement | null>(null)
  return (
    <FloatingContainer value={container}>
      <div ref={setContainer} className="contents" />
      {children}
    </FloatingContainer>
  )
}

/** Where a floating surface opened here belongs; undefined means the end of the page. */
export function useFloatingContainer(): HTMLElement | undefined {
  return useContext(FloatingContainer) ?? undefined
}
