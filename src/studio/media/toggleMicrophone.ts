import { recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { rememberMicOn } from '../gate/prejoinMemory'
import type { Studio } from '../state/Studio'
import { deviceWishesOf } from './deviceWishes'
import { isKeptMuted } from './hostGrants'

/** These failures have notices of their own. */
const TOLD_ELSEWHERE = /halvo-mic-acquire-timeout|denied|permission/i
const isFailedMute = (error: unknown) => recordOf(error).code === 'MIC_MUTE_FAILED'

/** Whether the microphone is off, in the session or, before that has joined, as the person wants to enter. */
export function isMicrophoneOff(studio: Studio): boolean {
  const { joined, isMuted } = studio.media.get()
  return joined ? isMuted : !deviceWishesOf(studio).get().isMicOn
}

/** On a phone the button also brings back audio that the system took away. Null when there is none to bring back. */
function restorePhoneAudio({ media, room }: Studio): Promise<unknown> | null {
  const { joined, nativeVoiceMode, nativeVoiceNeedsReconnect, nativeVoiceCallInterrupted, toggleMute } =
    media.get()
  if (joined && nativeVoiceNeedsReconnect) {
    room.get().voidSelfUnmuteRestore()
    rememberMicOn(false)
    return toggleMute().catch((error: unknown) => logger.warn('[Studio] audio reconnect failed:', error))
  }
  if (!joined || !nativeVoiceMode || !nativeVoiceCallInterrupted) return null
  return toggleMute().catch((error: unknown) => {
    logger.warn('[Studio] audio resume failed:', error)
    toast(translate('Meeting audio could not resume'), {
      description: translate('Try again. If audio stays paused, leave and rejoin.'),
    })
  })
}

/** Whether the room lets this person speak now; says why not. */
function mayUnmute(studio: Studio): boolean {
  const { role, room } = studio
  if (isKeptMuted(studio)) {
    toast(translate('Muted'), {
      description: translate(
        'The host has turned off attendee microphones. You can speak when the host allows it.',
      ),
    })
    return false
  }
  // While the page is disconnected from the room, it may have missed a host's mute. Hosts can't be
  // muted.
  if (room.get().isRoomJoinConfirmed || role.get().canManage) return true
  room.get().retryJoinedState()
  toast(translate('Room controls are reconnecting. Try again in a moment.'))
  return false
}

async function switchOff({ media }: Studio): Promise<void> {
  try {
    await media.get().forceMute({ keepCapture: true })
  } catch (error) {
    logger.warn('[Studio] microphone cancellation failed:', error)
    if (isFailedMute(error)) return
    toast.error(translate('Could not mute your microphone'), {
      description: translate('Please check your mic icon, your audio may still be live.'),
    })
  }
}

async function switchOn({ media }: Studio): Promise<void> {
  try {
    await media.get().toggleMute({ muted: false })
    // A phone may refuse without an error.
    const { joined, isMuted, microphonePendingOn } = media.get()
    if (joined && isMuted && !microphonePendingOn) rememberMicOn(false)
  } catch (error) {
    logger.warn('[Studio] toggleMute rejected:', error)
    rememberMicOn(false)
    if (isFailedMute(error) || TOLD_ELSEWHERE.test(textOf(recordOf(error).message))) return
    toast.error(translate('Microphone problem'), {
      description: translate('Could not change your microphone state. Please try again.'),
    })
  }
}

/** The microphone button, or with `mute` or `unmute` a wish for one state. A press while it still opens cancels that. */
export async function handleToggleMicPreference(
  studio: Studio,
  { mute = false, unmute = false } = {},
): Promise<void> {
  const restoring = mute || unmute ? null : restorePhoneAudio(studio)
  if (restoring) return restoring.then(() => {})
  const { joined, microphonePendingOn } = studio.media.get()
  const pressTurnsOn = !microphonePendingOn && isMicrophoneOff(studio)
  const isOn = unmute || (!mute && pressTurnsOn)
  // Locked controls prevent only unmuting. Everybody may always mute themselves.
  if (isOn && (studio.role.get().areControlsLocked || !mayUnmute(studio))) return
  studio.room.get().voidSelfUnmuteRestore()
  deviceWishesOf(studio).patch({ isMicOn: isOn })
  rememberMicOn(isOn)
  if (!isOn) await switchOff(studio)
  else if (joined) await switchOn(studio)
}
