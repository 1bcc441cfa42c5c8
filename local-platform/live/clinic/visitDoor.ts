import { listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { toInstant } from '@/public/model/eventFields'
import type { Caller } from '../../accounts/users/callers'
import {
  appointmentIdOf,
  type EventRecord,
  findAppointment,
  readFirstText,
  hasLeftRoom,
  isSessionOf,
  sessionsIn,
} from '../../events/eventRecords'
import { isPastAppointment, LATE_MS, nextStartOf, readSchedule } from '../../events/eventSettings'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { idsWith } from '../people/idsOfPeople'
import { deviceMarkOf, isSamePerson, type PersonKey, personKeysOf } from '../people/personKey'
import { attendanceOf, fits, type PersonId } from '../people/recognise'
import type { RoomAttendance } from '../people/stays'
import type { LiveRoom } from '../rooms/liveRoom'
import { findRoomRecord, roomKeyOf, type Standing, standingOf } from '../rooms/roomRecords'
import { currentHandoffOf, findClaimedHandoff, listPatients } from './handoffs'
import { isAppointment, isForVisits, mayNamePatient } from './isForPatients'

const INVITE_PURPOSE = 'visit invite'
const INVITE_VERSION = 'v1.'

/** Pages read the room's key from an invite as `roomId`. */
interface Invite {
  roomId: string
  documentId: string
  /** The visit that it opens. */
  sittingId?: string
  /** The session that it was mailed for. Its visit could not be known then. */
  appointmentId?: string
  /** A doctor's meeting to which nobody is invited. Whoever has its link may read when it is. */
  meetingId?: string
  /** Of the appointment. It grows when the appointment is given to another patient. */
  linkVersion?: number
  /** Whom it was mailed to, as `inviteeMarkOf` returns it. It ends when they are invited no more. */
  invitee?: string
}

/** Stands for an invited address, which must not be read from a link. */
const inviteeMarkOf = ({ seals }: Platform, email: string) => seals.fingerprint('invitee', email).slice(0, 22)

/** Whether an appointment is for the holder of its link no more: it was given to another patient. */
const isForOthers = (
  platform: Platform,
  session: EventRecord,
  { linkVersion = 0, invitee }: Pick<Invite, 'linkVersion' | 'invitee'>,
): boolean =>
  linkVersion !== linkVersionOf(session) ||
  (invitee !== undefined &&
    !listOf(session.invitees).some((one) => inviteeMarkOf(platform, textOf(recordOf(one).email)) === invitee))

/**
 * Whether an appointment may have been given to another patient since somebody came for it. A link that
 * was copied doesn't say who is invited.
 */
export function mayHaveLostAppointment(
  platform: Platform,
  { appointmentId = '', invitee, stays }: Pick<RoomAttendance, 'appointmentId' | 'invitee' | 'stays'>,
): boolean {
  const session = findAppointment(platform, appointmentId)
  if (!session) return false
  return invitee === undefined
    ? (stays[0]?.from.at ?? 0) < (toInstant(session.givenAt) ?? 0)
    : isForOthers(platform, session, { linkVersion: linkVersionOf(session), invitee })
}

const linkVersionOf = (session: EventRecord) => numberOf(session.linkVersion)

const seal = ({ seals }: Platform, invite: Invite): string =>
  INVITE_VERSION + seals.seal(INVITE_PURPOSE, invite)

/** A patient's way into the visit that runs now, and into no later one. */
export const issueVisitInvite = (platform: Platform, { key, id, sittingId }: LiveRoom): string =>
  seal(platform, { roomId: key, documentId: id, sittingId })

/**
 * The end of a link that says for which appointment a patient comes, and opens a clinic's room for visits;
 * empty for a session that is no doctor's. `email` is the address that the link is mailed to.
 */
export function appointmentHashOf(platform: Platform, session: EventRecord, email?: string): string {
  const room = findRoomRecord(platform, readFirstText(session, 'room_id'))
  if (!room || !mayNamePatient(platform, session)) return ''
  const linkVersion = linkVersionOf(session) || undefined
  const appointment = { appointmentId: session.id, invitee: email && inviteeMarkOf(platform, email) }
  const meant = isAppointment(platform, session) ? appointment : { meetingId: session.id }
  const invite = { roomId: roomKeyOf(room), documentId: room.id, linkVersion, ...meant }
  return `#${new URLSearchParams({ visitInvite: seal(platform, invite) })}`
}

function isAppointmentOpen(
  platform: Platform,
  room: LiveRoom,
  { appointmentId = '', ...invite }: Invite,
): boolean {
  const session = sessionsIn(platform).get(appointmentId)
  if (!session || !isSessionOf(platform, session, room.id) || isForOthers(platform, session, invite))
    return false
  const { series } = readSchedule(session)
  // A completed appointment opens again while the room runs. It may have been cut short, and the
  // doctor decides.
  const isOver = !series.recurringEvent && !room.state
  const closedBy = ['draft', 'cancelled', ...(isOver ? ['completed'] : [])]
  return (
    !closedBy.includes(readFirstText(session, 'status')) && !isPastAppointment(session, platform.clock.now())
  )
}

/** When an appointment begins, for the doctor who lets its patient in; undefined if it was not planned. */
export function appointmentStartOf(platform: Platform, appointmentId?: string): number | undefined {
  const session = findAppointment(platform, appointmentId)
  return (session && nextStartOf(session, platform.clock.now() - LATE_MS)) ?? undefined
}

/**
 * When the appointment in a patient's mail begins, or that it was cancelled or has another link now. Empty for an
 * invite that a doctor has handed out.
 */
export function describeAppointment(platform: Platform, room: LiveRoom, invite: unknown) {
  const { appointmentId = '', ...opened } = openInvite(platform, room, invite) ?? {}
  const session = sessionsIn(platform).get(appointmentId)
  if (!session || session.ownerId !== room.ownerId) return {}
  if (session.status === 'cancelled') return { isCancelled: true }
  // It was given to another patient, or the same one was invited again, at another address.
  if (isForOthers(platform, session, opened) || hasLeftRoom(platform, session, room.id))
    return { isElsewhere: true }
  if (!isSessionOf(platform, session, room.id)) return {}
  const startMs = appointmentStartOf(platform, appointmentIdOf(session))
  return startMs === undefined ? {} : { planned: { scheduled_start: new Date(startMs).toISOString() } }
}

const openInvite = ({ seals }: Platform, room: LiveRoom, invite: unknown): Invite | null => {
  const content = seals.open<Invite>(INVITE_PURPOSE, textOf(invite).slice(INVITE_VERSION.length))
  return content?.documentId === room.id ? content : null
}

/** Whether somebody's link was made for a session that has this title, or had it then. */
export function isLinkOfTitle(platform: Platform, room: LiveRoom, invite: unknown, title: string): boolean {
  const { appointmentId, meetingId = '' } = openInvite(platform, room, invite) ?? {}
  const session = sessionsIn(platform).get(appointmentId ?? meetingId)
  return (
    session !== null && [readFirstText(session, 'title'), ...listOf(session.earlierTitles)].includes(title)
  )
}

/**
 * The appointment that a patient's link names, and whether it is for the holder of the link no more. None once its time
 * is up: patients come again by last week's link.
 */
export interface LinkedAppointment {
  id: string
  isForOthers: boolean
}

export function appointmentOfInvite(
  platform: Platform,
  room: LiveRoom,
  invite: unknown,
): LinkedAppointment | null {
  const { appointmentId, meetingId, ...opened } = openInvite(platform, room, invite) ?? {}
  const id = appointmentId ?? meetingId
  if (!id) return null
  const session = sessionsIn(platform).get(id)
  if (!session || isPastAppointment(session, platform.clock.now())) return null
  return { id, isForOthers: isForOthers(platform, session, opened) }
}

export function checkVisitInvite(
  platform: Platform,
  room: LiveRoom,
  invite: unknown,
): 'valid' | 'over' | 'none' {
  const content = openInvite(platform, room, invite)
  if (!content) return 'none'
  const isOpen = content.appointmentId
    ? isAppointmentOpen(platform, room, content)
    : content.sittingId === room.sittingId
  return isOpen ? 'valid' : 'over'
}

export const isDoctorPresent = ({ participants }: LiveRoom): boolean =>
  [...participants.values()].some(({ standing }) => standing !== null)

/**
 * Whether somebody is told who waits, and lets them in. Where patients wait, only the clinic's own people do, and no
 * specialist or guest who runs the room.
 */
export const managesDoor = (
  platform: Platform,
  room: LiveRoom,
  { standing, runsRoom }: { standing: Standing; runsRoom: boolean },
): boolean =>
  isForVisits(platform, room) ? standing !== null : runsRoom && (standing !== null || !room.isForPatients())

/**
 * The doctor who sees a patient now, for a colleague who is about to come in; null if nobody does, or
 * if the caller is there.
 */
export function doctorWithPatient(platform: Platform, room: LiveRoom, caller: Caller | null): string | null {
  const doctors = [...room.participants.values()].filter(({ standing }) => standing !== null)
  const isBack = doctors.some(({ person }) => person.accountUserId === caller?.user.id)
  const isVisit = isForVisits(platform, room) && listPatients(platform, room).length > 0
  return (isVisit && !isBack && doctors[0]?.person.name) || null
}

/**
 * Whether a doctor has left the patient with a specialist, and must wait until they are done. Losing
 * the connection does not count as leaving: the doctor may come back on another page or device.
 */
export function isLeftToSpecialist(
  platform: Platform,
  room: LiveRoom,
  accountUserId: string | null = null,
): boolean {
  const { state } = room
  const isHosting = currentHandoffOf(platform, room)?.status === 'hosting'
  // Without the patient, the specialist keeps no doctor out.
  if (!state || !isHosting || isDoctorPresent(room) || listPatients(platform, room).length === 0) return false
  const [id = ''] = idsWith(state.personKeys, [`account:${accountUserId}`])
  return !state.admittedIds.includes(attendanceOf(state, id)?.pages.at(-1) ?? '')
}

/**
 * Whether another patient is with the doctor. Then nobody may walk in, whatever the doctor has
 * switched off. A grant doesn't say how its owner is called; the door has asked for that.
 */
export function isWithAnother(
  platform: Platform,
  room: LiveRoom,
  { personKeys, name }: { personKeys: readonly PersonKey[]; name?: string },
): boolean {
  const { attendance = {}, currentVisit } = room.state ?? {}
  const isThem = (person: PersonId) => {
    const { [person]: known } = attendance
    if (!known || name === undefined) return isSamePerson(personKeys, known?.personKeys)
    return fits(known, { personKeys, name }, true)
  }
  return listPatients(platform, room).length > 0 && !currentVisit?.people.some(isThem)
}

interface VisitVisitor {
  participantId: string
  name: string
  caller: Caller | null
  registrationDevice: string
  invite: unknown
  /** A specialist's `handoffId` and `claimSecret`. */
  claim: unknown
}

function refusalCodeOf(
  platform: Platform,
  room: LiveRoom,
  record: Stored<Room>,
  visitor: VisitVisitor,
): string | null {
  const { caller, invite, claim } = visitor
  if (standingOf(caller, record))
    return isLeftToSpecialist(platform, room, caller?.user.id) ? 'warm_handoff_room_in_use' : null
  const inviteState = checkVisitInvite(platform, room, invite)
  if (inviteState !== 'none') return inviteState === 'valid' ? null : 'visit_ended'
  if (claim) return 'telehealth_offer_not_live'
  const member = caller?.accountId === record.ownerId ? caller?.member : null
  if (!member || member.telehealthRole === 'clinician') return 'telehealth_join_denied'
  return member.telehealthRole === 'sales' ? 'telehealth_sales_visit_denied' : 'telehealth_role_required'
}

/**
 * Opens a clinic's visit to its doctors, to people with this visit's invite, and to the specialist
 * who has claimed its request. To let in that one, the caller uses `seatSpecialist`. Other rooms
 * are always open here. In a doctor's personal room, an invite only says whose appointment it is.
 */
export function passVisitDoor(
  platform: Platform,
  room: LiveRoom,
  record: Stored<Room>,
  visitor: VisitVisitor,
) {
  const { participantId, name, caller, registrationDevice } = visitor
  // A doctor who tries a patient's link does not come for that appointment.
  const opened = standingOf(caller, record) ? null : openInvite(platform, room, visitor.invite)
  const { invitee, linkVersion } = opened ?? {}
  const appointmentId = opened?.appointmentId && appointmentIdOf({ id: opened.appointmentId, linkVersion })
  const hasInvite = opened !== null
  if (record.kind !== 'visit') {
    const isOfNow = opened !== null && appointmentOfInvite(platform, room, visitor.invite) !== null
    const byLink = isOfNow ? { appointmentId, invitee } : {}
    return { specialist: null, mustWait: false, refusal: null, hasInvite, ...byLink }
  }
  const device = deviceMarkOf(platform, registrationDevice)
  const personKeys = personKeysOf({ participantId, accountUserId: caller?.user.id, device })
  const handoff = findClaimedHandoff(platform, visitor.claim, personKeys)
  if (handoff?.sittingId === room.sittingId)
    return {
      specialist: { handoffId: handoff.id, participantId, personKeys },
      mustWait: false,
      refusal: null,
    }
  const code = refusalCodeOf(platform, room, record, visitor)
  const session = sessionsIn(platform).get(opened?.appointmentId ?? '')
  // The appointment was cancelled or moved while its patient waited, whom the doctor may still let in.
  const isUpToDoctor =
    code === 'visit_ended' && session !== null && !isForOthers(platform, session, opened ?? {})
  return {
    specialist: null,
    // People who come early must not walk into the visit before theirs.
    mustWait:
      Boolean(appointmentId) ||
      (!standingOf(caller, record) && isWithAnother(platform, room, { personKeys, name })),
    refusal: code ? { code, message: text('You do not have access to this room.'), isUpToDoctor } : null,
    hasInvite,
    appointmentId,
    invitee,
  }
}

/** The specialist's credentials as a request's header carries them. */
export function claimInHeader(header: unknown) {
  const [handoffId, claimSecret] = textOf(header).split('.')
  return handoffId ? { handoffId, claimSecret } : null
}
