import { text } from '@/lib/language/text'

/** The word for each mood of the assistant in a room. */
const OXA_STATUS_WORDS = {
  idle: text('Taking notes'),
  listening: text('Listening'),
  thinking: text('Thinking'),
  working: text('Working on it'),
  waiting: text('Waiting for a go-ahead'),
  done: text('Done'),
  partial: text('Partly done'),
  error: text("That didn't work"),
  paused: text('Paused'),
} as const

export type OxaMood = keyof typeof OXA_STATUS_WORDS

/** The moods in which she shows what she is doing. */
export const OXA_BUSY_MOODS: readonly OxaMood[] = [
  'thinking',
  'working',
  'waiting',
  'done',
  'partial',
  'error',
]

/** What the face reads of the assistant's live state. */
export type OxaMoodState =
  | { mood?: string; paused?: boolean; deaf?: boolean; guestsApart?: boolean }
  | null
  | undefined

const isMood = (mood: string): mood is OxaMood => Object.hasOwn(OXA_STATUS_WORDS, mood)

/** The assistant's mood. A pause hides any other mood; an unknown one counts as "idle". */
export function oxaMood(state: OxaMoodState): OxaMood {
  if (state?.paused) return 'paused'
  return state?.mood && isMood(state.mood) ? state.mood : 'idle'
}

/** What the assistant is doing, in one or a few words. To be translated. */
export function oxaStatusWord(state: OxaMoodState): string {
  const mood = oxaMood(state)
  if (mood !== 'idle') return OXA_STATUS_WORDS[mood]
  if (state?.deaf) return text('Reading chat')
  // People in breakout rooms read this, too, and she doesn't hear them.
  return state?.guestsApart ? text('Listening in the main room') : OXA_STATUS_WORDS.idle
}
