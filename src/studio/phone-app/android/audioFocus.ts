import { recordOf } from '@protocol/fields'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { callNativePlugin, getNativeRuntime, isNativePluginAvailable } from '@/lib/platform/nativePlugins'
import { NATIVE_CALL_TIMEOUT_MS } from '@/lib/platform/nativeVoice'
import { errorMessageOf } from '@/realtime/media/mediaErrors'

const PLUGIN = 'NativeMeeting'

/** Which app controls the sound on Android, as the app's meeting service reports it. */
export interface AudioFocus {
  interrupted?: boolean
  focusLost?: boolean
  focusOwner?: string
  focusResult?: string
  callMode?: boolean
  ringtoneActive?: boolean
  notificationPermissionGranted?: boolean
  /** The app is too old to tell. */
  legacy?: boolean
}

export const hasMeetingService = (): boolean => isNativePluginAvailable(PLUGIN)

async function ask(method: string): Promise<AudioFocus> {
  try {
    const answer = await withDeadline(callNativePlugin(PLUGIN, method), NATIVE_CALL_TIMEOUT_MS)
    return answer === TIMED_OUT ? { legacy: true } : recordOf(answer)
  } catch (error) {
    logger.warn(`[MeetingService] ${method} failed:`, errorMessageOf(error))
    return { legacy: true }
  }
}

export const getNativeAudioFocus = () => ask('getAudioFocus')
export const requestNativeAudioFocus = () => ask('requestAudioFocus')
export const stopNativeMeetingService = () => ask('stopMeetingService')

/** Interrupted although nobody else has the sound: asking again is enough. */
export const shouldRequestAudioFocus = (focus: AudioFocus): boolean =>
  focus.interrupted === true && !focus.focusLost && !focus.callMode && !focus.ringtoneActive

/**
 * An app that isn't a call took the sound and never gave it back. Only restarting the service
 * helps.
 */
export const isFocusStranded = (focus: AudioFocus): boolean =>
  !!(focus.interrupted && focus.focusLost && focus.notificationPermissionGranted) &&
  focus.focusOwner !== 'webview' &&
  !focus.callMode &&
  !focus.ringtoneActive

/** Hears an event of the meeting service until the signal aborts. Rejects when it cannot. */
export async function hearMeetingService(
  event: 'audioFocusChanged' | 'audioRouteChanged' | 'networkChanged',
  listener: (details: Record<string, unknown>) => void,
  signal: AbortSignal,
): Promise<void> {
  const hear = (details: unknown) => signal.aborted || listener(recordOf(details))
  const handle = await getNativeRuntime()?.addPluginListener(PLUGIN, event, hear)
  const remove = () => void handle?.remove().catch(() => {})
  if (signal.aborted) remove()
  else signal.addEventListener('abort', remove)
}
