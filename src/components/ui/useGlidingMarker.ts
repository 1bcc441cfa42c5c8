import { useLayoutEffect, useRef } from 'react'

/** Keeps a marker behind the item of its list that has `data-active`, and lets it glide there. */
export function useGlidingMarker(activeId: string | null | undefined) {
  const markerRef = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const marker = markerRef.current
    const list = marker?.parentElement
    if (!marker || !list) return undefined
    const place = () => {
      const item = activeId ? list.querySelector<HTMLElement>('[data-active]') : null
      marker.hidden = !item
      if (!item) return
      marker.style.translate = `${item.offsetLeft}px ${item.offsetTop}px`
      marker.style.width = `${item.offsetWidth}px`
      marker.style.height = `${item.offsetHeight}px`
    }
    place()
    // From the next frame on, the marker glides. It appears at its first place without motion.
    const frame = requestAnimationFrame(() => marker.toggleAttribute('data-placed', true))
    const sizes = new ResizeObserver(place)
    sizes.observe(list)
    return () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
    }
  }, [activeId])
  return markerRef
}
