import { useQuery } from '@tanstack/react-query'
import { isRecord } from '@protocol/fields'
import { useRegistrationLinkQuery } from '@/entry/links/registration/useRegistrationLink'
import { statusOf } from '@/lib/api/ApiError'
import { getAuthToken } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import type { EventLike } from '@/public/model/eventFields'
import { putVisitInviteInHash, takeVisitInviteToken } from '@/realtime/room/credentials/clinic/visitInvite'
import type { StudioAddress } from '../studioAddress'
import { askLookup, LOOKUP_POLICY } from './askLookup'
import type { EntryGateState } from './entryGateState'
import { lookUpRoom } from './lookUpRoom'

async function lookUpVisit(roomKey: string, signal: AbortSignal) {
  const invite = takeVisitInviteToken(roomKey)
  const status = await askLookup(`/telehealth/visits/${encodeURIComponent(roomKey)}/invite-status`, {
    signal,
    headers: invite ? { 'X-Halvo-Visit-Invite': invite } : {},
  })
  const applies = status.applies === true
  const valid = status.valid === true
  putVisitInviteInHash(roomKey, invite, { applies, valid })
  const planned: EventLike = isRecord(status.planned) ? status.planned : null
  let closedBecause: EntryGateState | null = status.isElsewhere === true ? 'visit-moved' : null
  if (status.isCancelled === true) closedBecause = 'visit-cancelled'
  return { applies, valid, closedBecause, planned }
}

/** What a clinic says of the visit that a patient's link opens. */
export const visitQuery = (roomKey: string) => ({
  ...LOOKUP_POLICY,
  queryKey: ['studio-visit-invite', roomKey],
  queryFn: ({ signal }: { signal: AbortSignal }) => lookUpVisit(roomKey, signal),
})

/** All that is looked up before somebody enters: the room, the registration behind a personal link, a clinic's invite. */
export function useEntryLookups(
  address: StudioAddress,
  userId: string,
  { isInside, goneKey }: { isInside: boolean; goneKey: string },
) {
  const { requestedRoom, webinarId, registrationToken, pick, recorder } = address
  const isRoomNamed = requestedRoom !== '' || webinarId !== ''
  const room = useQuery({
    ...LOOKUP_POLICY,
    // During a meeting it isn't read again, even when all queries are: the link may lead elsewhere by
    // now, and the page would leave.
    staleTime: isInside ? 'static' : Infinity,
    queryKey: ['studio-room', requestedRoom, webinarId, registrationToken, pick, userId, goneKey],
    enabled: isRoomNamed && !recorder,
    queryFn: ({ signal }) => lookUpRoom(address, userId ? getAuthToken() : null, signal),
  })
  const found = room.data?.to === 'room' ? room.data.room : null
  const registration = useRegistrationLinkQuery({
    apiBase: API_BASE_URL,
    roomId: requestedRoom,
    webinarId,
    token: registrationToken,
  })
  const visit = useQuery({
    ...visitQuery(found?.key ?? ''),
    enabled: !!found && (found.kind === 'visit' || takeVisitInviteToken(found.key) !== null),
  })
  return {
    /** Null while it is unknown, also after a failure. */
    lookup: room.data ?? null,
    isPending: room.isLoading || registration.isLoading || visit.isLoading,
    isRoomMissing: statusOf(room.error) === 400,
    registration: registration.data ?? null,
    isVisitRoom: visit.data?.applies === true || found?.kind === 'visit',
    visitClosedBecause: visit.data?.closedBecause ?? null,
  }
}
