import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { exitFullscreen, getFullscreenElement } from '@/lib/platform/fullscreen'

const FloatingContainer = createContext<HTMLElement | null>(null)

/**
 * Renders menus, lists, popovers and tooltips of its children inside this element instead of at the
 * end of the page. So they lie above a dialog that is higher than their own layer, screen readers
 * reach them while the rest of the page is hidden, and they show when only this part fills the
 * screen.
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

/** As `FloatingLayer`, but only while an element around it fills the screen. */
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

/**
 * Put it into a modal dialog: it ends full screen if the dialog isn't part of that. The dialog
 * would lock the page without being seen.
 */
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
