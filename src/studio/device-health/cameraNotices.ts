import { wait } from '@/lib/async/wait'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { showToast, type ToastHandle, toast } from '@/lib/toasts/toast'
import { isAppInBackground } from '@/realtime/engine/camera/watchCamera'
import { rememberCameraChoice } from '../gate/prejoinMemory'
import { deviceWishesOf } from '../media/deviceWishes'
import { toggleStudioCamera } from '../media/toggleCamera'
import type { Studio } from '../state/Studio'
import { watch, watchAll } from '../state/watch'

/** Most cameras are back before this, and nobody needs to know. */
const OFFLINE_AFTER_MS = 3_000
const OFFLINE_SHOWN_MS = 60_000
const STILL_OFFLINE_AFTER_MS = 10_000
/** A camera counts as restored when it has stayed on for this long. */
const RESTORED_AFTER_MS = 1_500

const isRecordingHost = ({ role, room }: Studio) => role.get().isHost && room.get().recording.isRecording

function keepCameraOff(studio: Studio): void {
  const { cameraTrackDied, isCameraOn, toggleCamera } = studio.media.get()
  if (!cameraTrackDied && isCameraOn) return void toggleStudioCamera(studio)
  rememberCameraChoice(false)
  deviceWishesOf(studio).patch({ isCameraOn: false })
  if (cameraTrackDied)
    toggleCamera({ keepOff: true }).catch((error: unknown) =>
      logger.warn('[Studio] toggleCamera rejected:', error),
    )
}

const showOffline = (studio: Studio) =>
  showToast({
    title: translate('Camera offline'),
    description: isRecordingHost(studio)
      ? translate(
          'Your camera stopped. The recording may show a frozen frame. Restore the camera or stop and restart recording.',
        )
      : translate(
          'Your camera stopped sending a picture. If another app is using it, close that app. Studio keeps trying to bring it back.',
        ),
    variant: 'destructive',
    duration: OFFLINE_SHOWN_MS,
    action: { label: translate('Keep camera off'), onClick: () => keepCameraOff(studio) },
  })

async function warnRecordingHost(studio: Studio, offline: AbortSignal): Promise<void> {
  await wait(STILL_OFFLINE_AFTER_MS)
  if (offline.aborted || !isRecordingHost(studio)) return
  const { dismiss } = showToast({
    title: translate('Camera still offline'),
    description: translate(
      'The recording has been capturing a frozen frame for over 10 seconds. Consider stopping and restarting the recording once the camera is restored.',
    ),
    variant: 'destructive',
    duration: 12_000,
  })
  offline.addEventListener('abort', dismiss)
  const dismissWhenOver = (isRecording: boolean) => isRecording || dismiss()
  watch(studio.room, () => isRecordingHost(studio), dismissWhenOver, offline)
}

/** Tells the person that the camera has stopped. `offline` aborts when it is back. */
async function tellOffline(studio: Studio, offline: AbortSignal, onTold: () => void): Promise<void> {
  let notice: ToastHandle | undefined
  const tell = () => {
    if (!notice && isRecordingHost(studio)) void warnRecordingHost(studio, offline)
    notice?.remove()
    notice = showOffline(studio)
    onTold()
  }
  offline.addEventListener('abort', () => notice?.dismiss())
  // This changes when the person has pressed the camera button and the camera still gives no
  // picture.
  const triedBefore = studio.media.get().cameraStillOfflineAt
  watch(
    studio.media,
    ({ cameraStillOfflineAt }) => cameraStillOfflineAt,
    (triedAt) => triedAt !== triedBefore && tell(),
    offline,
  )
  do await wait(OFFLINE_AFTER_MS)
  while (isAppInBackground() && !offline.aborted)
  if (!offline.aborted && !notice) tell()
}

/** Tells the person that the camera is back, if it stays on. `on` aborts when it stops again. */
async function tellRestored(studio: Studio, on: AbortSignal, onTold: () => void): Promise<void> {
  await wait(RESTORED_AFTER_MS)
  if (on.aborted) return
  onTold()
  toast(translate('Camera restored'), {
    description: isRecordingHost(studio)
      ? translate('Your camera is back online. The recording is continuing with live video.')
      : translate('Your camera is back online.'),
    duration: 6_000,
  })
}

/** Says when the camera has stopped for more than a moment, and when it is back. A refusal has its own notice. */
export function followCameraHealth(studio: Studio, signal: AbortSignal): void {
  let phase = new AbortController()
  let isKnownOffline = false
  const read = () => {
    const { cameraTrackDied, cameraPermissionDenied, isCameraOn, cameraRestoring, cameraStarting } =
      studio.media.get()
    if (cameraPermissionDenied) return { camera: 'off' }
    if (cameraTrackDied) return { camera: 'dead' }
    if (isCameraOn) return { camera: 'on' }
    return { camera: cameraRestoring || cameraStarting ? 'coming' : 'off' }
  }
  const follow = ({ camera }: ReturnType<typeof read>) => {
    phase.abort()
    phase = new AbortController()
    if (camera === 'off') isKnownOffline = false
    if (camera === 'dead') void tellOffline(studio, phase.signal, () => (isKnownOffline = true))
    if (camera === 'on' && isKnownOffline)
      void tellRestored(studio, phase.signal, () => (isKnownOffline = false))
  }
  watchAll([studio.media], read, follow, signal)
  signal.addEventListener('abort', () => phase.abort())
}
