import { recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'

/** What the way into a room knows so far; a missing fact counts as false. */
interface EntryFacts {
  isRecorderMode?: boolean
  /** The address marks a guest. */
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

/** For Android after the entry: an open microphone moves the volume buttons from media to calls. */
export const ANDROID_VOLUME_HINT = {
  title: text("Can't hear the meeting?"),
  description: text(
    'Your volume buttons may now control call volume. Press a volume button, open the full volume panel, and raise Media volume.',
  ),
  duration: 12_000,
}
