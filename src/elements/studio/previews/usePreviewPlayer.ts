import { useEffect, useRef, useState, type SyntheticEvent } from 'react'
import { safeLink } from '@/lib/safety/safeLink'

/** How loud a preview plays; the volume is a percentage. */
export interface PreviewSound {
  volume: number
  isMuted: boolean
}

/** Plays a file for the host alone. Spread `media` on the player: its events set the state. */
export function usePreviewPlayer<Media extends HTMLMediaElement>(
  address: string,
  { volume, isMuted }: PreviewSound,
) {
  const ref = useRef<Media>(null)
  const [state, setState] = useState({
    isPlaying: false,
    position: 0,
    length: 0,
    error: null as MediaError | null,
  })
  useEffect(() => {
    if (ref.current) Object.assign(ref.current, { volume: volume / 100, muted: isMuted })
  }, [volume, isMuted])

  const follow = ({ currentTarget: { paused, currentTime, duration, error } }: SyntheticEvent<Media>) =>
    setState({
      isPlaying: !paused && !error,
      position: currentTime,
      length: Number.isFinite(duration) ? duration : 0,
      error,
    })

  function play(): void {
    if (ref.current?.error) ref.current.load()
    // A refusal leaves the player paused, which is what the controls then show.
    void ref.current?.play().catch(() => undefined)
  }

  function seek(position: number): void {
    if (ref.current) ref.current.currentTime = position
    setState({ ...state, position })
  }

  return {
    ...state,
    play,
    seek,
    toggle: () => (state.isPlaying ? ref.current?.pause() : play()),
    media: {
      ref,
      src: safeLink(address) ?? undefined,
      preload: 'metadata',
      onPlay: follow,
      onPause: follow,
      onEnded: follow,
      onEmptied: follow,
      onTimeUpdate: follow,
      onDurationChange: follow,
      onError: follow,
    },
  }
}

export type PreviewPlayer = Omit<ReturnType<typeof usePreviewPlayer>, 'media'>
