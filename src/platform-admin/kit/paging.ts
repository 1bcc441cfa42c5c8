import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'

const SEARCH_DELAY_MS = 250

/** A page's place in its list. `offsetInList` is the last page's if the list became too short. */
export function pageOf({ offset, size, total }: { offset: number; size: number; total: number }) {
  const count = Math.max(1, Math.ceil(total / size))
  return {
    first: offset + 1,
    last: Math.min(offset + size, total),
    number: Math.floor(offset / size) + 1,
    count,
    previousOffset: offset > 0 ? Math.max(0, offset - size) : null,
    nextOffset: offset + size < total ? offset + size : null,
    offsetInList: offset < total ? offset : (count - 1) * size,
  }
}

interface PagedListOptions<Answer> {
  /** The query's key without the offset. When it changes, the list is back on its first page. */
  key: readonly unknown[]
  size: number
  load: (page: { limit: number; offset: number }, signal: AbortSignal) => Promise<Answer>
  refetchInterval?: number | false
}

/** A list that the server pages. The rows of the page before stay, marked stale, until the new ones are there. */
export function usePagedList<Answer extends { total?: number }>(options: PagedListOptions<Answer>) {
  const { key, size, load, refetchInterval } = options
  const list = JSON.stringify([key, size])
  const [place, setPlace] = useState({ list, offset: 0 })
  if (place.list !== list) setPlace({ list, offset: 0 })
  const offset = place.list === list ? place.offset : 0
  const query = useQuery({
    queryKey: [...key, { size, offset }],
    queryFn: ({ signal }) => load({ limit: size, offset }, signal),
    placeholderData: keepPreviousData,
    refetchInterval,
    refetchOnWindowFocus: true,
  })
  const total = query.data?.total ?? 0
  const page = pageOf({ offset, size, total })
  const isCounted = query.isSuccess && !query.isFetching && query.data.total !== undefined
  if (isCounted && page.offsetInList !== offset) setPlace({ list, offset: page.offsetInList })
  return {
    query,
    total,
    page,
    isStale: query.isPlaceholderData,
    turnTo: (to: number) => setPlace({ list, offset: to }),
  }
}

export type PagedList = ReturnType<typeof usePagedList<{ total?: number }>>

/** What was typed, trimmed, once the typing has paused. */
export function useSettledSearch(typed: string): string {
  const [search, setSearch] = useState(typed.trim())
  useEffect(() => {
    const timer = setTimeout(() => setSearch(typed.trim()), SEARCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [typed])
  return search
}
