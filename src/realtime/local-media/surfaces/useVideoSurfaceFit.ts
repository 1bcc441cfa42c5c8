import { useEffect, useLayoutEffect, useState } from 'react'
import { chooseSurfaceFit, type Fit, type FitFacts, type FitMode } from './fitRules'
import { logMediaTrace } from './mediaTrace'
import {
  type AnyTrack,
  getElementAspectRatio,
  getTrackDimensions,
  getVideoElementDimensions,
  toMediaStreamTrack,
} from './trackTools'
import { useSourceAspectCommit } from './useSourceAspectCommit'

const RESIZE_DEBOUNCE_MS = 300
const ASPECT_REMEASURE_INTERVAL_MS = 250
const ASPECT_REMEASURE_MAX_TICKS = 20

export interface VideoSurfaceOptions extends Pick<FitFacts, 'surfaceKind' | 'contentType' | 'coverPolicy'> {
  track?: AnyTrack | null | undefined
  fitMode?: FitMode | undefined
  /** Trusts the track's own size and never measures the video element. */
  preferTrackAspectRatio?: boolean | undefined
  /** Overrides `fitMode`, for cameras only. */
  forceFit?: Fit | null | undefined
}

/** Calls `measure` now, and again whenever the window has come to rest after a resize or a turn. */
function measureWithLayout(measure: () => void, signal: AbortSignal) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const onChange = () => {
    clearTimeout(timer)
    timer = setTimeout(measure, RESIZE_DEBOUNCE_MS)
  }
  window.addEventListener('resize', onChange, { signal })
  window.addEventListener('orientationchange', onChange, { signal })
  window.screen.orientation?.addEventListener('change', onChange, { signal })
  signal.addEventListener('abort', () => clearTimeout(timer))
  measure()
}

/** Some browsers give a video its size without an event, so it is also measured for a while. */
function watchVideoAspect(video: HTMLVideoElement, onAspect: (aspect: number | null) => void) {
  const watch = new AbortController()
  const { signal } = watch
  const measure = () => onAspect(getVideoElementDimensions(video).aspectRatio)
  let timer: ReturnType<typeof setInterval> | undefined
  video.addEventListener('loadedmetadata', measure, { signal })
  video.addEventListener('resize', measure, { signal })
  measureWithLayout(() => {
    let ticks = 0
    measure()
    clearInterval(timer)
    timer = setInterval(() => {
      measure()
      if (++ticks >= ASPECT_REMEASURE_MAX_TICKS) clearInterval(timer)
    }, ASPECT_REMEASURE_INTERVAL_MS)
  }, signal)
  return () => {
    watch.abort()
    clearInterval(timer)
  }
}

function useElementAspect(element: HTMLElement | null): number | null {
  const [aspect, setAspect] = useState<number | null>(null)
  useLayoutEffect(() => {
    if (!element) return undefined
    const measure = () => setAspect(getElementAspectRatio(element))
    const observer = new ResizeObserver(measure)
    measure()
    observer.observe(element)
    return () => observer.disconnect()
  }, [element])
  return aspect
}

/** Measures a box (`containerRef`) and its video (`mediaRef`), and says whether the picture fills the box. */
export function useVideoSurfaceFit(options: VideoSurfaceOptions = {}) {
  const { track, surfaceKind, contentType, coverPolicy, preferTrackAspectRatio } = options
  const [container, containerRef] = useState<HTMLElement | null>(null)
  const [video, mediaRef] = useState<HTMLVideoElement | null>(null)
  const containerAspectRatio = useElementAspect(container)
  const { sourceAspectRatio, rawSourceAspectRatio, commitSourceAspect } = useSourceAspectCommit({
    containerAspectRatio,
  })

  useEffect(() => {
    if (!track) return undefined
    const watch = new AbortController()
    const measure = () => commitSourceAspect(getTrackDimensions(track).aspectRatio)
    measureWithLayout(measure, watch.signal)
    // A video that the phone app draws has no element, and its track tells of a new size.
    if ('isNativeVideo' in track) toMediaStreamTrack(track)?.addEventListener('resize', measure, watch)
    return () => watch.abort()
  }, [track, commitSourceAspect])

  useEffect(
    () => (video && !preferTrackAspectRatio ? watchVideoAspect(video, commitSourceAspect) : undefined),
    [video, preferTrackAspectRatio, commitSourceAspect],
  )

  const facts = { sourceAspectRatio, containerAspectRatio, surfaceKind, contentType, coverPolicy }
  const fit = chooseSurfaceFit(facts, options.fitMode ?? 'adaptive', options.forceFit ?? null)

  useEffect(() => {
    logMediaTrace('fit', { surfaceKind, coverPolicy, track, sourceAspectRatio, containerAspectRatio, fit })
  }, [surfaceKind, coverPolicy, track, sourceAspectRatio, containerAspectRatio, fit])

  return { containerRef, mediaRef, fit, sourceAspectRatio, rawSourceAspectRatio, containerAspectRatio }
}
