import { wordsToOxa } from '@protocol/oxa/spokenNames'
import type { Notes, SpokenLine } from '../recordingRecords'

const FEWEST_WORDS = 30
const MOST_ITEMS = 6
const MOST_KEY_POINTS = 4
const DECISION = /\b(we (have )?(decided|agreed)|we('ll| will) go with|decision is|let's go with|agreed)\b/i
const PROMISE = /\b(I('ll| will)|I'm going to|let me)\s+(?<task>.+)/i
const NEXT_STEP = /\b(next (step|week|time|month)|follow up|tomorrow)\b/i
/** Words of five letters and more that say nothing about a subject. */
const FILLERS = new Set(
  `about after again agreed already always because before being between could decided every everybody everyone first
  going great least little maybe might never other really right should since something still thank thanks their there
  these thing things think those three through today until welcome where which while without would`.split(
    /\s+/,
  ),
)

interface Sentence {
  text: string
  speaker: string
}

/** No model runs here: notes are picked from the transcript's own sentences. Null when too little was said. */
export function writeNotes(lines: readonly Pick<SpokenLine, 'text' | 'speakerName'>[]): Notes | null {
  const sentences = lines
    .flatMap(({ text, speakerName: speaker }) =>
      text.split(/(?<=[.!?])\s+/).map((one) => ({ text: one.trim().replaceAll('’', "'"), speaker })),
    )
    // What was asked of the assistant is not what the meeting was about.
    .filter(({ text }) => wordsToOxa(text) === null)
  if (sentences.reduce((sum, { text }) => sum + text.split(/\s+/).length, 0) < FEWEST_WORDS) return null
  const counts = countSubjects(sentences)
  const questions = sentences.filter(({ text }) => text.endsWith('?'))
  const statements = sentences.filter(({ text }) => !text.endsWith('?'))
  const matching = (rule: RegExp) => statements.filter(({ text }) => rule.test(text))
  const facts = statements.filter(
    ({ text }) => ![DECISION, PROMISE, NEXT_STEP].some((rule) => rule.test(text)),
  )
  const topics = [...counts].filter(([, count]) => count > 1).toSorted((one, other) => other[1] - one[1])
  return {
    summary: {
      purpose: textsOf(sentences.slice(0, 2)).join(' '),
      nextSteps: textsOf(matching(NEXT_STEP).filter(({ text }) => !PROMISE.test(text))),
    },
    keyPoints: textsOf(pickWeightiest(facts.slice(2), counts)),
    actionItems: matching(PROMISE)
      .slice(0, MOST_ITEMS)
      .map(({ text, speaker }) => ({
        task: capitalize(PROMISE.exec(text)?.groups?.task ?? text),
        assignee: speaker,
      })),
    decisions: textsOf(matching(DECISION)),
    topics: topics.slice(0, MOST_ITEMS).map(([word]) => capitalize(word)),
    openQuestions: textsOf(questions),
  }
}

/** The words of a text that say what it is about. */
export const subjectsOf = (text: string) =>
  (text.toLowerCase().match(/\p{L}{5,}/gu) ?? []).filter((word) => !FILLERS.has(word))

function countSubjects(sentences: readonly Sentence[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const word of sentences.flatMap(({ text }) => subjectsOf(text)))
    counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

/** The sentences that hold most of the frequent subjects, in the order in which they were said. */
function pickWeightiest(sentences: readonly Sentence[], counts: ReadonlyMap<string, number>): Sentence[] {
  return sentences
    .map((sentence, place) => ({
      sentence,
      place,
      weight: subjectsOf(sentence.text).reduce((sum, word) => sum + (counts.get(word) ?? 0), 0),
    }))
    .toSorted((one, other) => other.weight - one.weight)
    .slice(0, MOST_KEY_POINTS)
    .toSorted((one, other) => one.place - other.place)
    .map(({ sentence }) => sentence)
}

const textsOf = (sentences: readonly Sentence[]) =>
  [...new Set(sentences.map(({ text }) => text))].slice(0, MOST_ITEMS)

export const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
