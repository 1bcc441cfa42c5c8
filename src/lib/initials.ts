const firstLetter = (word = '') => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? ''

/** The first letters of a name's first and last word: "AC" for Ada de la Cruz, "?" for a name without letters. */
export function initialsOf(name: string | null | undefined): string {
  const words = (name ?? '').split(/\s+/).filter((word) => firstLetter(word))
  const letters = firstLetter(words[0]) + (words.length > 1 ? firstLetter(words.at(-1)) : '')
  return letters.toUpperCase() || '?'
}

/** What a name's first two words begin with: "AD" for Ada de la Cruz, nothing for an empty name. */
export const firstTwoInitials = (name: string): string =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map(([first]) => first)
    .join('')
    .toUpperCase()
