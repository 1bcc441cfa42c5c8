import { hasCoarsePointer } from '@/lib/look/mediaQueries'

/** What has had the focus and is still on the page, the latest last. */
let visited: Element[] = []

function noteFocus(): void {
  const now = document.activeElement
  if (!now || now === document.body) return
  visited = [...visited.filter((element) => element !== now && element.isConnected), now]
}

if (typeof document !== 'undefined') {
  // The first dialog's code may arrive after the press that asked for it.
  noteFocus()
  document.addEventListener('focusin', noteFocus)
}

/**
 * A dialog's `onCloseAutoFocus`: unless its own handler places the focus, keyboards go on from where they were before.
 * That holds also for a dialog without a trigger, and for one that a menu opened, whose entry is gone by now.
 */
export const returnFocus = (ownHandler?: (event: Event) => void) => (event: Event) => {
  ownHandler?.(event)
  // On touch screens the returning focus may open the keyboard.
  if (event.defaultPrevented || hasCoarsePointer() || document.activeElement !== document.body) return
  const opener = visited.findLast((element) => element.isConnected)
  if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
}
