import { useEffect, useState } from 'react'
import type { WarmHandoff } from '@protocol/clinic'
import { getWarmHandoff } from '@/clinic/handoffApi'
import { askAgain } from '@/lib/async/askAgain'
import { createStillWanted } from '@/lib/async/stillWanted'
import { useLive } from '@/lib/live/useLive'
import { getAdmissionGrantFor } from '@/realtime/room/credentials/admissionGrants'
import { useStudio } from '../state/useStudio'

const RETRY_MS = 3_000

/** The visit's request for a specialist: read after each join, and whenever the room says that it has changed. */
export function useVisitHandoff(): { handoff: WarmHandoff | null; refresh: () => void } {
  const studio = useStudio()
  const socket = useLive(studio.room, (room) => (room.isRoomJoinConfirmed ? room.socket : undefined))
  const [current, setCurrent] = useState<WarmHandoff | null>(null)
  const [reads] = useState(createStillWanted)
  const [refresh] = useState(() => () => {
    const { room, mediaUid } = studio.entry.get()
    askAgain({
      signal: reads.begin(),
      ask: (signal) => getWarmHandoff(room.key, getAdmissionGrantFor(room.key, mediaUid), signal),
      onAnswer({ handoff = null }) {
        setCurrent(handoff)
        return null
      },
      onFailure: () => RETRY_MS,
    })
  })
  useEffect(() => {
    if (!socket) return
    refresh()
    socket.on('telehealth:handoff-changed', refresh)
    return () => {
      socket.off('telehealth:handoff-changed', refresh)
      reads.end()
    }
  }, [socket, refresh, reads])
  return { handoff: current, refresh }
}
