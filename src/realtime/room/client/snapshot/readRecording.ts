import type { RecordingState } from '@protocol/room/records'
import { logger } from '@/lib/logging/logger'
import { normalizeRecordingState } from '../../records/session/recordingState'
import { NO_RECORDING, type RoomState } from '../state/RoomState'

/** The room's recording, or none when the record cannot be true. `source` names where it came from in the log. */
export function readRecording(recording: RecordingState | undefined, source: string): RoomState['recording'] {
  const { dropped, reason } = normalizeRecordingState(recording)
  if (!dropped) return recording ?? NO_RECORDING
  logger.warn(`[MeetingState] Ignoring phantom ${source} (${reason})`)
  const recordedAt = recording?.recordedAt ?? recording?.updatedAt ?? null
  return { ...NO_RECORDING, recordedAt, recordingStateDroppedReason: reason }
}
