import { numberOrNull, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'

const MOST_STARS = 10

/** How many answers a poll offers. Those of some kinds are drawn without being stored. */
function countAnswers({
  poll_type: kind,
  options,
  rating_settings: rating,
}: Record<string, unknown>): number {
  if (kind === 'yes_no') return 2
  if (kind === 'open_text') return 1
  if (kind === 'rating') return Math.min(MOST_STARS, Math.max(2, Number(recordOf(rating).max_value) || 5))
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
