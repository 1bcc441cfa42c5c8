import { createLive, type Live } from '@/lib/live/Live'

/** An effect is seen for this long before the next may replace it. */
const LEAST_SHOWN_MS = 1_500
/**
 * The most effects that wait. With many reactions the oldest are dropped, because late applause
 * makes no sense.
 */
const MAX_WAITING = 2

/** The effect that is playing, for `ReactionEffectLayer`, and those that wait. */
export class EffectQueue implements Live<string | null> {
  readonly #active = createLive<string | null>(null)
  #waiting: string[] = []
  #turn: ReturnType<typeof setTimeout> | null = null
  #firings = 0

  readonly get = this.#active.get
  readonly subscribe = this.#active.subscribe

  add(effectId: string): void {
    if (this.#turn === null) this.playNow(effectId)
    else if (!this.#waiting.includes(effectId))
      this.#waiting = [...this.#waiting, effectId].slice(-MAX_WAITING)
  }

  playNow(effectId: string): void {
    if (this.#turn !== null) clearTimeout(this.#turn)
    this.#turn = setTimeout(() => this.#endTurn(), LEAST_SHOWN_MS)
    this.#active.set(`${effectId}__${++this.#firings}`)
  }

  readonly clear = (): void => {
    this.#waiting = []
    this.#active.set(null)
  }

  #endTurn(): void {
    this.#turn = null
    const next = this.#waiting.shift()
    if (next) this.playNow(next)
  }
}
