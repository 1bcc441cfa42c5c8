/*
 * Shows the host's event pages and webinars together, in groups by state. Two queries supply them;
 * EventGroups waits for both, lets groupEventList sort them by the current time, and draws one
 * EventGroup for each group that has entries. The page itself holds only the entry whose attendees
 * are being looked at: the card actions receive its setter, and the dialog clears it on closing.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, CalendarDays, Gift, Plus } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { Pager, usePage } from '@/components/tables/listPages'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { PageHeader } from '@/components/ui/PageHeader'
import { Skeleton } from '@/components/ui/Skeleton'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { apiClient } from '@/lib/api/apiClient'
import { text, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { AttendeeDashboardDialog } from '../attendees/AttendeeDashboardDialog'
import { type EventListEntry, groupEventList } from './eventList'
import { EventListCard, WebinarListCard } from './listCards'
import { type EventListActions, useEventListActions } from './useEventListActions'

/**
 * On only for "true", in upper or lower case. An unset variable counts as off.
 */
const HAS_AFFILIATE_PROGRAM = BUILD_ENV.AFFILIATE_PROGRAM_ENABLED?.toLowerCase() === 'true'

/**
 * The order here is the order on the page, and each key names a list in the result of
 * groupEventList. The labels are translated at render, because t comes from a hook and doesn't
 * exist at this level.
 */
const GROUPS = [
  ['live', text('Live now')],
  ['upcoming', text('Upcoming{#events}')],
  ['drafts', text('Drafts')],
  ['past', text('Past and cancelled')],
] as const

/** The host's event pages and webinars. */
export default function UserEventsPage() {
  const t = useTranslation()
  // Null keeps the dialog without an event.
  const [attended, setAttended] = useState<EventListEntry | null>(null)
  const actions = useEventListActions(setAttended)
  const buttons = (
    <>
      {HAS_AFFILIATE_PROGRAM && (
        <Button asChild variant="outline">
          <Link to={`${createPageUrl('Dashboard')}?tab=affiliate`}>
            <Gift aria-hidden />
            {t('Referrals & Rewards')}
          </Link>
        </Button>
      )}
      <Button asChild>
        <Link to={createPageUrl('NewEvent')}>
          <Plus aria-hidden />
          {t('New Event')}
        </Link>
      </Button>
    </>
  )
  return (
    <main className="mx-auto grid max-w-260 grid-cols-1 gap-6 px-2 py-6 sm:py-10 md:px-6">
      <Button
        asChild
        variant="ghost"
        className="relative z-1 -mb-3 -ml-2 justify-self-start px-2 text-muted-foreground"
      >
        <Link to={createPageUrl('Dashboard')}>
          <ArrowLeft aria-hidden />
          {t('Dashboard')}
        </Link>
      </Button>
      <PageHeader
        icon={CalendarDays}
        title={t('My Events')}
        subtitle={t('Your event pages and webinars, and who is coming.')}
        actions={buttons}
      />
      <EventGroups actions={actions} />
      <AttendeeDashboardDialog event={attended?.raw ?? null} onClose={() => setAttended(null)} />
    </main>
  )
}

interface EventGroupProps {
  /**
   * Already translated by EventGroups.
   */
  heading: string
  entries: readonly EventListEntry[]
  actions: EventListActions
}

/**
 * A component of its own because usePage is a hook and can't be called in a loop over the groups.
 * This way each group also has its own page position.
 */
function EventGroup({ heading, entries, actions }: EventGroupProps) {
  const { rows, ...pager } = usePage(entries, '')
  return (
    <section className="grid grid-cols-1 gap-3">
      <h3 className="text-sm font-medium text-muted-foreground">{heading}</h3>
      <ul className="grid grid-cols-1 gap-3">
        {rows.map((entry) => {
          // Both cards take the same props, so the source of an entry decides only which one draws
          // it.
          const EntryCard = entry.source === 'event' ? EventListCard : WebinarListCard
          return <EntryCard key={entry.id} entry={entry} actions={actions} />
        })}
      </ul>
      <Pager {...pager} />
    </section>
  )
}

function EventGroups({ actions }: { actions: EventListActions }) {
  const t = useTranslation()
  // The time is an input of the grouping below. When it changes, an entry can move to another
  // group without a new request.
  const now = useMinuteBoundaryClock()
  const sessions = useHostScheduledSessions()
  const pages = useQuery({
    queryKey: ['events'],
    // Templates are dropped before the result is cached, so whoever reads this key from the cache
    // gets the list without them.
    queryFn: async () => (await apiClient.entities.Event.list()).filter((page) => !page.is_template),
    refetchOnMount: 'always',
  })
  // A query counts as failed only if it has nothing to show. When a later refetch fails, the old
  // list stays on screen. A paused query, as happens offline, counts too, since the skeletons
  // would otherwise stay until the connection is back.
  const failed = [pages, sessions].filter((query) => !query.data && (query.isError || query.isPaused))
  if (failed.length > 0) {
    // Trying again refetches only the queries that failed.
    return (
      <NoticePanel
        severity="error"
        title={t('Could not load your events')}
        message={t('Please try again in a moment.')}
      >
        <Button variant="outline" onClick={() => failed.forEach((query) => void query.refetch())}>
          {t('Try again')}
        </Button>
      </NoticePanel>
    )
  }
  // Has to come after the check for failures: a failed query has no data either and would look
  // like one that is still loading.
  if (!pages.data || !sessions.data)
    return [1, 2, 3].map((row) => <Skeleton key={row} className="h-27 rounded-xl" />)

  // Needs both lists at once. With only one of them, groups would appear half full and then jump.
  const groups = groupEventList(pages.data, sessions.data, now.getTime())
  // Filtering keeps the order of GROUPS. If only "past" and "live" have entries, "Live now" still
  // comes first.
  const filled = GROUPS.filter(([key]) => groups[key].length > 0)
  if (filled.length === 0) {
    // Reached only with both lists loaded, so a slow or failed request is never reported as having
    // no events.
    return (
      <EmptyState
        icon={CalendarDays}
        title={t('No events yet')}
        message={t('Plan an event, and it gets a page where people register.')}
        className="rounded-xl border border-dashed"
      />
    )
  }
  return filled.map(([key, heading]) => (
    <EventGroup key={key} heading={t(heading)} entries={groups[key]} actions={actions} />
  ))
}
