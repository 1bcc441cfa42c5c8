import { useEffect, useRef, useState } from 'react'

const LINE_PX = 16

function scrollSideways(bar: HTMLElement, event: WheelEvent): void {
  const { deltaX, deltaY, deltaMode, ctrlKey, metaKey } = event
  const end = bar.scrollWidth - bar.clientWidth
  if (end <= 0 || ctrlKey || metaKey || Math.abs(deltaY) <= Math.abs(deltaX)) return
  const unit = [1, LINE_PX, bar.clientWidth][deltaMode] ?? 1
  const position = Math.min(end, Math.max(0, bar.scrollLeft + deltaY * unit))
  if (position === bar.scrollLeft) return
  bar.scrollLeft = position
  event.preventDefault()
}

/**
 * For a row of controls whose captions may not fit, as in some languages. It tells when to hide the
 * captions, and tries them again after each resize. The mouse wheel scrolls what still doesn't fit.
 */
export function useCrowdedBar() {
  const ref = useRef<HTMLDivElement>(null)
  const [isCrowded, setIsCrowded] = useState(false)
  useEffect(() => {
    const bar = ref.current
    if (!bar) return undefined
    const mounted = new AbortController()
    const { signal } = mounted
    const measure = () => bar.scrollWidth > bar.clientWidth + 1 && setIsCrowded(true)
    const observer = new ResizeObserver(measure)
    for (const box of [bar, ...bar.children]) observer.observe(box)
    window.addEventListener('resize', () => setIsCrowded(false), { signal })
    bar.addEventListener('wheel', (event) => scrollSideways(bar, event), { signal, passive: false })
    return () => {
      observer.disconnect()
      mounted.abort()
    }
  }, [])
  return { ref, isCrowded }
}
