/*
 * Switches an element of the stage to full screen and back, and tells whether full screen is on.
 * The toggle tries the container first and falls back to the video's own full screen. It does not
 * set the state itself: the state follows browser events, so it also stays right when someone
 * leaves with the Escape key.
 */
import { type RefObject, useEffect, useState } from 'react'
import {
  exitFullscreen,
  followFullscreen,
  getFullscreenElement,
  requestElementFullscreen,
} from '@/lib/platform/fullscreen'

/** Some phone browsers show nothing but a video element full screen. */
type PhoneVideo = HTMLVideoElement & {
  /**
   * These members are missing in many browsers, hence optional here and called with ?. below.
   */
  webkitDisplayingFullscreen?: boolean
  webkitEnterFullscreen?: () => void
  webkitExitFullscreen?: () => void
}
type LockableOrientation = ScreenOrientation & { lock?: (orientation: 'landscape') => Promise<void> }

/**
 * Looks at the whole document, so another element in full screen counts as well.
 */
const isPageFullscreen = () => getFullscreenElement(document) !== null

/** Whether the call succeeded. Browsers may throw, reject or answer false. */
async function succeeds(call: () => unknown): Promise<boolean> {
  try {
    // The await inside the try turns a rejection into false too. No answer counts as success, and
    // so does a method that is missing.
    return (await call()) !== false
  } catch {
    return false
  }
}

async function fillScreen(element: HTMLElement | null): Promise<boolean> {
  // Without an element the answer is false, which sends the toggle on to the video.
  return element !== null && (await requestElementFullscreen({ doc: document, element })) === 'entered'
}

/** Switches full screen for a part of the stage. Some phones can do that only for the video. */
export function useStageFullscreen(
  containerRef: RefObject<HTMLElement | null>,
  video: PhoneVideo | null = null,
  { lockLandscape = false } = {},
) {
  const [isFullscreen, setIsFullscreen] = useState(isPageFullscreen)
  useEffect(() => {
    const stopFollowing = followFullscreen(() => setIsFullscreen(isPageFullscreen()))
    // The controller itself serves as the listener options, because it has a signal property. One
    // abort then removes both listeners when the video changes or the hook unmounts.
    const listening = new AbortController()
    video?.addEventListener('webkitbeginfullscreen', () => setIsFullscreen(true), listening)
    video?.addEventListener('webkitendfullscreen', () => setIsFullscreen(false), listening)
    return () => {
      stopFollowing()
      listening.abort()
    }
  }, [video])

  async function toggleFullscreen() {
    const orientation = lockLandscape ? (screen.orientation as LockableOrientation | undefined) : undefined
    if (isPageFullscreen() || video?.webkitDisplayingFullscreen) {
      // The page and the video leave full screen through different calls, so the page is asked
      // about once more.
      if (isPageFullscreen()) await exitFullscreen(document)
      else await succeeds(() => video?.webkitExitFullscreen?.())
      await succeeds(() => orientation?.unlock())
    } else if (await fillScreen(containerRef.current)) {
      // Comes after entering, since browsers commonly refuse to lock the orientation outside full
      // screen. A refusal leaves full screen as it is.
      await succeeds(() => orientation?.lock?.('landscape'))
    } else {
      await succeeds(() => video?.webkitEnterFullscreen?.())
    }
  }
  return { isFullscreen, toggleFullscreen }
}
