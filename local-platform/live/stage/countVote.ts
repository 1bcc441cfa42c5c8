import { listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { followAnswers, pollAnswerTexts } from '@/elements/records/poll'
import type { Platform } from '../../platform'

const MAX_STARS = 10

/** One person's vote in a poll on stage. */
export interface Vote {
  /** Their id; in an anonymous poll the mark that stands for it. */
  participantId: string
  participantName: string
  answers: unknown
  timestamp: number
}

export const votesOf = ({ data }: StageElement): readonly Vote[] => listOf(data.votes) as Vote[]

/**
 * Stands for a voter in an anonymous poll. Hosts read the votes, and see by it only that nobody has
 * voted twice.
 */
export const voteMarkOf = ({ seals }: Pick<Platform, 'seals'>, poll: StageElement, voterId: string): string =>
  seals.fingerprint('vote', `${poll.id} ${voterId}`)

/** How many answers a poll offers. Pages draw those of some kinds, and nobody stores them. */
function countAnswers({
  poll_type: kind,
  options,
  rating_settings: rating,
}: Record<string, unknown>): number {
  if (kind === 'yes_no') return 2
  if (kind === 'open_text') return 1
  if (kind === 'rating') return Math.min(MAX_STARS, Math.max(2, Number(recordOf(rating).max_value) || 5))
  return Array.isArray(options) && options.length > 0 ? options.length : 2
}

function isVote({ type, data }: StageElement, chosen: unknown): chosen is number[] {
  if (type !== 'poll' || !Array.isArray(chosen)) return false
  const answers = countAnswers(data)
  const isOneOrMore = chosen.length === 1 || (chosen.length > 1 && data.poll_type === 'multiple_answer')
  const isEachOnce = new Set(chosen).size === chosen.length
  return (
    isOneOrMore &&
    isEachOnce &&
    chosen.every((index) => Number.isInteger(index) && index >= 0 && index < answers)
  )
}

/** The places of the chosen answers, also if the host has changed their order while the vote was on its way. */
export function findChosen({ data }: StageElement, chosen: unknown, optionTexts: unknown): unknown {
  const placeOf = followAnswers(pollAnswerTexts(data))
  const chosenTexts = listOf(optionTexts)
  return Array.isArray(chosen)
    ? chosen.map((place: number, index) => placeOf({ place, text: textOf(chosenTexts[index]) }))
    : chosen
}

/** The poll's options with one more vote for each that was chosen; null when nobody can vote like that. */
export function countVote(element: StageElement, chosen: unknown): unknown[] | null {
  if (!isVote(element, chosen)) return null
  const { options } = element.data
  const counted: unknown[] = Array.isArray(options) ? [...(options as unknown[])] : []
  for (const index of chosen) {
    const option = counted[index]
    const known = typeof option === 'string' ? { text: option } : recordOf(option)
    counted[index] = { ...known, votes: (numberOrNull(known.votes) ?? 0) + 1 }
  }
  return Array.from(counted, (option) => option ?? {})
}
