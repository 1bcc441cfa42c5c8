/*
 * Shows how long the room's recording has run, not counting pauses. The hook recomputes the
 * seconds from the room's recording and the server's clock once a second, so a late tick causes no
 * lasting drift. It keeps the last value once ticking ends, and the component stays empty until
 * there is a first value.
 */
import { useEffect, useState } from 'react'
import type { RecordingState } from '@protocol/room/records'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatElapsedClock } from '@/lib/time/formats'
import { normalizeRecordingState, toEpochMs } from '@/realtime/room/records/session/recordingState'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { useStudio } from '../../../state/useStudio'

/** How much has been recorded: pauses do not count. */
export function recordedSeconds(
  { startedAt, pausedMs = 0, pausedAt }: Partial<RecordingState>,
  now: number,
): number {
  const start = toEpochMs(startedAt)
  if (start === null) return 0
  // During a pause the count is frozen at `pausedAt`. In milliseconds, a start at 10,000, a pause
  // at 70,000 and 20,000 paused earlier give 40 seconds, whether now is 80,000 or 100,000.
  const until = Math.min(now, toEpochMs(pausedAt) || now)
  return Math.max(0, Math.floor((until - start - Math.max(0, pausedMs)) / 1000))
}

/** The seconds recorded, null before the first. The last value stays when the recording ends. */
function useRecordingElapsedSeconds(): number | null {
  const { recording, meetingStartedAt } = useLive(useStudio().room, (room) => ({
    recording: room.recording,
    meetingStartedAt: room.meetingStartedAt,
  }))
  const [seconds, setSeconds] = useState<number | null>(null)
  useEffect(() => {
    const { isRecording } = normalizeRecordingState(recording, { meetingStartedAt })
    // Returning without touching `seconds` is what leaves the last value on screen after the end.
    if (!isRecording || recording.recordingStatus === 'starting') return undefined
    const tick = () => setSeconds(recordedSeconds(recording, getServerNow()))
    tick()
    const timer = setInterval(tick, 1000)
    return () => clearInterval(timer)
  }, [recording, meetingStartedAt])
  return seconds
}

/** The running time of the room's recording. */
export function RecordingClock() {
  const t = useTranslation()
  const seconds = useRecordingElapsedSeconds()
  if (seconds === null) return null
  return (
    <span role="timer" aria-label={t('Recording duration')} className="font-medium tabular-nums">
      {formatElapsedClock(seconds)}
    </span>
  )
}
