const PLACEHOLDER_NAME = /^participant\s+\d+$/i

/** A name as it may be shown: one line without invisible characters, cut between characters, never inside one. */
export function cleanDisplayName(name: unknown, max = 60): string {
  const line = (typeof name === 'string' ? name : '')
    .normalize('NFKC')
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/[\p{Cc}\p{Cf}]/gu, '')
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
