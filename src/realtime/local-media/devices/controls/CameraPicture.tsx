/*
 * Shows a camera track in a video element that fills its container, with the fit worked out by the
 * shared surface hook. The element is attached by an effect, which runs again when the track
 * changes and detaches the old stream first.
 */
import { useEffect, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { SURFACE_KIND } from '../../surfaces/fitRules'
import { TRANSPARENT_PIXEL_GIF } from '../../surfaces/trackTools'
import { useVideoSurfaceFit } from '../../surfaces/useVideoSurfaceFit'

/** The own camera, filling the box around it; mirrored when the settings say so. */
export function CameraPicture({ track, label }: { track: MediaStreamTrack; label: string }) {
  const isMirrored = useLive(studioSettings, ({ mirrorVideo }) => mirrorVideo)
  const { containerRef, mediaRef, fit } = useVideoSurfaceFit({
    track,
    surfaceKind: SURFACE_KIND.PREJOIN,
    fitMode: 'cover',
  })
  // Kept as state and not as a plain ref, so that the arrival of the element triggers a render and
  // with it the effect.
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)

  useEffect(() => {
    if (!video) return
    mediaRef(video)
    return show(video, track)
  }, [video, track, mediaRef])

  return (
    <div ref={containerRef} className="absolute inset-0 animate-fade-in">
      <video
        ref={setVideo}
        aria-label={label}
        autoPlay
        muted
        playsInline
        disablePictureInPicture
        poster={TRANSPARENT_PIXEL_GIF}
        className={cn('size-full', isMirrored && '-scale-x-100')}
        style={{ objectFit: fit }}
      />
    </div>
  )
}

/**
 * A video element takes a stream, so the track is wrapped in one. The cleanup empties the element
 * but does not stop the track, which belongs to the caller.
 */
function show(video: HTMLVideoElement, track: MediaStreamTrack): () => void {
  video.srcObject = new MediaStream([track])
  return () => (video.srcObject = null)
}
