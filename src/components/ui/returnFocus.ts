import { hasCoarsePointer } from '@/lib/look/mediaQueries'

/** What has had the focus and is still on the page, the latest last. */
let visited: Element[] = []

function noteFocus(): void {
  const now = document.activeElement
  if (!now || now === document.body) return
  visited = [...visited.filter((element) => element !== now && element.isConnected), now]
}

if (typeof document !== 'undefined') {
  // The first dialog may load this file only after the press that opened it.
  noteFocus()
  document.addEventListener('focusin', noteFocus)
}

/**
 * A dialog's `onCloseAutoFocus`. Unless the dialog's own handler places the focus, it returns to
 * where it was before the dialog opened. That also works for a dialog without a trigger, and for
 * one that was opened from a menu, whose entry is gone by now. If another dialog has opened in its place, the
 * focus stays there: the page behind can't be used.
 */
export const returnFocus = (ownHandler?: (event: Event) => void) => (event: Event) => {
  // A dialog that has the focus itself doesn't count. The one below takes it when the part that opened this one is
  // removed.
  if (document.activeElement?.parentElement?.closest('[role=dialog], [role=alertdialog]')) {
    event.preventDefault()
    return
  }
  ownHandler?.(event)
  // On touch screens the returning focus may open the keyboard.
  if (event.defaultPrevented || hasCoarsePointer() || document.activeElement !== document.body) return
  const opener = visited.findLast((element) => element.isConnected)
  if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
}
