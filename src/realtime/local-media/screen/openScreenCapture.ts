/*
 * Gets a stream of the screen, from the native client where there is one and otherwise through
 * getDisplayMedia. The wanted type is announced to the desktop picker before the request, and a
 * refusal noted there comes out as a NotAllowedError, like a browser's. The toast builder reads
 * the message and name of such an error to choose between a permission hint, nothing and a general
 * failure.
 */
import { translate } from '@/lib/language/translate'
import {
  canShareDesktopSound,
  hasDesktopScreenSharePicker,
  usesSystemScreenSharePicker,
  type ScreenShareType,
} from '@/lib/platform/desktopScreenShare'
import { isSafariLike } from '@/lib/platform/isSafariLike'
import {
  isScreenSharePickRefused,
  prepareScreenSharePick,
  requestDisplayMediaGuarded,
} from '@/lib/platform/screenSharePicks'
import type { ShowToastOptions } from '@/lib/toasts/toast'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf, hasErrorName } from '@/realtime/media/mediaErrors'
import { DISPLAY_SURFACES, hasNativeScreenShare } from './screenSupport'

const PICTURE = { cursor: 'always', width: { max: 1920 }, height: { max: 1920 }, frameRate: { max: 30 } }

/** Unprocessed, and without the meeting's own sound, which would come back as an echo. */
const SOUND = {
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
  channelCount: 2,
  restrictOwnAudio: true,
}

const isRefusal = (error: unknown) => hasErrorName(error, ['AbortError', 'NotAllowedError'])

async function getDisplayMediaWithAudioFallback(video: MediaTrackConstraints, withSound: boolean) {
  const { mediaDevices } = navigator
  if (!withSound) return mediaDevices.getDisplayMedia({ video })
  return mediaDevices.getDisplayMedia({ video, audio: SOUND }).catch((error: unknown) => {
    // A person who refused must not face a second picker. Other failures may come from the wish
    // for sound, so those are tried again with the picture alone.
    if (isRefusal(error) || isScreenSharePickRefused()) throw error
    return mediaDevices.getDisplayMedia({ video })
  })
}

/** Lets the person pick what to share, in the browser's picker or the desktop shell's. The caller stops the capture. */
export async function openScreenCapture(
  withSound = false,
  type: ScreenShareType = 'screen',
  client?: MediaClient | null,
): Promise<MediaStream> {
  if (hasNativeScreenShare(client))
    return (await import('../native/screen/startNativeScreenCapture')).startNativeScreenCapture()
  if (typeof navigator.mediaDevices?.getDisplayMedia !== 'function') {
    throw new Error('Screen capture is not supported in this browser.')
  }
  const displaySurface = DISPLAY_SURFACES[type]
  // Sound is left out of the request for Safari-like browsers, and for a desktop picker that
  // cannot share it.
  const asksForSound =
    withSound && !isSafariLike() && (!hasDesktopScreenSharePicker() || canShareDesktopSound())
  const capture = () =>
    getDisplayMediaWithAudioFallback({ ...PICTURE, ...(displaySurface && { displaySurface }) }, asksForSound)
  prepareScreenSharePick(type)
  try {
    return await (usesSystemScreenSharePicker() ? requestDisplayMediaGuarded(capture) : capture())
  } catch (error) {
    // The refusal is kept apart from the error that the request throws, so it is turned into the
    // name for which buildScreenShareErrorToast returns null.
    throw isScreenSharePickRefused()
      ? new DOMException('Permission denied by user', 'NotAllowedError')
      : error
  }
}

/** What to tell somebody whose capture failed; null when they closed the picker themselves. */
export function buildScreenShareErrorToast(error: unknown): ShowToastOptions | null {
  const message = errorMessageOf(error)
  // This comes before the check of the name: a denial by the system can be a NotAllowedError too,
  // and would otherwise pass without a word.
  if (/permission denied by system/i.test(message)) {
    return {
      variant: 'destructive',
      title: translate('Screen recording permission needed'),
      description: translate(
        'Allow screen recording for this app or browser in your system’s privacy settings, then reopen it and share again.',
      ),
      duration: 20_000,
    }
  }
  if (hasErrorName(error, ['NotAllowedError'])) return null
  return {
    variant: 'destructive',
    title: translate("Couldn't start screen share"),
    description: translate(
      'Your screen could not be captured. Try again, or choose another screen or window.',
    ),
    duration: 6_000,
  }
}
