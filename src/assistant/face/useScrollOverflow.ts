import { useEffect, useRef, useState } from 'react'

const SLACK_PX = 4

/** A ref for a scrolling element, and whether more of its content lies below what is visible. */
export function useScrollOverflow<Scroller extends HTMLElement = HTMLDivElement>() {
  const scroller = useRef<Scroller>(null)
  const [isOverflowing, setOverflowing] = useState(false)
  useEffect(() => {
    const element = scroller.current
    if (!element) return undefined
    const measure = () =>
      setOverflowing(element.scrollHeight - element.scrollTop - element.clientHeight > SLACK_PX)
    measure()
    element.addEventListener('scroll', measure, { passive: true })
    const sizes = new ResizeObserver(measure)
    for (const watched of [element, ...element.children]) sizes.observe(watched)
    return () => {
      element.removeEventListener('scroll', measure)
      sizes.disconnect()
    }
  }, [])
  return [scroller, isOverflowing] as const
}
