import { type QueryKey, useInfiniteQuery, useQueryClient } from '@tanstack/react-query'
import { statusOf } from '@/lib/api/ApiError'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { contractErrorCode } from '../core/client/errors'

const TRANSPORT_CODES = ['', 'request_timeout', 'network_error', 'request_unconfirmed']

const isTransportTrouble = (error: unknown) =>
  TRANSPORT_CODES.includes(contractErrorCode(error)) || statusOf(error) === 429

/** A list that a dialog reads page by page. If the connection fails, the pages read so far stay. */
export function usePagedRead<Cursor, Page extends { nextCursor: Cursor | null }>(
  queryKey: QueryKey,
  readPage: (cursor: Cursor | undefined, signal: AbortSignal) => Promise<Page>,
) {
  const cache = useQueryClient()
  const { data, error, isFetching, hasNextPage, fetchNextPage } = useInfiniteQuery({
    ...ASKED_ONCE,
    queryKey,
    queryFn: ({ pageParam, signal }) => readPage(pageParam as Cursor | undefined, signal),
    initialPageParam: undefined as Cursor | undefined,
    getNextPageParam: ({ nextCursor }: Page) => nextCursor,
  })
  const pages = !data || (error && !isTransportTrouble(error)) ? [] : data.pages
  const reload = () => void cache.resetQueries({ queryKey })
  return {
    pages,
    isLoading: isFetching,
    /** The code of the last failure. */
    errorCode: error && !isFetching ? contractErrorCode(error) || 'failed' : null,
    hasMore: pages.length > 0 && hasNextPage,
    /** The next page, or the first while there is none. */
    loadMore: () => isFetching || (pages.length > 0 ? void fetchNextPage() : reload()),
    reload,
  }
}
