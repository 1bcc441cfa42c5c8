import { type AnyRecord, isRecord, listOf } from '@protocol/fields'

const labelOf = (option: unknown) => (isRecord(option) ? option.text : option)

/**
 * For each option of an edited poll, the place it had before: the one with its text, else its own place. No earlier
 * option is taken twice; a new one has -1.
 */
function earlierOptionPlaces(before: unknown, edited: unknown): number[] {
  const earlier = listOf(before)
  /** The free places of each text, the last one first: `pop` takes the first one. */
  const placesOf = new Map<unknown, number[]>()
  for (let place = earlier.length - 1; place >= 0; place -= 1) {
    const label = labelOf(earlier[place])
    const places = placesOf.get(label)
    if (places) places.push(place)
    else placesOf.set(label, [place])
  }
  const byText = listOf(edited).map((option) => placesOf.get(labelOf(option))?.pop() ?? -1)
  const taken = new Set(byText)
  const isFree = (place: number) => place < earlier.length && !taken.has(place)
  return byText.map((place, ownPlace) => (place < 0 && isFree(ownPlace) ? ownPlace : place))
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

/** Returns a function that says where the chosen options of a vote stand after the edit. */
export function followChosen(before: unknown, edited: unknown): (chosen: unknown) => number[] {
  const newPlaces = new Map<unknown, number>()
  for (const [place, earlier] of earlierOptionPlaces(before, edited).entries())
    if (earlier >= 0) newPlaces.set(earlier, place)
  return (chosen) => listOf(chosen).flatMap((place) => newPlaces.get(place) ?? [])
}

/** Whether an edit makes it the next question: the question and all answers are different. */
export function isNextQuestion(before: AnyRecord, edited: AnyRecord): boolean {
  const [earlier, labels] = [before, edited].map(({ options }) =>
    listOf(options).map(labelOf).filter(Boolean),
  )
  const isOther = before.question !== edited.question && labels!.length > 0 && earlier!.length > 0
  const known = new Set(earlier)
  return isOther && !labels!.some((label) => known.has(label))
}
