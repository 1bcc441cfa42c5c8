import bidiFactory from 'bidi-js'

const bidi = bidiFactory()

/** Letters that are written from right to left. */
const TURNS = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u

/** The library counts a long code as two letters. A short one of the same direction stands in. */
function shortFor(letter: string): string {
  if (letter.length === 1) return letter
  if (TURNS.test(letter)) return 'א'
  if (/\p{Mn}/u.test(letter)) return '\u0300'
  if (/[\u{1D7CE}-\u{1D7FF}\u{1FBF0}-\u{1FBF9}]/u.test(letter)) return '0'
  return /[\p{L}\p{N}\p{Mc}]/u.test(letter) ? 'a' : '☆'
}

/** A letter as it is seen. Those of an odd level run from right to left. */
interface SeenLetter {
  letter: string
  level: number
}

/**
 * A text without line breaks. The order in which its letters are shown depends on all of it, also
 * over several lines: after a Hebrew word, "15 / 85" is turned around. Screens do so, and people
 * sign what they read there.
 */
export class Paragraph {
  readonly letters: readonly string[]
  readonly #text: string
  readonly #order: ReturnType<typeof bidi.getEmbeddingLevels> | null

  constructor(text: string, direction: 'ltr' | 'rtl' = 'ltr') {
    this.letters = Array.from(text.normalize('NFC'))
    this.#text = this.letters.map(shortFor).join('')
    this.#order = TURNS.test(text) ? bidi.getEmbeddingLevels(this.#text, direction) : null
  }

  /** The letters of one line, from the left. */
  seen(start = 0, end = this.letters.length): SeenLetter[] {
    const inLine = this.letters.slice(start, end)
    const order = this.#order
    if (!order) return inLine.map((letter) => ({ letter, level: 0 }))
    const places = inLine.map((_, index) => start + index)
    for (const [first = 0, last = 0] of bidi.getReorderSegments(this.#text, order, start, end - 1)) {
      const turned = places.slice(first - start, last - start + 1).toReversed()
      places.splice(first - start, turned.length, ...turned)
    }
    return places.map((place) => {
      const letter = this.letters[place] ?? ''
      const level = order.levels[place] ?? 0
      return { letter: (level % 2 === 1 && bidi.getMirroredCharacter(letter)) || letter, level }
    })
  }
}
