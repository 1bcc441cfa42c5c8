import { useEffect, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { formatElapsedClock } from '@/lib/time/formats'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { useStudio } from '../state/useStudio'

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

/** How long the meeting has run, by the server's clock. */
export function MeetingClock() {
  const startedAt = useLive(useStudio().room, ({ meetingStartedAt }) => meetingStartedAt)
  return <TickingClock key={startedAt} startedAt={startedAt} />
}
