import { Eye, Stethoscope } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { RecordingClock } from '../../broadcast/recording/screens/RecordingClock'
import { useRecordingFacts } from '../../broadcast/recording/screens/useRecordingFacts'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { useStudio } from '../../state/useStudio'
import { recordingStateWord } from '../topBarWords'
import { StatusMark } from './StatusMark'

/** Tells everybody in the room that it is being recorded. */
export function RecordingMark() {
  const t = useTranslation()
  const { room, media } = useStudio()
  const { isRecording, recordingStatus } = useLive(room, ({ recording }) => recording)
  const { isRecovering, isStopping } = useRecordingFacts()
  const cameraTrackDied = useLive(media, (session) => session.cameraTrackDied)
  // On a phone the strip under the bar says it.
  const isInStrip = useStudioLayoutKind() !== 'desk'
  const status = isStopping && !isRecording ? 'stopping' : recordingStatus
  if (isInStrip || (!isRecording && !status && !isRecovering)) return null
  return (
    <StatusMark tone={status || isRecovering ? 'warning' : 'live'}>
      <span role="status">
        {t(recordingStateWord({ isRecording, isRecovering, status, cameraTrackDied }))}
      </span>
      <RecordingClock />
    </StatusMark>
  )
}

export function ClinicRoomBadge({ testId = 'clinic-room-badge' }: { testId?: string }) {
  const t = useTranslation()
  return (
    <StatusMark tone="info" data-testid={testId}>
      <Stethoscope aria-hidden />
      {t('Clinic Room')}
    </StatusMark>
  )
}

/** Warns everybody in a meeting that people without a tile are watching it. */
export function WatchingMark() {
  const t = useTranslation()
  const count = useLive(useStudio().room, ({ watching }) => watching)
  return count > 0 ? (
    <StatusMark tone="warning" title={t('They see and hear this meeting without being in it')}>
      <Eye aria-hidden />
      {t('{count} watching', { count })}
    </StatusMark>
  ) : null
}
