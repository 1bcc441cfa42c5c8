/*
 * Holds the wording for trouble with the phone's call, as errors kept in the session and as short
 * notices. The errors are built once with `text` when the module loads, while the notices call
 * `translate` each time they are needed. The voice code passes entries of `VOICE_ERRORS` to the
 * session by name, but the tests compare some full sentences, so a new wording has to change there
 * too.
 */
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'

/** What the session's error says when the phone's call is in trouble. */
export const VOICE_ERRORS = {
  notStarted: text('Meeting audio could not start safely. Tap the mic to try again.'),
  listenOnly: text(
    'You can hear the meeting. The microphone needs the phone’s call access. Tap the mic to try again.',
  ),
  backupMode: text('Meeting audio switched to backup mode. Tap the mic to talk.'),
  lockedOff: text('Your microphone is off. You can still hear the meeting.'),
  notLocked: text('Your microphone could not be locked. Leave the meeting and rejoin.'),
  notUnmuted: text('Your microphone could not turn on. Try again.'),
  stayedOff: text('Your microphone stayed off. Tap the mic to reconnect audio.'),
  paused: text('Meeting audio is paused. Tap the mic to reconnect when you are ready.'),
  stalled: text('Meeting audio lost its connection. Tap the mic to reconnect.'),
}

/**
 * Sends the person to Settings, since a tap in the page cannot lift a block made there.
 */
export function showMicrophoneBlocked(): void {
  toast(translate('Microphone is blocked'), {
    description: translate(
      'Halvo Studio cannot use your microphone. Turn it on in Settings, then rejoin to talk.',
    ),
  })
}

/** For a tap on the microphone that did not bring the meeting's sound back. */
export const describeStillPaused = (hasFailed: boolean) =>
  hasFailed
    ? {
        title: translate('Meeting audio could not resume'),
        description: translate('Try again. If audio stays paused, leave and rejoin.'),
      }
    : {
        title: translate('Meeting audio is still paused'),
        description: translate(
          'Finish the other call, then tap the mic to resume meeting audio. Your mic choice stays the same.',
        ),
      }
