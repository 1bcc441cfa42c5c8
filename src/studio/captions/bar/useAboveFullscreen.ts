import { type RefObject, useEffect } from 'react'
import { getFullscreenElement } from '@/lib/platform/fullscreen'

/** A whiteboard fills a phone's window without the browser's doing. */
const findFilling = () => getFullscreenElement(document) ?? document.querySelector('body > .hv-board-window')

/** Keeps an element in sight while something that doesn't contain it fills the screen, such as a shared screen. */
export function useAboveFullscreen(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = ref.current
    // Older browsers have no layer above what fills the screen.
    if (!element || !('showPopover' in element)) return undefined
    let known: Element | null = null
    const follow = () => {
      const filling = findFilling()
      if (filling === known) return
      known = filling
      // What is shown last lies on top.
      element.popover = null
      if (!filling || filling.contains(element)) return
      element.popover = 'manual'
      element.showPopover()
    }
    follow()
    const listening = new AbortController()
    for (const name of ['fullscreenchange', 'webkitfullscreenchange'])
      document.addEventListener(name, follow, listening)
    const boards = new MutationObserver(follow)
    boards.observe(document.body, { childList: true })
    return () => {
      listening.abort()
      boards.disconnect()
    }
  }, [ref])
}
