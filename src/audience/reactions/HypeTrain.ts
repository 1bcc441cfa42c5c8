import { createLive, type Live } from '@/lib/live/Live'

/** A burst of reactions from several people. */
export interface HypeTrainCombo {
  key: number
  count: number
  dominantEmoji: string
  /** CSS colors of text, ring and background. */
  tint: { hsl: string; glow: string; soft: string }
  contributors: readonly string[]
  ts: number
}

interface Entry {
  at: number
  emoji: string
  userName: string
  senderKey: string
}

const WINDOW_MS = 4_000
const LEAST_WEIGHT = 8
const LEAST_SENDERS = 3
/** Further ones don't count, so that nobody starts a hype train alone. */
const MAX_PER_SENDER = 3
const COOL_DOWN_MS = 12_000
export const COMBO_SHOWN_MS = 3_500

/** How often each emoji occurs, the most frequent first; of equally frequent ones the earlier. */
const countEmoji = (reactions: readonly { emoji: string }[]) =>
  [...countOf(reactions.map(({ emoji }) => emoji))]
    .map(([emoji, count]) => ({ emoji, count }))
    .toSorted((one, other) => other.count - one.count)

function countOf(keys: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1)
  return counts
}

function tintOf(name: string): HypeTrainCombo['tint'] {
  const hue = Array.from(name).reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 0)
  return { hsl: `hsl(${hue} 95% 78%)`, glow: `hsl(${hue} 95% 62% / 0.7)`, soft: `hsl(${hue} 60% 22% / 0.9)` }
}

/** Notices when several people react at once, and holds the combo for as long as it is shown. */
export class HypeTrain implements Live<HypeTrainCombo | null> {
  readonly #combo = createLive<HypeTrainCombo | null>(null)
  #window: Entry[] = []
  #last = { key: 0, ts: Number.NEGATIVE_INFINITY }

  readonly get = this.#combo.get
  readonly subscribe = this.#combo.subscribe

  readonly clearCombo = (): void => this.#combo.set(null)

  note(entry: Entry): void {
    const entries = [...this.#window.filter(({ at }) => entry.at - at <= WINDOW_MS), entry]
    this.#window = entries
    if (entry.at - this.#last.ts < COOL_DOWN_MS) return
    const bySender = [...countOf(entries.map(({ senderKey }) => senderKey)).values()]
    const count = bySender.reduce((sum, sent) => sum + Math.min(sent, MAX_PER_SENDER), 0)
    if (count < LEAST_WEIGHT || bySender.length < LEAST_SENDERS) return

    this.#last = { key: this.#last.key + 1, ts: entry.at }
    const contributors = [...new Set(entries.slice(-5).map(({ userName }) => userName))].filter(Boolean)
    const dominantEmoji = countEmoji(entries)[0]?.emoji ?? entry.emoji
    this.#combo.set({
      ...this.#last,
      count,
      dominantEmoji,
      contributors,
      tint: tintOf(contributors[0] ?? ''),
    })
    // The cool-down outlasts this, so the timer never meets a later combo.
    setTimeout(this.clearCombo, COMBO_SHOWN_MS)
  }
}
