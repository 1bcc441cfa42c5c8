import { wordsToOxa } from '@protocol/oxa/spokenNames'
import { capitalize } from '../../../../protocol/fields'
import type { Notes, SpokenLine } from '../recordingRecords'

const FEWEST_WORDS = 30
const MAX_ITEMS = 6
const MAX_KEY_POINTS = 4

/**
 * Matches whole words in the interface's languages. The usual word boundary doesn't work with
 * accented letters.
 */
const saying = (english: string, spanish: string, portuguese: string) =>
  new RegExp(`(?<!\\p{L})(?:${english}|${spanish}|${portuguese})(?!\\p{L})`, 'iu')

const DECISION = saying(
  "we (?:have )?(?:decided|agreed)|we(?:'ll| will) go with|decision is|let's go with|agreed",
  'decidimos|hemos decidido|acordamos|quedamos en|nos quedamos con',
  'ficou decidido|combinamos|fechamos|vamos ficar com',
)
const PROMISE = saying(
  "(?:I'll|I will|I'm going to|let me)\\s+(?<english>.+)",
  '(?:voy a|me encargo de|me ocupo de)\\s+(?<spanish>.+)',
  '(?:eu vou|vou|eu fico de|fico de)\\s+(?<portuguese>.+)',
)
const NEXT_STEP = saying(
  'next (?:step|week|time|month)|follow up|tomorrow',
  'siguientes? pasos?|próximos? pasos?|próxima semana|semana que viene|mañana',
  'próximos? passos?|semana que vem|amanhã',
)
/** Words of five letters and more that say nothing about a subject. */
const FILLERS = new Set(
  `about after again agreed already always because before being between could decided every everybody everyone first
  going great least little maybe might never other really right should since something still thank thanks their there
  these thing things think those three through today until welcome where which while without would
  ahora antes aunque aquel bueno buenos buenas cosas creemos cuando cuándo desde después donde entonces entre estaba
  estamos están estos estas gracias hacemos hacer hasta luego mejor mismo mucha mucho muchas muchos nosotros nuestra
  nuestro nunca podemos porque puede pueden quiero quién siempre sobre somos también tenemos tengo tiene tienen todas
  todos todavía ustedes vamos
  agora ainda aqui assim aquele coisa coisas comigo depois então entre essas esses estava estou estão fazemos fazer
  gente muita muito muitas muitos nossa nosso obrigada obrigado podem preciso quando quero sempre temos tinha todas
  todos também vocês você`.split(/\s+/),
)

interface Sentence {
  text: string
  speaker: string
}

/**
 * There is no language model here. Notes are sentences from the transcript. Null if too little was
 * said.
 */
export function writeNotes(lines: readonly Pick<SpokenLine, 'text' | 'speakerName'>[]): Notes | null {
  const sentences = lines
    .flatMap(({ text, speakerName: speaker }) =>
      text
        .split(/(?<=[.!?])\s+|(?<=[。！？])/)
        .map((one) => ({ text: one.trim().replaceAll('’', "'"), speaker })),
    )
    // Requests to the assistant don't belong to the subject of the meeting.
    .filter(({ text }) => wordsToOxa(text) === null)
  if (!isEnough(sentences)) return null
  const counts = countSubjects(sentences)
  const isQuestion = ({ text }: Sentence) => /[?？]$/.test(text)
  const questions = sentences.filter(isQuestion)
  const statements = sentences.filter((sentence) => !isQuestion(sentence))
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
      .slice(0, MAX_ITEMS)
      .map(({ text, speaker }) => ({
        task: capitalize(Object.values(PROMISE.exec(text)?.groups ?? {}).find(Boolean) ?? text),
        assignee: speaker,
      })),
    decisions: textsOf(matching(DECISION)),
    topics: topics.slice(0, MAX_ITEMS).map(([word]) => capitalize(word)),
    openQuestions: textsOf(questions),
  }
}

const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' })

/**
 * The segmenter copies its whole text for each word and punctuation mark, so it gets short pieces.
 */
const COUNTED_AT_ONCE = 200

/**
 * Whether there are enough words, also in languages without spaces. Stops counting when there are.
 */
function isEnough(sentences: readonly Sentence[]): boolean {
  let count = 0
  for (const { text } of sentences)
    for (let from = 0; from < text.length; from += COUNTED_AT_ONCE)
      for (const { isWordLike } of WORDS.segment(text.slice(from, from + COUNTED_AT_ONCE))) {
        if (isWordLike) count += 1
        if (count >= FEWEST_WORDS) return true
      }
  return false
}

/** The words of a text that say something about its subject. */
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
    .map((sentence, index) => ({
      sentence,
      place: index,
      weight: subjectsOf(sentence.text).reduce((sum, word) => sum + (counts.get(word) ?? 0), 0),
    }))
    .toSorted((one, other) => other.weight - one.weight)
    .slice(0, MAX_KEY_POINTS)
    .toSorted((one, other) => one.place - other.place)
    .map(({ sentence }) => sentence)
}

const textsOf = (sentences: readonly Sentence[]) =>
  [...new Set(sentences.map(({ text }) => text))].slice(0, MAX_ITEMS)
