import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useEffect, useReducer } from 'react'
import type { WarmHandoff } from '@protocol/clinic'
import { getWarmHandoff } from '@/clinic/handoffApi'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useLive } from '@/lib/live/useLive'
import { getAdmissionGrantFor } from '@/realtime/room/credentials/admissionGrants'
import { useStudio } from '../state/useStudio'

const RETRY_MS = 3_000

/** The visit's request for a specialist: read after each join, and whenever the room says that it has changed. */
export function useVisitHandoff(): { handoff: WarmHandoff | null; refresh: () => void } {
  const { room, entry } = useStudio()
  const socket = useLive(room, (held) => (held.isRoomJoinConfirmed ? held.socket : undefined))
  // Each reading has its own number, and ends the one before: that one may not know of the change.
  const [reading, refresh] = useReducer((count: number) => count + 1, 0)
  const { data } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['visit-handoff', reading],
    queryFn({ signal }) {
      const { room: visit, mediaUid } = entry.get()
      return getWarmHandoff(visit.key, getAdmissionGrantFor(visit.key, mediaUid), signal)
    },
    enabled: reading > 0,
    placeholderData: keepPreviousData,
    retry: true,
    retryDelay: RETRY_MS,
  })
  useEffect(() => {
    if (!socket) return
    refresh()
    socket.on('telehealth:handoff-changed', refresh)
    return () => void socket.off('telehealth:handoff-changed', refresh)
  }, [socket])
  return { handoff: data?.handoff ?? null, refresh }
}
