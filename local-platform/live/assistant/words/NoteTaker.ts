import type { OxaBlockKind } from '@protocol/oxa/workspace'

const SENTENCES_PER_TOPIC = 5
/** "Right?" and "Can you hear me?" are no open questions. */
const SHORTEST_QUESTION_WORDS = 5
const DECISION = /\bwe(?:'ve| have)? (?:decided|agreed)\b/i

/** Picks what is worth a note from the sentences of a meeting. It only ever quotes. */
export class NoteTaker {
  #sinceLastTopic: string[] = []

  /** The block that a sentence adds: decisions and questions at once, of every five others the longest. */
  hear(speaker: string, sentence: string): { kind: OxaBlockKind; text: string } | null {
    if (DECISION.test(sentence)) return { kind: 'decision', text: sentence }
    if (sentence.endsWith('?') && sentence.split(' ').length >= SHORTEST_QUESTION_WORDS)
      return { kind: 'question', text: sentence }
    this.#sinceLastTopic.push(`${speaker}: ${sentence}`)
    if (this.#sinceLastTopic.length < SENTENCES_PER_TOPIC) return null
    const [longest = ''] = this.#sinceLastTopic.splice(0).toSorted((one, other) => other.length - one.length)
    return { kind: 'topic', text: longest }
  }
}
