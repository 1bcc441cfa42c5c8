/** Whoever has used a text field this lately may go on writing in it. */
const WRITING_MS = 60_000
/** Pages focus a field of their own in their first moments. */
const SETTLING_MS = 10_000
/** For up to this long, the browser takes somebody's last press for a present one. */
const PRESS_KEPT_MS = 5_000
/** This long after a press in the frame, this page has heard of it. */
const PRESS_TOLD_MS = 100
/** From the keys to the mouse, a hand takes at least this long. */
const HAND_MS = 600
/** A page that takes the focus more often than this means to read what others write. */
const MOST_SLIPS = 4

const asTextField = (target: EventTarget | null): HTMLElement | null =>
  target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]') ? target : null

/**
 * Many pages focus a field of their own, such as their search. For somebody who is writing in the chat, the rest of their
 * words would go into that page, and for others the space bar would no longer unmute. So the focus comes back, unless
 * they have pressed something in the page.
 */
export function keepFocus(frame: HTMLIFrameElement, signal: AbortSignal): void {
  const openedAt = performance.now()
  let field = asTextField(document.activeElement)
  let usedAt = openedAt
  let isPointed = false
  let movesOn = false
  let slips = 0
  const note = (event: Event) => {
    movesOn = event instanceof KeyboardEvent && event.key === 'Tab'
    field = asTextField(event.target)
    usedAt = performance.now()
  }
  /** A press in the frame counts for this page, too, a moment after the frame has the focus. */
  const isPressLately = () => navigator.userActivation?.isActive !== false
  const returnToField = () => {
    const idleMs = performance.now() - usedAt
    // With a finger, nothing else tells of a press.
    const isPressed = isPointed ? idleMs > HAND_MS : idleMs > PRESS_KEPT_MS && isPressLately()
    if (document.activeElement !== frame || movesOn || isPressed) return
    if (!field?.isConnected || idleMs > WRITING_MS) return
    // Even an inert frame can take the focus, but not one that is not shown.
    if (++slips > MOST_SLIPS) frame.style.display = 'none'
    field.focus({ preventScroll: true })
  }
  const leaveNewPage = () => {
    const isNew = performance.now() - openedAt < SETTLING_MS
    if (document.activeElement !== frame || movesOn || !isNew || (isPointed && isPressLately())) return
    // Where fingers press, there is no space bar.
    if (window.matchMedia('(hover: hover)').matches) frame.blur()
  }
  for (const name of ['pointerdown', 'keydown'])
    document.addEventListener(name, note, { capture: true, signal })
  document.addEventListener('focusout', () => (frame.style.display = ''), { signal })
  frame.addEventListener('mouseenter', () => (isPointed = true), { signal })
  frame.addEventListener('mouseleave', () => (isPointed = false), { signal })
  const onBlur = () => {
    // The window loses the focus to the frame. It can only take it back once that is complete.
    setTimeout(returnToField)
    setTimeout(leaveNewPage, PRESS_TOLD_MS)
  }
  window.addEventListener('blur', onBlur, { signal })
}
