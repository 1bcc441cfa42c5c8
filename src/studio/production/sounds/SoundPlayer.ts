/*
 * Wraps a single audio element and publishes what plays and how loud, so that components can
 * follow it with `useLive`. A new element is made for each start, and late events from an earlier
 * one are ignored by comparing it with `#audio`.
 */
import { idText, recordOf, type AnyRecord } from '@protocol/fields'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { normalizeSoundType, soundUrlOf } from '@/lib/studio/soundLibrary'

interface Playing {
  playingId: string | null
  /** In percent. */
  volume: number
}

/**
 * An explicit boolean in `playback` wins; otherwise only ambient sounds loop.
 */
function loops({ playback, sound_type }: AnyRecord): boolean {
  const { loop } = recordOf(playback)
  return typeof loop === 'boolean' ? loop : normalizeSoundType(sound_type) === 'ambient'
}

/** Plays one sound at a time, on this device alone. */
export class SoundPlayer implements Live<Playing> {
  readonly #state = createLiveRecord<Playing>({ playingId: null, volume: 70 })
  #audio: HTMLAudioElement | null = null

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  /** Plays a sound in place of the one that plays; stops it when it is that one. */
  toggle(sound: AnyRecord): void {
    const [id, url] = [idText(sound.id), soundUrlOf(sound)]
    if (!url) return
    // Has to be read before `stop`, which clears `playingId`.
    const wasPlaying = id === this.get().playingId
    this.stop()
    if (wasPlaying) return
    const audio = (this.#audio = Object.assign(new Audio(url), {
      loop: loops(sound),
      volume: this.get().volume / 100,
    }))
    // Keeps a replaced element from stopping its successor.
    const end = () => this.#audio === audio && this.stop()
    audio.addEventListener('ended', end)
    this.#state.patch({ playingId: id })
    audio.play().catch((error: unknown) => {
      // Pausing an element that is still loading rejects its `play()`, which is no failure worth
      // logging.
      if (this.#audio === audio) logger.error('[AISoundsSection] Failed to play sound:', error)
      end()
    })
  }

  readonly stop = (): void => {
    this.#audio?.pause()
    this.#audio = null
    this.#state.patch({ playingId: null })
  }

  setVolume(volume: number): void {
    if (this.#audio) this.#audio.volume = volume / 100
    this.#state.patch({ volume })
  }
}
