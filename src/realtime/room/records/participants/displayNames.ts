/** In any of the page's languages. */
const PLACEHOLDER_NAME = /^participante?\s+\d+$/i

/**
 * Also letters that show nothing: with them somebody has no name, or that of another. And halves of
 * letters (Cs), which no link can hold.
 */
const INVISIBLE = /[\p{Cc}\p{Cf}\p{Cs}\p{Default_Ignorable_Code_Point}\u2800]/gu

/** A name as it may be shown: one line without invisible characters, cut between characters, never inside one. */
export function cleanDisplayName(name: unknown, max = 60): string {
  const line = (typeof name === 'string' ? name : '')
    .normalize('NFKC')
    .replaceAll(/\s+/g, ' ')
    .replaceAll(INVISIBLE, '')
    .replaceAll(/ +/g, ' ')
    .trim()
  return Array.from(line).slice(0, max).join('').trim()
}

/** Whether the room made the name up ("Participant 7"), or there is none. */
export function isPlaceholderParticipantName(name: unknown): boolean {
  const text = typeof name === 'string' ? name.trim() : ''
  return text === '' || PLACEHOLDER_NAME.test(text)
}

export function displayNameOrFallback(name: unknown, fallback = ''): string {
  return isPlaceholderParticipantName(name) ? fallback : String(name)
}
