import {
  registrationLinkRefusal,
  type RegistrationLinkReply,
} from '@/entry/links/registration/useRegistrationLink'

/** Why the gate stays shut before anybody has asked at the room's door. */
export type EntryGateState =
  | 'deleted'
  | 'ended'
  | 'registration-pending'
  | 'registration-waitlisted'
  | 'event-cancelled'
  | 'visit-cancelled'
  | 'visit-moved'
  | 'event-moved'
  | 'registration-cancelled'
  | 'not-approved'
  | 'link-invalid'
  | 'registration-unavailable'

type Registration = RegistrationLinkReply & { canceled?: boolean; status?: string }

interface EntryFacts {
  roomDeleted: boolean
  isStillIn: boolean
  roomEnded: boolean
  isCancelled: boolean
  /** The appointment that a patient's link was mailed for was called off, or is in another room. */
  visitClosedBecause: EntryGateState | null
  isElsewhere: boolean
  isManager: boolean
  /** Null without a personal link, and while its lookup has no answer: the door decides then. */
  registration: Registration | null
}

function registrationState(registration: Registration): EntryGateState | null {
  const { status = '', canceled, cancelled, rejected, success, meeting } = registration
  if (registration.pending) return 'registration-pending'
  if (registration.waitlisted) return 'registration-waitlisted'
  const refusal = registrationLinkRefusal({ code: registration.code })
  if (refusal === 'event-cancelled') return refusal
  if (cancelled || canceled || ['cancelled', 'canceled'].includes(status)) return 'registration-cancelled'
  if (rejected || ['rejected', 'removed'].includes(status)) return 'not-approved'
  if (refusal === 'link-invalid') return refusal
  if (success === false) return 'registration-unavailable'
  return success && meeting?.meetingEnded ? 'ended' : null
}

/** Null when the way is free. */
export function entryGateState({
  roomDeleted,
  isStillIn,
  roomEnded,
  isCancelled,
  visitClosedBecause,
  isElsewhere,
  isManager,
  registration,
}: EntryFacts): EntryGateState | null {
  if (roomDeleted) return 'deleted'
  if (isStillIn) return null
  // With a personal link, this tab may have been at a try-out, or at last week's class.
  if (roomEnded && !registration) return 'ended'
  if (visitClosedBecause) return visitClosedBecause
  if (isCancelled) return 'event-cancelled'
  if (isElsewhere) return 'event-moved'
  return isManager || !registration ? null : registrationState(registration)
}
