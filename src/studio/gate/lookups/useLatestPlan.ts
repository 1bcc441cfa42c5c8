import { useQuery } from '@tanstack/react-query'
import { getAuthToken } from '@/lib/session/tokenStore'
import type { StudioEntry } from '../../state/StudioEntry'
import type { StudioAddress } from '../studioAddress'
import { LOOKUP_POLICY } from './askLookup'
import type { EntryGateState } from './entryGateState'
import { lookUpRoom } from './lookUpRoom'
import { visitQuery } from './useEntryLookups'

/** How often pages ask what has become of the plan: hosts move a meeting, or call it off, while people wait. */
const CHECK_MS = 30_000

/**
 * The present plan of a patient's visit, or of a meeting whose link names only its title. It is undefined until the
 * platform has answered, and null once that meeting has begun.
 */
export function useLatestPlan({ webinarId, room, user, isVisitRoom }: StudioEntry, address: StudioAddress) {
  const { data: meeting } = useQuery({
    ...LOOKUP_POLICY,
    queryKey: ['studio-plan', address.requestedRoom, address.eventName, address.eventId],
    queryFn: ({ signal }) => lookUpRoom(address, user && getAuthToken(), signal),
    enabled: !webinarId && !isVisitRoom && address.eventName !== '',
    refetchInterval: CHECK_MS,
  })
  const { data: visit } = useQuery({
    ...visitQuery(room.key),
    enabled: isVisitRoom,
    refetchInterval: CHECK_MS,
  })
  const latest = meeting?.to === 'room' ? meeting : null
  // A host may have forgotten that the meeting was moved. While one is in this room, people are let
  // in here.
  const isMoved = latest?.isElsewhere && latest.isNotStarted
  let closedBecause: EntryGateState | null = isMoved ? 'event-moved' : null
  if (latest?.isCancelled) closedBecause = 'event-cancelled'
  if (visit?.closedBecause) closedBecause = visit.closedBecause
  return {
    planned: visit?.planned ?? latest?.planned,
    isNotStarted: latest?.isNotStarted,
    closedBecause,
    isVisitOpen: visit?.valid === true,
  }
}
