/*
 * Merges the recording shared by the room with what this page knows from its own requests, for the
 * buttons and the strip to read.
 */
import { useLive } from '@/lib/live/useLive'
import { useStudio, useStudioRole } from '../../../state/useStudio'
import { isRecordingStopping, recordingOf } from '../recordingState'

/** The state of the recording, from the room and from this page's own requests. */
export function useRecordingFacts() {
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const own = useLive(recordingOf(studio))
  const shared = useLive(studio.room, ({ recording }) => recording)
  // A manager's page may know of a recording before the room shows it. For others only the room's
  // record counts.
  const isRecording = shared.isRecording || (canManage && own.isRecording)
  // For `isStopping`, managers follow their own requests and the server status, and everyone else
  // follows the room's status.
  return {
    canRecord: canManage,
    isRecording,
    isStarting: own.start === 'asking' || (isRecording && shared.recordingStatus === 'starting'),
    isPaused: shared.recordingStatus === 'paused',
    isStopping: canManage ? isRecordingStopping(own) : shared.recordingStatus === 'stopping',
    isRecovering: canManage && own.recoveryReason !== null,
    canRetryStop: own.canRetryStop,
    notice: own.notice,
  }
}

export type RecordingFacts = ReturnType<typeof useRecordingFacts>
