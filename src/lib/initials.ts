const firstLetter = (word: string) => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? ''

/** What a name's first two words begin with: "AD" for Ada de la Cruz. The fallback is for a name without letters. */
export function initialsOf(name: string | null | undefined, fallback = '?'): string {
  const letters = (name ?? '').split(/\s+/).map(firstLetter).filter(Boolean)
  return letters.slice(0, 2).join('').toUpperCase() || fallback
}
