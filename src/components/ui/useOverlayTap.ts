import { useRef, type PointerEvent, type TouchEvent } from 'react'

/** Farthest a finger may move, in px, between touching and lifting for a tap. */
const TAP_TRAVEL = 16

interface OverlayHandlers {
  onPointerDown?: (event: PointerEvent<HTMLDivElement>) => void
  onPointerUp?: (event: PointerEvent<HTMLDivElement>) => void
  onTouchEnd?: (event: TouchEvent<HTMLDivElement>) => void
}

const isTouchOnSelf = (event: PointerEvent<HTMLDivElement>) =>
  event.pointerType === 'touch' && event.isPrimary && event.target === event.currentTarget

/**
 * Turns a tap on an overlay into its click at once. Phones send the click late or, after a small slip of the finger,
 * not at all; and a drag that ends on the overlay must not close anything.
 */
export function useOverlayTap(handlers: OverlayHandlers): Required<OverlayHandlers> {
  const start = useRef<{ id: number; x: number; y: number } | null>(null)
  const tapped = useRef(false)
  return {
    onPointerDown: (event) => {
      handlers.onPointerDown?.(event)
      if (event.defaultPrevented) return
      start.current = null
      if (!isTouchOnSelf(event)) return
      tapped.current = false
      start.current = { id: event.pointerId, x: event.clientX, y: event.clientY }
    },
    onPointerUp: (event) => {
      handlers.onPointerUp?.(event)
      if (event.defaultPrevented) return
      const from = start.current
      start.current = null
      if (!from || !isTouchOnSelf(event) || event.pointerId !== from.id) return
      if (Math.hypot(event.clientX - from.x, event.clientY - from.y) > TAP_TRAVEL) return
      tapped.current = true
      event.currentTarget.click()
    },
    onTouchEnd: (event) => {
      handlers.onTouchEnd?.(event)
      if (!tapped.current) return
      tapped.current = false
      if (event.cancelable) event.preventDefault()
    },
  }
}
