import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, CalendarX } from 'lucide-react'
import { useEffect } from 'react'
import { Link, useSearchParams } from 'react-router'
import { firstText, recordOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Skeleton } from '@/components/ui/Skeleton'
import { describeClosed } from '@/dashboard/schedule/actions/scheduleRules'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { NewEventForm } from './NewEventForm'

/** An event, and why another date can't reopen it. */
async function loadEvent(id: string) {
  const { Event, ScheduledMeeting } = apiClient.entities
  const [event] = await Event.filter({ id })
  if (!event) return null
  // Without its session, the form only lacks a hint.
  const session = await ScheduledMeeting.get(firstText(event, 'linked_meeting_id')).catch(() => null)
  return { event, closed: session ? describeClosed(session) : '' }
}

/** The form waits for the stored event: saving without it would create a second one. */
function StoredEvent({ id }: { id: string }) {
  const t = useTranslation()
  const { data, isPending, isError, refetch } = useQuery({
    queryKey: ['event-to-edit', id],
    queryFn: () => loadEvent(id),
    gcTime: 0,
    // The form tells by it what was edited: a later answer would make a colleague's change look undone.
    staleTime: 'static',
  })
  if (data) return <NewEventForm key={data.event.id} {...data} />
  if (isPending) return <Skeleton className="h-160 rounded-2xl" />
  return (
    <EmptyState
      icon={CalendarX}
      className="rounded-2xl border bg-card"
      title={isError ? t('We could not load this event yet') : t('This event does not exist.')}
    >
      {isError ? (
        <Button onClick={() => void refetch()}>{t('Try again')}</Button>
      ) : (
        <Button asChild>
          <Link to={createPageUrl('NewEvent')}>{t('New Event')}</Link>
        </Button>
      )}
    </EmptyState>
  )
}

/** Schedules an event, or edits the one that the address names with `edit`. */
export default function NewEventPage() {
  const t = useTranslation()
  const editedId = useSearchParams()[0].get('edit')
  const isAdmin = recordOf(useAuth().user).role === 'admin'
  useEffect(() => {
    if (isAdmin) window.location.replace(`${createPageUrl('Dashboard')}?tab=rooms`)
  }, [isAdmin])
  if (isAdmin) return null
  return (
    <main className="mx-auto flex max-w-180 flex-col gap-5 px-2 py-6 sm:py-10">
      <header className="flex items-center gap-2">
        <Button asChild variant="ghost" className="-ml-2 px-2 text-muted-foreground">
          <Link to={createPageUrl('UserEvents')}>
            <ArrowLeft aria-hidden />
            {t('My Events')}
          </Link>
        </Button>
        <span aria-hidden className="text-muted-foreground">
          /
        </span>
        <h1 className="ml-1 text-xl font-semibold tracking-tight">
          {editedId ? t('Edit Event') : t('New Event')}
        </h1>
      </header>
      {editedId ? <StoredEvent id={editedId} /> : <NewEventForm event={null} />}
    </main>
  )
}
