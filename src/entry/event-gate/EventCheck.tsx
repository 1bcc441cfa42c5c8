import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { endedWebinarIdOf } from './endedWebinarIdOf'
import { eventStateQuery } from './eventStateQuery'
import { EventStatusScreen } from './EventStatusScreen'

const EVENT_LIFECYCLE_RECHECK_MS = 15_000

export interface Opening {
  eventId: string
  endedWebinarId: string
}

interface EventCheckProps {
  eventId: string
  managersMayReopen: boolean
  onOpen: (opening: Opening) => void
}

/**
 * Asks whether the event can be joined. Until it can, the screen says why not. If the check fails,
 * the gate opens: the room's own door still decides.
 */
export default function EventCheck({ eventId, managersMayReopen, onOpen }: EventCheckProps) {
  const check = useQuery({
    ...eventStateQuery(eventId),
    // A laptop that wakes up has no network for a moment. That is no failed check.
    networkMode: 'online',
    refetchInterval: ({ state }) => !state.error && EVENT_LIFECYCLE_RECHECK_MS,
    // A hidden page doesn't poll. It checks as soon as the person comes back to it.
    refetchOnWindowFocus: true,
  })
  const event = check.data ?? null
  const endedWebinarId = managersMayReopen ? endedWebinarIdOf(event, eventId) : ''
  const canJoin = event !== null && computeEventPageState(event).can_join
  const opensNow = canJoin || check.isError || endedWebinarId !== ''
  useEffect(() => {
    if (opensNow) onOpen({ eventId, endedWebinarId })
  }, [opensNow, onOpen, eventId, endedWebinarId])
  return (
    <EventStatusScreen
      event={opensNow ? null : event}
      eventId={eventId}
      isLoading={check.isPending || opensNow}
    />
  )
}
