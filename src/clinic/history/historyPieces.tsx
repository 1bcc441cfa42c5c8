/*
 * Holds the query for handoff history and the small components that display its result. The hook
 * picks the doctor's or the agency's API, loads pages by cursor and flattens them into one list of
 * requests. Its return value is handed whole to the buttons and the loading message, so they all
 * agree on whether a fetch is running or access is refused. The remaining components only draw
 * what they are given: an outcome badge, a row of facts and a timeline.
 */
import { keepPreviousData, useInfiniteQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import type { HandoffHistoryPage, HandoffHistoryRequest } from '@protocol/clinic'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { statusOf } from '@/lib/api/ApiError'
import type { HandoffFilters } from '@/lib/api/resources/handoffHistoryPath'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { exportHandoffHistoryCsv, fetchHandoffHistory } from '../handoffApi'
import { type EventLine, OUTCOME_LOOKS, statusLabelOf } from './handoffWords'

/** Whom the history is read from. An agency has an API of its own, which a clinic's pages never load. */
export async function loadHistoryApi(agency: boolean) {
  // Both branches return the same pair of functions, so callers needn't know which API they use.
  // The import runs only for an agency, and the module loader keeps the result for later calls.
  if (!agency) return { getPage: fetchHandoffHistory, exportCsv: exportHandoffHistoryCsv }
  const { agencyApi } = await import('@/lib/api/resources/agencyApi')
  return {
    getPage: agencyApi.getHandoffHistory<HandoffHistoryPage>,
    exportCsv: agencyApi.exportHandoffHistory,
  }
}

interface HistoryQuery {
  agency: boolean
  filters: HandoffFilters
  /**
   * How long an answer counts as fresh, in milliseconds. At 0 each new mount or return to the
   * window loads again.
   */
  staleTime?: number
  refetchInterval?: number | false
}

/** The requests that fit, a page at a time. While other filters load, the last answer stays. */
export function useHandoffHistory({ agency, filters, staleTime = 0, refetchInterval = false }: HistoryQuery) {
  // The key separates agency from doctor, one signed-in user from another, and each set of
  // filters, so their cached pages never mix. With `retry` off, a failure shows at once and the
  // reader decides whether to refresh.
  const query = useInfiniteQuery({
    queryKey: ['handoff-history', agency ? 'agency' : 'doctor', getTokenUserId(), filters],
    // The cursor is '' for the first page and the previous page's `nextCursor` after that.
    queryFn: async ({ pageParam }) => (await loadHistoryApi(agency)).getPage(pageParam, filters),
    initialPageParam: '',
    // Without a `nextCursor` there is no further page, which hides the "load older" button.
    getNextPageParam: ({ nextCursor }) => nextCursor,
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: true,
    retry: false,
    staleTime,
    refetchInterval,
  })
  // A refused refetch leaves earlier pages in the query's data. They are dropped here, so a reader
  // who has lost access no longer sees them. Other errors keep the loaded rows on screen next to
  // the message.
  const isForbidden = statusOf(query.error) === 403
  const pages = isForbidden ? [] : (query.data?.pages ?? [])
  return { query, isForbidden, firstPage: pages[0], requests: pages.flatMap(({ requests }) => requests) }
}

/**
 * Derived from the hook, so the components below follow any change to what it returns.
 */
export type HandoffHistory = ReturnType<typeof useHandoffHistory>

/**
 * Refetching an infinite query loads all its pages again, not just the newest, so the list keeps
 * its length.
 */
export function RefreshHistoryButton({ history: { query } }: { history: HandoffHistory }) {
  const t = useTranslation()
  return (
    <Button
      variant="outline"
      aria-label={t('Refresh handoff history')}
      disabled={query.isFetching}
      onClick={() => void query.refetch()}
    >
      <RefreshCw aria-hidden className={cn(query.isFetching && 'motion-safe:animate-spin')} />
      {t('Refresh')}
    </Button>
  )
}

/** Says that the history is loading, or why it is not there. */
export function LoadState({
  history: { query, isForbidden },
  failure,
}: {
  history: HandoffHistory
  failure: string
}) {
  // The error is tested first. Pending means that there is no data at all: while the last answer
  // stands in for new filters, the query counts as successful and no spinner appears.
  const t = useTranslation()
  if (query.isError)
    return <Alert>{isForbidden ? t('You do not have access to this handoff history.') : failure}</Alert>
  if (!query.isPending) return null
  return (
    <p role="status" className="flex items-center justify-center gap-2 py-10 text-sm text-muted-foreground">
      <Spinner />
      {t('Loading handoff history...')}
    </p>
  )
}

/**
 * Disabled during any fetch, not just its own, so that a click can't interrupt a refresh in
 * progress. The label changes only while an older page is loading.
 */
export function LoadOlderButton({ history: { query, isForbidden } }: { history: HandoffHistory }) {
  const t = useTranslation()
  if (!query.hasNextPage || isForbidden) return null
  return (
    <Button
      variant="outline"
      className="self-center"
      disabled={query.isFetching}
      onClick={() => void query.fetchNextPage()}
    >
      {query.isFetchingNextPage ? t('Loading...') : t('Load older requests')}
    </Button>
  )
}

export function Outcome({
  request: { outcome, status, replacementExpired },
}: {
  request: HandoffHistoryRequest
}) {
  const t = useTranslation()
  // The outcome decides the badge if there is one. Otherwise the badge is outlined and shows the
  // status: `waiting` without an outcome reads "Claimed".
  const look = outcome && OUTCOME_LOOKS[outcome]
  return (
    <span className="inline-flex flex-col items-start gap-0.5">
      <Badge variant={look?.variant ?? 'outline'}>{t(look?.label ?? statusLabelOf(status))}</Badge>
      {replacementExpired && (
        <span className="text-xs text-muted-foreground">{t('Replacement request')}</span>
      )}
    </span>
  )
}

/**
 * The label doubles as the React key, so labels must differ within one list. An empty value is
 * shown as a dash.
 */
export function Facts({ facts }: { facts: readonly (readonly [label: string, value: string])[] }) {
  return (
    <dl className="grid grid-cols-2 gap-3 text-sm sm:auto-cols-fr sm:grid-flow-col sm:grid-cols-none">
      {facts.map(([label, value]) => (
        <div key={label} className="min-w-0">
          <dt className="text-xs text-muted-foreground">{label}</dt>
          <dd className="font-medium wrap-anywhere">{value || '—'}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * Keeps the order it is given. The index can serve as the key because the lines are plain text
 * without state of their own, and two events may have the same label and time.
 */
export function HistoryTimeline({ lines }: { lines: readonly EventLine[] }) {
  return (
    <ol className="ml-1 flex flex-col gap-3 border-l pl-4 text-sm">
      {lines.map(({ label, detail, time }, index) => (
        <li key={index} className="relative flex flex-wrap justify-between gap-x-4">
          <span aria-hidden className="absolute top-1.5 -left-[1.3rem] size-2 rounded-full bg-primary" />
          <span className="min-w-0">
            {label}
            <span className="block text-xs text-muted-foreground wrap-anywhere">{detail}</span>
          </span>
          <span className="text-xs/5 text-muted-foreground tabular-nums">{time}</span>
        </li>
      ))}
    </ol>
  )
}
