import { type RefObject, useEffect, useState } from 'react'

type PrefixedDocument = Document & {
  webkitFullscreenElement?: Element | null
  webkitFullscreenEnabled?: boolean
  webkitExitFullscreen?: () => void
}
type PrefixedElement = HTMLElement & { webkitRequestFullscreen?: () => void }
/** Some phone browsers show nothing but a video element full screen. */
type PhoneVideo = HTMLVideoElement & {
  webkitDisplayingFullscreen?: boolean
  webkitEnterFullscreen?: () => void
  webkitExitFullscreen?: () => void
}
type LockableOrientation = ScreenOrientation & { lock?: (orientation: 'landscape') => Promise<void> }

const page = () => document as PrefixedDocument
const isPageFullscreen = () => !!(page().fullscreenElement ?? page().webkitFullscreenElement)

/** Whether the call succeeded. Browsers may throw, reject or answer false. */
async function succeeds(call: () => unknown): Promise<boolean> {
  try {
    return (await call()) !== false
  } catch {
    return false
  }
}

function requestFullscreen(container: PrefixedElement | null) {
  if (container && page().fullscreenEnabled) return container.requestFullscreen()
  return !!container && !!page().webkitFullscreenEnabled && container.webkitRequestFullscreen?.()
}

/** Switches full screen for a part of the stage. Some phones can do that only for the video. */
export function useStageFullscreen(
  containerRef: RefObject<HTMLElement | null>,
  video: PhoneVideo | null = null,
  { lockLandscape = false } = {},
) {
  const [isFullscreen, setIsFullscreen] = useState(isPageFullscreen)
  useEffect(() => {
    const listening = new AbortController()
    for (const name of ['fullscreenchange', 'webkitfullscreenchange'])
      document.addEventListener(name, () => setIsFullscreen(isPageFullscreen()), listening)
    video?.addEventListener('webkitbeginfullscreen', () => setIsFullscreen(true), listening)
    video?.addEventListener('webkitendfullscreen', () => setIsFullscreen(false), listening)
    return () => listening.abort()
  }, [video])

  async function toggleFullscreen() {
    const orientation = lockLandscape ? (screen.orientation as LockableOrientation | undefined) : undefined
    if (isPageFullscreen() || video?.webkitDisplayingFullscreen) {
      const exitPage = page().exitFullscreen ?? page().webkitExitFullscreen
      await succeeds(() => (isPageFullscreen() ? exitPage.call(document) : video?.webkitExitFullscreen?.()))
      await succeeds(() => orientation?.unlock())
    } else if (await succeeds(() => requestFullscreen(containerRef.current))) {
      await succeeds(() => orientation?.lock?.('landscape'))
    } else {
      await succeeds(() => video?.webkitEnterFullscreen?.())
    }
  }
  return { isFullscreen, toggleFullscreen }
}
