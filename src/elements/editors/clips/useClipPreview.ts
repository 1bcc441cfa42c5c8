import { useRef, useState, type SyntheticEvent } from 'react'
import { safeLink } from '@/lib/safety/safeLink'

/** Plays a file for the person who edits it. Spread `media` on the video or audio element. */
export function useClipPreview<Media extends HTMLMediaElement>(address: string) {
  const ref = useRef<Media>(null)
  const [state, setState] = useState({ isPlaying: false, currentTime: 0 })
  const follow = ({ currentTarget: { paused, currentTime } }: SyntheticEvent<Media>) =>
    setState({ isPlaying: !paused, currentTime })
  return {
    ...state,
    // A file that cannot play leaves the button as it is.
    toggle: () => void (state.isPlaying ? ref.current?.pause() : ref.current?.play().catch(() => undefined)),
    media: {
      ref,
      src: safeLink(address) ?? undefined,
      preload: 'metadata',
      onPlay: follow,
      onPause: follow,
      onTimeUpdate: follow,
      onEmptied: follow,
    },
  }
}
