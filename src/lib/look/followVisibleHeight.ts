const HEIGHT = '--studio-viewport-height'
const TOP = '--studio-viewport-top'

/** Above this scale the person has zoomed in by hand, which also makes the viewport smaller. */
const ZOOMED_SCALE = 1.01

/**
 * Writes the visible part of a full-screen page into CSS variables while an on-screen keyboard is
 * open, until the signal aborts. iPhones and iPads lay the keyboard over the page and push its top
 * out of sight. Other phones shrink the page, and need no variables.
 */
export function followVisibleHeight(signal: AbortSignal): void {
  const viewport = window.visualViewport
  if (!viewport) return
  const root = document.documentElement
  const write = (name: string, value: number | null) => {
    const text = value === null ? '' : `${value}px`
    if (root.style.getPropertyValue(name) !== text) root.style.setProperty(name, text)
  }
  const measure = () => {
    if (viewport.scale > ZOOMED_SCALE) return
    const isCovered = root.clientHeight - viewport.height >= 1
    write(HEIGHT, isCovered ? viewport.height : null)
    write(TOP, isCovered ? viewport.offsetTop : null)
  }
  measure()
  viewport.addEventListener('resize', measure, { signal })
  viewport.addEventListener('scroll', measure, { signal })
  signal.addEventListener('abort', () => {
    write(HEIGHT, null)
    write(TOP, null)
  })
}
