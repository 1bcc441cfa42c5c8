import { useQuery } from '@tanstack/react-query'
import { useState, type ReactNode } from 'react'
import { useSearchParams } from 'react-router'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { retryEventPageQuery } from '@/public/model/event-state/eventPageQuery'
import { EndedWebinarContext, endedWebinarIdOf } from './endedWebinar'
import { EventStatusScreen } from './EventStatusScreen'

const EVENT_LIFECYCLE_RECHECK_MS = 15_000

async function askForEvent(eventId: string, signal: AbortSignal): Promise<object> {
  const event = await webinarsApi.getPublic(eventId, { stateOnly: true, asHost: true, signal })
  if (!event) throw new Error('The answer holds no event')
  return event
}

interface Opening {
  eventId: string
  endedWebinarId: string
}

export interface EventJoinLifecycleGateProps {
  children: ReactNode
  /** Opens for an ended webinar, too: the page behind sends away whoever doesn't manage it. */
  managersMayReopen?: boolean
}

/**
 * Keeps a live page shut while the event in its address cannot be joined. Once open it stays open: nobody loses a running
 * meeting because of its record. A check that fails opens it as well, for the room's own door still applies.
 */
export function EventJoinLifecycleGate({ children, managersMayReopen = false }: EventJoinLifecycleGateProps) {
  const [address] = useSearchParams()
  const eventId = address.get('webinarId') || address.get('webinar_id') || ''
  const isRecorder = address.get('recorder') === 'true'
  const [lastOpening, setLastOpening] = useState<Opening | null>(null)
  const opening = lastOpening?.eventId === eventId ? lastOpening : null
  const isChecked = eventId !== '' && !isRecorder && !opening

  const check = useQuery({
    queryKey: ['event-join-lifecycle', eventId],
    enabled: isChecked,
    queryFn: ({ signal }) => askForEvent(eventId, signal),
    retry: retryEventPageQuery,
    refetchInterval: ({ state }) => !state.error && EVENT_LIFECYCLE_RECHECK_MS,
    // Pages in the background ask nothing: whoever comes back to see whether it has begun learns it at once.
    refetchOnWindowFocus: true,
  })
  const event = check.data ?? null
  const endedWebinarId =
    opening?.endedWebinarId ?? (managersMayReopen ? endedWebinarIdOf(event, eventId) : '')
  const canJoin = event !== null && computeEventPageState(event).can_join
  const opensNow = isChecked && (canJoin || check.isError || endedWebinarId !== '')
  if (opensNow) setLastOpening({ eventId, endedWebinarId })

  if (isChecked && !opensNow) {
    return <EventStatusScreen event={event} eventId={eventId} isLoading={check.isPending} />
  }
  return <EndedWebinarContext value={endedWebinarId}>{children}</EndedWebinarContext>
}
