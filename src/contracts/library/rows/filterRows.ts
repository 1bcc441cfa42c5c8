import { matchesSearch } from '@/lib/matchesSearch'
import type { LibraryRecord, LibraryStatus, ListedRow } from './libraryRows'

export type StatusFilter = LibraryStatus | 'all'

const matches = ({ title, recipients }: LibraryRecord, search: string) =>
  matchesSearch(search, title, ...recipients.flatMap(({ name, email }) => [name, email]))

/**
 * The rows that match the search and the filter. A group keeps only its matching copies, and is
 * left out when there are none.
 */
export function filterRows(rows: readonly ListedRow[], search: string, filter: StatusFilter): ListedRow[] {
  const passes = (row: LibraryRecord) => filter === 'all' || row.status === filter
  return rows.flatMap((row): ListedRow[] => {
    if (row.kind !== 'group') return passes(row) && matches(row, search) ? [row] : []
    const nested = row.nested.filter(
      (copy) => passes(copy) && (matches(row, search) || matches(copy, search)),
    )
    return nested.length > 0 ? [{ ...row, nested }] : []
  })
}

/** How many top-level rows a filter shows: a group counts once for each status among its copies. */
export const countRows = (rows: readonly ListedRow[], filter: StatusFilter): number =>
  filter === 'all'
    ? rows.length
    : rows.filter((row) =>
        (row.kind === 'group' ? row.nested : [row]).some(({ status }) => status === filter),
      ).length
