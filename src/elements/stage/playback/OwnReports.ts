import type { PlaybackRuntime } from '../../records/media/playback'

const REMEMBERED = 64
/** A report that was sent before a press comes no later than this after it. */
export const CROSSING_MS = 1_500

/** Marks what a player sends to the room, and tells what it must not follow when the room sends it on. */
export class OwnReports {
  #stamps: number[] = []
  /** Tells this player's stamps from those that another one makes in the same millisecond. */
  readonly #fraction = Math.random()
  /** The latest press in the room, by its stamp. */
  #press: { seq: number | undefined; at: number }

  constructor(runtime: PlaybackRuntime | null) {
    this.#press = { seq: runtime?.runtimeSeq, at: Number.NEGATIVE_INFINITY }
  }

  /** Stamps an update with the present time, and never the same twice. A report also names the latest press. */
  mark(isPress: boolean) {
    const seq = Math.max(Date.now() + this.#fraction, (this.#stamps.at(-1) ?? 0) + 1)
    this.#stamps = [...this.#stamps.slice(-REMEMBERED), seq]
    if (isPress) this.#press = { seq, at: Date.now() }
    return { seq, runtimeSeq: this.#press.seq }
  }

  /** False for this player's own updates, and for reports that have crossed a press: they would undo it. */
  isNews({ seq, runtimeSeq }: PlaybackRuntime): boolean {
    if (seq === undefined) return true
    const isPress = seq === runtimeSeq
    if (isPress) this.#press = { seq, at: Date.now() }
    const { seq: latest, at } = this.#press
    const hasCrossed = runtimeSeq !== latest && Date.now() - at < CROSSING_MS
    return !hasCrossed && !this.#stamps.includes(seq)
  }
}
