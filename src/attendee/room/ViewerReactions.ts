import { recordOf, textOf } from '@protocol/fields'
import { wait } from '@/lib/async/wait'
import { createLive } from '@/lib/live/Live'

const REACTION_QUEUE_LIMIT = 3
const REACTION_SPACING_MS = 550
const REACTION_BURST_MS = 3_000
const DEFAULT_REACTION_EMOJI = '❤️'

/** One emoji on its way up the stage. */
export interface ReactionBurst {
  id: number
  emoji: string
  /** In percent of the width. */
  left: number
}

export type ReactionOutcome = { ok: true } | { ok: false; reason: string }

/** Sends one reaction, and returns what the room said; null when it said nothing in time. */
type SendReaction = (emoji: string) => Promise<{ ok?: boolean; reason?: string; code?: string } | null>

interface Waiting {
  emoji: string
  settle: (outcome: ReactionOutcome) => void
}

/** Sends reactions one at a time. Each rises on the own stage once the room has taken it. */
export class ViewerReactions {
  readonly bursts = createLive<readonly ReactionBurst[]>([])
  readonly #send: SendReaction
  #waiting: Waiting[] = []
  #isSending = false
  #count = 0

  constructor(send: SendReaction) {
    this.#send = send
  }

  show(reaction: unknown): void {
    const emoji = textOf(reaction) || textOf(recordOf(reaction).emoji) || DEFAULT_REACTION_EMOJI
    const burst = { id: (this.#count += 1), emoji, left: 10 + Math.random() * 75 }
    this.bursts.update((bursts) => [...bursts, burst])
    setTimeout(() => this.bursts.update((bursts) => bursts.filter((one) => one !== burst)), REACTION_BURST_MS)
  }

  send(emoji: string): Promise<ReactionOutcome> {
    if (this.#waiting.length >= REACTION_QUEUE_LIMIT) return Promise.resolve({ ok: false, reason: 'merged' })
    return new Promise((settle) => {
      this.#waiting.push({ emoji, settle })
      if (!this.#isSending) void this.#sendAll()
    })
  }

  /** Answers all reactions that still wait, without sending them. */
  drop(reason: 'merged' | 'dropped'): void {
    for (const { settle } of this.#waiting.splice(0)) settle({ ok: false, reason })
  }

  async #sendAll(): Promise<void> {
    this.#isSending = true
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      const answer = await this.#send(next.emoji)
      if (!answer?.ok) {
        next.settle({ ok: false, reason: answer?.reason ?? answer?.code ?? 'no_answer' })
        this.drop('merged')
        break
      }
      this.show(next.emoji)
      next.settle({ ok: true })
      await wait(REACTION_SPACING_MS)
    }
    this.#isSending = false
  }
}
