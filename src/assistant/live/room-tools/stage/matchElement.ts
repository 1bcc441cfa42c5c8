/*
 * Turns spoken words into elements, and elements into labels and pinned targets. Words are
 * compared with whole labels first, then read as a kind through everyday words and type aliases,
 * and matched more loosely against names after that. The matcher works on whatever list it is
 * given, so it serves the room's library as well as the stage. The stage list merges the room's
 * elements with the host's own, and pinning turns the chosen elements into ids for a later action.
 */
import { textOf } from '@protocol/fields'
import { askWhich, matchOxaName, type NameMatch, normalizeSpokenName } from '@protocol/oxa/spokenNames'
import type { OxaActionResult } from '@protocol/oxa/tools'
import { isElementKind, resolveElementTypeAlias } from '@/elements/records/common/elementRecord'
import { text } from '@/lib/language/text'
import { idOfRecord, oxaActionFailed, oxaActionOk, type OxaToolContext } from '../outcomes'
import type { OxaElement } from '../StudioCapabilities'

const LISTED_LABELS = 6

const EVERYDAY_WORDS = {
  audio: ['music', 'song', 'track', 'soundtrack'],
  timer: ['countdown', 'clock', 'stopwatch'],
  cta: ['call to action', 'banner', 'button'],
  talking_point: ['lower third', 'talking point', 'caption'],
  presentation: ['slide', 'powerpoint'],
  image: ['picture', 'photo', 'logo'],
  spin_wheel: ['prize wheel', 'spinning wheel'],
  lead_capture: ['form', 'signup', 'sign up'],
  prompter: ['teleprompter', 'script'],
  checkout: ['store', 'shop'],
  sound_effect: ['sound effect'],
  crypto_ticker: ['stock ticker'],
  poll: ['survey', 'vote'],
}

/**
 * Turns the table around for lookup by word, so 'song' gives 'audio'. Lookups use normalized
 * words, so an entry written in any other form would never be found.
 */
const SPOKEN_ELEMENT_WORDS = new Map(
  Object.entries(EVERYDAY_WORDS).flatMap(([kind, words]) => words.map((word) => [word, kind] as const)),
)

export const kindOf = ({ type }: OxaElement): string => resolveElementTypeAlias(type)
export const kindLabel = (kind: string): string => kind.replaceAll('_', ' ')

/**
 * An empty name or title falls through as well as a missing one. An element of kind talking_point
 * with neither reads "talking point".
 */
export const stageElementLabel = (element: OxaElement): string =>
  element.name || textOf(element.title) || kindLabel(kindOf(element)) || 'element'

/** Whether both have an id, and the same one. */
export const isSameElement = (one: OxaElement | undefined, other: OxaElement): boolean =>
  !!one && idOfRecord(one) !== '' && idOfRecord(one) === idOfRecord(other)

export const listElements = (elements: readonly OxaElement[]): string =>
  elements.map((element) => `${stageElementLabel(element)} (${kindLabel(kindOf(element))})`).join(', ')

export const meansEverything = (spoken: string): boolean =>
  ['all', 'everything', 'all elements', 'all of them'].includes(normalizeSpokenName(spoken))

/**
 * Everyday words win over the aliases. For those, the phrase is tried with underscores and then
 * without spaces: 'spin wheel' as 'spin_wheel', then as 'spinwheel'.
 */
const kindNamedBy = (phrase: string): string | undefined =>
  SPOKEN_ELEMENT_WORDS.get(phrase) ??
  [phrase.replaceAll(' ', '_'), phrase.replaceAll(' ', '')].map(resolveElementTypeAlias).find(isElementKind)

/** The kind that the words name: all of them together, else a pair of neighbors, else one. */
export function kindFromSpokenWords(spoken: string): string | undefined {
  const words = normalizeSpokenName(spoken).split(/\s+/)
  // The list is shifted by one, so `words[index]` is the neighbor before `word`: the words lucky,
  // prize and wheel give 'lucky prize' and 'prize wheel'.
  const pairs = words.slice(1).map((word, index) => `${words[index]} ${word}`)
  // Longer phrases come first, so an entry of two words wins over an entry for one of them. Each
  // phrase is also tried without a final s, which lets 'polls' reach 'poll'.
  return [words.join(' '), ...pairs, ...words]
    .flatMap((phrase) => [phrase, phrase.replace(/s$/, '')])
    .map(kindNamedBy)
    .find(Boolean)
}

/**
 * The space kept at either end makes `includes` match whole words only: ' art ' is not in ' start
 * '.
 */
const bare = (words: string) =>
  ` ${normalizeSpokenName(words)
    .replaceAll(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `

/** The one whose whole label was said among other words, as in "the poll How was today?". */
function labelledIn(spoken: string, elements: readonly OxaElement[]): OxaElement | undefined {
  const lengthOf = (element: OxaElement) => bare(stageElementLabel(element)).length
  // A label without letters or digits shrinks to two spaces, which the length check rules out.
  const [longest, next] = elements
    .filter((element) => lengthOf(element) > 2 && bare(spoken).includes(bare(stageElementLabel(element))))
    .toSorted((one, other) => lengthOf(other) - lengthOf(one))
  // The longest label wins, so "Intro two" beats "Intro" when both were said. Two of equal length
  // settle nothing, and the caller goes on to other means.
  return longest && next && lengthOf(next) === lengthOf(longest) ? undefined : longest
}

/** The element that is meant: by its whole label, else as the one of its kind, else by a part of its label. */
export function matchOxaElement(elements: readonly OxaElement[], spoken: string): NameMatch<OxaElement> {
  const wanted = normalizeSpokenName(spoken)
  const [exact, ...namesakes] = elements.filter(
    (one) => normalizeSpokenName(stageElementLabel(one)) === wanted,
  )
  if (exact && namesakes.length === 0) return { item: exact }
  const kind = kindFromSpokenWords(spoken)
  const ofKind = elements.filter((element) => kindOf(element) === kind)
  if (!kind || ofKind.length === 0) return matchOxaName(elements, spoken, stageElementLabel)
  // The only element of its kind is taken whatever its label, so "the poll" finds one called
  // Lunch. Among several, a label within the words decides, then the looser match; if both fail,
  // the answer asks which one.
  const item =
    ofKind.length === 1
      ? ofKind[0]
      : (labelledIn(spoken, ofKind) ?? matchOxaName(ofKind, spoken, stageElementLabel).item)
  const labels = ofKind.slice(0, LISTED_LABELS).map(stageElementLabel)
  return item ? { item } : { error: `Which ${kindLabel(kind)}: ${askWhich(labels)}` }
}

/** What the room shows and what this host previews, each once. */
export function onStageElements({ meeting, studio }: OxaToolContext): OxaElement[] {
  // The kind is part of the key, so equal ids of different kinds stay apart.
  const keyOf = (element: OxaElement) => `${kindOf(element)} ${idOfRecord(element)}`
  const all: OxaElement[] = [...meeting.activeElements, ...Object.values(studio.activeElements)].filter(
    (element): element is OxaElement => !!element && isElementKind(kindOf(element)),
  )
  // The first occurrence stays, and the room's elements are listed first, so the room's record
  // wins over the host's.
  return all.filter((element, index) => all.findIndex((other) => keyOf(other) === keyOf(element)) === index)
}

/** A look's answer: the elements that the action will touch. */
export function pinOxaElements(
  elements: readonly OxaElement[],
  extra: OxaActionResult['data'],
): OxaActionResult {
  // A single missing id fails the whole pin, because actions find approved elements by id alone.
  const targets = elements.map(idOfRecord)
  return targets.every(Boolean)
    ? oxaActionOk('', { ...extra, targets })
    : oxaActionFailed(
        text(
          "I couldn't pin down exactly which element that is, so I didn't ask. The Elements panel can do this one.",
        ),
      )
}

export const pinElement = (element: OxaElement): OxaActionResult =>
  pinOxaElements([element], { pin: { element: stageElementLabel(element) } })
