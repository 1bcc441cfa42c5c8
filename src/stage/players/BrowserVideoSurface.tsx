/*
 * Plays one browser track in a video element and hides the gap when the track is replaced. One
 * effect attaches the track and, on its way out, copies the last picture to a canvas; a second one
 * plays or freezes the video. The shown state picks what lies in view: the placeholder, that
 * still, or the video once it has loaded data.
 */
import { useEffect, useRef, useState } from 'react'
import { logger } from '@/lib/logging/logger'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import { TRANSPARENT_PIXEL_GIF } from '@/realtime/local-media/surfaces/trackTools'
import { drawFrameToCanvas, hasFrame, hasVisiblePicture } from './frames/videoFrames'
import { PictureBox, type PictureOptions, usePicture } from './PictureBox'
import { playWhenReady } from './playRetries'

interface BrowserVideoSurfaceProps extends PictureOptions {
  track: MediaStreamTrack | null
  /** Freezes the picture, but not before its first frame. */
  paused?: boolean
}

const warnOfFailure = (error: unknown, isRetry: boolean) =>
  logger.warn(`[BrowserVideoSurface] video.play ${isRetry ? 'retry ' : ''}failed:`, error)

function attach(video: HTMLVideoElement, track: MediaStreamTrack | null) {
  if (!track) video.pause()
  video.srcObject = track && new MediaStream([track])
}

/**
 * Plays a track of the browser: the own camera or the own screen. When the track changes, as from the prejoin
 * screen's capture to the published one, the last frame stays until the next is there.
 */
export function BrowserVideoSurface({ track, paused = false, ...options }: BrowserVideoSurfaceProps) {
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  const stillRef = useRef<HTMLCanvasElement>(null)
  const [shown, setShown] = useState<'placeholder' | 'still' | 'video'>('placeholder')
  const picture = usePicture(track, video, options)

  useEffect(() => {
    const still = stillRef.current
    if (!video || !track) return undefined
    attach(video, track)
    logMediaTrace('browser-video-surface-attach', { track, video })
    return () => {
      // This cleanup runs before the next track is attached, so the element still holds the old
      // picture. The copy must come before the detaching below.
      const isKept =
        hasVisiblePicture(video) && drawFrameToCanvas(still, video, video.videoWidth, video.videoHeight)
      // When no new copy could be made, a still that is already in view stays; otherwise the
      // placeholder returns.
      setShown((before) => (isKept || before === 'still' ? 'still' : 'placeholder'))
      attach(video, null)
    }
  }, [video, track])

  useEffect(() => {
    if (!video || !track) return undefined
    // A video that already has a frame can stop at once, and there is nothing to clean up.
    if (paused && hasFrame(video)) return video.pause()
    const cancel = playWhenReady(video, { onFailure: warnOfFailure })
    const freeze = () => {
      cancel()
      video.pause()
    }
    // Without a frame the video has to play first, or there would be nothing to freeze. The first
    // loaded data then cancels further tries and pauses it.
    if (paused) video.addEventListener('loadeddata', freeze)
    return () => {
      cancel()
      video.removeEventListener('loadeddata', freeze)
    }
  }, [video, track, paused])

  return (
    <PictureBox {...picture}>
      <canvas ref={stillRef} aria-hidden hidden={shown !== 'still'} className="hv-picture-copy" />
      <video
        ref={setVideo}
        muted
        playsInline
        autoPlay={!paused}
        data-frozen={paused ? '' : undefined}
        poster={TRANSPARENT_PIXEL_GIF}
        onLoadedData={() => setShown('video')}
      />
      {shown === 'placeholder' && options.placeholder}
    </PictureBox>
  )
}
