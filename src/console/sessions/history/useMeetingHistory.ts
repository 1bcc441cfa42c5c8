/*
 * Keeps the filter and the place in the history, and fetches the page that they select. Both are
 * part of the query key, so a change to either asks for another page. An answer names only the
 * cursor that follows it, so the way back is kept as a list of cursors.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { fetchHistoryPage, HISTORY_KEY, type HistoryFilter } from './historyRequests'

const TYPING_PAUSE_MS = 250
const REFRESH_MS = 30_000
const UNFILTERED: HistoryFilter = { search: '', dateFilter: 'all', contentFilter: 'all' }

/** The shown page of the history, and what chooses it. `cursors` holds one entry for each page up to that. */
export function useMeetingHistory() {
  const [typed, setTyped] = useState('')
  const [{ filter, cursors }, setPlace] = useState({ filter: UNFILTERED, cursors: [''] })
  // Each key restarts the pause, and only the text it ends with is applied. An unchanged search
  // returns the same state, so a trailing space does not throw the reader back to page 1.
  useEffect(() => {
    const search = typed.trim()
    const apply = () =>
      setPlace((now) =>
        now.filter.search === search ? now : { filter: { ...now.filter, search }, cursors: [''] },
      )
    const timer = setTimeout(apply, TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [typed])

  const cursor = cursors.at(-1) ?? ''
  const query = useQuery({
    queryKey: [...HISTORY_KEY, filter.search, filter.dateFilter, filter.contentFilter, cursor],
    queryFn: ({ signal }) => fetchHistoryPage(filter, cursor, signal),
    staleTime: 0,
    refetchInterval: REFRESH_MS,
  })
  const nextCursor = query.data?.nextCursor
  return {
    query,
    typed,
    setTyped,
    filter,
    isFiltered: filter.search !== '' || filter.dateFilter !== 'all' || filter.contentFilter !== 'all',
    // The old cursors came from answers to the old filter, so they are dropped.
    narrow: (changes: Partial<HistoryFilter>) =>
      setPlace({ filter: { ...filter, ...changes }, cursors: [''] }),
    page: cursors.length,
    turnBack: cursors.length > 1 ? () => setPlace({ filter, cursors: cursors.slice(0, -1) }) : undefined,
    turnOn: nextCursor ? () => setPlace({ filter, cursors: [...cursors, nextCursor] }) : undefined,
  }
}

export type HistoryState = ReturnType<typeof useMeetingHistory>
