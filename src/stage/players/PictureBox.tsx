import { type CSSProperties, type ReactNode, useEffect, useEffectEvent } from 'react'
import { COVER_POLICY, SURFACE_KIND } from '@/realtime/local-media/surfaces/fitRules'
import type { AnyTrack } from '@/realtime/local-media/surfaces/trackTools'
import {
  useVideoSurfaceFit,
  type VideoSurfaceOptions,
} from '@/realtime/local-media/surfaces/useVideoSurfaceFit'
import { registerFrameWatch } from './frames/frameShownMonitor'
import './players.css'
import { SoftBackdrop } from './SoftBackdrop'

/** How a picture is shown, whichever player plays it. */
export interface PictureOptions extends Omit<VideoSurfaceOptions, 'track' | 'contentType'> {
  mirror?: boolean
  softBackdrop?: boolean
  /** Set for the own camera: other code waits until its picture is on screen. */
  reportsLocalCameraFrames?: boolean
  onSourceAspectChange?: (aspect: number) => void
  onVideoElementChange?: (video: HTMLVideoElement | null) => void
  /** Stands for the picture until there is one. */
  placeholder?: ReactNode
}

/** Measures a player's box and video, chooses the fit, and calls the owner's callbacks. */
export function usePicture(track: AnyTrack | null, video: HTMLVideoElement | null, options: PictureOptions) {
  const { containerRef, mediaRef, fit, rawSourceAspectRatio } = useVideoSurfaceFit({ ...options, track })
  const { mirror = false, reportsLocalCameraFrames, surfaceKind = SURFACE_KIND.GRID } = options
  const reportAspect = useEffectEvent((aspect: number) => options.onSourceAspectChange?.(aspect))
  const reportVideo = useEffectEvent((element: HTMLVideoElement | null) =>
    options.onVideoElementChange?.(element),
  )

  useEffect(() => {
    if (rawSourceAspectRatio) reportAspect(rawSourceAspectRatio)
  }, [rawSourceAspectRatio])
  useEffect(() => {
    mediaRef(video)
    reportVideo(video)
    return () => reportVideo(null)
  }, [video, mediaRef])
  useEffect(
    () => (video && reportsLocalCameraFrames ? registerFrameWatch(video, track) : undefined),
    [video, track, reportsLocalCameraFrames],
  )

  return {
    containerRef,
    fit,
    mirror,
    backdropSource: options.softBackdrop && fit === 'contain' ? video : null,
    hasStrongBackdrop: surfaceKind === SURFACE_KIND.GRID || options.coverPolicy === COVER_POLICY.PHONE_STAGE,
  }
}

type PictureBoxProps = ReturnType<typeof usePicture> & { children: ReactNode }

/** The box of a player. Its style sheet gives fit and mirroring to every video and frame copy inside. */
export function PictureBox({
  containerRef,
  fit,
  mirror,
  backdropSource,
  hasStrongBackdrop,
  children,
}: PictureBoxProps) {
  const style = { '--hv-picture-fit': fit, '--hv-picture-flip': mirror ? -1 : 1 } as CSSProperties
  return (
    <div ref={containerRef} className="hv-picture" style={style}>
      {backdropSource && <SoftBackdrop sourceVideoEl={backdropSource} strong={hasStrongBackdrop} />}
      {children}
    </div>
  )
}
