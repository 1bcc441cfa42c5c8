import { CircleStop, PhoneOff } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../places/Place'
import { endMeetingForAll } from '../session/ending/endMeetingForAll'
import { endWebinar } from '../session/ending/endWebinar'
import { useStudio, useStudioRole } from '../state/useStudio'
import { QuestionDialog } from './QuestionDialog'

interface EndSessionProps extends DialogProps {
  kind: 'all' | 'webinar'
  liveAttendeeCount: number
  /** The run of a webinar that the host saw when pressing End. */
  launchShown: number | null
}

/** Asks before the webinar or the whole session ends for everybody. */
export default function EndSessionConfirmDialog({
  kind,
  liveAttendeeCount,
  launchShown,
  ...dialog
}: EndSessionProps) {
  const t = useTranslation()
  const studio = useStudio()
  const count = Math.max(0, liveAttendeeCount)
  const { isStream } = useStudioRole()
  const isWebinar = kind === 'webinar'
  const isPlanned = useLive(studio.entry, ({ webinarId }) => !!webinarId)
  const ofWebinar = isStream
    ? {
        title: t('End stream for everyone?'),
        confirm: t('End Stream'),
        outcome: t(
          'Attendees and speakers will be removed and the stream ends for them. You and your co-hosts stay in the room.',
        ),
      }
    : {
        title: t('End webinar for everyone?'),
        confirm: t('End webinar'),
        outcome: t(
          'Attendees and speakers will be removed and the webinar ends for them. You and your co-hosts stay in the room.',
        ),
      }
  return (
    <QuestionDialog
      {...dialog}
      isDangerous
      icon={isWebinar ? CircleStop : PhoneOff}
      title={isWebinar ? ofWebinar.title : t('End session for everyone?')}
      subject={
        count === 1
          ? t('{count} live attendee right now', { count })
          : t('{count} live attendees right now', { count })
      }
      cancelLabel={t('Cancel')}
      confirmLabel={isWebinar ? ofWebinar.confirm : t('End for all')}
      onConfirm={() => void (isWebinar ? endWebinar : endMeetingForAll)(studio, { launchShown })}
    >
      {isWebinar
        ? `${ofWebinar.outcome} ${isPlanned ? t("The event is over then, and can't be started again.") : ''}`
        : t('Everyone, including co-hosts, will be removed and the room will close.')}
    </QuestionDialog>
  )
}
