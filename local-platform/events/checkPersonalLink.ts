import { textOf } from '@protocol/fields'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { hasProvedAddress } from '../accounts/users/provedAddress'
import { USERS } from '../accounts/users/users'
import { isForVisits, mayExpectPatient } from '../live/clinic/isForPatients'
import { REFUSAL_TEXTS } from '../live/doors/entryRefusal'
import { doorRefusal } from '../live/doors/tokenRoutes'
import { liveOf, type DoorVisitor } from '../live/live'
import type { LiveRoom } from '../live/rooms/liveRoom'
import type { Participant } from '../live/rooms/participant'
import { isEventOver } from '../live/session/eventProgress'
import { kindOfEvent } from '../live/session/kinds'
import { holdAsked, holdAwaited } from '../live/session/nextEvent'
import type { Platform } from '../platform'
import { type EventRecord, isSessionOf, sessionsIn, startingWithin } from './eventRecords'
import { isDue, needsRegistration, nextStartOf, readMailSettings, readSchedule } from './eventSettings'
import { findEventState } from './publicEvent'
import { openRegistrationLink } from './registrations/personalLinks'
import { hasSeat } from './registrations/registration'
import { settleCoHosts } from './schedule/followCoHosts'
import { eventOfGuest } from './schedule/showOfRoom'
import { openSpeakerLink } from './speakers/speakers'

/** The session that a visitor's personal link or page address names, if it belongs to this room. */
function findAsked(
  platform: Platform,
  room: LiveRoom,
  { registrationToken, webinarId }: Pick<DoorVisitor, 'registrationToken' | 'webinarId'>,
): EventRecord | null {
  const id =
    openSpeakerLink(platform, registrationToken)?.speaker?.webinarId ??
    openRegistrationLink(platform, registrationToken)?.session?.id ??
    webinarId
  const asked = sessionsIn(platform).get(id)
  return asked && isSessionOf(platform, asked, room.id) ? asked : null
}

/**
 * Whether people knock for a class, and it begins once the doctor lets in the first of them. If it began
 * by itself, a patient whom the doctor expects could not enter.
 */
function isLeftToDoctor(platform: Platform, room: LiveRoom, asked: EventRecord): boolean {
  const held = sessionsIn(platform).get(room.state?.eventId ?? '')
  return (
    mayExpectPatient(platform, room) &&
    kindOfEvent(asked) === 'meeting' &&
    needsRegistration(platform, asked) &&
    (held === null || !isDue(held, platform.clock.now()))
  )
}

/**
 * Starts the next event when somebody comes for it and its host is in the room. It may follow
 * another event, or a call without one.
 */
export function beginAskedEvent(
  platform: Platform,
  room: LiveRoom,
  visitor: Pick<DoorVisitor, 'registrationToken' | 'webinarId' | 'accountUserId'>,
  mayBeEarly = false,
) {
  const { state } = room
  if (!state || isForVisits(platform, room)) return
  const asked = findAsked(platform, room, visitor)
  if (!asked && mayBeEarly) return holdAwaited(liveOf(platform), room)
  if (!asked || asked.id === state.eventId || !isToBeHeld(platform, asked)) return
  const { registration } = openRegistrationLink(platform, visitor.registrationToken) ?? {}
  const isRegistered = registration && hasSeat(registration) && needsRegistration(platform, asked)
  // An invited co-host also starts the event. They run it with the host, and shouldn't have to wait
  // for the first registrant.
  const isCoHost = isCoHostOf(platform, asked, visitor.accountUserId)
  if (!state.eventId && !isRegistered && !isCoHost) return
  if (!mayBeEarly && !isCoHost && isLeftToDoctor(platform, room, asked)) return
  const isOfAsked = ({ person }: Participant) =>
    eventOfGuest(platform, room, person.participantId) === asked.id
  holdAsked(liveOf(platform), room, asked, { isAdmission: mayBeEarly, isOfNext: isOfAsked })
  // Done now, because the visitor's request is checked right after this.
  settleCoHosts(platform, room.id)
}

/**
 * The session for which people come to this room: the running one, or else the one that their
 * address names.
 * Null for people who are inside already when the next event begins. They may stay with the link of
 * the previous one.
 */
function findEvent(platform: Platform, room: LiveRoom, visitor: DoorVisitor): EventRecord | null {
  // The running event counts, even if it was moved to another room. The new room must not open for
  // its people.
  const held = sessionsIn(platform).get(room.state?.eventId ?? '')
  const asked = findAsked(platform, room, visitor)
  if (held && asked && held.id !== asked.id) {
    if (visitor.wasInside) return null
    if (isLeftToDoctor(platform, room, asked)) return asked
    throw doorRefusal('WEBINAR_OCCURRENCE_ACTIVE', 'Another event is running in this room right now.')
  }
  return held ?? asked
}

const isToBeHeld = (platform: Platform, { id }: EventRecord): boolean =>
  !['draft', 'cancelled', 'ended'].includes(textOf(findEventState(platform, id)?.status))

/**
 * If the host came without an event's link, people may come for a session this long before its
 * start and after its end.
 */
const AROUND_MS = 12 * 3_600_000

/**
 * Whether the room is open for this session now. People who registered for an earlier session, or
 * spoke there, are ordinary guests of today's meeting.
 */
export function isOnNow(
  platform: Platform,
  { state }: LiveRoom,
  session: EventRecord,
  aroundMs = AROUND_MS,
): boolean {
  if (!state) return true
  if (state.eventId) return state.eventId === session.id
  const now = platform.clock.now()
  const { startMs, durationMs } = readSchedule(session)
  const nextMs = startMs && nextStartOf(session, now)
  const isAround = nextMs !== null && nextMs - aroundMs < now && now < nextMs + durationMs + aroundMs
  return isToBeHeld(platform, session) && (startMs === null || isAround)
}

/**
 * How early people come for a session, and how much later it may begin when the previous one takes
 * longer.
 */
export const NEXT_WITHIN_MS = 3_600_000

/**
 * Whether a session is planned in this room about now. The link of an ordinary meeting doesn't name
 * one.
 */
export function isSessionAhead(platform: Platform, { id, ownerId }: LiveRoom): boolean {
  const now = platform.clock.now()
  return startingWithin({ from: now - NEXT_WITHIN_MS, before: now + NEXT_WITHIN_MS })
    .flatMap((time) => sessionsIn(platform).list({ ownerId, ...time }))
    .some((session) => {
      const startMs = nextStartOf(session, now)
      const isDue = startMs !== null && Math.abs(startMs - now) < NEXT_WITHIN_MS
      // The session that has just ended still has this room in `heldInRoomId`.
      const isOther = session.heldInRoomId !== id && isSessionOf(platform, session, id)
      return isDue && isOther && isToBeHeld(platform, session)
    })
}

/** Whether somebody is invited as co-host of an event, and will run it with the host. */
function isCoHostOf({ records }: Platform, event: EventRecord, userId: string | null): boolean {
  const user = userId && records.of(USERS).get(userId)
  return !!user && hasProvedAddress(user) && readWebinarSettings(event).co_host_emails.includes(user.email)
}

/**
 * The id of the registration or speaker behind a visitor's personal link, or null without one.
 * If an event needs a registration, everybody else is refused, unless the host has admitted them
 * before. A patient's visit needs none, because its doctor admits each person.
 */
export function checkPersonalLink(platform: Platform, room: LiveRoom, visitor: DoorVisitor): string | null {
  if (isForVisits(platform, room)) return null
  const { registrationToken, wasInside, accountUserId } = visitor
  const link = openRegistrationLink(platform, registrationToken)
  const speaker = openSpeakerLink(platform, registrationToken)?.speaker
  const event = findEvent(platform, room, visitor)
  if (speaker && speaker.webinarId === event?.id) return isOnNow(platform, room, event) ? speaker.id : null
  const registration = event && link?.session?.id === event.id ? link.registration : null
  if (registration && hasSeat(registration)) return registration.id
  if (!event || !needsRegistration(platform, event)) return null

  const isHeldHere = room.state?.eventId === event.id
  // After the event people may still come to see its hosts, who decide whether to admit them.
  const isOver = isHeldHere && isEventOver(platform, room)
  if (!registrationToken && (wasInside || isOver)) return null
  if (!isHeldHere && isCoHostOf(platform, event, accountUserId))
    throw doorRefusal('ROOM_NOT_STARTED', REFUSAL_TEXTS.ROOM_NOT_STARTED)
  const more = { registrationEmailsEnabled: readMailSettings(event).sendsConfirmation, webinarId: event.id }
  if (!registrationToken) {
    throw doorRefusal('WEBINAR_REGISTRATION_REQUIRED', 'This event is for registered guests.', more)
  }
  throw doorRefusal('WEBINAR_REGISTRATION_NOT_APPROVED', 'This link does not let you in.', {
    ...more,
    registrationRefusal: registration && refusalOf(registration.status),
  })
}

/** The status in the words that the door's pages know. */
const refusalOf = (status: string) => (status === 'pending_approval' ? 'pending' : status)
