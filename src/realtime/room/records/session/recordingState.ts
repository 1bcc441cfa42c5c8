import type { RecordingState } from '@protocol/room/records'

/** A recording cannot be much older than the meeting it belongs to. */
const EARLIEST_BEFORE_MEETING_MS = 30_000

/** A moment in milliseconds, whatever form it came in; null for none. */
export function toEpochMs(value: unknown): number | null {
  const read = () => {
    if (value instanceof Date) return value.getTime()
    if (typeof value === 'number') return value
    if (typeof value !== 'string' || value.trim() === '') return Number.NaN
    return /^-?\d+$/.test(value) ? Number(value) : Date.parse(value)
  }
  const ms = read()
  return Number.isFinite(ms) ? ms : null
}

export interface CheckedRecording extends Pick<RecordingState, 'isRecording' | 'recordingMode'> {
  startedAt: RecordingState['startedAt']
  /** The record claimed a recording that cannot be running. */
  dropped: boolean
  reason: 'missing-started-at' | 'stale-prior-session' | null
}

/** Whether the room really records: a record left over from an earlier session must not light the red dot. */
export function normalizeRecordingState(
  recording: Partial<RecordingState> | null | undefined,
  { meetingStartedAt }: { meetingStartedAt?: unknown } = {},
): CheckedRecording {
  const off = { isRecording: false, recordingMode: null, startedAt: null }
  const recordingMode = recording?.recordingMode ?? null
  if (!recording?.isRecording) return { ...off, recordingMode, dropped: false, reason: null }

  const startedAt = toEpochMs(recording.startedAt)
  if (startedAt === null || startedAt <= 0) return { ...off, dropped: true, reason: 'missing-started-at' }
  const meetingStart = toEpochMs(meetingStartedAt)
  if (meetingStart !== null && startedAt < meetingStart - EARLIEST_BEFORE_MEETING_MS)
    return { ...off, dropped: true, reason: 'stale-prior-session' }
  return {
    isRecording: true,
    recordingMode,
    startedAt: recording.startedAt ?? null,
    dropped: false,
    reason: null,
  }
}
