import { text } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import {
  getNotificationSoundGate,
  isNotificationSoundMuted,
  subscribeNotificationSoundGate,
} from '@/lib/platform/notificationSoundGate'
import { safeLink } from '@/lib/safety/safeLink'
import { isSameContent } from '@/realtime/room/records/fields'
import { isMeetingSoundOff } from '@/stage/audio/meetingSound'
import { isNotificationSoundGateEligible, type AudioPayload } from '../../records/media/audio'
import type { PlaybackRuntime } from '../../records/media/playback'
import { isAutoplayRefusal, shouldStartStageMedia, waitForVideoBufferedAhead } from '../playback/buffering'
import { CROSSING_MS, OwnReports } from '../playback/OwnReports'
import { playOnChosenSpeaker } from '../playback/playOnChosenSpeaker'
import { shouldResumeAfterGesture, watchNextUserGesture } from '../playback/watchNextUserGesture'

const REPORT_EVERY_MS = 1000
const DRIFT_TOLERANCE_SECONDS = 0.5

export interface SharedAudioInputs {
  audio: AudioPayload
  runtime: PlaybackRuntime | null
  isHost?: boolean
  isBroadcastAuthority?: boolean
  /** A host's press carries a position only if it changed that; a report of the position carries everything. */
  onPlaybackUpdate?: (report: PlaybackRuntime) => void
  onAudioEnd?: () => void
  onDuckingChange?: (isDucking: boolean) => void
}

/** What the bar shows of this page's copy. */
export interface AudioView {
  isPlaying: boolean
  currentTime: number
  duration: number
  volume: number
  isMuted: boolean
  isLooping: boolean
  isLoaded: boolean
  isAutoplayRefused: boolean
  error: string | null
}

/** One page's copy of a sound that a room hears together. It lives as long as its file stays the same. */
export class SharedAudio {
  readonly view
  #inputs: SharedAudioInputs
  #media: HTMLAudioElement | null = null
  /** The room's mute. Notification sounds can also be muted on this page alone. */
  #isMutedForRoom = false
  /** Whether the sound plays for the room; undefined until the room has said so. */
  #isPlayingForRoom: boolean | undefined
  #hasEnded = false
  #attempt = 0
  #cancelStart: (() => void) | undefined
  #lastReportAt = -Infinity
  readonly #ownReports: OwnReports

  constructor(inputs: SharedAudioInputs) {
    this.#inputs = inputs
    this.#ownReports = new OwnReports(inputs.runtime)
    const { volume, loop, start_at } = inputs.audio.playback
    this.view = createLiveRecord<AudioView>({
      isPlaying: false,
      currentTime: start_at,
      duration: 0,
      volume,
      isMuted: false,
      isLooping: loop,
      isLoaded: false,
      isAutoplayRefused: false,
      error: null,
    })
  }

  /** Loads the sound into a media element and plays it. Returns the function that detaches it. */
  attach(media: HTMLAudioElement): () => void {
    const life = new AbortController()
    const { audio, runtime } = this.#inputs
    this.#media = media
    this.#listen(media, life.signal)
    playOnChosenSpeaker(media, life.signal)
    media.src = safeLink(audio.file_url) ?? ''
    media.currentTime = audio.playback.start_at
    this.#setVolume(audio.playback.volume)
    this.#setLooping(audio.playback.loop)
    this.#applyMute()
    if (runtime) this.#follow(runtime, null)
    const alreadyStarted = this.#isPlayingForRoom === true
    const canonicalPaused = this.#isPlayingForRoom === false
    if (shouldStartStageMedia({ shouldStart: audio.playback.autoplay, alreadyStarted, canonicalPaused }))
      this.#startWhenBuffered()

    const stops = [
      subscribeNotificationSoundGate(() => this.#applyMute()),
      isMeetingSoundOff.subscribe(() => this.#applyMute()),
      watchNextUserGesture(window, () => {
        const isWanted = shouldResumeAfterGesture(media.paused, this.#isPlayingForRoom)
        if (this.view.get().isAutoplayRefused && isWanted) this.start()
      }),
    ]
    return () => {
      life.abort()
      for (const stop of stops) stop()
      this.#stop()
      this.#duck(false)
      this.#media = null
    }
  }

  setInputs(inputs: SharedAudioInputs): void {
    const { runtime: before, audio: edited, isBroadcastAuthority: playedBefore } = this.#inputs
    this.#inputs = inputs
    const { volume, loop, ducking } = inputs.audio.playback
    if (volume !== edited.playback.volume) this.#setVolume(volume)
    if (loop !== edited.playback.loop) this.#setLooping(loop)
    if (ducking !== edited.playback.ducking) inputs.onDuckingChange?.(ducking && this.view.get().isPlaying)
    if (inputs.runtime && !isSameContent(before, inputs.runtime)) this.#follow(inputs.runtime, before)
    // A page that was cut off first hears what the room has done since.
    if (inputs.isBroadcastAuthority && !playedBefore) setTimeout(() => this.#takeOver(), CROSSING_MS)
  }

  /** Tells the room how the sound stands here. A press or the end may not have reached it. */
  #takeOver(): void {
    if (!this.#media) return
    if (this.#hasEnded) this.#inputs.onAudioEnd?.()
    // A sound that still waits for data is not paused.
    else if (this.#isPlayingForRoom === !this.#media.paused) this.#reportState()
  }

  /** Whether it plays for the room; where no room says, whether it plays here. */
  readonly isPlaying = (): boolean => this.#isPlayingForRoom ?? this.view.get().isPlaying

  /** Asks the browser to play now. After a refusal it must be called within a gesture. */
  readonly start = (): void => {
    const attempt = (this.#attempt += 1)
    const settle = (isAutoplayRefused: boolean) =>
      attempt === this.#attempt && this.view.patch({ isAutoplayRefused })
    this.#media?.play().then(
      () => settle(false),
      (error: unknown) => settle(isAutoplayRefusal(error)),
    )
  }

  readonly play = (): void => {
    if (this.#hasEnded) this.#jump(this.#inputs.audio.playback.start_at)
    this.#startWhenBuffered()
    this.#press({ isPlaying: true, currentTime: this.#position() })
  }

  readonly pause = (): void => {
    this.#stop()
    this.#press({ isPlaying: false, currentTime: this.#position() })
  }

  readonly seekTo = (currentTime: number): void => {
    this.#jump(currentTime)
    this.#press({ currentTime })
  }

  readonly restart = (): void => {
    this.#jump(this.#inputs.audio.playback.start_at)
    this.play()
  }

  readonly setVolume = (volume: number): void => {
    this.#setVolume(volume)
    this.#applyMute(volume === 0)
    this.#press({ volume, isMuted: volume === 0 })
  }

  readonly toggleMute = (): void => {
    this.#applyMute(!this.#isMutedForRoom)
    this.#press({ isMuted: this.#isMutedForRoom })
  }

  /** For this page alone: it is neither shared nor stored. */
  readonly toggleLoop = (): void => this.#setLooping(!this.view.get().isLooping)

  #listen(media: HTMLAudioElement, signal: AbortSignal): void {
    const on = (name: string, listener: () => void) => media.addEventListener(name, listener, { signal })
    const followState = () => {
      this.view.patch({ isPlaying: !media.paused })
      this.#duck(!media.paused)
    }
    const measure = () =>
      this.view.patch({ isLoaded: true, duration: Number.isFinite(media.duration) ? media.duration : 0 })
    on('loadedmetadata', measure)
    on('durationchange', measure)
    on('play', followState)
    on('pause', followState)
    on('ended', () => this.#reachEnd())
    on('error', () => this.view.patch({ error: text('Failed to load audio') }))
    on('timeupdate', () => {
      const { end_at } = this.#inputs.audio.playback
      if (end_at !== null && media.currentTime >= end_at) return this.#reachEnd()
      this.view.patch({ currentTime: media.currentTime })
      // After a jump this also fires while the element waits for data. That is not a pause.
      return media.paused ? undefined : this.#reportPosition()
    })
  }

  #follow(runtime: PlaybackRuntime, before: PlaybackRuntime | null): void {
    const { isPlaying, currentTime, volume, isMuted } = runtime
    if (!this.#media || !this.#ownReports.isNews(runtime)) return
    // A change of the volume comes with the last position again, which is old by now.
    const isNewPosition = currentTime !== undefined && currentTime !== before?.currentTime
    if (isNewPosition && Math.abs(currentTime - this.#position()) > DRIFT_TOLERANCE_SECONDS)
      this.#jump(currentTime)
    const wasPlaying = this.#isPlayingForRoom
    this.#isPlayingForRoom = isPlaying ?? wasPlaying
    if (isPlaying && this.#media.paused && !this.#hasEnded) this.#startWhenBuffered()
    if (isPlaying === false) this.#stop()
    if (volume !== undefined) this.#setVolume(volume)
    if (isMuted !== undefined) this.#applyMute(isMuted)
    // An outdated report may have restarted all others after the pause, so tell them again.
    if (isPlaying === false && wasPlaying) this.#reportState()
  }

  /** Keeps a wait that has begun. If each report restarted it, it would never reach its limit. */
  #startWhenBuffered(): void {
    if (!this.#media || this.#cancelStart) return
    let isWaiting = true
    const cancel = waitForVideoBufferedAhead(this.#media, () => {
      isWaiting = false
      this.#cancelStart = undefined
      this.start()
    })
    if (isWaiting) this.#cancelStart = cancel
  }

  #stop(): void {
    this.#cancelStart?.()
    this.#cancelStart = undefined
    this.#media?.pause()
  }

  #reachEnd(): void {
    const { audio, onAudioEnd } = this.#inputs
    if (this.view.get().isLooping) {
      this.#jump(audio.playback.start_at)
      if (this.#media?.paused && this.#isPlayingForRoom !== false) this.start()
    } else if (!this.#hasEnded) {
      this.#hasEnded = true
      this.#stop()
      onAudioEnd?.()
    }
  }

  #position(): number {
    return this.#media?.currentTime ?? 0
  }

  #jump(currentTime: number): void {
    this.#hasEnded = false
    if (this.#media) this.#media.currentTime = currentTime
    this.view.patch({ currentTime })
  }

  #setVolume(volume: number): void {
    if (this.#media) this.#media.volume = volume / 100
    this.view.patch({ volume })
  }

  #setLooping(isLooping: boolean): void {
    if (this.#media) this.#media.loop = isLooping
    this.view.patch({ isLooping })
  }

  #applyMute(isMutedForRoom = this.#isMutedForRoom): void {
    this.#isMutedForRoom = isMutedForRoom
    const isMuted = isNotificationSoundMuted({
      baseMuted: isMutedForRoom,
      gateMuted: getNotificationSoundGate(),
      gateEligible: isNotificationSoundGateEligible(this.#inputs.audio),
    })
    if (this.#media) this.#media.muted = isMuted || isMeetingSoundOff.get()
    this.view.patch({ isMuted })
  }

  #duck(isDucking: boolean): void {
    if (this.#inputs.audio.playback.ducking) this.#inputs.onDuckingChange?.(isDucking)
  }

  /** Repeats what else was pressed, since the room may not have answered that yet. */
  #press(change: PlaybackRuntime): void {
    const held = { volume: this.view.get().volume, isMuted: this.#isMutedForRoom }
    const isPlaying = this.#isPlayingForRoom
    if (this.#inputs.isHost)
      this.#send({ ...held, ...(isPlaying !== undefined && { isPlaying }), ...change }, true)
  }

  #reportPosition(): void {
    if (Date.now() - this.#lastReportAt >= REPORT_EVERY_MS) this.#reportState()
  }

  #reportState(): void {
    if (!this.#inputs.isBroadcastAuthority || !this.#media) return
    const isPlaying = !this.#media.paused
    const { volume } = this.view.get()
    this.#send({ isPlaying, currentTime: this.#position(), volume, isMuted: this.#isMutedForRoom })
  }

  #send(report: PlaybackRuntime, isPress = false): void {
    this.#isPlayingForRoom = report.isPlaying ?? this.#isPlayingForRoom
    this.#lastReportAt = Date.now()
    this.#inputs.onPlaybackUpdate?.({ ...report, ...this.#ownReports.mark(isPress) })
  }
}
