import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, textOf } from '@protocol/fields'
import type { OxaRecapDigest, OxaSessionRecap } from '@protocol/oxa/records'
import { statusOf } from '@/lib/api/ApiError'
import { matchesSearch } from '@/lib/matchesSearch'
import { getOxaSession, listOxaRecaps, listOxaSessions } from '../../chat/oxaApi'
import { useOxaStatus } from '../../chat/useOxaStatus'

const WRITING_REFRESH_MS = 10_000
const MAX_RETRIES = 2

const isWriting = ({ status, recapPending }: OxaSessionRecap) => status === 'active' || recapPending === true

export const isNotFound = (error: unknown) => statusOf(error) === 404

/** The user's recaps; an account may come without them. */
export function useOxaRecaps() {
  const { recaps: hasRecaps } = useOxaStatus()
  const { data, isError, refetch } = useQuery({
    queryKey: ['oxa-recaps'],
    queryFn: listOxaRecaps,
    enabled: hasRecaps,
    staleTime: 30_000,
    refetchOnWindowFocus: true,
  })
  const digests: readonly OxaRecapDigest[] = hasRecaps && Array.isArray(data) ? data : []
  return { digests, isKnown: !hasRecaps || data !== undefined, hasFailed: hasRecaps && isError, refetch }
}

/** The recaps whose title or room holds the search text. */
export function filterOxaRecaps(
  digests: readonly OxaRecapDigest[],
  search: string,
): readonly OxaRecapDigest[] {
  return digests.filter(({ title, roomName }) => matchesSearch(search, `${title} ${roomName}`))
}

/** One visit of the assistant. It is asked for again for as long as she is writing. */
export const useOxaSession = (id: string) =>
  useQuery({
    queryKey: ['oxa-session', id],
    queryFn: () => getOxaSession(id),
    retry: (failures, error) => failures < MAX_RETRIES && !isNotFound(error),
    refetchInterval: ({ state }) => (state.data && isWriting(state.data) ? WRITING_REFRESH_MS : false),
  })

/** A visit or a recording that ends with one guest ends a moment after that of the next has begun. */
const HANDOVER_MS = 2_000

/**
 * Hosts who stay may see one guest after the other in a session. Each has a visit and recordings of their own, so only
 * visits from the time of a recording belong to it, and none that gave way to another meanwhile.
 */
export function listVisitsIn(
  { createdAt, recordingStoppedAt }: AnyRecord,
  visits: readonly OxaSessionRecap[],
): OxaSessionRecap[] {
  const beginOf = (time: unknown) => Date.parse(textOf(time)) || 0
  const endOf = (time: unknown) => Date.parse(textOf(time)) || Infinity
  const present = visits.filter(
    ({ startedAt, endedAt }) =>
      beginOf(startedAt) < endOf(recordingStoppedAt) - HANDOVER_MS && endOf(endedAt) > beginOf(createdAt),
  )
  return present.filter(
    ({ endedAt }) =>
      !present.some(({ startedAt }) => Math.abs(beginOf(startedAt) - endOf(endedAt)) < HANDOVER_MS),
  )
}

/** Her visits to one session of a meeting, newest first; none for an account without recaps. */
export function useOxaVisitsTo(
  meetingId: string,
  sessionId: string,
  staleTime: number,
): readonly OxaSessionRecap[] {
  const enabled = useOxaStatus().recaps && meetingId !== '' && sessionId !== ''
  const { data } = useQuery({
    queryKey: ['oxa-recap-for', meetingId, sessionId],
    queryFn: () => listOxaSessions({ meetingId, sessionId }),
    enabled,
    staleTime,
    refetchInterval: ({ state }) => (state.data?.some(isWriting) ? WRITING_REFRESH_MS : false),
  })
  return (enabled && data) || []
}
