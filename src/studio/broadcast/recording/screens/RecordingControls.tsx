/*
 * Offers either a start button or a stop button with pause and resume beside it, depending on
 * whether a recording is known to run. What is shown comes from the combined recording facts, the
 * pause request in flight and the room's policy. Clicks go through `useReadPress`, which drops a
 * press that comes right after a button has changed its meaning, and then reach the recording
 * actions.
 */
import { CircleDot, Pause, Play, Square } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useReadPress } from '@/lib/time/useReadPress'
import { StudioControl } from '../../../controls/StudioControl'
import { useStudio, useStudioRole } from '../../../state/useStudio'
import { startCloudRecording, toggleRecordingPause } from '../recordingActions'
import { recordingPolicyOf } from '../recordingPolicy'
import { recordingOf } from '../recordingState'
import { handleStopRecording } from '../stop/stopCloudRecording'
import { useRecordingFacts } from './useRecordingFacts'

/** The buttons that start, pause, resume and stop the cloud recording. */
export default function RecordingControls() {
  const t = useTranslation()
  const studio = useStudio()
  const { isHost } = useStudioRole()
  const { isRecording, isStarting, isStopping, isPaused } = useRecordingFacts()
  const isTogglingPause = useLive(recordingOf(studio), (state) => state.isTogglingPause)
  const { isForHostOnly } = useLive(recordingPolicyOf(studio))
  // The same place on screen holds start and later stop, so the key names the current meaning. A
  // recording that is already running but still reported as starting does not count as busy here,
  // which leaves its stop button usable.
  const press = useReadPress(isRecording ? 'stop' : 'start', isStarting && !isRecording)
  const pressPause = useReadPress(isPaused ? 'resume' : 'pause', isTogglingPause)
  // A stop may still be in progress when the recording no longer shows as running. The start
  // button is then busy rather than absent.
  if (!isRecording) {
    return (
      <StudioControl
        icon={CircleDot}
        caption={t('Record')}
        label={t('Start recording')}
        isBusy={isStarting || isStopping}
        unavailableReason={isForHostOnly && !isHost ? t('Only the host can record in this room.') : null}
        onClick={() => press(() => startCloudRecording(studio))}
      />
    )
  }
  // Pause is left out during a start or a stop, while the stop button stays in place and turns
  // busy once stopping.
  return (
    <>
      <StudioControl
        icon={Square}
        tone="off"
        caption={t('Stop REC')}
        label={t('Stop recording')}
        isBusy={isStopping}
        onClick={() => press(() => handleStopRecording(studio))}
      />
      {!isStarting && !isStopping && (
        <StudioControl
          icon={isPaused ? Play : Pause}
          tone={isPaused ? 'warning' : 'plain'}
          caption={isPaused ? t('Resume') : t('Pause')}
          label={isPaused ? t('Resume recording') : t('Pause recording')}
          isBusy={isTogglingPause}
          onClick={() => pressPause(() => toggleRecordingPause(studio, isPaused ? 'resume' : 'pause'))}
        />
      )}
    </>
  )
}
