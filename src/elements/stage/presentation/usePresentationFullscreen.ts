/*
 * Takes a deck in and out of full screen and tells whether it is shown that way. A toggle sends a
 * request tied to an abort signal, while the state follows the browser's own events, so leaving by
 * other means is noticed too. Unmounting stops the listeners and ends the wish.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { createStillWanted } from '@/lib/async/stillWanted'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { exitFullscreen, getFullscreenElement, requestElementFullscreen } from '@/lib/platform/fullscreen'
import { toast } from '@/lib/toasts/toast'

const FULLSCREEN_STAGES = '[data-studio-caption-stage], [data-presentation-preview-stage]'

/** Takes an element full screen and reports a failure. Leaves again once `wanted` aborts. */
async function requestPresentationFullscreen(element: Element, wanted: AbortSignal): Promise<void> {
  const outcome = await requestElementFullscreen({ doc: document, element })
  // Another element may be full screen by now, and that one must not be closed.
  const leave = () => void (getFullscreenElement(document) === element && exitFullscreen(document))
  // The signal may have aborted during the wait. A listener added afterwards would not be called,
  // so this check comes first.
  if (wanted.aborted) return leave()
  if (outcome === 'entered') return wanted.addEventListener('abort', leave)
  if (outcome === 'unsupported')
    return void toast.error(translate('Fullscreen is not available on this device or browser.'))
  logger.warn('[Presentation] fullscreen request denied or failed')
  return void toast.error(
    translate('Fullscreen was blocked by the browser. Check the browser permission or try another browser.'),
  )
}

/** Full screen for a deck, with the stage around it where there is one. It ends with the deck. */
export function usePresentationFullscreen(box: RefObject<HTMLElement | null>) {
  const [isFullscreen, setIsFullscreen] = useState(false)
  const wishes = useRef(createStillWanted())
  useEffect(() => {
    const listening = new AbortController()
    // True for the box itself and for a stage around it. With no box, `contains(null)` gives
    // false.
    const follow = () => setIsFullscreen(!!getFullscreenElement(document)?.contains(box.current))
    for (const name of ['fullscreenchange', 'webkitfullscreenchange'])
      document.addEventListener(name, follow, listening)
    // The controller passed above serves as the listener options through its `signal` property, so
    // a single abort removes both listeners.
    const { end } = wishes.current
    return () => {
      listening.abort()
      end()
    }
  }, [box])

  function toggleFullscreen() {
    const element = box.current?.closest(FULLSCREEN_STAGES) ?? box.current
    if (isFullscreen) void exitFullscreen(document)
    else if (element) void requestPresentationFullscreen(element, wishes.current.begin())
  }
  return { isFullscreen, toggleFullscreen }
}
