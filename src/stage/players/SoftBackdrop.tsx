/*
 * Draws the video onto a tiny canvas again and again and lets the style sheet blur and stretch it.
 * Video events and a timer both lead to the same redraw, which always sets up the next one.
 */
import { useEffect, useRef } from 'react'
import { cn } from '@/lib/look/classNames'
import { isMobileRuntime } from '@/lib/platform/device'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { hasFrame } from './frames/videoFrames'

const CANVAS_WIDTH_PX = 48
const REDRAW_MS = { desktop: 500, phone: 1000, hidden: 5000 }
const PICTURE_EVENTS = ['loadeddata', 'playing', 'resize']

function copySmall(video: HTMLVideoElement, canvas: HTMLCanvasElement) {
  if (!hasFrame(video)) return
  // Keeps the aspect of the video: 1920 by 1080 gives a height of 27, and 1080 by 1920 gives 85.
  const height = Math.max(1, Math.round((CANVAS_WIDTH_PX * video.videoHeight) / video.videoWidth))
  // Setting the height clears a canvas even when the value is the same, so it is set only on a
  // change.
  if (canvas.height !== height) canvas.height = height
  readSafely(() => canvas.getContext('2d')?.drawImage(video, 0, 0, CANVAS_WIDTH_PX, height))
}

/** Fills the bars beside a picture that is shown whole with a blurred copy of it. */
export function SoftBackdrop({
  sourceVideoEl: video,
  strong,
}: {
  sourceVideoEl: HTMLVideoElement
  strong: boolean
}) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const canvas = canvasRef.current
    if (!canvas) return undefined
    const listening = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    const redraw = () => {
      copySmall(video, canvas)
      // An event may arrive while a timer is pending. Clearing it keeps one chain of redraws
      // running instead of several.
      clearTimeout(timer)
      const device = isMobileRuntime() ? 'phone' : 'desktop'
      // The delay is chosen anew each time, and a hidden page counts before the device.
      timer = setTimeout(redraw, REDRAW_MS[document.hidden ? 'hidden' : device])
    }
    for (const name of PICTURE_EVENTS) video.addEventListener(name, redraw, listening)
    redraw()
    return () => {
      listening.abort()
      clearTimeout(timer)
    }
  }, [video])

  return (
    <div aria-hidden className="pointer-events-none absolute inset-0 overflow-hidden">
      <canvas
        ref={canvasRef}
        width={CANVAS_WIDTH_PX}
        className={cn('hv-soft-backdrop', strong ? 'opacity-90 blur-lg' : 'opacity-45 blur-2xl')}
      />
      <div className={cn('absolute inset-0', strong ? 'bg-black/20' : 'bg-black/60')} />
    </div>
  )
}
