/*
 * Listens for changes of the audio outputs and turns failed speaker switches into log entries and
 * toasts. The module's two variables are shared by all callers on the page, which is how many
 * players failing together lead to a single message.
 */
import { recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { NATIVE_AUDIO_ROUTE_EVENT } from '@/realtime/playback/audioEvents'

const SAME_TOAST_AGAIN_MS = 30_000

let hasLoggedUnsupported = false
/**
 * `-Infinity` makes the first failure count as long past the waiting time, whatever its speaker.
 */
let lastToast = { speakerId: '', at: -Infinity }

/** Calls back when speakers have come or gone, or the phone has taken another route. */
export function onOutputsChange(listener: () => void, signal: AbortSignal) {
  window.addEventListener(NATIVE_AUDIO_ROUTE_EVENT, listener, { signal })
  // Browsers leave `mediaDevices` undefined on insecure pages; then only the native event is
  // heard.
  navigator.mediaDevices?.addEventListener('devicechange', listener, { signal })
}

function wordsOf(error: unknown): string {
  // Name, code and message are joined because an error may carry its telling word in any of them.
  const { name, code, message } = recordOf(error)
  return [name, code, message].map(textOf).join(' ')
}

/** Whether the track cannot switch its output at all. */
export const isSwitchUnsupported = (error: unknown) => /NOT_SUPPORTED|NotSupportedError/.test(wordsOf(error))

function describeFailure(error: unknown, speakerId: string): string {
  if (/NotAllowedError|SecurityError/.test(wordsOf(error)))
    return translate(
      'Your browser blocked switching to this speaker. Check this site’s microphone and speaker permissions, or open the meeting directly if it is embedded. You can also use System Default in Audio Settings.',
    )
  return speakerId
    ? translate(
        'Some meeting audio may still use your previous output. Reconnect your headphones or try System Default in Audio Settings.',
      )
    : translate(
        'Some meeting audio may still use the old speaker. Check your system output or try another device in Audio Settings.',
      )
}

/** Tells the person that a speaker could not be chosen: once, however many players fail with it. */
export function reportSpeakerSwitchFailure(error: unknown, speakerId: string) {
  // This failure is logged once per page and shows no toast.
  if (isSwitchUnsupported(error)) {
    if (!hasLoggedUnsupported)
      logger.warn(
        '[AgoraAudioTrackPlayer] Speaker switching is not supported for this track; it plays on the system output:',
        error,
      )
    hasLoggedUnsupported = true
    return
  }
  logger.warn('[AgoraAudioTrackPlayer] Failed to switch speaker output:', error)
  // Only the last toast is remembered, so failures of A, B and A again show three toasts even
  // within 30 seconds. A suppressed failure does not extend the wait.
  if (lastToast.speakerId === speakerId && Date.now() - lastToast.at < SAME_TOAST_AGAIN_MS) return
  lastToast = { speakerId, at: Date.now() }
  toast({
    title: translate('Speaker could not switch'),
    description: describeFailure(error, speakerId),
    variant: 'destructive',
  })
}
