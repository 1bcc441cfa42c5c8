/*
 * Covers a video with its placeholder and moves through three phases: covering, leaving, gone. A
 * timer pushes each of the first two onward, while a second effect watches for the first paint, or
 * for a lost picture once the cover is gone.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { cn } from '@/lib/look/classNames'
import { nativeVideoHandleOf, type PlayableVideo } from '../NativeVideoHost'
import { awaitFirstPaint, COVER_MAX_WAIT_MS, paintedTracks, watchForLostPicture } from './paintWatch'

const COVER_LEAVE_MS = 200

interface FirstFrameCoverProps {
  track: PlayableVideo
  video: HTMLVideoElement | null
  isScreen: boolean
  children: ReactNode
}

/**
 * Calls back at once when the native layer already has a frame. Without a handle nothing ever
 * calls, and the timer alone ends the cover.
 */
function awaitNativeFrame(track: PlayableVideo, onPainted: () => void, signal: AbortSignal) {
  const handle = nativeVideoHandleOf(track)
  if (handle?.hasFrame) return onPainted()
  handle?.on?.('first-frame-decoded', onPainted)
  signal.addEventListener('abort', () => handle?.off?.('first-frame-decoded', onPainted))
}

/** Lies over a video until it has really painted, and returns when a camera's picture is lost. Key it by the track. */
export function FirstFrameCover({ track, video, isScreen, children }: FirstFrameCoverProps) {
  // A track that has painted before starts without a cover, so a remount does not flash the
  // placeholder.
  const [phase, setPhase] = useState<'covering' | 'leaving' | 'gone'>(
    paintedTracks.has(track) ? 'gone' : 'covering',
  )

  useEffect(() => {
    if (phase === 'gone') return undefined
    // Covering ends after the maximum wait even if no paint was seen. Leaving lasts 240 ms, and
    // then the element is removed.
    const [next, afterMs] =
      phase === 'covering'
        ? (['leaving', COVER_MAX_WAIT_MS] as const)
        : (['gone', COVER_LEAVE_MS + 40] as const)
    const timer = setTimeout(() => setPhase(next), afterMs)
    return () => clearTimeout(timer)
  }, [phase])

  useEffect(() => {
    const watching = new AbortController()
    const { signal } = watching
    const uncover = () => {
      watching.abort()
      setPhase('leaving')
    }
    if (phase === 'covering' && video) awaitFirstPaint({ video, track, signal }, isScreen, uncover)
    if (phase === 'covering' && !video) awaitNativeFrame(track, uncover, signal)
    // Only a camera is watched again; a screen share stays uncovered.
    if (phase === 'gone' && video && !isScreen)
      watchForLostPicture({ video, track, signal }, () => setPhase('covering'))
    return () => watching.abort()
  }, [phase, track, video, isScreen])

  if (phase === 'gone') return null
  return (
    <div
      aria-hidden
      data-tile-loading-cover="true"
      className={cn('pointer-events-none absolute inset-0', phase === 'leaving' && 'hv-tile-cover-leaving')}
    >
      {children}
    </div>
  )
}
