/*
 * Turns a video element into the common player controls and its DOM events into reports. Two sets
 * of listeners share the element: one recovers from load errors, the other reports progress. They
 * are tied together by the wish to play, which outlives a reload, so recovery can start playback
 * again by itself. Listeners end with the signal.
 */
import { text } from '@/lib/language/translate'
import { END_MARGIN_SECONDS, HAVE_FUTURE_DATA, isAutoplayRefusal } from '../../playback/buffering'
import { isPausedUnseen, type ReportPlayer, type StagePlayer } from './StagePlayer'

const VIDEO_LOAD_RETRY_LIMIT = 2
const VIDEO_RELOAD_TIMEOUT_MS = 10_000
/** A file that plays this far beyond the failed position has recovered. */
const RECOVERED_AFTER_SECONDS = 0.05
const LOAD_FAILED = text('Failed to load video')

/** Also a video without a soundtrack, where the browser tells. */
const isSilent = (surface: HTMLMediaElement & { webkitAudioDecodedByteCount?: number }): boolean =>
  surface.muted || surface.webkitAudioDecodedByteCount === 0

const canRetryVideoLoad = (surface: Pick<HTMLMediaElement, 'error'> | null, attempts = 0): boolean =>
  !!surface?.error && attempts < VIDEO_LOAD_RETRY_LIMIT

/** Loads a failed file again, at most twice in a row, and takes it back to where it was. */
function recoverFromErrors(
  surface: HTMLVideoElement,
  { shouldPlay, play }: { shouldPlay: () => boolean; play: () => void },
  report: ReportPlayer,
  signal: AbortSignal,
) {
  // Null means that no recovery is under way. It stays set until playback has moved on, so a file
  // that keeps failing at the same spot uses up its attempts: errors one and two reload, the third
  // gives up.
  let reload: { attempts: number; resumeAt: number } | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const on = (name: string, listener: () => void) => surface.addEventListener(name, listener, { signal })
  const giveUp = () => report({ error: LOAD_FAILED, isPlaying: false, isBuffering: false })

  on('error', () => {
    clearTimeout(timer)
    if (!canRetryVideoLoad(surface, reload?.attempts)) return giveUp()
    // A file that fails again before its metadata arrives stands at 0, so the earlier position is
    // kept.
    reload = {
      attempts: (reload?.attempts ?? 0) + 1,
      resumeAt: surface.currentTime || (reload?.resumeAt ?? 0),
    }
    // A stalled reload may fire no error at all; this timer turns it into a failure.
    timer = setTimeout(giveUp, VIDEO_RELOAD_TIMEOUT_MS)
    surface.load()
    return report({ error: null })
  })
  on('loadedmetadata', () => {
    if (!reload) return
    // A position at the very end is pulled back by the margin, and a file shorter than the margin
    // starts at 0.
    reload.resumeAt = Math.max(0, Math.min(reload.resumeAt, surface.duration - END_MARGIN_SECONDS))
    surface.currentTime = reload.resumeAt
    // When playing, the timer runs on until `timeupdate` proves progress. A paused video would
    // show none, so metadata is enough there.
    if (shouldPlay()) return play()
    clearTimeout(timer)
    return report({ error: null })
  })
  on('pause', () => surface.readyState > 0 && clearTimeout(timer))
  on('timeupdate', () => {
    if (
      !reload ||
      surface.paused ||
      Math.abs(surface.currentTime - reload.resumeAt) <= RECOVERED_AFTER_SECONDS
    )
      return
    reload = null
    clearTimeout(timer)
    report({ error: null })
  })
  signal.addEventListener('abort', () => clearTimeout(timer))
}

/** Drives a video element, and reports on it until the signal aborts. */
export function startFilePlayer(
  surface: HTMLVideoElement,
  report: ReportPlayer,
  signal: AbortSignal,
): StagePlayer {
  // The wish is kept apart from `surface.paused`, because `load()` puts the element back to
  // paused.
  let shouldPlay = false
  const on = (name: string, listener: () => void) => surface.addEventListener(name, listener, { signal })
  const play = () => {
    shouldPlay = true
    surface.play().catch((error: unknown) => {
      if (!signal.aborted && isAutoplayRefusal(error)) report({ autoplayBlocked: true })
    })
  }
  const reportLoaded = () => {
    const { duration } = surface
    if (!signal.aborted) report({ isLoaded: true, ...(Number.isFinite(duration) && { duration }) })
  }

  // Registered first, so that on `loadedmetadata` the position is restored before the load is
  // reported.
  recoverFromErrors(surface, { shouldPlay: () => shouldPlay, play }, report, signal)
  on('loadedmetadata', reportLoaded)
  // A file that was recorded in a browser learns its length only while it plays.
  on('durationchange', () => Number.isFinite(surface.duration) && report({ duration: surface.duration }))
  // `load()` resets the position to 0; without this check that reset could be reported as a
  // sample.
  on('timeupdate', () => {
    if (surface.readyState > 0) report({ sample: true, currentTime: surface.currentTime })
  })
  on('play', () => report({ isPlaying: !surface.paused }))
  on('pause', () => {
    // Browsers also fire `pause` when a file ends, which `ended` reports by itself.
    if (surface.ended || surface.error) return
    report({ isPlaying: !surface.paused, isUnseen: isPausedUnseen(isSilent(surface)) })
  })
  on('waiting', () => report({ isBuffering: true }))
  on('canplay', () => report({ isBuffering: false }))
  on('ended', () => report({ isPlaying: false, ended: true }))
  // Metadata that is already there fires no further event. The microtask lets the caller receive
  // the controls first.
  if (surface.readyState > 0) queueMicrotask(reportLoaded)

  return {
    play,
    pause() {
      shouldPlay = false
      surface.pause()
    },
    seekTo: (seconds) => void (surface.currentTime = seconds),
    setMuted: (isMuted) => void (surface.muted = isMuted),
    setVolume: (volume) => void (surface.volume = volume / 100),
    position: () => surface.currentTime,
    isSteady: () => surface.readyState >= HAVE_FUTURE_DATA && !surface.seeking,
  }
}
