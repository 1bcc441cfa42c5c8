import { hasCoarsePointer } from '@/lib/look/mediaQueries'

const TYPED_INTO = ['text', 'email', 'tel', 'url', 'search', 'password', 'number']

const isTextField = (element: HTMLElement): boolean =>
  element instanceof HTMLTextAreaElement ||
  element.isContentEditable ||
  (element instanceof HTMLInputElement && TYPED_INTO.includes(element.type))

/** Focuses an element that can't normally have the focus, and undoes that when the focus leaves. */
function focusContainer(container: HTMLElement): boolean {
  const isBorrowed = !container.hasAttribute('tabindex')
  if (isBorrowed) {
    container.tabIndex = -1
    // The focus has no use here, so a visible ring would only confuse.
    container.style.outline = 'none'
  }
  container.focus({ preventScroll: true })
  const isFocused = document.activeElement === container
  const giveBack = () => {
    container.removeAttribute('tabindex')
    container.style.removeProperty('outline')
  }
  if (isBorrowed && isFocused) container.addEventListener('blur', giveBack, { once: true })
  else if (isBorrowed) giveBack()
  return isFocused
}

/**
 * Moves the focus to a step that has just opened. On touch devices a text field's surroundings get it instead: the
 * keyboard would cover the step before anybody has read it. False when nothing took the focus.
 */
export function focusWithoutKeyboard(element: HTMLElement): boolean {
  const isReachable = element.isConnected && element.getClientRects().length > 0
  if (!isReachable || element.matches(':disabled')) return false
  if (isTextField(element) && hasCoarsePointer()) {
    const container = element.closest('label') ?? element.parentElement
    return container !== null && focusContainer(container)
  }
  element.focus({ preventScroll: true })
  return true
}
