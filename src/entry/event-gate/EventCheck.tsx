import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { endedWebinarIdOf } from './endedWebinarIdOf'
import { EventStatusScreen } from './EventStatusScreen'
import { eventStateQuery } from './eventStateQuery'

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
 * Asks whether an event can be joined, and says why not until it can. A check that fails opens as well, for the room's
 * own door still applies.
 */
export default function EventCheck({ eventId, managersMayReopen, onOpen }: EventCheckProps) {
  const check = useQuery({
    ...eventStateQuery(eventId),
    refetchInterval: ({ state }) => !state.error && EVENT_LIFECYCLE_RECHECK_MS,
    // Pages in the background ask nothing: whoever comes back to see whether it has begun learns it at once.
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
