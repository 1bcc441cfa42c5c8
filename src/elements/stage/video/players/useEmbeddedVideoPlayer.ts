/*
 * Runs a hosted player for as long as its element, provider and address stay the same, and gives
 * React one lasting set of controls. Commands go from those controls to the running player,
 * through the volume memory and the meeting's silencing, to the service. Reports come back the
 * other way and gain `isUnseen` on a pause. Commands sent while nothing runs are dropped.
 */
import { type RefObject, useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { numberOf } from '@protocol/fields'
import type { EmbeddedVideoRef } from '@/lib/links/embeddedVideo'
import { clampVolume } from '../../../records/media/playback'
import { silencedWithMeeting } from '../../playback/silencedWithMeeting'
import {
  DEFAULT_AUDIBLE_VOLUME,
  isPausedUnseen,
  pickAudibleVolume,
  type ReportPlayer,
  type StagePlayer,
} from './StagePlayer'
import { startVimeoPlayer } from './startVimeoPlayer'
import { startYouTubePlayer } from './startYouTubePlayer'

interface EmbeddedPlayerOptions {
  provider?: EmbeddedVideoRef['provider']
  enabled?: boolean
  initialVolume?: number
  initialMuted?: boolean
  /** A change starts the player anew. */
  resetKey?: string | number
  embedSrc?: string
  /** Names YouTube's frame for screen readers. */
  title?: string
  emitInitialAudioOnReady?: boolean
  onState?: ReportPlayer
}

/** The volume as this page last set it: an embedded player doesn't tell its own. */
interface EmbeddedPlayerAudio {
  volume: number
  isMuted: boolean
  lastAudibleVolume: number
}

/** Adds what both services lack: volume 0 mutes, and unmuting brings back the last volume that could be heard. */
function withAudioMemory(
  service: StagePlayer,
  audio: EmbeddedPlayerAudio,
  report: ReportPlayer,
): StagePlayer {
  return {
    ...service,
    seekTo: (seconds) => service.seekTo(Math.max(0, numberOf(seconds))),
    // Unmuting sends a volume as well, since the stored one may be 0. After `setVolume(40)` and
    // `setVolume(0)`, `lastAudibleVolume` is still 40 and is there to return to.
    setMuted(isMuted) {
      audio.isMuted = isMuted
      service.setMuted(isMuted)
      if (isMuted) return report({ isMuted })
      audio.volume = pickAudibleVolume(audio.volume, audio.lastAudibleVolume)
      audio.lastAudibleVolume = audio.volume
      service.setVolume(audio.volume)
      return report({ isMuted, volume: audio.volume })
    },
    setVolume(wanted) {
      const volume = clampVolume(wanted)
      // Volume 0 also mutes but leaves `lastAudibleVolume` alone. A volume above 0 doesn't unmute:
      // `isMuted` stays as it was and is sent again below.
      Object.assign(audio, volume > 0 ? { volume, lastAudibleVolume: volume } : { volume, isMuted: true })
      service.setVolume(volume)
      service.setMuted(audio.isMuted)
      report(volume > 0 ? { volume } : { volume, isMuted: true })
    },
  }
}

function startEmbeddedPlayer(
  host: HTMLElement,
  options: EmbeddedPlayerOptions,
  signal: AbortSignal,
): StagePlayer {
  const { initialVolume: volume = DEFAULT_AUDIBLE_VOLUME, initialMuted = false, embedSrc = '' } = options
  const audio = {
    volume,
    isMuted: initialMuted || volume === 0,
    lastAudibleVolume: pickAudibleVolume(volume, 0),
  }
  const report: ReportPlayer = (news) => {
    // An end also carries `isPlaying: false`, but it isn't a pause and gets no `isUnseen`.
    const isPaused = news.isPlaying === false && !news.ended
    if (signal.aborted) return
    options.onState?.(isPaused ? { ...news, isUnseen: isPausedUnseen(audio.isMuted) } : news)
  }
  // Uses `service`, which is assigned further down. That works because both drivers call this
  // later, from a message or a promise, and not while they start.
  const onReady = () => {
    // Finds the frame that YouTube's script built. Vimeo's host is the frame itself, so nothing
    // matches there.
    host.querySelector('iframe')?.setAttribute('title', options.title ?? 'Video')
    service.setVolume(audio.volume)
    service.setMuted(audio.isMuted)
    report({ isLoaded: true, ...(options.emitInitialAudioOnReady !== false && audio) })
  }
  const started =
    options.provider === 'vimeo'
      ? startVimeoPlayer(host as HTMLIFrameElement, { report, onReady, signal })
      : startYouTubePlayer(host, embedSrc, { report, onReady, signal })
  const service = silencedWithMeeting(started, signal)
  return withAudioMemory(service, audio, report)
}

/**
 * Drives the player of a hosting service. The ref is the element to build YouTube's player into, or Vimeo's frame.
 * The answered controls never change.
 */
export function useEmbeddedVideoPlayer(
  hostRef: RefObject<HTMLElement | null>,
  options: EmbeddedPlayerOptions,
): StagePlayer {
  const { enabled = false, provider, resetKey, embedSrc } = options
  const running = useRef<StagePlayer | null>(null)
  // Effect events read the options of the latest render, so a new callback, title or initial
  // volume doesn't restart the player.
  const onState = useEffectEvent<ReportPlayer>((report) => options.onState?.(report))
  const start = useEffectEvent((host: HTMLElement, signal: AbortSignal) =>
    startEmbeddedPlayer(host, { ...options, onState: (report) => onState(report) }, signal),
  )

  useEffect(() => {
    const host = hostRef.current
    // YouTube's player is built from `embedSrc`; Vimeo's frame already has its address.
    if (!enabled || !provider || !host || (provider === 'youtube' && !embedSrc)) return undefined
    const life = new AbortController()
    running.current = start(host, life.signal)
    return () => {
      running.current = null
      life.abort()
    }
  }, [enabled, provider, resetKey, hostRef, embedSrc])

  // Looks up `running.current` at each call, so the same object serves every restart and is safe
  // as an effect dependency.
  return useMemo(
    () => ({
      play: () => running.current?.play(),
      pause: () => running.current?.pause(),
      seekTo: (seconds) => running.current?.seekTo(seconds),
      setMuted: (isMuted) => running.current?.setMuted(isMuted),
      setVolume: (volume) => running.current?.setVolume(volume),
    }),
    [],
  )
}
