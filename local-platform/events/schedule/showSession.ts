import type { AnyRecord } from '@protocol/fields'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { readWebinarSetting, writeWebinarSettings } from '@/public/model/webinar/settingCopies'
import type { Caller } from '../../accounts/users/callers'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { readField, mergeSpellings } from '../../ground/storage/spellings'
import { appointmentHashOf } from '../../live/clinic/visitDoor'
import { findRoomRecord, standingOf } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { type EventRecord, readFirstText, isVisit } from '../eventRecords'
import { needsRegistration, readSchedule, titleOf } from '../eventSettings'
import { countRegistrations } from '../registrations/seats'
import { typeOf } from './readSessionChanges'

/** The present state of a session. For a series it depends on its dates. */
export function lifecycleOf({ clock }: Platform, session: EventRecord) {
  const { startMs, durationMs, series } = readSchedule(session)
  const times = { scheduled_start: startMs, duration_minutes: durationMs / 60_000 }
  return normalizeEventStatus({ ...session, ...series, ...times }, clock.now())
}

/**
 * The addresses of a session: for those who run it, for invited guests, and for people who register.
 * `email` is that of the guest who is mailed theirs.
 */
export function linksOf(platform: Platform, session: EventRecord, email?: string) {
  const { origin } = platform
  const type = typeOf(session)
  const place = { roomId: readFirstText(session, 'room_id'), type, eventName: titleOf(session) }
  const named = type === 'webinar' ? { webinarId: session.id } : { scheduledMeetingId: session.id }
  const hash = appointmentHashOf(platform, session, email)
  // Browsers list the links that were opened: at a clinic's tablet, these would name its patients.
  const meeting = isVisit(platform, session) ? { eventName: undefined } : { eventId: session.id }
  return {
    start: place.roomId && origin + buildStudioUrl({ ...place, ...named }),
    guest: place.roomId && origin + buildStudioUrl({ ...place, ...meeting, guest: true }) + hash,
    registration: `${origin}/Register?webinar_id=${session.id}`,
  }
}

/**
 * The link that hosts share, and by which they start. Forms store none for a room that the platform
 * has made. It opens a clinic's room to everybody who gets it.
 */
function sharedLinkOf(platform: Platform, session: EventRecord) {
  const link = readFirstText(session, 'meeting_link')
  const hash = appointmentHashOf(platform, session)
  // Forms may have stored the link with the end that it had then, and with the title.
  const outdated = isVisit(platform, session) ? /#.*|&eventName=[^&#]*/g : /#.*/
  if (link) return hash !== '' && { meetingLink: link.replace(outdated, '') + hash }
  const { start, guest } = linksOf(platform, session)
  return start && { meetingLink: isVisit(platform, session) ? guest : start + hash }
}

/**
 * Removes the registration of a patient's appointment. Nobody registers for one, so forms and lists
 * must not offer it.
 */
function withoutRegistration(session: AnyRecord): AnyRecord {
  const changes = writeWebinarSettings({}, { require_registration: false }, session, { blocks: 'stale' })
  return { ...session, ...mergeSpellings(changes, session) }
}

/** A session for those who manage it, with its links and the numbers of its registrations. */
export function showSession(platform: Platform, session: EventRecord): AnyRecord {
  const { undeliveredTo: _, knownPlan: __, beforeStart: ___, ...stored } = session
  const wantsRegistration = readWebinarSetting(session, 'require_registration') && isVisit(platform, session)
  const shown = {
    ...(wantsRegistration ? withoutRegistration(stored) : stored),
    ...sharedLinkOf(platform, session),
  }
  if (typeOf(session) !== 'webinar' && !needsRegistration(platform, session)) return shown
  const registration = countRegistrations(platform, session)
  const links = linksOf(platform, session)
  return {
    ...shown,
    registration,
    registrantCount: registration.registered,
    awaitingApprovalCount: registration.need_approval,
    registrationLink: links.registration,
    ...(typeOf(session) === 'webinar' && { startLink: links.start, meetingLink: links.start }),
  }
}

const SHOWN_TO_SPEAKERS = [
  'id',
  'title',
  'description',
  'sessionType',
  'status',
  'currentStatus',
  'startedAt',
  'endedAt',
  'roomId',
  'scheduledStart',
  'scheduledEnd',
  'durationMinutes',
  'timezone',
  'hostName',
  'requireRegistration',
  'updatedAt',
]

/**
 * Whether the caller may begin a session as its co-host. Into a room that was not made for it, the
 * invitation lets them only while the session runs.
 */
function mayBegin(platform: Platform, caller: Caller, session: EventRecord): boolean {
  const room = findRoomRecord(platform, readFirstText(session, 'room_id'))
  const isOwnRoom = room !== null && room.id === session.ownRoomId
  return (
    readWebinarSetting(session, 'allow_co_hosts_start') &&
    (isOwnRoom || (room !== null && standingOf(caller, room) !== null))
  )
}

/** A webinar for somebody who only co-hosts or presents it. */
export function showToSpeaker(platform: Platform, caller: Caller, session: EventRecord): AnyRecord {
  const links = linksOf(platform, session)
  return {
    ...Object.fromEntries(SHOWN_TO_SPEAKERS.map((name) => [name, readField(session, name)])),
    allowCoHostsStart: mayBegin(platform, caller, session),
    coHostsStartInOwnRoom: readWebinarSetting(session, 'allow_co_hosts_start'),
    coHostMayJoinNow: lifecycleOf(platform, session) === 'live',
    startLink: links.start,
    registrationLink: links.registration,
    ownerName: senderName(platform.records.of(USERS).get(session.ownerId ?? '')),
  }
}
