import { logger } from '@/lib/logging/logger'
import { APP_STATE_EVENT } from '@/lib/platform/phone/appStateEvents'
import { getOriginMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { watchCapture } from '../devices/watchCapture'

/** A camera that gives no pictures for this long, with the page in front, is held by somebody else. */
export const CAMERA_MUTE_RECHECK_MS = 3_000

interface Recovery {
  canRecover: () => boolean
  recover: (options?: { expectedInterruption: boolean }) => void
}

/** Whether the phone app says that it is in the background, where a camera stops as a rule. */
export const isAppInBackground = () =>
  document.documentElement.getAttribute('data-native-app-state') === 'background'

/** Asks for a recovery when the camera ends or stays dark. In the background both are normal, and it waits. */
export function watchCamera(
  track: LocalVideoTrack,
  signal: AbortSignal,
  { canRecover, recover }: Recovery,
): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  signal.addEventListener('abort', () => clearTimeout(timer))

  function checkStillMuted() {
    if (!getOriginMediaStreamTrack(track)?.muted || document.hidden || isAppInBackground()) return
    if (!canRecover()) return onSystemMute(true)
    logger.warn('[Agora] Camera still muted with the page in front - recovering it')
    recover()
  }

  function onSystemMute(isMuted: boolean) {
    clearTimeout(timer)
    if (isMuted) timer = setTimeout(checkStillMuted, CAMERA_MUTE_RECHECK_MS)
  }

  function onEnded() {
    if (!isAppInBackground()) return recover()
    const onAppState = () => !isAppInBackground() && recover({ expectedInterruption: true })
    window.addEventListener(APP_STATE_EVENT, onAppState, { signal })
  }

  watchCapture(track, signal, { onEnded, onSystemMute })
}
