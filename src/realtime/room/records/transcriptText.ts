const CONTROL = String.raw`\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFD`
const CONTROL_RUNS = new RegExp(`[${CONTROL}]+`, 'g')
const NOISE = new RegExp(`[${CONTROL}]`, 'g')

const EDGES = /^[^\p{L}\p{N}]+|(?<=[\p{L}\p{N}])[^\p{L}\p{N}]+$/gu

/** Recognizers leave marks such as "en-US" between the words. */
function isLanguageTag(token: string): boolean {
  const word = token.replaceAll(EDGES, '')
  return /^[a-z]{2}-[A-Z]{2}$/.test(word) || word.toLowerCase() === 'transcribez'
}

/** Spoken text without what the recognizer left in it; empty when nothing but noise came. */
export function cleanTranscriptText(text: unknown): string {
  const trimmed = typeof text === 'string' ? text.trim() : ''
  const noise = trimmed.match(NOISE)?.length ?? 0
  const tokens = trimmed.replaceAll(CONTROL_RUNS, ' ').split(/\s+/).filter(Boolean)
  const words = tokens.filter((token) => !isLanguageTag(token))
  if (noise === 0 && words.length === tokens.length) return trimmed

  const cleaned = words.join(' ')
  const isNoise = noise >= 3 && noise >= trimmed.length / 10 && !/\p{L}{2}/u.test(cleaned)
  return isNoise ? '' : cleaned
}
