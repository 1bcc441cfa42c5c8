import { plainLetters } from '@protocol/plainLetters'

/** Whether any of the texts holds what was typed into a search field, in any letter case, with or without accents. */
export function matchesSearch(search: string, ...texts: (string | null | undefined)[]): boolean {
  const wanted = plainLetters(search.trim())
  return texts.some((words) => plainLetters(words ?? '').includes(wanted))
}
