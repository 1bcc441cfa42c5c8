import { useEffect } from 'react'

const HEIGHT = '--studio-viewport-height'
const TOP = '--studio-viewport-top'
const COMPACT = 'data-studio-compact-viewport'
const SHORT = 'data-studio-short-viewport'

const COMPACT_HEIGHT_PX = 500
const SHORT_HEIGHT_PX = 260
/** Above this the user has zoomed in by hand: the page is looked at closely, not smaller. */
const ZOOMED_SCALE = 1.01

function measureViewport(element: HTMLElement): void {
  const viewport = window.visualViewport
  if (viewport && viewport.scale > ZOOMED_SCALE) return
  const height = viewport?.height ?? window.innerHeight
  const write = (variable: string, value: string) => {
    if (element.style.getPropertyValue(variable) !== value) element.style.setProperty(variable, value)
  }
  write(HEIGHT, `${height}px`)
  write(TOP, `${viewport?.offsetTop ?? 0}px`)
  element.toggleAttribute(COMPACT, height <= COMPACT_HEIGHT_PX)
  element.toggleAttribute(SHORT, height <= SHORT_HEIGHT_PX)
}

/** Tells a full-screen page how much of the window is left to see, which the on-screen keyboard changes. */
export function useViewportHeightVariables(element: HTMLElement | null, isEnabled: boolean): void {
  useEffect(() => {
    if (!element || !isEnabled) return
    const controller = new AbortController()
    const { signal } = controller
    const measure = () => measureViewport(element)
    measure()
    window.visualViewport?.addEventListener('resize', measure, { signal })
    window.visualViewport?.addEventListener('scroll', measure, { signal })
    window.addEventListener('resize', measure, { signal })
    return () => {
      controller.abort()
      element.style.removeProperty(HEIGHT)
      element.style.removeProperty(TOP)
      element.removeAttribute(COMPACT)
      element.removeAttribute(SHORT)
    }
  }, [element, isEnabled])
}
