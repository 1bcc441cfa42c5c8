/*
 * Translates a refused media token into a route, as plain data that the caller carries out. Codes
 * with a meaning of their own are matched first, then the clinic's messages, and what is left
 * becomes another attempt or an exit. The same code can lead to different places, depending on
 * whether the person is entering for the first time or has been inside. Nothing here keeps state
 * or changes the studio.
 */
import { idText, textOf } from '@protocol/fields'
import {
  DOOR_REFUSAL_PREFIX,
  doorRefusalScreen,
  isRetryableLookupStatus,
} from '@/entry/links/refusals/refusalScreens'
import { CLINIC_ROOM_BUSY, telehealthRefusalMessage } from '@/entry/links/refusals/telehealthRefusals'
import { text } from '@/lib/language/translate'
import type { MediaTokenRefusal } from '@/realtime/room/credentials/tokens/MediaTokenResult'
import type { MediaAccess, PassRefusal, VisitRecovery } from '../../state/MediaAccess'

const ROOM_RECHECK_MS = 15_000
const BUSY_RECHECK_MS = 10_000

/** What the page does about a refused media token. */
export type RefusalRoute =
  | { to: 'wait'; shown: MediaAccess; ms: number }
  | { to: 'screen'; refusal: PassRefusal }
  | { to: 'exit'; reason: string }
  | { to: 'ended' | 'waiting-room' | 'password' | 'deleted' | 'new-identity' | 'nowhere' }
  | { to: 'another-attempt' }

export interface DoorFacts {
  /** The page asks for the room's own channel and has never been inside. */
  isFirstEntry: boolean
  /** The person is a guest whose identity hasn't been renewed yet. */
  canRenewIdentity: boolean
}

/**
 * The order of the checks matters: people who don't manage the visit only learn that they have to
 * wait, and a manager without any clinic is told so before being offered a start. A session id
 * means that an earlier call may still be running, hence the warning.
 */
function describeVisit({ manager, clinicSelectionRequired, clinics, sessionId }: VisitRecovery): string {
  if (!manager) return text('Please wait for the clinic to start your visit.')
  if (clinicSelectionRequired && clinics.length === 0)
    return text('No verified clinic is available for this room. Please contact support.')
  return sessionId
    ? text(
        'The earlier visit could not be identified. Starting a new visit ends the earlier call for everyone.',
      )
    : text('Choose a verified clinic to start this visit.')
}

function visitRefusal({
  code,
  recoverySessionId,
  clinicSelectionRequired,
  clinics,
}: MediaTokenRefusal): PassRefusal {
  // Whether the person manages the visit is read from the code alone, since the two codes differ
  // only in that.
  const visit = {
    manager: code === 'visit_identity_unknown_manager',
    sessionId: recoverySessionId,
    clinicSelectionRequired,
    clinics: clinics.map(({ id, name }) => ({ id: idText(id), name: textOf(name) })),
  }
  return { message: describeVisit(visit), visit }
}

/**
 * Null means that the code alone decides nothing here, and routeRefusal goes on with its general
 * rules.
 */
function routeByCode(
  answer: MediaTokenRefusal,
  { isFirstEntry, canRenewIdentity }: DoorFacts,
): RefusalRoute | null {
  const { code, err } = answer
  switch (code) {
    case 'ROOM_NOT_STARTED': {
      const message = text('Ask the person who shared it for help.')
      // Both cases are rechecked after 15 seconds. Only the display differs: a room that is
      // switched off shows a refusal instead of the prospect of a start.
      const isOff = answer.reason === 'room_switched_off'
      const shown: MediaAccess = isOff ? { at: 'refused', refusal: { code, message } } : { at: 'not-started' }
      return { to: 'wait', shown, ms: ROOM_RECHECK_MS }
    }
    case 'ADMISSION_GRANT_REQUIRED':
      // Without this reason the missing grant is no proof that the meeting is over, so the general
      // rules decide.
      return answer.reason === 'meeting_ended' ? { to: 'ended' } : null
    case 'visit_identity_unknown':
    case 'visit_identity_unknown_manager':
      return { to: 'screen', refusal: visitRefusal(answer) }
    case 'WEBINAR_BROADCAST_NOT_LIVE':
    case 'WAITING_ROOM_REQUIRED':
      return { to: 'waiting-room' }
    // Another event is running in the room. Most of these people are early for the next one.
    case 'WEBINAR_OCCURRENCE_ACTIVE':
      return {
        to: 'wait',
        shown: { at: 'refused', refusal: { code, message: err } },
        ms: BUSY_RECHECK_MS,
      }
    case 'MEETING_LOCKED': {
      const message = text('The host has locked this room, so no one new can come in right now.')
      // A lock keeps out newcomers. Somebody who has been inside, for example on the way to a
      // breakout room, gets another attempt instead of the waiting message.
      if (!isFirstEntry) return { to: 'another-attempt' }
      return { to: 'wait', shown: { at: 'refused', refusal: { code, message } }, ms: ROOM_RECHECK_MS }
    }
    case 'capacity-reached':
      return isFirstEntry ? { to: 'exit', reason: 'full' } : { to: 'another-attempt' }
    case 'ROOM_DELETED':
      // Only a first entry is handed to the page for deleted rooms. Later the person stays in the
      // studio and reads the message there.
      if (isFirstEntry) return { to: 'deleted' }
      return { to: 'screen', refusal: { message: err || text('This media room is no longer available.') } }
    case 'PARTICIPANT_ID_IN_USE':
      // Null for an identity that was already renewed prevents an endless round of renewals. On a
      // first entry it usually ends in the exit below.
      return canRenewIdentity ? { to: 'new-identity' } : null
    case 'REGISTRATION_SEAT_IN_USE':
      // This exit also applies to somebody who was inside, because another device now has the
      // seat. If the answer says that the seat moved, the page does nothing.
      return answer.seatMoved ? { to: 'nowhere' } : { to: 'exit', reason: 'seat-in-use' }
    case 'ROOM_PASSWORD_REQUIRED':
      return isFirstEntry ? { to: 'password' } : null
    default:
      return null
  }
}

/** Decides where a refusal at the room's door leads. */
export function routeRefusal(answer: MediaTokenRefusal, facts: DoorFacts): RefusalRoute {
  // Has to come first: the clinic's messages and the general exit would otherwise take codes that
  // have a more exact route.
  const route = routeByCode(answer, facts)
  if (route) return route
  const { code } = answer
  const message = telehealthRefusalMessage(code)
  if (message) {
    const refusal = { code, message, isClinicWall: true }
    // A busy clinic room can become free, so it is asked again after 10 seconds. The other clinic
    // refusals stay on the screen without a recheck.
    return code === CLINIC_ROOM_BUSY
      ? { to: 'wait', shown: { at: 'refused', refusal }, ms: BUSY_RECHECK_MS }
      : { to: 'screen', refusal }
  }
  // Somebody who has been inside never reaches the exit below, whatever the code. For a newcomer
  // only a status that may pass is worth another attempt.
  if (!facts.isFirstEntry || isRetryableLookupStatus(answer)) return { to: 'another-attempt' }
  return { to: 'exit', reason: DOOR_REFUSAL_PREFIX + doorRefusalScreen(code, answer.registrationRefusal) }
}
