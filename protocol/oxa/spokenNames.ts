/** How the assistant finds the thing that somebody named in passing. Pages and platform match alike. */

const LISTED_NAMES = 5
const SHORTEST_FRAGMENT = 3

/** A name without accents, case, quotes and a leading "the". */
export const normalizeSpokenName = (name: string | null | undefined): string =>
  (name ?? '')
    .normalize('NFKD')
    .replaceAll(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/^the\s+/, '')
    .replaceAll(/["'“”‘’]/g, '')
    .trim()

/** The names to choose from, as the end of a question. */
export const askWhich = (names: readonly (string | null | undefined)[]): string => {
  const list = names.join(', ')
  return list.endsWith('?') ? list : `${list}?`
}

const wordsIn = (name: string) => normalizeSpokenName(name).split(/\s+/)
const holds = (name: string, other: string) => wordsIn(other).every((word) => wordsIn(name).includes(word))

/**
 * Whether two names may mean the same person. "Ann" may be "Ann Smith", but "Ann Smith" isn't "Bob
 * Smith".
 */
export const mayBeNamesOfOne = (one: string, other: string): boolean => holds(one, other) || holds(other, one)

/** In these scripts people also use a part of a name, and no space separates it from the rest. */
const WITHOUT_SPACES = /^[\p{sc=Han}\p{sc=Hangul}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}]/u

/** Whether people may call somebody so: "Ann-Marie Smith, Acme" is also "Ann", and "王伟明" is also "伟明". */
export function isAlsoCalled(name: string, spoken: string): boolean {
  const partsOf = (text: string) => normalizeSpokenName(text).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [text]
  const parts = partsOf(name)
  const isPart = (word: string) =>
    WITHOUT_SPACES.test(word) ? parts.some((part) => part.includes(word)) : parts.includes(word)
  return partsOf(spoken).every(isPart)
}

/** The one item that is meant, or the question to ask back; `error` is null when nothing fits at all. */
export type NameMatch<Item> = { item: Item; error?: never } | { item?: never; error: string | null }

/**
 * Finds an item by the name that was said. An exact name wins. Otherwise a name may begin with the
 * words, have them as a word, or contain them, if only one does.
 */
export function matchOxaName<Item>(
  items: readonly Item[],
  spoken: string,
  nameOf: (item: Item) => string | null | undefined = (item) => (item as { name?: string }).name,
): NameMatch<Item> {
  const wanted = normalizeSpokenName(spoken)
  if (!wanted) return { error: 'Which one?' }
  const named = (fits: (name: string) => boolean) =>
    items.filter((item) => fits(normalizeSpokenName(nameOf(item))))
  const resembles = (name: string) =>
    name.startsWith(wanted) ||
    name.split(' ').includes(wanted) ||
    (wanted.length >= SHORTEST_FRAGMENT && name.includes(wanted))
  const exact = named((name) => name === wanted)
  const shortlist = exact.length > 0 ? exact : named(resembles)
  const [first] = shortlist
  if (first === undefined) return { error: null }
  if (shortlist.length === 1) return { item: first }
  return { error: `Which one: ${askWhich(shortlist.slice(0, LISTED_NAMES).map(nameOf))}` }
}

const HER_NAME = /(?<![\p{L}\p{N}])(?:oxa|oksa|ocsa)(?![\p{L}\p{N}'’])[\s,.:;!?-]*/iu

/** The words that follow the assistant's name; empty for the name alone, null for speech that is not to her. */
export function wordsToOxa(sentence: string): string | null {
  const name = HER_NAME.exec(sentence)
  return name && sentence.slice(name.index + name[0].length).trim()
}
