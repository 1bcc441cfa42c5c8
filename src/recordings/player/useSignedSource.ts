import { type SyntheticEvent, useRef, useState } from 'react'
import { logger } from '@/lib/logging/logger'
import type { MediaCore } from './MediaCore'

/** After this much playback since the last fresh address, a new error may ask for another one. */
const PROGRESS_SECONDS = 1

/** An address without its signature, to see whether two addresses are of the same file. */
export function stripSignedUrlQuery(url: unknown): string {
  if (typeof url !== 'string') return ''
  return /^[^?]*\?(.*&)?X-Amz-Signature=/i.test(url) ? url.slice(0, url.indexOf('?')) : url
}

export interface SourceEvents {
  /** Asks for a fresh address; "" when there is none. */
  onSourceExpired?: () => Promise<string>
  onDuration?: (seconds: number) => void
  /** Playback has failed for good. */
  onPlaybackError?: (failure: { code: number; stoppedAt: number }) => void
}

type VideoEvent = SyntheticEvent<HTMLVideoElement>

/**
 * Plays one file whose signed address expires. A newer signature alone doesn't reload the video.
 * After an error, it asks for a fresh address, but again only if the video has played on.
 */
export function useSignedSource(
  core: MediaCore,
  firstSrc: string,
  { onSourceExpired, onDuration, onPlaybackError }: SourceEvents,
) {
  const [src, setSrc] = useState(firstSrc)
  /** Where the next load continues; null once it has. */
  const resume = useRef<{ position: number; isPlaying: boolean } | null>(null)
  /** The position at which a fresh address was asked for; null once the video has played on. */
  const refreshedAt = useRef<number | null>(null)

  /** Keeps the position, at which the next load continues. */
  function keepPlace() {
    const { position, isPlaying } = core.state.get()
    resume.current ??= { position, isPlaying }
    return resume.current.position
  }

  /** Returns whether a fresh address is being loaded. */
  async function refresh(): Promise<boolean> {
    refreshedAt.current = keepPlace()
    const fresh = await onSourceExpired?.().catch(() => '')
    if (fresh === src) core.state.get().video?.load()
    else if (fresh) setSrc(fresh)
    return Boolean(fresh)
  }

  async function handleError({ currentTarget: video }: VideoEvent) {
    if (!video.error) return
    const failure = {
      code: video.error.code,
      stoppedAt: resume.current?.position ?? (video.currentTime || 0),
    }
    logger.warn('[VideoPlayer] load error', { code: failure.code, src: stripSignedUrlQuery(src) })
    if (refreshedAt.current === null && (await refresh())) return
    if (core.state.get().video !== video) return
    core.fail()
    onPlaybackError?.(failure)
  }

  function handleMetadata({ currentTarget: video }: VideoEvent) {
    if (Number.isFinite(video.duration) && video.duration > 0) onDuration?.(video.duration)
    const place = resume.current
    resume.current = null
    if (place) core.seek(place.position)
    if (place?.isPlaying) core.play()
  }

  function handleProgress({ currentTarget: { currentTime, paused, seeking } }: VideoEvent) {
    const from = refreshedAt.current
    if (from === null || paused || seeking || resume.current) return
    if (Math.abs(currentTime - from) > PROGRESS_SECONDS) refreshedAt.current = null
  }

  /** Called when the user wants to try again. */
  async function retry() {
    if (!(await refresh())) core.state.get().video?.load()
  }

  const videoProps = {
    src,
    onError: (event: VideoEvent) => void handleError(event),
    onLoadedMetadata: handleMetadata,
    onTimeUpdate: handleProgress,
  }
  return { videoProps, keepPlace, retry }
}
