import { type ReactNode, useCallback, useState } from 'react'
import { createPortal } from 'react-dom'
import { followFullscreen, getFullscreenElement } from '@/lib/platform/fullscreen'

function createHost(): HTMLElement {
  const host = document.createElement('div')
  host.className = 'contents'
  return host
}

/**
 * Keeps its children in sight while another element fills the screen, such as a shared screen.
 * Browsers show nothing outside that element, and let nobody press what lies in a layer above it.
 * So the children move into it.
 */
export function AboveFullscreen({ children }: { children: ReactNode }) {
  const [host] = useState(createHost)
  const placeHost = useCallback(
    (home: HTMLElement | null) => {
      if (!home) return undefined
      const follow = () => {
        const filling = getFullscreenElement(document)
        const place = filling && !filling.contains(home) ? filling : home
        if (host.parentElement !== place) place.append(host)
      }
      follow()
      const stopFollowing = followFullscreen(follow)
      return () => {
        stopFollowing()
        host.remove()
      }
    },
    [host],
  )
  return (
    <>
      <div ref={placeHost} className="contents" />
      {createPortal(children, host)}
    </>
  )
}
