import { useEffect } from 'react'
import { useLive } from '@/lib/live/useLive'
import type { MediaCore } from '../player/MediaCore'

/** Moves the player to the second that the address names, as in "#t=95", once the video has loaded. */
export function useStartFromAddress(core: MediaCore): void {
  const hasLoaded = useLive(core.state, ({ duration }) => duration > 0)
  useEffect(() => {
    const seconds = Number(new URLSearchParams(location.hash.slice(1)).get('t'))
    if (!hasLoaded || !(seconds > 0)) return
    core.seek(seconds)
    // A video that loads again, with a fresh signed address, must not jump back.
    history.replaceState(history.state, '', location.pathname + location.search)
  }, [core, hasLoaded])
}
