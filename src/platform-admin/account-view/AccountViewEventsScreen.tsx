/*
 * Merges a visited customer's sessions and events into one list of read-only cards, with a text
 * search and a type filter. Events are first reshaped into sessions, then both kinds go through
 * the same session helpers, so that sorting, filtering and the cards deal with a single shape. The
 * list is built afresh from the props on each render; only the typed text and the chosen type are
 * kept as state.
 */
import { CalendarDays, Plus } from 'lucide-react'
import { useState } from 'react'
import { type AnyRecord, idText } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import { ScheduledEventCard } from '@/dashboard/sessions/card/ScheduledEventCard'
import {
  scheduledSessionStart,
  scheduledSessionStatus,
  scheduledSessionTitle,
  scheduledSessionType,
} from '@/dashboard/sessions/sessionRecord'
import { text, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { type AdminOption, AdminSelect } from '../kit/controls'
import { AdminEmptyState } from '../kit/states'

/**
 * The first value is no session type: the filter treats 'all' as a pass for every row. The other
 * values are compared with what scheduledSessionType returns. The labels are translated at render,
 * where the language is known.
 */
const SESSION_TYPES: readonly AdminOption[] = [
  ['all', text('All types')],
  ['meeting', text('Meetings')],
  ['webinar', text('Webinars')],
  ['live_stream', text('Live streams')],
]

interface EventsScreenProps {
  sessions: readonly AnyRecord[]
  events: readonly AnyRecord[]
}

/**
 * Gives an event the field names that the session helpers read. The prefix keeps ids apart in the
 * merged list, where they serve as React keys: event 7 becomes 'event-7' and cannot collide with
 * session 7. Because of ||, an empty title falls back to the name just as a missing one does.
 */
const asSession = (event: AnyRecord): AnyRecord => ({
  ...event,
  id: `event-${idText(event.id)}`,
  title: event.title || event.name,
  session_type: event.type,
  scheduled_start: event.scheduledAt || event.date_time_start,
})

/**
 * A session without a start counts as time 0, which is 1970, and so sorts behind any later date in
 * the descending order.
 */
const startOf = (session: AnyRecord) => scheduledSessionStart(session)?.getTime() ?? 0

/** Sessions and events as one list, newest first; those without a start come last. */
const listVisitedSessions = ({ sessions, events }: EventsScreenProps) =>
  [...sessions, ...events.map(asSession)]
    .map((session) => ({
      ...session,
      id: idText(session.id),
      title: scheduledSessionTitle(session),
      session_type: scheduledSessionType(session),
      status: scheduledSessionStatus(session),
    }))
    .toSorted((one, other) => startOf(other) - startOf(one))

/** A customer's sessions and events, on their own cards. */
export function AccountViewEventsScreen(props: EventsScreenProps) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  const [type, setType] = useState('all')
  // The filter sees the values that the helpers worked out, not the raw fields, so a row is
  // matched by the same title and type that its card is given.
  const shown = listVisitedSessions(props).filter(
    ({ session_type, title }) => (type === 'all' || session_type === type) && matchesSearch(typed, title),
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        icon={CalendarDays}
        title={t('Events & Webinars')}
        actions={
          <Button disabled>
            <Plus aria-hidden />
            {t('Schedule a session')}
          </Button>
        }
      />
      <div className="grid grid-cols-1 gap-2 sm:grid-cols-[minmax(0,1fr)_13rem]">
        <SearchField placeholder={t('Search sessions')} value={typed} onChange={setTyped} />
        <AdminSelect
          aria-label={t('Session type')}
          value={type}
          onChange={setType}
          options={SESSION_TYPES.map(([id, label]) => [id, t(label)])}
        />
      </div>
      {shown.map((session, index) => (
        <ScheduledEventCard key={session.id} session={session} index={index} readOnly supportView />
      ))}
      {shown.length === 0 && (
        <AdminEmptyState
          icon={CalendarDays}
          label={typed.trim() || type !== 'all' ? t('No matching sessions') : t('No sessions yet')}
        />
      )}
    </div>
  )
}
