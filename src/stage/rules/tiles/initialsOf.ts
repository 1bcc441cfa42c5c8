const firstLetter = (word = '') => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? ''

/** The first letters of a name's first and last word, in upper case; "?" for a name without letters. */
export function initialsOf(name: string | null | undefined): string {
  const words = (name ?? '').split(/\s+/).filter((word) => firstLetter(word))
  const letters = firstLetter(words[0]) + (words.length > 1 ? firstLetter(words.at(-1)) : '')
  return letters.toUpperCase() || '?'
}
