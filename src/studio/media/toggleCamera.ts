import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { isNativeApp } from '@/lib/platform/device'
import { toast } from '@/lib/toasts/toast'
import { releasePreviews } from '@/realtime/local-media/devices/previews'
import { describeDeviceError } from '@/realtime/local-media/publishing/deviceErrors'
import { rememberCameraChoice } from '../gate/prejoinMemory'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { deviceWishesOf } from './deviceWishes'
import { isCameraKeptOff } from './hostGrants'

const changesOf = studioPart((): { running: { on: boolean } | null } => ({ running: null }))

/** Whether the camera is on, in the session or, before that has joined, as the person wants to enter. */
export function isCameraOn(studio: Studio): boolean {
  const session = studio.media.get()
  return session.joined ? session.isCameraOn : deviceWishesOf(studio).get().isCameraOn
}

/** Whether the host lets this person switch the camera on; says why not. */
function mayShowCamera(studio: Studio): boolean {
  const isKeptOff = isCameraKeptOff(studio)
  if (isKeptOff) {
    toast(translate('Cameras are turned off'), {
      description: translate('The host turned off cameras. You can turn yours on when the host allows it.'),
    })
  }
  return !studio.role.get().areControlsLocked && !isKeptOff
}

const reportOnPhone = (error: unknown) =>
  void import('@/realtime/local-media/native/camera/cameraIssues')
    .then(({ reportPhoneCameraIssue }) => reportPhoneCameraIssue('Phone camera could not start', error))
    .catch(() => {})

/** The camera button. Returns false when the change failed. */
export async function toggleStudioCamera(studio: Studio): Promise<boolean> {
  const changes = changesOf(studio)
  const change = { on: !isCameraOn(studio) }
  // A camera can be switched off while it is still starting. All other presses during a change are
  // ignored.
  const cancelsStart = changes.running?.on && !change.on
  if (changes.running && !cancelsStart) return true
  if (change.on && !mayShowCamera(studio)) return true
  changes.running = change
  const resumePreviews = change.on ? await releasePreviews('camera') : null
  try {
    if (change.on && (changes.running !== change || isCameraOn(studio) || !mayShowCamera(studio))) return true
    rememberCameraChoice(change.on)
    deviceWishesOf(studio).patch({ isCameraOn: change.on })
    const { joined, toggleCamera } = studio.media.get()
    if (joined) await toggleCamera()
    return true
  } catch (error) {
    logger.warn('[Studio] toggleCamera rejected:', error)
    if (isNativeApp()) reportOnPhone(error)
    toast(describeDeviceError(error, { device: 'camera' }))
    return false
  } finally {
    if (changes.running === change) changes.running = null
    resumePreviews?.()
  }
}
