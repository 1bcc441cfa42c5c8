/*
 * Shows one notice for a refused microphone, a refused camera or both, read from two flags of the
 * media session. Its buttons dismiss the refusal, open a dialog with the steps, or try again.
 * Retrying goes through one function, whether it starts from the notice or from the dialog.
 */
import { MicOff, VideoOff } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { describeBlockedDevice } from '@/entry/prejoin/screen/describeDeviceTrouble'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { StudioNotice } from '../controls/StudioNotice'
import { toggleStudioCamera } from '../media/toggleCamera'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'

function dismiss({ media }: Studio) {
  media.get().dismissMicPermissionDenied()
  media.get().dismissCameraPermissionDenied()
}

function tryAgain(studio: Studio) {
  const session = studio.media.get()
  if (session.micPermissionDenied) {
    session
      .retryMicPermissionDenied()
      .catch((error: unknown) => logger.warn('[Studio] The microphone did not open:', error))
  }
  // The microphone retry above is not awaited, so the camera gets its turn even if the microphone
  // is still opening or fails.
  if (!session.cameraPermissionDenied) return
  session.dismissCameraPermissionDenied()
  // This is a toggle, so a camera that already runs must not go through it.
  if (!session.isCameraOn) void toggleStudioCamera(studio)
}

/** With both blocked the microphone comes first; the notice then stays for the camera. */
function showSteps(studio: Studio, device: 'camera' | 'microphone') {
  const { dismissCameraPermissionDenied, dismissMicPermissionDenied } = studio.media.get()
  studio.panels.openDialog('permission', {
    device,
    onDismiss: device === 'camera' ? dismissCameraPermissionDenied : dismissMicPermissionDenied,
    // Retry covers both devices, while onDismiss above concerns only the one whose steps are
    // shown.
    onRetry: () => tryAgain(studio),
  })
}

/** Says that the browser or the system refuses camera or microphone, and where to allow them. */
export function BlockedDeviceNotice() {
  const t = useTranslation()
  const studio = useStudio()
  // With both flags set this gives 'both', which draws the microphone icon and opens the
  // microphone steps. With neither it gives null, and nothing is drawn.
  const blocked = useLive(studio.media, ({ micPermissionDenied, cameraPermissionDenied }) => {
    if (micPermissionDenied) return cameraPermissionDenied ? 'both' : 'microphone'
    return cameraPermissionDenied ? 'camera' : null
  })
  if (!blocked) return null
  const { title, help } = describeBlockedDevice(blocked)
  return (
    <StudioNotice
      icon={blocked === 'camera' ? VideoOff : MicOff}
      severity="warning"
      title={t(title)}
      message={t(help)}
    >
      <Button size="sm" variant="ghost" onClick={() => dismiss(studio)}>
        {t('Dismiss')}
      </Button>
      <Button
        size="sm"
        variant="outline"
        onClick={() => showSteps(studio, blocked === 'camera' ? 'camera' : 'microphone')}
      >
        {t('Show me how')}
      </Button>
      <Button size="sm" variant="outline" onClick={() => tryAgain(studio)}>
        {t('Try again')}
      </Button>
    </StudioNotice>
  )
}
