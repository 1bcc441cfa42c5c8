import { type RefObject, useEffect } from 'react'
import { followFullscreen, getFullscreenElement } from '@/lib/platform/fullscreen'

/** On a phone the whiteboard fills the window with CSS, not with the browser's full screen. */
const findFilling = () => getFullscreenElement(document) ?? document.querySelector('body > .hv-board-window')

/** Keeps an element in sight while something that doesn't contain it fills the screen, such as a shared screen. */
export function useAboveFullscreen(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = ref.current
    // Older browsers can't show anything above a full-screen element.
    if (!element || !('showPopover' in element)) return undefined
    let known: Element | null = null
    const follow = () => {
      const filling = findFilling()
      if (filling === known) return
      known = filling
      // Closing and opening the popover puts it above what was shown since.
      element.popover = null
      if (!filling || filling.contains(element)) return
      element.popover = 'manual'
      element.showPopover()
    }
    follow()
    const stopFollowing = followFullscreen(follow)
    const boards = new MutationObserver(follow)
    boards.observe(document.body, { childList: true })
    return () => {
      stopFollowing()
      boards.disconnect()
    }
  }, [ref])
}
