/*
 * Plays an HLS stream in a video element, through the browser's own player or through hls.js, and
 * publishes what happens as a live record. `play` comes first: it binds the element, picks the
 * player and returns the function that tears both down. Events of the element feed the record,
 * while errors of the library pass through `watchStreamErrors`, which tells a failure worth
 * another try from an end. Nothing clears `end` once it is set, so a fresh attempt after it needs
 * a new object.
 */
import workerPath from 'hls.js/dist/hls.worker.js?url'
import Hls from 'hls.js/light'
import { createLiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isSafariLike } from '@/lib/platform/isSafariLike'
import { type StreamEnd, watchStreamErrors } from './streamErrors'

/** The page's security policy forbids workers made from text, so the library's worker is a file. */
const LIBRARY_SETTINGS = { enableWorker: true, workerPath, lowLatencyMode: false, backBufferLength: 90 }
const RELOAD_AFTER_MS = 1_000

export interface PlaybackState {
  isReady: boolean
  isPaused: boolean
  isBuffering: boolean
  isSilent: boolean
  isNative: boolean
  end: StreamEnd | null
}

/** Plays one stream in a video element, and decides when it is over for good. */
export class StreamPlayback {
  readonly state = createLiveRecord<PlaybackState>({
    isReady: false,
    isPaused: true,
    isBuffering: false,
    isSilent: true,
    isNative: false,
    end: null,
  })
  #video: HTMLVideoElement | null = null
  #player: Hls | null = null
  #isAudioOnly = false
  #reload: ReturnType<typeof setTimeout> | undefined

  /** Starts without sound, which browsers always allow. Call the answer to stop the stream. */
  play(video: HTMLVideoElement, address: string): () => void {
    const playing = new AbortController()
    this.#video = video
    video.muted = true
    this.#followElement(video, playing.signal)

    // Other browsers claim native playback too, and drop a live stream after some seconds.
    const canPlayNatively = video.canPlayType('application/vnd.apple.mpegurl') !== ''
    // A browser that answers "maybe" but is not like Safari still gets the library. Native
    // playback is its choice only where hls.js is not supported.
    if (canPlayNatively && (isSafariLike() || !Hls.isSupported()))
      this.#playNatively(video, address, playing.signal)
    else if (Hls.isSupported()) this.#playWithLibrary(video, address)
    else this.state.patch({ end: 'unsupported' })

    return () => {
      // The listeners go first, so that whatever the element fires while it is emptied can no
      // longer change the state or call in the library.
      playing.abort()
      clearTimeout(this.#reload)
      this.#player?.destroy()
      this.#player = null
      video.removeAttribute('src')
      video.load()
    }
  }

  readonly playWithSound = (): void => {
    if (!this.#video) return
    this.#video.muted = false
    this.#video.volume = 1
    // Browsers may refuse sound outside of a user's gesture. The refusal is then shown as a pause
    // and does not become an unhandled rejection.
    this.#video.play().catch(() => this.state.patch({ isPaused: true }))
  }

  readonly pause = (): void => this.#video?.pause()

  /** The library ignores renditions without a picture, so this loads the lowest one with one. */
  setAudioOnly(isOn: boolean): void {
    this.#isAudioOnly = isOn
    const player = this.#player
    // Before the manifest is parsed there are no levels, so the wish is only stored and
    // MANIFEST_PARSED applies it. With a single level there is nothing to choose.
    if (!player || player.levels.length < 2) return
    // hls.js sorts its levels from low to high, so 0 is the lowest; -1 lifts the cap and makes the
    // choice automatic again.
    player.autoLevelCapping = isOn ? 0 : -1
    player.nextLevel = isOn ? 0 : -1
  }

  #followElement(video: HTMLVideoElement, signal: AbortSignal): void {
    const on = (event: string, read: () => Partial<PlaybackState>) =>
      video.addEventListener(event, () => this.state.patch(read()), { signal })
    // `play` only says that playback was asked for, so it counts as buffering until `playing`
    // confirms it.
    on('play', () => ({ isPaused: false, isBuffering: true }))
    on('playing', () => ({ isPaused: false, isBuffering: false }))
    on('pause', () => ({ isPaused: true, isBuffering: false }))
    on('waiting', () => ({ isBuffering: true }))
    on('volumechange', () => ({ isSilent: video.muted || video.volume === 0 }))
    on('loadedmetadata', () => ({ isReady: true }))
    video.addEventListener('ended', () => this.#end('media-ended'), { signal })
  }

  #playNatively(video: HTMLVideoElement, address: string, signal: AbortSignal): void {
    const takeOver = () => {
      logger.warn('[Viewer][Broadcast] Native playback failed:', video.error?.code)
      if (Hls.isSupported()) this.#playWithLibrary(video, address)
      else this.#end('extended-error-window')
    }
    // One error is enough: the library then works in the same element and reports its failures
    // through its own event.
    video.addEventListener('error', takeOver, { signal, once: true })
    this.state.patch({ isNative: true })
    video.src = address
    video.play().catch(() => undefined)
  }

  #playWithLibrary(video: HTMLVideoElement, address: string): void {
    const player = new Hls(LIBRARY_SETTINGS)
    const errors = watchStreamErrors()
    this.#player = player
    this.state.patch({ isNative: false })

    player.on(Hls.Events.MANIFEST_PARSED, () => {
      errors.recovered()
      if (this.#isAudioOnly) this.setAudioOnly(true)
    })
    player.on(Hls.Events.FRAG_LOADED, () => errors.recovered())
    player.on(Hls.Events.ERROR, (_, error) => {
      // Errors that are not fatal count too, so this stands before the check on `fatal`: the
      // library retries them itself, yet a run of more than 15 s still ends the stream.
      const end = errors.failed(error)
      if (end) return this.#end(end)
      if (!error.fatal) return
      logger.warn('[Viewer][Broadcast] The stream failed:', error.details)
      if (error.type === Hls.ErrorTypes.MEDIA_ERROR) player.recoverMediaError()
      else if (error.type === Hls.ErrorTypes.NETWORK_ERROR) this.#loadAgain(player, address)
      else this.#end('extended-error-window')
    })
    player.attachMedia(video)
    player.loadSource(address)
  }

  #loadAgain(player: Hls, address: string): void {
    clearTimeout(this.#reload)
    // Without levels the manifest never came, so it is requested anew; otherwise loading just
    // resumes.
    const load = () => (player.levels.length > 0 ? player.startLoad() : player.loadSource(address))
    this.#reload = setTimeout(load, RELOAD_AFTER_MS)
  }

  #end(end: StreamEnd): void {
    clearTimeout(this.#reload)
    this.#player?.stopLoad()
    if (!this.state.get().end) this.state.patch({ end })
  }
}
