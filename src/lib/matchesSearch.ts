/** Whether any of the texts holds what was typed into a search field, in any letter case. */
export function matchesSearch(search: string, ...texts: (string | null | undefined)[]): boolean {
  const wanted = search.trim().toLowerCase()
  return texts.some((words) => (words ?? '').toLowerCase().includes(wanted))
}
