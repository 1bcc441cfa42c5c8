/*
 * Lays out a workspace's past meetings with totals, filters, a pager and the details of the one
 * that was opened. One history object carries the query and is shared by the totals, filters,
 * placeholder and pager. Pressing a card asks a second hook to open that meeting; the card shows
 * that it is loading, and once the session is there, the detail panel appears above the cards.
 * Failures to load the list, the session or the panel's code each have their own message.
 */
import { History, NotebookPen, SearchX } from 'lucide-react'
import { type ReactNode, Suspense, useRef, useState } from 'react'
import { Link } from 'react-router'
import { idText, textOf } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { createPageUrl } from '@/lib/links/pageUrl'
import { cn } from '@/lib/look/classNames'
import { LazyPanelBoundary } from '../LazyPanelBoundary'
import {
  HistoryFilters,
  type HistoryLayout,
  HistoryPager,
  HistoryTotals,
  LayoutToggle,
} from './historyControls'
import { MeetingHistoryCard } from './MeetingHistoryCard'
import { type HistoryState, useMeetingHistory } from './useMeetingHistory'
import { useOpenedMeeting } from './useOpenedMeeting'

/**
 * Loaded on demand: its code is not fetched for somebody who only looks through the list.
 */
const MeetingDetail = lazyPage(() => import('../detail/MeetingDetail'))

/** The card that was pressed may lie far below the message. */
const bringIntoView = (message: HTMLElement | null) => message?.scrollIntoView({ block: 'nearest' })

/** In place of the cards: they are loading, or there are none. A failure has its own message. */
function NoMeetings({ history: { query, isFiltered } }: { history: HistoryState }) {
  const t = useTranslation()
  // Checked first, since the failure message with its retry button stands above and "no meetings"
  // beside it would be untrue.
  if (query.isError) return null
  // Four grey rows stand in for the cards during the first load, with a text for screen readers.
  if (query.isPending) {
    return (
      <div role="status" className="flex flex-col gap-2">
        <span className="sr-only">{t('Loading meeting history...')}</span>
        {[0, 1, 2, 3].map((row) => (
          <Skeleton key={row} className="h-20 rounded-xl" />
        ))}
      </div>
    )
  }
  // Reached only after a successful answer without meetings. Filters decide the wording, because
  // an empty result may then just mean that they are too narrow.
  return (
    <EmptyState
      className="rounded-xl border border-dashed"
      icon={isFiltered ? SearchX : History}
      title={isFiltered ? t('No matching meetings') : t('No meeting history yet')}
      message={
        isFiltered
          ? t('Try adjusting your filters or check back after your next session.')
          : t('Check back after your next session.')
      }
    />
  )
}

export interface MeetingHistoryProps {
  heading?: ReactNode
  /** Adds the total and the filter of a clinic's hand-offs. */
  clinicHandoffs?: boolean
}

/** The meetings that a workspace has held, a page at a time. */
export function MeetingHistory({ heading, clinicHandoffs = false }: MeetingHistoryProps) {
  const t = useTranslation()
  const history = useMeetingHistory()
  // The opened session's id is the key of the panel's boundary. Opening another meeting after a
  // failed one therefore mounts a new boundary, which does not keep the old error.
  const opened = useOpenedMeeting()
  const [layout, setLayout] = useState<HistoryLayout>('list')
  // Marks the top of the section. Turning a page scrolls here, as the pager sits below the cards
  // and the new page would otherwise start out of sight.
  const top = useRef<HTMLDivElement>(null)
  const { data, isError, isFetching, refetch } = history.query
  // Empty both before the first answer and for a page without meetings; `NoMeetings` tells the two
  // apart. If a later request fails while older data is still held, its cards stay under the
  // failure message.
  const sessions = data?.sessions ?? []
  // Cards are keyed by their record id. Without one, room, start and place in the page are joined,
  // the place keeping two otherwise equal entries apart. `Suspense` has no fallback because the
  // pressed card already shows a spinner while its session loads, so the panel's space stays empty
  // until its code arrives.
  return (
    <section className="flex flex-col gap-4">
      <div ref={top} className="flex scroll-m-6 items-end justify-between gap-4">
        {heading}
        <div className="ml-auto flex shrink-0 items-center gap-2">
          <Button asChild variant="outline" size="sm">
            <Link to={createPageUrl('MeetingNotes')}>
              <NotebookPen aria-hidden />
              {t('Meeting Notes')}
            </Link>
          </Button>
          <LayoutToggle layout={layout} onChoose={setLayout} />
        </div>
      </div>
      <HistoryTotals history={history} clinicHandoffs={clinicHandoffs} />
      <HistoryFilters history={history} clinicHandoffs={clinicHandoffs} />
      {opened.error && <Alert ref={bringIntoView}>{opened.error}</Alert>}
      {isError && (
        <ReadFailure
          message={t('Failed to load meeting history.')}
          onRetry={refetch}
          isRetrying={isFetching}
        />
      )}
      {opened.session && (
        <LazyPanelBoundary
          key={idText(opened.session.sessionId)}
          renderError={() => (
            <Alert ref={bringIntoView} onDismiss={opened.close}>
              {t('Failed to load meeting details.')}
            </Alert>
          )}
        >
          <Suspense>
            <MeetingDetail session={opened.session} onClose={opened.close} />
          </Suspense>
        </LazyPanelBoundary>
      )}
      {sessions.length === 0 && <NoMeetings history={history} />}
      <ul className={cn('grid grid-cols-1 gap-2 empty:hidden', layout === 'grid' && 'xl:grid-cols-2')}>
        {sessions.map((session, index) => (
          <li
            key={idText(session._id) || [idText(session.roomId), textOf(session.startDate), index].join('-')}
          >
            <MeetingHistoryCard
              session={session}
              index={index}
              isOpening={opened.openingId === idText(session.sessionId)}
              onClick={() => opened.open(session)}
            />
          </li>
        ))}
      </ul>
      <HistoryPager history={history} onTurned={() => bringIntoView(top.current)} />
    </section>
  )
}
