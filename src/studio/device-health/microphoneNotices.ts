/*
 * Boils the state of session, room and leaving down to one health value and turns its changes into
 * toasts. `trouble` remembers across changes that something was wrong, so that a recovery is
 * announced only after a trouble. At most one of these toasts is kept up at a time.
 */
import { translate } from '@/lib/language/translate'
import { showToast, type ToastHandle } from '@/lib/toasts/toast'
import { isLeaving, type Studio } from '../state/Studio'
import { watchAll } from '../state/watch'

/** A microphone that the session brings back sooner is not worth a word. */
const RESTORING_FOR_LONG_MS = 5_000

/**
 * "explained": another notice says that the device is blocked or missing. "unsure": the session is
 * still finding out.
 */
type MicrophoneHealth = 'outside' | 'explained' | 'unsure' | 'restoring' | 'dead' | 'live'

/**
 * The first match wins. Silence is checked before a dead track, so a track that dies while silence
 * is being dealt with reads as "unsure" and raises no offline notice.
 */
function readHealth(studio: Studio): MicrophoneHealth {
  const session = studio.media.get()
  if (!session.joined || isLeaving(studio) || studio.room.get().isForceDisconnected) return 'outside'
  if (session.micPermissionDenied || session.captureDeviceIssue?.kind === 'microphone') return 'explained'
  if (session.micSilenceFailed || session.micSilenceRecovery) return 'unsure'
  if (session.micTrackDied) return session.micRestoring ? 'restoring' : 'dead'
  return session.micRecoveryProven && !session.micRestoring ? 'live' : 'unsure'
}

const showOffline = () =>
  showToast({
    title: translate('Microphone offline'),
    description: translate(
      'Your microphone stopped unexpectedly. Check your headset connection and permissions, or pick a different microphone.',
    ),
    variant: 'destructive',
    duration: 10_000,
  })

const showRestored = () =>
  showToast({
    title: translate('Microphone restored'),
    description: translate('Your microphone is back online.'),
    duration: 6_000,
  })

/** Says once that the microphone has stopped, and once that it is back. */
export function followMicrophoneHealth(studio: Studio, signal: AbortSignal): void {
  let notice: ToastHandle | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let trouble: 'offline' | 'silent' | null = null
  // Called without an argument, it only takes the present notice down.
  const replace = (show?: () => ToastHandle) => {
    notice?.dismiss()
    notice = show?.()
  }
  const tellOffline = () => {
    if (trouble !== 'offline') replace(showOffline)
    trouble = 'offline'
  }
  const read = () => ({ health: readHealth(studio), isSilent: studio.media.get().micSilenceFailed })
  const follow = ({ health, isSilent }: ReturnType<typeof read>) => {
    // Any change cancels a pending offline notice, so a microphone back after 4 s is never
    // mentioned. "unsure" matches no branch below and leaves notice and `trouble` as they are.
    clearTimeout(timer)
    if (health === 'outside' || health === 'explained') {
      replace()
      // A dead track is remembered even though another notice explains it, so that its return is
      // still announced.
      trouble = health === 'explained' && studio.media.get().micTrackDied ? 'offline' : null
    } else if (isSilent) trouble = 'silent'
    else if (health === 'restoring') timer = setTimeout(tellOffline, RESTORING_FOR_LONG_MS)
    else if (health === 'dead') tellOffline()
    else if (health === 'live' && trouble) {
      replace(showRestored)
      trouble = null
    }
  }
  watchAll([studio.media, studio.room, studio.leaving], read, follow, signal)
  signal.addEventListener('abort', () => {
    clearTimeout(timer)
    replace()
  })
}
