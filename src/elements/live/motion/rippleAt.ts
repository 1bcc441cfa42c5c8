/*
 * Draws a press as a circle inside a box of its own, which goes when the animation ends, so quick
 * presses don't disturb each other.
 */
import { expoOut } from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { createTimeline } from '@/lib/motion/timeline'

/** A circle that spreads from where an element was pressed; from its center for a key. */
export function rippleAt(element: HTMLElement | null, point?: { x: number; y: number } | null): void {
  if (!element?.offsetWidth || prefersReducedMotion()) return
  const { clientWidth: width, clientHeight: height } = element
  const drawn = element.getBoundingClientRect()
  // An ancestor may scale the element, so the point is turned back into layout pixels: at half
  // size, 30px from the drawn left edge become 60, less the border.
  const scale = drawn.width / element.offsetWidth
  const x = point ? (point.x - drawn.left) / scale - element.clientLeft : width / 2
  const y = point ? (point.y - drawn.top) / scale - element.clientTop : height / 2
  // Reaches the farthest corner, so that the circle covers the element: 100 by 80 pressed at (20,
  // 20) gives hypot(80, 60) = 100.
  const radius = Math.hypot(Math.max(x, width - x), Math.max(y, height - y))

  const box = element.appendChild(document.createElement('span'))
  const circle = box.appendChild(document.createElement('span'))
  box.className = 'hve-ripple-box'
  box.ariaHidden = 'true'
  circle.className = 'hve-ripple'
  Object.assign(circle.style, { left: `${x - radius}px`, top: `${y - radius}px`, width: `${2 * radius}px` })
  createTimeline({ onDone: () => box.remove() }).from(
    circle,
    { scale: 0, opacity: 0.4 },
    { duration: 0.75, ease: expoOut },
  )
}
