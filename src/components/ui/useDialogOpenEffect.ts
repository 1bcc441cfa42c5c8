import { useLayoutEffect } from 'react'

let openDialogs = 0
let unlockPage = () => {}

function lockPage(): () => void {
  const { style, clientWidth } = document.documentElement
  const { overflow, paddingRight } = style
  const scrollbar = window.innerWidth - clientWidth
  style.overflow = 'hidden'
  // Keeps the page from widening under the dialog when its scroll bar goes.
  if (scrollbar > 0) style.paddingRight = `${scrollbar}px`
  return () => Object.assign(style, { overflow, paddingRight })
}

/**
 * For modal dialogs drawn by hand: while one is open the page behind stands still, and when it closes the focus
 * returns to where it was.
 */
export function useDialogOpenEffect(open: boolean): void {
  useLayoutEffect(() => {
    if (!open) return
    const opener = document.activeElement
    openDialogs += 1
    if (openDialogs === 1) unlockPage = lockPage()
    return () => {
      openDialogs -= 1
      if (openDialogs === 0) unlockPage()
      if (opener instanceof HTMLElement && opener.isConnected && document.activeElement === document.body)
        opener.focus({ preventScroll: true })
    }
  }, [open])
}
