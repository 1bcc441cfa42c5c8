import { recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'

/** What the way into a room knows so far; a missing fact counts as false. */
interface EntryFacts {
  isRecorderMode?: boolean
  /** The address has the parameter for guests. */
  isGuestParam?: boolean
  authChecked?: boolean
  currentUser?: object | null
}

export const isGuestEntry = ({
  isRecorderMode,
  isGuestParam,
  authChecked,
  currentUser,
}: EntryFacts): boolean => !isRecorderMode && (!!isGuestParam || (!!authChecked && !currentUser))

/** A guest starts muted until the room is known to allow otherwise. */
export function initialMicOnForEntry(facts: {
  isGuest?: boolean
  room?: object | null
  fallbackMicOn?: boolean
}) {
  const { muteParticipants, muteParticipantsOnEntry } = recordOf(facts.room)
  if (facts.isGuest && (!facts.room || muteParticipants || muteParticipantsOnEntry)) return false
  return facts.fallbackMicOn ?? true
}

export const isAndroidUserAgent = (browser?: { userAgent?: unknown } | null): boolean =>
  /android/i.test(textOf(browser?.userAgent))

/**
 * Shown on Android after the entry: an open microphone makes the volume buttons change the volume
 * of calls instead of media.
 */
export const ANDROID_VOLUME_HINT = {
  title: text("Can't hear the meeting?"),
  description: text(
    'Your volume buttons may now control call volume. Press a volume button, open the full volume panel, and raise Media volume.',
  ),
  duration: 12_000,
}
