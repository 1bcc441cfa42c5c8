/*
 * Shows the co-host totals of the host's rooms and opens the co-host tools of one chosen room. The
 * room list comes from one query and feeds both the picker and the totals, while a second query
 * brings the summary figures. The only state is the id of the chosen room, which is looked up in
 * the current list on each render. Once a room is found, the management card and the link list get
 * its id and read their own data.
 */
import { useQuery } from '@tanstack/react-query'
import { DoorOpen, MailPlus, MousePointerClick, Target, Users } from 'lucide-react'
import { Fragment, useState } from 'react'
import { Link } from 'react-router'
import { numberOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { AnalyticsStatCard } from '@/dashboard/webinars/analytics/figures'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { SettingsCard } from '../../settings/SettingsCard'
import { COHOST_QUERIES, type CohostRoom } from './cohostApi'
import { CohostAttributionLinks } from './CohostAttributionLinks'
import { CohostManagementCard } from './CohostManagementCard'

/**
 * Gives an empty text for a room with neither co-hosts nor invites, so the picker shows the bare
 * name. With 0 co-hosts and 2 pending it gives "No co-hosts • 2 pending", with 3 and 0 just "3
 * co-hosts".
 */
function describeCoHosts(t: Translate, { coHosts, pending }: CohostRoom): string {
  if (coHosts + pending === 0) return ''
  // The count serves as the index: 0 and 1 find their own wording, and from 2 on the lookup is
  // undefined and falls through to the counted text.
  const people = [t('No co-hosts'), t('1 co-host')][coHosts] ?? t('{count} co-hosts', { count: coHosts })
  const invited = pending === 1 ? text('{count} pending{#one}') : text('{count} pending')
  return pending > 0 ? `${people} • ${t(invited, { count: pending })}` : people
}

function Totals({ rooms }: { rooms: readonly CohostRoom[] }) {
  const t = useTranslation()
  const { data } = useQuery(COHOST_QUERIES.summary)
  // Adds up room by room, so somebody who co-hosts two rooms counts twice here.
  const sumOf = (field: 'coHosts' | 'pending') => rooms.reduce((sum, room) => sum + room[field], 0)
  // Undefined until the summary has arrived, even where the rooms could already supply a sum.
  // After that, the sum steps in for a field that the summary lacks.
  const figure = (field: string, fallback = 0) => data && numberOf(data[field], fallback)
  return (
    <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
      <AnalyticsStatCard
        icon={Users}
        label={t('Total Co-Hosts')}
        value={figure('totalCoHosts', sumOf('coHosts'))}
      />
      <AnalyticsStatCard
        icon={MousePointerClick}
        label={t('Total Link Clicks')}
        value={figure('totalClicks')}
      />
      <AnalyticsStatCard icon={Target} label={t('Total Conversions')} value={figure('totalConversions')} />
      <AnalyticsStatCard
        icon={MailPlus}
        label={t('Pending Invites')}
        value={figure('totalPendingInvites', sumOf('pending'))}
      />
    </div>
  )
}

function NoRooms() {
  const t = useTranslation()
  return (
    <EmptyState
      title={t('No rooms yet')}
      message={t(
        'Co-host attribution is ready — you just need a meeting room first. Create a room or schedule a session, then come back here to invite co-hosts and track their performance.',
      )}
    >
      <Button asChild>
        <Link to={createPageUrl('Dashboard?tab=rooms')}>{t('Go to Rooms & Schedule')}</Link>
      </Button>
      <Button asChild variant="outline">
        <Link to={createPageUrl('NewEvent')}>{t('Schedule a session')}</Link>
      </Button>
    </EmptyState>
  )
}

/** The co-hosts of the host's rooms, and what their links have brought. */
export function CohostAttributionDashboard() {
  const t = useTranslation()
  // The empty default lets the sums and the lookup run before the first answer. An empty list
  // alone therefore doesn't prove that there are no rooms, which is why NoRooms also waits for
  // isSuccess.
  const { data: rooms = [], error, isPending, isSuccess, refetch } = useQuery(COHOST_QUERIES.rooms)
  const [roomId, setRoomId] = useState('')
  // The initial '' matches nothing, because the query drops rooms without an id. A room that is
  // gone from the list after a refetch closes its panels by itself.
  const room = rooms.find(({ id }) => id === roomId)
  const prompt = t('Choose a meeting to manage co-hosts')
  // The grid is keyed by the room's id, so another choice mounts both cards afresh, and an invite
  // dialog opened for one room can't carry over to the next.
  return (
    <>
      <PageHeader
        icon={Users}
        title={t('Co-Host Attribution')}
        subtitle={t('Manage co-hosts and track attribution across all your meetings')}
      />
      <Totals rooms={rooms} />
      <SettingsCard icon={DoorOpen} title={t('Select Meeting / Room')}>
        {error && (
          <ReadFailure message={describeFailure(t, error, t('Failed to load rooms.'))} onRetry={refetch} />
        )}
        {isPending && <p className="text-sm text-muted-foreground">{t('Loading rooms...')}</p>}
        {isSuccess && rooms.length === 0 && <NoRooms />}
        {rooms.length > 0 && (
          <ChoiceSelect
            aria-label={prompt}
            className="sm:max-w-md"
            placeholder={prompt}
            value={roomId}
            choices={rooms.map((one) => [
              one.id,
              <Fragment key={one.id}>
                {one.name} <span className="text-muted-foreground">{describeCoHosts(t, one)}</span>
              </Fragment>,
            ])}
            onChange={setRoomId}
          />
        )}
      </SettingsCard>
      {room && (
        <div key={room.id} className="grid items-start gap-4 xl:grid-cols-[3fr_2fr]">
          <CohostManagementCard meetingId={room.id} />
          <CohostAttributionLinks meetingId={room.id} meetingName={room.name} />
        </div>
      )}
      {!room && rooms.length > 0 && (
        <EmptyState
          icon={MousePointerClick}
          title={t('Pick a room to see attribution details')}
          message={t(
            'You’ll be able to invite co-hosts, review click activity, and see which rooms are converting best once you choose a meeting above.',
          )}
        />
      )}
    </>
  )
}
