import { firstField, isRecord } from '@protocol/fields'
import { withLengthsInDigits } from './spokenNumbers'

/** A text with single spaces, and none around it. */
export const squeezeSpaces = (words: string): string => words.replaceAll(/\s+/g, ' ').trim()

/** Every word begins in upper case; the rest of it stays as it is, and so does a handle. */
export const titleCaseWords = (words: string): string =>
  squeezeSpaces(words)
    .split(' ')
    .map((word) => word.replace(/[\p{L}\d_@]/u, (first) => first.toUpperCase()))
    .join(' ')

/** The words of a model's field, which may be a text, a number or a record around one. */
export function wordsOf(value: unknown): string {
  const inner = isRecord(value) ? firstField(value, 'text', 'value', 'label') : value
  return typeof inner === 'string' || typeof inner === 'number' || typeof inner === 'boolean'
    ? String(inner)
    : ''
}

/** The items of a list that was written as a sentence. In upper case, "Y" and "E" are items themselves. */
export const splitWendroList = (words: string): string[] =>
  words
    .split(/\b(?:[Aa]nd|AND)\b| [ye] |[,.|\r\n]/)
    .map((item) => item.trim())
    .filter(Boolean)

const ENGLISH_ORDER =
  "(?:(?:please|can you|could you|let['’]?s|i (?:want|need)(?: to)?|i['’]d like(?: to)?) )*(?:(?:add|create|make|build|start|set(?: up)?|run|launch|put(?: up)?|show|display|give (?:me|us)|do|open) )?(?:an?|the|our|my)"
const SPANISH_ORDER =
  '(?:por favor,? )?(?:quiero|crear?|haz|añade|agrega|pon|muestra|inicia|lanza) (?:una?|el|la|mi|nuestr[oa])'
const PORTUGUESE_ORDER =
  '(?:por favor,? )?(?:quero|criar?|crie|faça|adicione|coloque|mostre|inicie|lance) (?:uma?|o|a)(?: (?:meu|minha|noss[oa]))?'
const COMMAND = new RegExp(
  String.raw`^\s*(?:${[ENGLISH_ORDER, SPANISH_ORDER, PORTUGUESE_ORDER].join('|')}) `,
  'i',
)

/** A request without the order that opens it: "5 minute timer" for "Please set a 5 minute timer". */
export const withoutCommand = (request: string): string => request.replace(COMMAND, '')

/** Words that multiply the number before them: "2k", "2 thousand", "2 mil". */
const SCALES: Record<string, number> = {
  k: 1000,
  thousand: 1000,
  grand: 1000,
  mil: 1000,
  million: 1_000_000,
  millones: 1_000_000,
  milhões: 1_000_000,
}
const SCALED = new RegExp(
  String.raw`(?<![\d.,])(\d{1,6})(?:[.,](\d{1,3}))? ?(${Object.keys(SCALES).join('|')})(?![\p{L}\d])`,
  'giu',
)
const SIGN_BEFORE = /[$€£] ?$/
const SIGN_AFTER = /^ ?(?:[$€£]|(?:dollars?|d[oó]lares|bucks|euros?|pounds|usd|eur|gbp)\b)/i
const PRICE_WORD_BEFORE = /\b(?:at|for|from|now|of|is|start(?:s|ing)?|reserve|price:?|costs?|por|a|desde) $/i
const END_AFTER = /^(?:$|[,.;)]| (?:and|with)\b)/i

const isAmountBetween = (before: string, after: string) =>
  SIGN_BEFORE.test(before) ||
  SIGN_AFTER.test(after) ||
  (PRICE_WORD_BEFORE.test(before) && END_AFTER.test(after))

/** The same request with its amounts in plain digits: "1299" for "1 299" and "1'299", "$2000" for "$2k". */
export const withPlainAmounts = (request: string): string =>
  request
    .replaceAll(/(?<![\d.,:])\d{1,3}(?:[ \u00a0\u2009\u202f'’]\d{3})+(?![\p{L}\d:%])/gu, (amount) =>
      amount.replaceAll(/\D/g, ''),
    )
    .replaceAll(SCALED, (amount, whole: string, part: string | undefined, ...more) => {
      const [scale, at, words] = more as [scale: string, at: number, words: string]
      if (!isAmountBetween(words.slice(0, at), words.slice(at + amount.length))) return amount
      return String(Math.round(Number(`${whole}.${part ?? 0}`) * (SCALES[scale.toLowerCase()] ?? 1)))
    })

/**
 * The pattern of an amount: "1,299.50" or "1.299,50". A part of another number or word doesn't
 * match: half a price would sell the product for it.
 */
export const AMOUNT = String.raw`(?<!\d[ .,'’]?)(?:\d{1,3}(?:[,.]\d{3})+(?!\d)|\d+)(?:[,.]\d{1,2}(?!\d))?(?![.,]?\d)(?!(?!usd|eur|gbp)[a-z])`

export const DOLLAR_AMOUNTS = new RegExp(String.raw`\$ ?(${AMOUNT})`, 'gi')

/** The first amount of a text; 0 when there is none. */
export function amountIn(words: string): number {
  const [, whole = '0', cents = '0'] =
    /^(.*?)(?:[,.](\d{1,2}))?$/.exec(new RegExp(AMOUNT).exec(words)?.[0] ?? '') ?? []
  return Number(`${whole.replaceAll(/[,.]/g, '') || 0}.${cents}`)
}

/** The first amount that is written with a dollar sign; 0 when there is none. */
export function parseDollarPrice(words: string): number {
  const [match] = withPlainAmounts(words).matchAll(DOLLAR_AMOUNTS)
  return amountIn(match?.[1] ?? '')
}

const CLOCK = /\b(?:(\d{1,2}):)?(\d{1,2}):(\d{2})\b/
const LENGTHS =
  /(\d{1,9}(?:\.\d{1,9})?)[ -]?(hours?|horas?|hrs?|h|minut[eo]s?|mins?|m|seconds?|segundos?|secs?|s)(?!\p{L})/gu

function secondsIn(unit = '') {
  if (unit.startsWith('h')) return 3600
  return unit.startsWith('m') ? 60 : 1
}

/** The seconds of all lengths that a text names with their unit; 0 when it names none. */
export function parseNamedLengths(request: string): number {
  const written = withLengthsInDigits(request.toLowerCase()).replaceAll(/\b(\d{1,2}h ?\d\d)\b/g, '$1m')
  const lengths = [...written.matchAll(LENGTHS)]
  return Math.round(lengths.reduce((sum, [, count, unit]) => sum + Number(count) * secondsIn(unit), 0))
}

/** The seconds that a request asks for: a clock, else lengths with units, else a bare number as minutes. */
export function parseWendroDuration(request: string): number {
  const [clock, hours = 0, minutes, seconds] = CLOCK.exec(request) ?? []
  if (clock) return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
  return parseNamedLengths(request) || Number(/\d{1,9}/.exec(request)?.[0] ?? 0) * 60
}
