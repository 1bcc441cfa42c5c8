/*
 * Plays one remote audio track and keeps its volume, speaker and playing state in line with the
 * page, external interruptions and route changes. Page and route events enter through
 * `#hearReplayEvent`, which leads to `#play`, its retries and `#start`, at once or after a
 * settling delay. `#stopTrying` holds the canceller of the pending delay or retries, so new work
 * replaces old work. Speaker switches take their own path, through `#outputTimer` to the applier.
 * The owner must call `close` to end both paths and drop the listeners.
 */
import { logger } from '@/lib/logging/logger'
import { canChooseSpeaker } from '@/realtime/local-media/devices/memory/speaker'
import { isTrackPlayable, readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import {
  type AudioEventDetail,
  EXTERNAL_INTERRUPTION_EVENT,
  NATIVE_AUDIO_ROUTE_EVENT,
  NATIVE_ROUTE_CHANGED_EVENT,
  REMOTE_AUDIO_REPLAY_EVENT,
} from '@/realtime/playback/audioEvents'
import { isExternalAudioInterrupted } from '@/realtime/playback/stageAudio'
import { playWithRetries } from '../players/playRetries'
import { createOutputDeviceApplier } from './outputDeviceApplier'
import { isSwitchUnsupported, onOutputsChange, reportSpeakerSwitchFailure } from './speakerOutput'

/** A new route needs this long before a track can start on it. Restarts are this far apart, too. */
const ROUTE_SETTLE_MS = 600
const APPLY_OUTPUT_AFTER_MS = 50
const REPLAY_EVENTS = [
  'pageshow',
  'focus',
  NATIVE_AUDIO_ROUTE_EVENT,
  NATIVE_ROUTE_CHANGED_EVENT,
  REMOTE_AUDIO_REPLAY_EVENT,
]

/** How a remote track sounds. */
export interface SoundOutput {
  /** From 0 to 200. */
  volume: number
  /** Empty for the system's speaker. */
  speakerId: string
}

/** Keeps one remote track playing through autoplay blocks, calls, route changes and switches of the tab. */
export class RemoteSound {
  readonly #track: RemoteAudioTrack
  readonly #uid: string
  readonly #life = new AbortController()
  readonly #applier = createOutputDeviceApplier<RemoteAudioTrack>({
    // Read when a switch is made, so a delayed one uses the newest speaker, not the one wanted
    // when it was scheduled.
    getDeviceId: () => this.#output.speakerId,
    setDeviceId: (track, deviceId) => track.setPlaybackDevice(deviceId || 'default'),
    onError: (error) => reportSpeakerSwitchFailure(error, this.#output.speakerId),
    isPermanentFailure: isSwitchUnsupported,
  })
  #output: SoundOutput
  /** The route has changed, so the track must be stopped and started again. */
  #owesRestart = false
  #stopTrying = () => {}
  #outputTimer: ReturnType<typeof setTimeout> | undefined

  constructor(track: RemoteAudioTrack, uid: string, output: SoundOutput) {
    this.#track = track
    this.#uid = uid
    this.#output = output
    const { signal } = this.#life
    document.addEventListener('visibilitychange', this.#hearReplayEvent, { signal })
    for (const name of REPLAY_EVENTS) window.addEventListener(name, this.#hearReplayEvent, { signal })
    window.addEventListener(EXTERNAL_INTERRUPTION_EVENT, this.#play, { signal })
    onOutputsChange(() => this.#rearmOutput(0), signal)
    this.#play()
  }

  setOutput(output: SoundOutput) {
    const isOtherSpeaker = output.speakerId !== this.#output.speakerId
    this.#output = output
    // During an interruption the track stays at 0. The new volume is kept in `#output`, and
    // `#start` applies it afterwards.
    readSafely(() => this.#track.setVolume(isExternalAudioInterrupted() ? 0 : output.volume))
    if (isOtherSpeaker) this.#rearmOutput(0)
  }

  close() {
    // The listeners go first, so no later event can start the track again once it is stopped.
    this.#life.abort()
    this.#stopTrying()
    this.#stop()
  }

  #hearReplayEvent = (event: Event) => {
    const uid = (event as CustomEvent<AudioEventDetail | null>).detail?.uid
    // Events without a uid, such as `focus`, concern every sound. Ids are compared as text, so 42
    // matches '42'.
    if (uid !== undefined && String(uid) !== this.#uid) return
    // Noted before the hidden check, so a route change on a hidden page still leads to a restart
    // later.
    if (event.type === NATIVE_AUDIO_ROUTE_EVENT) this.#owesRestart = true
    // A hidden page does nothing now: it tries again once it is visible.
    if (document.hidden) return this.#stopTrying()
    if (!this.#owesRestart) return this.#play()
    // While a restart is owed, each further event begins the wait anew, so a burst ends in one
    // restart, 600 ms after its last event.
    this.#stopTrying()
    const timer = setTimeout(this.#play, ROUTE_SETTLE_MS)
    this.#stopTrying = () => clearTimeout(timer)
  }

  #play = () => {
    this.#stopTrying()
    if (isExternalAudioInterrupted()) {
      readSafely(() => this.#track.setVolume(0))
      return this.#stop()
    }
    this.#stopTrying = playWithRetries((retries) => {
      if (isTrackPlayable(this.#track)) return this.#start()
      if (retries === 0)
        logger.warn('[AgoraAudioTrackPlayer] audioTrack not playable (media stream track is null or ended)')
      return false
    })
  }

  #start(): boolean {
    if (this.#owesRestart) this.#stop()
    // Cleared before `play`, so a retry after a failed start does not stop the track again.
    this.#owesRestart = false
    try {
      readSafely(() => this.#track.setVolume(this.#output.volume))
      this.#track.play()
    } catch (error) {
      logger.warn('[AgoraAudioTrackPlayer] controlled replay failed:', error)
      return false
    }
    // A track that is started anew plays on the system's speaker.
    if (this.#output.speakerId) this.#rearmOutput(APPLY_OUTPUT_AFTER_MS)
    return true
  }

  #stop() {
    // Besides dropping a scheduled switch, this makes the applier forget which device it applied,
    // so the next start can set it again.
    clearTimeout(this.#outputTimer)
    this.#applier.clear()
    readSafely(() => this.#track.stop())
  }

  #rearmOutput(afterMs: number) {
    clearTimeout(this.#outputTimer)
    if (canChooseSpeaker()) this.#outputTimer = setTimeout(() => this.#applier.rearm(this.#track), afterMs)
  }
}
