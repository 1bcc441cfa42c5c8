import { useEffect, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { formatElapsedClock } from '@/lib/time/formats'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { useStudio, useStudioRole } from '../state/useStudio'

const secondsSince = (startedAt: number | null) =>
  startedAt ? Math.max(0, Math.floor((getServerNow() - startedAt) / 1_000)) : 0

function TickingClock({ startedAt }: { startedAt: number | null }) {
  const [seconds, setSeconds] = useState(() => secondsSince(startedAt))
  useEffect(() => {
    const ticker = setInterval(() => setSeconds(secondsSince(startedAt)), 1_000)
    return () => clearInterval(ticker)
  }, [startedAt])
  return <time role="timer">{formatElapsedClock(seconds)}</time>
}

/**
 * How long the meeting has run, by the server's clock. Hosts may see one guest after the other in one
 * meeting: later ones read how long their own has run, and patients how long they have been there.
 */
export function MeetingClock() {
  const studio = useStudio()
  const { isVisitRoom, canManage, hasStanding, isWebinarLike } = useStudioRole()
  // Also when the host makes them co-host: the clock would jump.
  const isGuest = !(canManage && hasStanding) && !isWebinarLike
  const startedAt = useLive(studio.room, ({ meetingStartedAt, snapshot }) => {
    const own = isGuest && isVisitRoom ? snapshot?.participants[studio.entry.get().mediaUid] : null
    return own?.joinedAt || (isGuest && snapshot?.talkSince) || meetingStartedAt
  })
  return <TickingClock key={startedAt} startedAt={startedAt} />
}
