/** Whoever has used a text field this lately may go on writing in it. */
const WRITING_MS = 60_000
/** For up to this long, the browser takes somebody's last press for a present one. */
const PRESS_KEPT_MS = 5_000

const asTextField = (target: EventTarget | null): HTMLElement | null =>
  target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]') ? target : null

/**
 * Many pages focus a field of their own, such as their search. For somebody who is writing in the chat, the rest of their
 * words would go into that page. So they get the focus back, unless they have pressed something in the page.
 */
export function keepFocus(frame: HTMLIFrameElement, signal: AbortSignal): void {
  let field = asTextField(document.activeElement)
  let usedAt = performance.now()
  let isPointed = false
  const note = (event: Event) => {
    const leadsOn = event instanceof KeyboardEvent && event.key === 'Tab'
    field = leadsOn ? null : asTextField(event.target)
    usedAt = performance.now()
  }
  const giveBack = () => {
    const idleMs = performance.now() - usedAt
    // A press in the frame counts for this page, too. With a finger, nothing else tells of it.
    const isPressed = isPointed || (idleMs > PRESS_KEPT_MS && navigator.userActivation?.isActive)
    if (document.activeElement === frame && idleMs < WRITING_MS && !isPressed)
      field?.focus({ preventScroll: true })
  }
  for (const name of ['pointerdown', 'keydown'])
    document.addEventListener(name, note, { capture: true, signal })
  frame.addEventListener('mouseenter', () => (isPointed = true), { signal })
  frame.addEventListener('mouseleave', () => (isPointed = false), { signal })
  // The window loses the focus to the frame. It can only take it back once that is complete.
  window.addEventListener('blur', () => setTimeout(giveBack), { signal })
}
