import { recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'

/** What the way into a room knows so far; a missing fact counts as false. */
export interface EntryFacts {
  isRecorderMode?: boolean
  isGuest?: boolean
  /** The address marks a guest. */
  isGuestParam?: boolean
  authChecked?: boolean
  authGateSlow?: boolean
  currentUser?: object | null
  hasRegistrationToken?: boolean
  requiresRoomLookup?: boolean
  roomLookupDone?: boolean
  roomLookupSettled?: boolean
  roomLookupError?: unknown
  /** The person picked one of their own rooms on the prejoin screen. */
  joinedOwnSelectedRoom?: boolean
}

export const isGuestEntry = ({
  isRecorderMode,
  isGuestParam,
  authChecked,
  currentUser,
}: EntryFacts): boolean => !isRecorderMode && (!!isGuestParam || (!!authChecked && !currentUser))

export const isGuestOrUnresolvedIdentity = (facts: EntryFacts): boolean =>
  !facts.isRecorderMode && (!!facts.isGuest || (!facts.authChecked && !facts.currentUser))

/** Whether the entry has to wait for the room's record. */
export function shouldLookUpRoomBeforeJoin(facts: EntryFacts): boolean {
  const { authChecked, currentUser } = facts
  if (facts.isRecorderMode || !facts.requiresRoomLookup || facts.roomLookupError) return false
  const isVisitor = !!(facts.isGuest || facts.isGuestParam || facts.hasRegistrationToken)
  if (authChecked && currentUser && !isVisitor && facts.joinedOwnSelectedRoom) return false
  if ((facts.roomLookupDone && authChecked) || (facts.roomLookupSettled && facts.authGateSlow)) return false
  return !authChecked || isVisitor || !!currentUser
}

/** A prejoin that was passed for another room does not count. */
export function isPrejoinCompleteForRoom(facts: {
  storedComplete?: unknown
  storedRoomScope?: unknown
  requestedRoomScope?: unknown
}): boolean {
  const scope = trimmedTextOf(facts.requestedRoomScope)
  return !!facts.storedComplete && scope !== '' && scope === trimmedTextOf(facts.storedRoomScope)
}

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

/** A default that arrives late never moves a switch that the person has touched. */
export function applyMicIntentDefault(facts: {
  wasTouched: boolean
  currentIntent: boolean
  nextDefault: boolean
}) {
  return { shouldApply: !facts.wasTouched, value: facts.wasTouched ? facts.currentIntent : facts.nextDefault }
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
