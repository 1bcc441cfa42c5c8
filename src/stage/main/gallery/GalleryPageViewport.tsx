/*
 * Lets touches turn the pages of the gallery. From touch start to touch end the gesture lives in a
 * ref and the page element's `transform` is set directly, so following the finger causes no
 * render. A finished swipe only calls `onPageChange`; the slide starts when the new `page` comes
 * back as a prop, and so also runs when the page is changed by other means.
 */
import { type ReactNode, type TouchEvent, useLayoutEffect, useRef } from 'react'
import { cn } from '@/lib/look/classNames'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { dragOffset, pageAfterSwipe, type Paging, readIntent } from './swipe'

const INTERACTIVE =
  'button, a, input, select, textarea, canvas, iframe, [contenteditable], [draggable="true"], [role="button"], [role="slider"], [data-tile-actions]'
const SLIDE_IN = { duration: 240, easing: 'cubic-bezier(0.2, 0.7, 0.2, 1)' }
const SNAP_BACK = { duration: 140, easing: 'ease-out' }

/** Puts the page in its place. With `from` it moves there. */
function settle(element: HTMLElement | null, from?: string, timing?: KeyframeAnimationOptions) {
  if (!element) return
  // The inline transform is cleared first, so the page rests in its place once the animation is
  // over, or at once without one.
  element.style.transform = ''
  if (from && !prefersReducedMotion()) element.animate?.({ transform: [from, 'none'] }, timing)
}

interface GalleryPageViewportProps extends Paging {
  onPageChange: (page: number) => void
  children: ReactNode
}

/** The frame around a page of tiles: the page follows a swiping finger, and a new one slides in. */
export function GalleryPageViewport({ onPageChange, children, ...paging }: GalleryPageViewportProps) {
  const { page, pageCount } = paging
  const pageRef = useRef<HTMLDivElement>(null)
  const shownPage = useRef(page)
  const gesture = useRef<{ x: number; y: number; width: number; isSwipe: boolean }>(null)

  // A layout effect runs before the browser paints, so the new page is not seen in its final place
  // before it slides in.
  useLayoutEffect(() => {
    // Zero on the first render, so nothing slides then. From page 1 to 2 it is 1, and the page
    // comes in from the right.
    const direction = Math.sign(page - shownPage.current)
    const distance = Math.min(0.75 * (pageRef.current?.clientWidth ?? 0), 480)
    shownPage.current = page
    if (direction !== 0) settle(pageRef.current, `translateX(${direction * distance}px)`, SLIDE_IN)
  }, [page])

  function abandon() {
    gesture.current = null
    // The transform is read as an argument before `settle` clears it; an empty one starts no
    // animation.
    settle(pageRef.current, pageRef.current?.style.transform, SNAP_BACK)
  }
  function begin({ touches, target, currentTarget }: TouchEvent) {
    // A second finger also lands here and ends the swipe that the first had begun.
    abandon()
    const finger = touches[0]
    if (!finger || pageCount < 2 || touches.length > 1 || (target as Element).closest(INTERACTIVE)) return
    gesture.current = {
      x: finger.clientX,
      y: finger.clientY,
      width: currentTarget.clientWidth,
      isSwipe: false,
    }
  }
  function travelOf({ changedTouches }: TouchEvent) {
    // On touch end the lifted finger is no longer in `touches`, only in `changedTouches`.
    const [start, finger] = [gesture.current, changedTouches[0]]
    return start && finger && { start, dx: finger.clientX - start.x, dy: finger.clientY - start.y }
  }
  function follow(event: TouchEvent) {
    const travel = travelOf(event)
    if (!travel) return
    // Once a swipe, the gesture stays one, even if the finger then strays up or down.
    const intent = travel.start.isSwipe ? 'swipe' : readIntent(travel)
    // This drops the gesture, so later moves are ignored until the next touch.
    if (intent === 'scroll') return abandon()
    travel.start.isSwipe = intent === 'swipe'
    if (intent === 'swipe' && pageRef.current && !prefersReducedMotion())
      pageRef.current.style.transform = `translateX(${dragOffset(travel.dx, paging, travel.start.width)}px)`
  }
  function end(event: TouchEvent) {
    const travel = travelOf(event)
    const next = travel ? pageAfterSwipe(travel, paging) : page
    // Too short a swipe, or one beyond the first or last page, gives the same page, which snaps
    // back.
    if (next === page) return abandon()
    gesture.current = null
    onPageChange(next)
  }

  return (
    <div
      className={cn('absolute inset-0 overflow-hidden', pageCount > 1 && 'touch-pan-y touch-pinch-zoom')}
      onTouchStart={begin}
      onTouchMove={follow}
      onTouchEnd={end}
      onTouchCancel={abandon}
    >
      <div ref={pageRef} data-gallery-page-viewport="" className="size-full">
        {children}
      </div>
    </div>
  )
}
