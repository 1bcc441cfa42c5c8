/*
 * Watches the error of the camera background and, for one particular failure, shows a notice that
 * leads to the camera tab of the device settings.
 */
import { VideoOff } from 'lucide-react'
import { BACKGROUND_FAILED_DARK_MESSAGE } from '@/components/backgrounds/backgroundChoice'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'

/** Says why the camera shows nothing: its background failed, and the room stays hidden. */
export function DarkCameraNotice() {
  const t = useTranslation()
  const { media, panels } = useStudio()
  const error = useLive(media, ({ backgroundStatus }) => backgroundStatus.error)
  // Other background errors, and no error at all, draw nothing here. The constant is both the
  // value compared and the text shown, so the session must report exactly this message.
  if (error !== BACKGROUND_FAILED_DARK_MESSAGE) return null
  return (
    <StudioNotice icon={VideoOff} severity="warning" title={t('Others cannot see you')} message={t(error)}>
      <Button
        size="sm"
        variant="outline"
        onClick={() => panels.openDialog('settings', { initialTab: 'camera' })}
      >
        {t('Device Settings')}
      </Button>
    </StudioNotice>
  )
}
