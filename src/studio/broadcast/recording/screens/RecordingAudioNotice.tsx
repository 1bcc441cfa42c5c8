/*
 * Shows a warning with one repair button while the recording state carries an audio warning. The
 * warning's `localMuted` flag selects both the wording and the repair: unmuting the microphone, or
 * asking the media state to restore the recording's audio. Pressing the button does not clear the
 * warning here; the card goes when the shared state no longer holds one.
 */
import { MicOff } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { StudioNotice } from '../../../controls/StudioNotice'
import { handleToggleMicPreference } from '../../../media/toggleMicrophone'
import type { Studio } from '../../../state/Studio'
import { useStudio } from '../../../state/useStudio'
import { recordingOf } from '../recordingState'

async function handleRestoreRecordingAudio(studio: Studio, isMuted: boolean) {
  // Awaiting inside the `try` brings a rejection from either repair to the `catch`, where it
  // becomes a log entry and a toast instead of reaching the caller.
  try {
    await (isMuted
      ? handleToggleMicPreference(studio, { unmute: true })
      : studio.media.get().restoreRecordingAudio())
  } catch (error) {
    logger.warn('[Studio] Recording audio recovery failed:', error)
    toast.error(translate('Could not restore recording audio'), {
      description: translate(
        'Check your microphone permission or choose another microphone, then try again.',
      ),
    })
  }
}

/** Tells the host that the recording hears nothing. */
export default function RecordingAudioNotice() {
  const t = useTranslation()
  const studio = useStudio()
  const warning = useLive(recordingOf(studio), ({ audioWarning }) => audioWarning)
  // `isBusy` disables the button during a repair, so a second one can't be started from it
  // meanwhile.
  const restore = useAction(handleRestoreRecordingAudio)
  if (!warning) return null
  const { localMuted } = warning
  return (
    <StudioNotice
      icon={MicOff}
      severity="warning"
      title={localMuted ? t('The recording has no sound') : t('Your voice is not reaching the recording')}
      message={
        localMuted
          ? t('You are muted, and nobody else can be heard.')
          : t('Your microphone is on, but it sends nothing.')
      }
    >
      <Button size="sm" disabled={restore.isBusy} onClick={() => void restore.run(studio, localMuted)}>
        {localMuted ? t('Unmute microphone') : t('Restore audio')}
      </Button>
    </StudioNotice>
  )
}
