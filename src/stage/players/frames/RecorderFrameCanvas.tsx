/*
 * Samples a video and copies only its good frames to a canvas on top, so the last good one stays
 * in view while the video fails. The canvases are also kept by key outside the component, and a
 * new tile with the same key starts from the old picture.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type AnyTrack, toMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import { drawFrameToCanvas, hasFrame, isBlackFrame, onEachFrame, showsTrack } from './videoFrames'

const GATE_POLL_MS = 250
const DARK_HOLD_MS = 2000
const KEPT_FRAMES = 32

/** The canvas that last showed each key. It keeps its pixels when its tile is gone. */
const lastFrames = new Map<string, HTMLCanvasElement>()

/**
 * Deleting first moves the key to the end, because a Map keeps the order of insertion. The first
 * key is therefore the one drawn longest ago, and it goes when a 33rd is added.
 */
function keepFrame(key: string, canvas: HTMLCanvasElement) {
  lastFrames.delete(key)
  lastFrames.set(key, canvas)
  const [oldest] = lastFrames.keys()
  if (oldest !== undefined && lastFrames.size > KEPT_FRAMES) lastFrames.delete(oldest)
}

/** Lets a dark picture through only once it has stayed dark. */
function createDarkFrameHold() {
  let darkSince: number | null = null
  return (isDark: boolean) => {
    // The first dark sample starts the clock and later ones keep it: dark since 1000 ms passes
    // from 3000 ms on. One bright sample resets it.
    darkSince = isDark ? (darkSince ?? performance.now()) : null
    return darkSince === null || performance.now() - darkSince >= DARK_HOLD_MS
  }
}

interface RecorderFrameCanvasProps {
  gateKey: string
  track: AnyTrack
  video: HTMLVideoElement | null
  isScreen: boolean
  placeholder: ReactNode
}

/** Shows the last good frame over a video, so that a recording holds no black or flickering one. Key it by `gateKey`. */
export function RecorderFrameCanvas({
  gateKey,
  track,
  video,
  isScreen,
  placeholder,
}: RecorderFrameCanvasProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const [isShowing, setIsShowing] = useState(() => lastFrames.has(gateKey))

  // A layout effect copies the kept picture before the browser paints, so the new tile does not
  // appear empty.
  useLayoutEffect(() => {
    const kept = lastFrames.get(gateKey)
    if (kept && kept !== canvasRef.current)
      drawFrameToCanvas(canvasRef.current, kept, kept.width, kept.height)
  }, [gateKey])

  useEffect(() => {
    const canvas = canvasRef.current
    if (!video || !canvas) return undefined
    const sampling = new AbortController()
    const letsThrough = createDarkFrameHold()
    const sample = () => {
      // A muted track disqualifies a camera's frame but not a screen's.
      const isReal =
        hasFrame(video) && showsTrack(video, track) && (isScreen || !toMediaStreamTrack(track)?.muted)
      // Frames that are not real never reach the hold, so they neither start nor reset its clock.
      if (!isReal || !letsThrough(isBlackFrame(video))) return
      if (!drawFrameToCanvas(canvas, video, video.videoWidth, video.videoHeight)) return
      keepFrame(gateKey, canvas)
      setIsShowing(true)
    }
    onEachFrame(video, sample, sampling.signal, GATE_POLL_MS)
    return () => sampling.abort()
  }, [gateKey, track, video, isScreen])

  return (
    <div aria-hidden className="pointer-events-none absolute inset-0">
      <canvas ref={canvasRef} data-recorder-frame-gate="true" className="hv-picture-copy" />
      {!isShowing && (
        <div data-recorder-name-placeholder="true" className="absolute inset-0">
          {placeholder}
        </div>
      )}
    </div>
  )
}
