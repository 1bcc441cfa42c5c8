import type { ReactNode } from 'react'
import { AdminEmptyState } from '../../kit/states'

interface EntryListProps<Entry> {
  entries: readonly Entry[]
  emptyLabel: string
  show: (entry: Entry) => ReactNode
  /** Stands at the end of an entry's line. */
  showEnd?: (entry: Entry) => ReactNode
}

/** The entries of one panel of the user detail; a long list scrolls inside the panel. */
export function EntryList<Entry extends { id: string }>({
  entries,
  emptyLabel,
  show,
  showEnd,
}: EntryListProps<Entry>) {
  if (entries.length === 0) return <AdminEmptyState compact label={emptyLabel} />
  return (
    <ul className="max-h-80 divide-y overflow-y-auto rounded-lg border text-sm">
      {entries.map((entry) => (
        <li key={entry.id} className="flex items-start gap-3 p-3">
          <div className="flex min-w-0 flex-1 flex-col gap-1 wrap-anywhere">{show(entry)}</div>
          {showEnd?.(entry)}
        </li>
      ))}
    </ul>
  )
}

/** A second fact of an entry. */
export const EntryFact = ({ children }: { children: ReactNode }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
)
