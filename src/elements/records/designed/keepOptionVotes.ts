import { type AnyRecord, isRecord, listOf } from '@protocol/fields'

const labelOf = (option: unknown) => (isRecord(option) ? option.text : option)

/**
 * For each option of an edited poll, the place it had before: the one with its text, else its own place. No earlier
 * option is taken twice; a new one has -1.
 */
function earlierOptionPlaces(before: unknown, edited: unknown): number[] {
  const free = new Map(listOf(before).map((option, index) => [index, labelOf(option)]))
  const take = (place = -1) => (free.delete(place) ? place : -1)
  return listOf(edited)
    .map((option) => take([...free].find(([, label]) => label === labelOf(option))?.[0]))
    .map((place, ownPlace) => (place >= 0 ? place : take(ownPlace)))
}

/** The options of an edited poll with the votes they had, so that correcting a typo loses none. */
export function keepOptionVotes<Option>(before: unknown, edited: readonly Option[]): Option[] {
  const places = earlierOptionPlaces(before, edited)
  return edited.map((option, index) => {
    const earlier = listOf(before)[places[index] ?? -1]
    return isRecord(option) && isRecord(earlier) && 'votes' in earlier
      ? { ...option, votes: earlier.votes }
      : option
  })
}

/** Where the chosen options of a vote stand after the edit. */
export function moveChosen(before: unknown, edited: unknown, chosen: unknown): number[] {
  const places = earlierOptionPlaces(before, edited)
  return listOf(chosen)
    .map((place) => places.findIndex((earlier) => earlier === place))
    .filter((place) => place >= 0)
}

/** Whether an edit makes it the next question: the question and all answers are different. */
export function isNextQuestion(before: AnyRecord, edited: AnyRecord): boolean {
  const [earlier, labels] = [before, edited].map(({ options }) =>
    listOf(options).map(labelOf).filter(Boolean),
  )
  const isOther = before.question !== edited.question && labels!.length > 0 && earlier!.length > 0
  return isOther && !labels!.some((label) => earlier!.includes(label))
}
