import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { exitFullscreen, getFullscreenElement } from '@/lib/platform/fullscreen'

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

/** The same for a part of the page that fills the screen at times, and only then. */
export function FullscreenLayer({ children }: { children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  const [container, setContainer] = useState<HTMLElement | null>(null)
  useEffect(() => {
    const follow = () =>
      setContainer(getFullscreenElement(document)?.contains(place.current) ? place.current : null)
    const listening = new AbortController()
    for (const name of ['fullscreenchange', 'webkitfullscreenchange'])
      document.addEventListener(name, follow, listening)
    return () => listening.abort()
  }, [])
  return (
    <FloatingContainer value={container}>
      {children}
      <div ref={place} className="contents" />
    </FloatingContainer>
  )
}

/** Stands in a modal dialog. Opened under what fills the screen, it would lock the page without being seen. */
export function FullscreenEnd() {
  const place = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const filling = getFullscreenElement(document)
    if (filling && !filling.contains(place.current)) void exitFullscreen(document)
  }, [])
  return <span ref={place} hidden />
}

/** Where a floating surface opened here belongs; undefined means the end of the page. */
export function useFloatingContainer(): HTMLElement | undefined {
  return useContext(FloatingContainer) ?? undefined
}
