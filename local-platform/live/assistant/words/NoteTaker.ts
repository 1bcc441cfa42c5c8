import type { OxaBlockKind } from '@protocol/oxa/workspace'

const SENTENCES_PER_TOPIC = 5
/** "Right?" and "Can you hear me?" are no open questions. */
const SHORTEST_QUESTION_WORDS = 5
/** In the interface's languages. */
const DECISION =
  /(?<!\p{L})(?:we(?:'ve| have)? (?:decided|agreed)|decidimos|hemos decidido|acordamos|ficou decidido|combinamos)(?!\p{L})/iu

interface Quote {
  /** Holds the time of the sentence: only people who were there then may read the note. */
  id: string
  kind: OxaBlockKind
  text: string
}

/** Picks what is worth a note from the sentences of a meeting. It only ever quotes. */
export class NoteTaker {
  #sinceLastTopic: Quote[] = []

  /**
   * The note that a sentence adds: each decision or question, and the longest of every five others.
   */
  hear(speaker: string, sentence: string, id: string): Quote | null {
    if (DECISION.test(sentence)) return { id, kind: 'decision', text: sentence }
    if (sentence.endsWith('?') && sentence.split(' ').length >= SHORTEST_QUESTION_WORDS)
      return { id, kind: 'question', text: sentence }
    this.#sinceLastTopic.push({ id, kind: 'topic', text: `${speaker}: ${sentence}` })
    if (this.#sinceLastTopic.length < SENTENCES_PER_TOPIC) return null
    const [longest = null] = this.#sinceLastTopic
      .splice(0)
      .toSorted((one, other) => other.text.length - one.text.length)
    return longest
  }
}
