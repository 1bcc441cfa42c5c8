import { countCjkCharacters, type PlacedLine } from './preparedSegments'

/** The first and the last of the lines that hold a quote. */
export type LineRange = readonly [first: number, last: number]

const MIN_SUBSTRING_QUOTE_CHARS = 12
const MIN_CJK_QUOTE_CHARS = 4
const MIN_QUOTE_WORDS = 3
const WINDOW_SIZES = [1, 2, 3]
const FILLER_WORDS = new Set(['uh', 'um', 'erm', 'ah', 'hmm'])

const normalize = (text: string) =>
  text
    .toLowerCase()
    .replace(/[’‘]/g, "'")
    .replace(/[^\p{L}\p{N}']+/gu, ' ')
    .trim()

/** Every place where the quote stands in the parts, read as one text. */
function findSubstrings(quote: string, parts: readonly string[]): LineRange[] {
  const whole = parts.join(' ')
  let length = -1
  const ends = parts.map((part) => (length += part.length + 1))
  const ranges: LineRange[] = []
  let [first, last] = [0, 0]
  for (let at = whole.indexOf(quote); at >= 0; at = whole.indexOf(quote, at + 1)) {
    while ((ends[first] ?? Infinity) <= at) first++
    while ((ends[last] ?? Infinity) < at + quote.length) last++
    ranges.push([first, last])
  }
  return ranges
}

/** Whether the quote's words follow each other in the spoken ones, with nothing but fillers between them. */
function holdsWords(spoken: readonly string[], quoted: readonly string[]): boolean {
  let matched = 0
  for (const word of spoken) {
    if (word === quoted[matched]) matched++
    else if (matched > 0 && !FILLER_WORDS.has(word)) return false
    if (matched === quoted.length) return true
  }
  return false
}

function findWords(quoted: readonly string[], texts: readonly string[]): LineRange | null {
  const words = texts.map((text) => text.split(' ').filter(Boolean))
  for (const size of WINDOW_SIZES) {
    for (let first = 0; first + size <= words.length; first++)
      if (holdsWords(words.slice(first, first + size).flat(), quoted)) return [first, first + size - 1]
  }
  return null
}

function nearestTo(center: number, ranges: readonly LineRange[], lines: readonly PlacedLine[]): LineRange {
  function distanceOf([first, last]: LineRange) {
    const start = lines[first]?.start ?? 0
    return Math.abs((start + (lines[last]?.knownEnd ?? start)) / 2 - center)
  }
  return ranges.reduce((best, range) => (distanceOf(range) < distanceOf(best) ? range : best))
}

/** Where a quote was said word for word; of several places the one nearest to the guess. A paraphrase is nowhere. */
export function locateQuote(
  quote: string,
  lines: readonly PlacedLine[],
  { guessStart = null, guessEnd = null }: { guessStart?: number | null; guessEnd?: number | null } = {},
): LineRange | null {
  const wanted = normalize(quote)
  const isCjk = countCjkCharacters(wanted) > 0
  const texts = lines.map(({ text }) => normalize(text))
  if (wanted.length >= (isCjk ? MIN_CJK_QUOTE_CHARS : MIN_SUBSTRING_QUOTE_CHARS)) {
    const withSpeakers = lines.map(({ speaker, text }) => normalize(`${speaker}: ${text}`))
    const ranges = [...findSubstrings(wanted, withSpeakers), ...findSubstrings(wanted, texts)]
    if (ranges[0] && guessStart === null) return ranges[0]
    if (ranges[0] && guessStart !== null)
      return nearestTo((guessStart + Math.max(guessStart, guessEnd ?? guessStart)) / 2, ranges, lines)
  }
  const words = wanted.split(' ')
  const isLongEnough = isCjk ? wanted.length >= MIN_CJK_QUOTE_CHARS : words.length >= MIN_QUOTE_WORDS
  return isLongEnough ? findWords(words, texts) : null
}
