/*
 * Watches touches through listeners on the document and clicks the pressed control itself when the
 * browser sends no click in time. A press becomes the candidate, movement or scrolling spoils it,
 * and the lift schedules a click that a real click cancels. After a synthetic click, a cancelled
 * touch or a slide, a guard swallows one late browser click near that spot. The handlers share
 * module variables, so there is one candidate, one scheduled click and one guard at a time, and a
 * new pointerdown clears the last two.
 */
import {
  controlState,
  findTapControl,
  hasTapControl,
  isDisabled,
  isInScroller,
  isLeftAlone,
} from './tapTargets'

const AFTER_SCROLL_MS = 120
const CLICK_WAIT_MS = 45
const SLOP_PX = 20
/**
 * Tighter than elsewhere: a 15 px move spoils a tap inside a scroller, while outside one it still
 * counts.
 */
const SCROLLER_SLOP_PX = 10
const GUARD_MS = 750
const GUARD_RADIUS_PX = 24
/**
 * A lift this far outside the control's box still hits: with the left edge at 100, x = 88 counts
 * and 87 doesn't.
 */
const HIT_MARGIN_PX = 12

interface Point {
  x: number
  y: number
}

/** The touch being watched. Its target is the pressed control, or the body for a press outside an open modal. */
interface Candidate extends Point {
  pointerId: number
  target: HTMLElement
  isOutsideModal: boolean
  slopPx: number
  stateAtPress: string
  hasMoved: boolean
  hasClicked: boolean
}

/** Where a click that the browser sends late is dropped, because the tap has already counted. */
interface Guard extends Point {
  target: HTMLElement
  untilMs: number
}

let isInstalled = false
let candidate: Candidate | null = null
let guard: Guard | null = null
let cancelScheduledClick: (() => void) | null = null
let isSynthesising = false
/**
 * With no scroll yet, the time since the last one is infinite, so a press right after loading
 * isn't refused.
 */
let lastScrollMs = Number.NEGATIVE_INFINITY

function isModalOpen(): boolean {
  return document.body.style.pointerEvents === 'none'
}

function isPageGround(element: Element): boolean {
  return element === document.body || element === document.documentElement
}

/**
 * Measures each axis by itself: with 20 px, a move of 18 across and 18 down stays within, though
 * its diagonal is about 25.
 */
function isBeyond(from: Point, to: Point, distancePx: number): boolean {
  return Math.abs(to.x - from.x) > distancePx || Math.abs(to.y - from.y) > distancePx
}

function setGuard(target: HTMLElement, { x, y }: Point): void {
  guard = { target, x, y, untilMs: performance.now() + GUARD_MS }
}

function unscheduleClick(): void {
  cancelScheduledClick?.()
  cancelScheduledClick = null
}

function onScroll(): void {
  lastScrollMs = performance.now()
  if (candidate) candidate.hasMoved = true
  unscheduleClick()
}

function toCandidate(event: PointerEvent): Candidate | null {
  const pressed = event.target
  if (!event.isPrimary || performance.now() - lastScrollMs < AFTER_SCROLL_MS) return null
  if (!(pressed instanceof Element) || isLeftAlone(pressed)) return null
  const touch = {
    pointerId: event.pointerId,
    x: event.clientX,
    y: event.clientY,
    hasMoved: false,
    hasClicked: false,
  }
  if (!hasTapControl(pressed) && isPageGround(pressed) && isModalOpen()) {
    const target = document.body
    // This state is a mere filler: clickIfMissing doesn't compare states for a press outside a
    // modal.
    return { ...touch, target, isOutsideModal: true, slopPx: SLOP_PX, stateAtPress: 'modal-backdrop' }
  }
  const target = findTapControl(pressed)
  if (!target) return null
  const slopPx = isInScroller(target) ? SCROLLER_SLOP_PX : SLOP_PX
  return { ...touch, target, isOutsideModal: false, slopPx, stateAtPress: controlState(target) }
}

function onPointerDown(event: PointerEvent): void {
  unscheduleClick()
  guard = null
  // A second finger isn't primary, so it sets the candidate to null and the first finger's tap is
  // given up.
  if (event.pointerType === 'touch') candidate = toCandidate(event)
}

function onPointerMove(event: PointerEvent): void {
  if (candidate?.pointerId !== event.pointerId) return
  if (isBeyond(candidate, { x: event.clientX, y: event.clientY }, candidate.slopPx)) candidate.hasMoved = true
}

function onPointerCancel(event: PointerEvent): void {
  if (candidate?.pointerId !== event.pointerId) return
  unscheduleClick()
  // The candidate is itself a point, so the guard is centred on the press and not on the cancel
  // event's coordinates.
  setGuard(candidate.target, candidate)
  candidate = null
}

function isOver(control: HTMLElement, point: Point): boolean {
  const box = control.getBoundingClientRect()
  if (box.width === 0 || box.height === 0) return false
  const isWithin = (value: number, start: number, end: number) =>
    value >= start - HIT_MARGIN_PX && value <= end + HIT_MARGIN_PX
  return isWithin(point.x, box.left, box.right) && isWithin(point.y, box.top, box.bottom)
}

/**
 * Asked at the lift and again when the timer fires, because the control can be removed or
 * disabled, or the modal closed, in between.
 */
function canStillClick(touch: Candidate): boolean {
  if (!touch.target.isConnected) return false
  return touch.isOutsideModal ? isModalOpen() : !isDisabled(touch.target)
}

function dispatchClick(touch: Candidate, point: Point): void {
  const where = { bubbles: true, cancelable: true, clientX: point.x, clientY: point.y }
  if (touch.isOutsideModal) {
    touch.target.dispatchEvent(new MouseEvent('click', { ...where, detail: 1 }))
    return
  }
  // Tabs of the interface kit change on the press of the button, not on the click.
  if (touch.target.getAttribute('role') === 'tab') {
    touch.target.dispatchEvent(new MouseEvent('mousedown', { ...where, button: 0 }))
  }
  touch.target.click()
}

function clickIfMissing(touch: Candidate, point: Point): void {
  cancelScheduledClick = null
  if (!canStillClick(touch)) return
  // A state that differs from the one at the press means the tap has already had its effect, and
  // another click could undo it.
  if (!touch.isOutsideModal && controlState(touch.target) !== touch.stateAtPress) return
  setGuard(touch.target, point)
  // Listeners run synchronously during the dispatch, so onClick sees this flag and lets the click
  // through. Left set, it would make onClick ignore all later clicks, hence the finally.
  isSynthesising = true
  try {
    dispatchClick(touch, point)
  } finally {
    isSynthesising = false
  }
}

/**
 * Waits for the next frame and then CLICK_WAIT_MS. The canceller covers both stages: before the
 * frame it stops the frame, afterwards the timer. Clearing a timer that is still undefined does
 * nothing.
 */
function scheduleClick(touch: Candidate, point: Point): void {
  unscheduleClick()
  let timer: ReturnType<typeof setTimeout> | undefined
  const startTimer = () => {
    timer = setTimeout(() => clickIfMissing(touch, point), CLICK_WAIT_MS)
  }
  const hasFrames = typeof requestAnimationFrame === 'function'
  const frame = hasFrames ? requestAnimationFrame(startTimer) : 0
  if (!hasFrames) startTimer()
  cancelScheduledClick = () => {
    if (hasFrames) cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}

function onPointerUp(event: PointerEvent): void {
  const touch = candidate
  if (touch?.pointerId !== event.pointerId) return
  candidate = null
  if (touch.hasClicked) return
  const point = { x: event.clientX, y: event.clientY }
  if (touch.hasMoved || isBeyond(touch, point, touch.slopPx)) {
    setGuard(touch.target, point)
    return
  }
  // The box is measured at the lift, so a control that has moved from under the finger isn't
  // clicked.
  const isHit = touch.isOutsideModal || isOver(touch.target, point)
  if (!event.defaultPrevented && canStillClick(touch) && isHit) scheduleClick(touch, point)
}

function onTouchEnd(event: TouchEvent): void {
  // touchend follows pointerup, so the click is already scheduled. Preventing the default there
  // tells the browser to send none, and ours must go too.
  if (event.defaultPrevented) unscheduleClick()
}

function isGuarded({ target, x, y }: Guard, event: MouseEvent): boolean {
  // The body is left out because it contains every element on the page and would guard all of it.
  // For such a target only the distance counts.
  const isInside =
    target.isConnected &&
    !isPageGround(target) &&
    event.target instanceof Node &&
    target.contains(event.target)
  return isInside || Math.hypot(event.clientX - x, event.clientY - y) <= GUARD_RADIUS_PX
}

function onClick(event: MouseEvent): void {
  if (isSynthesising) return
  if (candidate) candidate.hasClicked = true
  if (cancelScheduledClick) {
    unscheduleClick()
    return
  }
  if (guard && performance.now() >= guard.untilMs) guard = null
  // The browser counts a finger's clicks in `detail`. It is 0 for clicks by keyboard or script.
  if (!guard || event.detail === 0 || !isGuarded(guard, event)) return
  // One guard drops one click; the next goes through.
  guard = null
  event.stopImmediatePropagation()
  event.preventDefault()
}

/**
 * Phones and tablets lose clicks (after a scroll, under a moving page) or send them twice. With this, every clean
 * tap on a control gives exactly one click.
 */
export function installTouchTapFix(): void {
  if (isInstalled) return
  isInstalled = true
  // Scroll events of inner elements don't bubble, so only a capturing listener hears them here.
  const early = { capture: true, passive: true }
  document.addEventListener('scroll', onScroll, early)
  document.addEventListener('pointerdown', onPointerDown, early)
  document.addEventListener('pointermove', onPointerMove, early)
  document.addEventListener('pointercancel', onPointerCancel, early)
  // Listens in the bubble phase, unlike the others, so that defaultPrevented already shows what
  // handlers further in decided.
  document.addEventListener('pointerup', onPointerUp)
  document.addEventListener('touchend', onTouchEnd, { passive: true })
  document.addEventListener('click', onClick, { capture: true })
}
