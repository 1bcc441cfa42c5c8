import { useEffect, useEffectEvent, useState } from 'react'
import { statusOf } from '@/lib/api/ApiError'
import { createStillWanted } from '@/lib/async/stillWanted'
import { contractErrorCode } from '../core/client/errors'

const TRANSPORT_CODES = ['', 'request_timeout', 'network_error', 'request_unconfirmed']

const isTransportTrouble = (error: unknown) =>
  TRANSPORT_CODES.includes(contractErrorCode(error)) || statusOf(error) === 429

interface PagedRead<Page> {
  pages: readonly Page[]
  isLoading: boolean
  /** The code of the last failure. */
  errorCode: string | null
}

/** A list that a dialog reads page by page. If the connection fails, the pages read so far stay. */
export function usePagedRead<Cursor, Page extends { nextCursor: Cursor | null }>(
  readPage: (cursor: Cursor | undefined, signal: AbortSignal) => Promise<Page>,
) {
  const [reads] = useState(createStillWanted)
  const [state, setState] = useState<PagedRead<Page>>({ pages: [], isLoading: true, errorCode: null })

  async function readAfter(pages: readonly Page[]) {
    const signal = reads.begin()
    const outcome = await readPage(pages.at(-1)?.nextCursor ?? undefined, signal).then(
      (page) => ({ pages: [...pages, page], errorCode: null }),
      (error: unknown) => ({
        pages: isTransportTrouble(error) ? pages : [],
        errorCode: contractErrorCode(error) || 'failed',
      }),
    )
    if (!signal.aborted) setState({ ...outcome, isLoading: false })
  }

  function load(pages: readonly Page[]) {
    setState({ pages, isLoading: true, errorCode: null })
    void readAfter(pages)
  }

  const readFirst = useEffectEvent(() => void readAfter([]))
  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- it sets state only after its answer
    readFirst()
    return reads.end
  }, [reads])

  return {
    ...state,
    hasMore: (state.pages.at(-1)?.nextCursor ?? null) !== null,
    /** The next page, or the first while there is none. */
    loadMore: () => state.isLoading || load(state.pages),
    reload: () => load([]),
  }
}

/** One answer that a dialog asks for when it opens. */
export function useDialogRead<Answer>(ask: (signal: AbortSignal) => Promise<Answer>) {
  const { pages, isLoading, errorCode, reload } = usePagedRead(async (_cursor, signal) => ({
    answer: await ask(signal),
    nextCursor: null,
  }))
  return { answer: pages[0]?.answer, isLoading, errorCode, reload }
}
