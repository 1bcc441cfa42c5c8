import { Stethoscope } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../../state/useStudio'
import { recordingStateWord } from '../topBarWords'
import { StatusMark } from './StatusMark'

/** Tells everybody in the room that it is being recorded. */
export function RecordingMark() {
  const t = useTranslation()
  const { room, media } = useStudio()
  const { isRecording, recordingStatus: status } = useLive(room, ({ recording }) => recording)
  const cameraTrackDied = useLive(media, (session) => session.cameraTrackDied)
  if (!isRecording && !status) return null
  return (
    <StatusMark role="status" tone={status ? 'warning' : 'live'}>
      {t(recordingStateWord({ isRecording, status, cameraTrackDied }))}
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
