import { createLiveRecord } from '@/lib/live/Live'

export interface MediaState {
  video: HTMLVideoElement | null
  isPlaying: boolean
  /** In seconds, as is the duration; that is 0 while it is not known. */
  position: number
  duration: number
  /** From 0 to 100. */
  volume: number
  isMuted: boolean
  rate: number
  hasFailed: boolean
  /** Grows with every jump. */
  seekVersion: number
}

/** A video element's state and actions, for both players. A new element keeps the settings. */
export class MediaCore {
  readonly state = createLiveRecord<MediaState>({
    video: null,
    isPlaying: false,
    position: 0,
    duration: 0,
    volume: 100,
    isMuted: false,
    rate: 1,
    hasFailed: false,
    seekVersion: 0,
  })
  #lastAudibleVolume = 100
  #isScrubbing = false

  get #video() {
    return this.state.get().video
  }

  /** The `ref` of the video element. */
  attach = (video: HTMLVideoElement) => {
    const listening = new AbortController()
    const on = (names: string, listener: () => void) => {
      for (const name of names.split(' ')) video.addEventListener(name, listener, listening)
    }
    on('play pause ended emptied', () => this.state.patch({ isPlaying: !video.paused && !video.ended }))
    on('timeupdate', () => this.#isScrubbing || this.state.patch({ position: video.currentTime }))
    on('durationchange loadedmetadata', () =>
      this.state.patch({ duration: Number.isFinite(video.duration) ? video.duration : 0 }),
    )
    on('loadedmetadata', () => this.#change({ hasFailed: false }))
    this.#change({ video, isPlaying: false, hasFailed: false })
    return () => {
      listening.abort()
      this.state.patch({ video: null, isPlaying: false, position: 0, duration: 0 })
    }
  }

  /** A browser that refuses leaves the video paused. */
  play = () => void this.#video?.play().catch(() => {})

  togglePlay = () => (this.state.get().isPlaying ? this.#video?.pause() : this.play())

  seek = (seconds: number) => {
    const { video, duration, seekVersion } = this.state.get()
    if (!video) return
    const position = Math.max(0, Math.min(seconds, duration || Infinity))
    video.currentTime = position
    this.state.patch({ position, seekVersion: seekVersion + 1 })
  }

  skip = (seconds: number) => this.seek(this.state.get().position + seconds)

  /** While the seek bar is held, the video's own time does not move it. */
  setScrubbing = (isScrubbing: boolean) => void (this.#isScrubbing = isScrubbing)

  setVolume = (volume: number) => {
    if (volume > 0) this.#lastAudibleVolume = volume
    this.#change({ volume, isMuted: volume === 0 })
  }

  toggleMute = () => {
    const { volume, isMuted } = this.state.get()
    this.#change(volume === 0 ? { volume: this.#lastAudibleVolume, isMuted: false } : { isMuted: !isMuted })
  }

  setRate = (rate: number) => this.#change({ rate })

  /** The video cannot be played any further. */
  fail = () => {
    this.#video?.pause()
    this.state.patch({ hasFailed: true, isPlaying: false })
  }

  #change(changes: Partial<MediaState>) {
    this.state.patch(changes)
    const { video, volume, isMuted, rate } = this.state.get()
    if (video) Object.assign(video, { volume: volume / 100, muted: isMuted, playbackRate: rate })
  }
}
