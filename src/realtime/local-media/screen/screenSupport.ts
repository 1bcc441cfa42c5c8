import { text } from '@/lib/language/text'
import {
  canShareDesktopSound,
  hasDesktopScreenSharePicker,
  type ScreenShareType,
} from '@/lib/platform/desktopScreenShare'
import { isIosDevice, isMobileOrTabletBrowser } from '@/lib/platform/device'
import { isSafariLike } from '@/lib/platform/isSafariLike'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { getCaptureSettings } from '../surfaces/trackTools'

/** What the browser's picker is asked to offer first. */
export const DISPLAY_SURFACES: Partial<Record<ScreenShareType, string>> = {
  screen: 'monitor',
  window: 'window',
  tab: 'browser',
}

/** Whether the phone's own engine, which the session's client drives, captures the screen. */
export const hasNativeScreenShare = (client?: MediaClient | null): boolean => !!client?.isNativeEngineClient

/** Whether this device can share a screen at all. */
export const canCaptureScreen = (client?: MediaClient | null): boolean =>
  hasNativeScreenShare(client) ||
  (typeof globalThis.navigator?.mediaDevices?.getDisplayMedia === 'function' && !isIosDevice())

/** Whether a screen share can carry the computer's sound. */
export function canCaptureSystemAudio(): boolean {
  if (hasDesktopScreenSharePicker()) return canShareDesktopSound()
  if (isMobileOrTabletBrowser() || isSafariLike()) return false
  const userAgent = globalThis.navigator?.userAgent ?? ''
  return /(Chrome|Chromium|Edg)\//.test(userAgent) && !/(OPR|SamsungBrowser)\//.test(userAgent)
}

/** Whether the computer's sound can be shared without a picture. */
export const canShareComputerAudio = (): boolean => canCaptureScreen() && canCaptureSystemAudio()

export type ScreenAudioSupportKind =
  | 'desktop'
  | 'desktopSoundOff'
  | 'mobile'
  | 'safari'
  | 'unsupported'
  | 'tab'
  | 'screen'
  | 'window'

/** Why a share came without sound. */
export function screenAudioSupportKind(
  picture: MediaStreamTrack | null,
  type: ScreenShareType = 'screen',
): ScreenAudioSupportKind {
  if (hasDesktopScreenSharePicker()) return canShareDesktopSound() ? 'desktopSoundOff' : 'desktop'
  if (isMobileOrTabletBrowser()) return 'mobile'
  if (isSafariLike()) return 'safari'
  if (!canCaptureSystemAudio()) return 'unsupported'
  const surface = getCaptureSettings(picture).displaySurface ?? DISPLAY_SURFACES[type]
  if (surface === 'browser') return 'tab'
  return surface === 'monitor' ? 'screen' : 'window'
}

/** How the browser captures a share's sound; null for a share without one. */
export function describeSharedAudioSettings(capture: MediaStream) {
  const [sound] = capture.getAudioTracks()
  if (!sound) return null
  const {
    channelCount = null,
    echoCancellation = null,
    noiseSuppression = null,
    autoGainControl = null,
  } = getCaptureSettings(sound)
  const isUnprocessed = [echoCancellation, noiseSuppression, autoGainControl].every((isOn) => isOn === false)
  return {
    channelCount,
    echoCancellation,
    noiseSuppression,
    autoGainControl,
    isMusicGrade: channelCount === 2 && isUnprocessed,
  }
}

/** Why this device shares no sound, and what to do instead. */
export function explainMissingSound(canAddVideo: boolean): string {
  if (isMobileOrTabletBrowser()) return text('Mobile devices can’t share device audio with a screen share.')
  if (hasDesktopScreenSharePicker()) {
    return canAddVideo
      ? text(
          'The app can share your screen on this computer, but not its sound. To play a video with sound, add it to your stage from Elements.',
        )
      : text(
          'The app can share your screen on this computer, but not its sound. To play a video with sound, open this meeting in Chrome or Edge and share the tab the video is playing in.',
        )
  }
  return canAddVideo
    ? text(
        'This browser can share your screen, but not its sound. To play a video with sound, add it to your stage from Elements, or share its tab from Chrome or Edge.',
      )
    : text(
        'This browser can share your screen, but not its sound. To play a video with sound, use Chrome or Edge and share the tab the video is playing in.',
      )
}
