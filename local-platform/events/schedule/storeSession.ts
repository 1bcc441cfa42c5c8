import { DAY_MS } from '@protocol/durations'
import { type AnyRecord, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import {
  readNamedSettings,
  readWebinarSettings,
  writeWebinarSettings,
} from '@/public/model/webinar/settingCopies'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { TEAM_MEMBERS, type TeamMember, type User, USERS } from '../../accounts/users/users'
import { KB, MB } from '../../ground/http/bodyLimits'
import { forbidden, noSpaceForMore, tooManyTries } from '../../ground/refusal'
import { within } from '../../ground/storage/conditions'
import { isId } from '../../ground/storage/ids'
import { recordKind } from '../../ground/storage/records'
import { mergeSpellings } from '../../ground/storage/spellings'
import { isAppointment } from '../../live/clinic/isForPatients'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { hasLobby } from '../../workspace/presets/presetRecord'
import { DOCTORS_DECIDE } from '../../workspace/rooms/doctorsDoor'
import {
  type Colleague,
  isKeptFromVisits,
  isKeptOutside,
  mayGiveRecordings,
} from '../../workspace/rooms/pastMeetings'
import { type Room, ROOMS } from '../../workspace/rooms/roomRecord'
import { type EventRecord, eventPagesIn, readFirstText, isVisit, sessionsIn } from '../eventRecords'
import {
  hasWaitingRoom,
  isPutOff,
  needsRegistration,
  readRegistrationSettings,
  readSchedule,
  titleOf,
} from '../eventSettings'
import { closeMeeting, NOT_HELD_YET } from '../registrations/attendance'
import { raiseVersion } from '../registrations/seats'
import { offerFreeSeats } from '../registrations/waitlist'
import { takesPlaceAgain, withoutFormerHost } from './formerHost'
import { followOnPages } from './pagesOfSession'
import { isAhead } from './plannedInRoom'
import { readSessionChanges, typeOf } from './readSessionChanges'
import { lifecycleOf } from './showSession'

/** The webinars to which somebody was invited as co-host or presenter, found by their address. */
export const WEBINAR_ROLES = recordKind<{ sessionId: string; email: string; role: 'cohost' | 'presenter' }>(
  'webinar-role',
  ['email', 'sessionId'],
)

/** The roles that somebody has in webinars: nobody has any by an address that they only typed. */
export const webinarRolesOf = ({ records }: Pick<Platform, 'records'>, user: User) =>
  hasProvedAddress(user) ? records.of(WEBINAR_ROLES).list({ email: user.email }) : []

export interface Planner {
  ownerId: string
  createdBy: string
}

/**
 * The name of an appointment's room. The appointment's title names the patient, but lists of rooms
 * are also seen by a clinic's agency.
 */
export const VISIT_ROOM_NAME = 'Planned appointment'

/** The settings that a room takes from the session that it was made for. */
function roomSettingsOf(session: AnyRecord, kind?: string): Omit<Room, 'roomPermalink'> {
  const settings = readWebinarSettings(session)
  return {
    name: kind === 'visit' ? VISIT_ROOM_NAME : titleOf(session),
    sessionType: typeOf(session),
    waitingRoomEnabled: settings.waiting_room_enabled,
    allowChat: settings.chat_enabled,
    allowReactions: settings.reactions_enabled,
    autoRecordWebinar: settings.auto_record,
    defaultBrandKitId: settings.brand_kit_id,
    customBackgroundEnabled: settings.allow_custom_background && settings.custom_background_url !== '',
    meetingBackgroundType: 'image',
    meetingBackgroundImage: settings.custom_background_url,
  }
}

/** Makes a room for one session. A colleague with some rooms works in this one as well. */
function addOwnRoom(
  { records }: Platform,
  { ownerId, createdBy }: Planner,
  session: AnyRecord,
  { hasPage = false } = {},
): AnyRecord {
  // In a clinic, a meeting without a room is a patient's appointment, unless it has a page where
  // anybody can register.
  const isForVisit =
    !hasPage && typeOf(session) === 'meeting' && isClinicTelehealthAccount(records.of(USERS).get(ownerId))
  const kind = isForVisit ? 'visit' : undefined
  const fields = {
    ...roomSettingsOf(session, kind),
    kind,
    roomPermalink: '',
    isStudioRoom: true,
    ownerId,
    createdBy,
  } as const
  const { id } = records.of(ROOMS).create(fields)
  const member = records.of(TEAM_MEMBERS).find({ ownerId, userId: createdBy, status: 'active' })
  if (member && !member.allRooms)
    records.of(TEAM_MEMBERS).update(member.id, { roomIds: [...member.roomIds, id] })
  const blocks = typeOf(session) === 'webinar' ? 'all' : 'stale'
  return mergeSpellings(
    writeWebinarSettings({ ownRoomId: id }, { room_id: id }, session, { blocks }),
    session,
  )
}

function followSession(platform: Platform, session: EventRecord): EventRecord {
  const { records } = platform
  const { co_host_emails, presenter_emails } = readWebinarSettings(session)
  const roles = records.of(WEBINAR_ROLES)
  roles.removeWhere({ sessionId: session.id })
  // Co-hosts and presenters that are named in a patient's appointment get no role, and so no access
  // to its recording.
  const named = isVisit(platform, session) ? [] : [...co_host_emails, ...presenter_emails]
  for (const email of new Set(named)) {
    const role = co_host_emails.includes(email) ? 'cohost' : 'presenter'
    roles.create({ ownerId: session.ownerId, sessionId: session.id, email, role })
  }
  const room = records.of(ROOMS).get(textOf(session.ownRoomId))
  if (room) records.of(ROOMS).update(room.id, roomSettingsOf(session, room.kind))
  return session
}

/** The fields for a status. Finished sessions have two words for it. */
export const statusFields = (status: string) => ({
  status,
  currentStatus: status === 'completed' ? 'ended' : status,
})

/** The addresses that belong neither to the workspace's owner nor to the team. */
function outsidersAmong({ records }: Platform, ownerId: string | null, addresses: string[]): string[] {
  const team = records.of(TEAM_MEMBERS).list({ ownerId, status: 'active' })
  const insiders = new Set([records.of(USERS).get(ownerId ?? ''), ...team].map((person) => person?.email))
  return addresses.filter((email) => !insiders.has(email))
}

/** Whether a session's invitations go to anybody beside the workspace's owner and team. */
function invitesOutsiders(platform: Platform, session: EventRecord): boolean {
  const { co_host_emails, presenter_emails } = readWebinarSettings(session)
  const invitees = listOf(session.invitees).map((invitee) => textOf(recordOf(invitee).email))
  const invited = [...invitees, ...co_host_emails, ...presenter_emails]
  return outsidersAmong(platform, session.ownerId, invited).length > 0
}

/** Whether a session is in a doctor's personal room, and the colleague may not see the patients there. */
function isAmongPatients(platform: Platform, colleague: Colleague, session: EventRecord): boolean {
  const room = findRoomRecord(platform, readFirstText(session, 'room_id'))
  return room !== null && room.kind !== 'visit' && isKeptOutside(platform, colleague, room)
}

/** The people from outside the team who pass the door of a doctor's personal room as co-hosts of a session. */
function outsidersWithPatients(platform: Platform, colleague: Colleague, session: EventRecord): string[] {
  const address = readFirstText(session, 'room_id')
  // Any room can get an address that is free now, also a doctor's.
  const isUndecided = address !== '' && findRoomRecord(platform, address)?.ownerId !== session.ownerId
  if (!isUndecided && !isAmongPatients(platform, colleague, session)) return []
  return outsidersAmong(platform, session.ownerId, readWebinarSettings(session).co_host_emails)
}

const isShow = (session: EventRecord) => ['webinar', 'live_stream'].includes(typeOf(session))

/**
 * Whether a session is for an audience. In a clinic, all other sessions may be patients'
 * appointments.
 */
export const isAudienceSession = (platform: Pick<Platform, 'records'>, session: EventRecord): boolean =>
  isShow(session) || needsRegistration(platform, session)

/**
 * Whether a session in a doctor's personal room may be a patient's appointment: somebody from outside
 * the team is invited, or a doctor has planned it, and may have handed out the link.
 */
function mayBeAppointment(platform: Platform, session: EventRecord): boolean {
  if (isAudienceSession(platform, session)) return false
  const planner = platform.records.of(USERS).get(textOf(session.createdBy))
  const isByDoctor = planner !== null && !isKeptFromVisits(platform, platform.callers.describeUser(planner))
  return isByDoctor || invitesOutsiders(platform, session)
}

/**
 * Refuses to let colleagues who may not see patients change a doctor's appointment so that others come
 * to it without knocking.
 */
function needShutDoor(platform: Platform, colleague: Colleague, saved: EventRecord, before: EventRecord) {
  if (!isAmongPatients(platform, colleague, before)) return
  const becomesClass = !isAudienceSession(platform, before) && isAudienceSession(platform, saved)
  const mayBePatients = invitesOutsiders(platform, before) || lifecycleOf(platform, before) === 'live'
  if (becomesClass && mayBePatients) throw forbidden(DOCTORS_DECIDE.opening)
  const room = findRoomRecord(platform, readFirstText(saved, 'room_id'))
  if (hasWaitingRoom(before) && !hasWaitingRoom(saved) && room && !hasLobby(platform, room))
    throw forbidden(DOCTORS_DECIDE.unlocking)
}

/**
 * In a clinic, only clinicians may see what patients say, and the kind of the room controls this.
 * So other colleagues can't move an appointment out of the visit rooms or a doctor's, or invite patients
 * to other rooms. Meetings of the team may be anywhere. Nor can they name people from outside as co-hosts who
 * would walk in on a doctor's patients, or plan a webinar in a doctor's room: it would begin while the
 * doctor waits there, and the patient could not enter.
 */
export function needVisitRoom(
  platform: Platform,
  colleague: Colleague,
  saved: EventRecord,
  before: EventRecord | null = null,
) {
  if (!isKeptFromVisits(platform, colleague)) return
  const isUnguarded = (session: EventRecord) =>
    readFirstText(session, 'room_id') !== '' &&
    !isVisit(platform, session) &&
    !isAudienceSession(platform, session) &&
    invitesOutsiders(platform, session)
  const isNew = isUnguarded(saved) && !(before && isUnguarded(before))
  // The whole team may look into past meetings in rooms that are neither for visits nor a doctor's.
  const isTakenFromDoctor = (session: EventRecord) =>
    isAmongPatients(platform, colleague, session) &&
    !isAmongPatients(platform, colleague, saved) &&
    mayBeAppointment(platform, session)
  const hasLeft =
    before !== null && !isVisit(platform, saved) && (isVisit(platform, before) || isTakenFromDoctor(before))
  if (isNew || hasLeft)
    throw forbidden(
      text(
        'Appointments stay in clinic rooms. Elsewhere, only the owner and clinicians can invite people from outside the team, unless they register.',
      ),
    )
  const takesRoom = (session: EventRecord) => isShow(session) && isAmongPatients(platform, colleague, session)
  if (takesRoom(saved) && !(before && takesRoom(before)))
    throw forbidden(
      text(
        'Doctors see patients in this room, so only the owner and clinicians can plan webinars and live streams here. Choose another room.',
      ),
    )
  const known = before ? outsidersWithPatients(platform, colleague, before) : []
  if (outsidersWithPatients(platform, colleague, saved).some((email) => !known.includes(email)))
    throw forbidden(DOCTORS_DECIDE.outsideCoHosts)
  if (before) needShutDoor(platform, colleague, saved, before)
}

/**
 * Co-hosts can watch an event's recordings, also future ones. So only people with access to
 * recordings may name co-hosts. A patient's visit has none.
 */
export function needRightToGive(
  platform: Platform,
  { member }: { member: TeamMember | null },
  saved: EventRecord,
  before: EventRecord | null = null,
) {
  const coHostsOf = (session: EventRecord | null) =>
    session && !isVisit(platform, session) ? readWebinarSettings(session).co_host_emails : []
  const known = coHostsOf(before)
  if (!mayGiveRecordings(member) && coHostsOf(saved).some((email) => !known.includes(email)))
    throw forbidden(text('Co-hosts get the recordings, so only those who may see recordings can name them.'))
}

/** More than a large clinic plans in a day. */
const MAX_PER_DAY = 2_000

/**
 * A script could create a hundred thousand sessions in an hour, which would make all searches slow.
 */
function needSlowPace(platform: Platform, ownerId: string): void {
  const { clock } = platform
  const one = sessionsIn(platform).find({ ownerId }, { descending: true, skip: MAX_PER_DAY - 1 })
  const waitMs = one ? Date.parse(one.createdAt) + DAY_MS - clock.now() : 0
  if (waitMs > 0)
    throw tooManyTries(
      Math.ceil(waitMs / 1000),
      'Too many attempts. Please try again later.',
      'SESSION_RATE_LIMITED',
    )
}

/**
 * The most that an account may plan around one time, or as series: enough for thousands of sessions.
 * All of it is read when somebody comes to a room.
 */
const MAX_READ_AT_ONCE = 5 * MB

/** Refuses sessions that would make everybody wait whenever one of the account's rooms is entered. */
function needQuickSearch(platform: Platform, saved: EventRecord, before: EventRecord | null = null): void {
  const { ownerId, scheduledStart, recurringEvent } = saved
  const hasSameTime = before?.scheduledStart === scheduledStart && before?.recurringEvent === recurringEvent
  const growth = JSON.stringify(saved).length - JSON.stringify(before).length
  if (hasSameTime && growth < KB) return
  const startMs = Date.parse(textOf(scheduledStart)) || 0
  const [from, to] = [startMs - DAY_MS / 2, startMs + DAY_MS / 2].map((at) => new Date(at).toISOString())
  const others =
    recurringEvent === true ? { recurringEvent } : { scheduledStart: within({ from, before: to }) }
  if (sessionsIn(platform).weigh(ownerId ?? '', others) > MAX_READ_AT_ONCE) throw noSpaceForMore()
}

/** Stores a new session. One without a room gets its own when it is a webinar or a live stream, or when asked for. */
export function storeSession(
  platform: Platform,
  planner: Planner,
  fields: AnyRecord,
  { needsRoom = false, hasPage = false } = {},
) {
  needSlowPace(platform, planner.ownerId)
  const status = fields.status === 'draft' ? 'draft' : 'scheduled'
  const content = { ...readSessionChanges(mergeSpellings(fields)), ...statusFields(status) }
  const roomId = readFirstText(content, 'room_id')
  // A draft's room is deleted with it. Whoever was editing the draft may keep it as a new one.
  const isRoomGone = isId(roomId) && findRoomRecord(platform, roomId) === null
  const lacksRoom = (!roomId || isRoomGone) && (needsRoom || typeOf(content) !== 'meeting')
  return platform.records.transaction(() => {
    const room = lacksRoom ? addOwnRoom(platform, planner, content, { hasPage }) : {}
    const saved = followSession(platform, sessionsIn(platform).create({ ...content, ...room, ...planner }))
    needQuickSearch(platform, saved)
    const creator = platform.records.of(USERS).get(planner.createdBy)
    if (creator) {
      const planning = platform.callers.describeUser(creator)
      needVisitRoom(platform, planning, saved)
      needRightToGive(platform, planning, saved)
    }
    return saved
  })
}

/** Whether its registrants are admitted by other rules than before, such as a higher seat limit. */
const hasNewRegistrationRules = (before: EventRecord, after: EventRecord): boolean =>
  JSON.stringify(readRegistrationSettings(before)) !== JSON.stringify(readRegistrationSettings(after))

/** Remembers the earlier rooms of a moved session, because older links lead there. */
function noteEarlierRoom(platform: Platform, session: EventRecord, roomId: string): AnyRecord {
  const [before, after] = [readFirstText(session, 'room_id'), roomId].map(
    (id) => findRoomRecord(platform, id)?.id,
  )
  if (!before || before === after) return {}
  const earlierRoomIds = [...new Set([before, ...listOf(session.earlierRoomIds)])].slice(0, 5)
  return { earlierRoomIds, movedAt: platform.clock.isoNow() }
}

/** Remembers earlier titles, because older links contain them. */
function noteEarlierTitle(session: EventRecord, title: string): AnyRecord {
  const before = readFirstText(session, 'title')
  if (!before || !title || before === title) return {}
  return { earlierTitles: [...new Set([before, ...listOf(session.earlierTitles)])].slice(0, 5) }
}

const invitedAddresses = ({ invitees }: AnyRecord) =>
  listOf(invitees).map((invitee) => textOf(recordOf(invitee).email))

/**
 * Ends the links of a patient whose appointment is given to another one. Otherwise both would come
 * to the same visit. Others who stay invited, such as an interpreter, keep theirs.
 */
function endFormerLinks(platform: Platform, before: EventRecord, after: AnyRecord): AnyRecord {
  const [former, invited] = [invitedAddresses(before), invitedAddresses(after)]
  const staying = former.filter((email) => invited.includes(email))
  if (staying.length === former.length || !isAppointment(platform, before)) return {}
  return staying.length > 0
    ? { givenAt: platform.clock.isoNow() }
    : { linkVersion: numberOf(before.linkVersion) + 1 }
}

/**
 * Whether people will come to a session whose room is gone. Rooms can be deleted while only drafts,
 * and sessions whose date has passed, are planned in them.
 */
const hasLostRoom = (platform: Platform, session: EventRecord, roomId: string): boolean =>
  roomId !== '' && findRoomRecord(platform, roomId) === null && isAhead(platform, session)

/**
 * Removes the names of people who have lost their part in a finished session. Earlier versions kept these
 * names, so any change would give them its recordings again.
 */
function withoutFormerHelpers(platform: Platform, session: EventRecord, fields: AnyRecord): AnyRecord {
  if (!session.endedAt || isVisit(platform, session)) return fields
  const current = platform.records.of(WEBINAR_ROLES).list({ sessionId: session.id })
  const isFormer = (email: string) => !current.some((role) => role.email === email)
  const before = readWebinarSettings(session)
  const former = new Set([...before.co_host_emails, ...before.presenter_emails].filter(isFormer))
  if (former.size === 0) return fields
  const { co_host_emails, presenter_emails } = { ...before, ...readNamedSettings(fields) }
  const helpers = {
    co_host_emails: co_host_emails.filter((email) => !former.has(email)),
    presenter_emails: presenter_emails.filter((email) => !former.has(email)),
  }
  return writeWebinarSettings({ ...fields }, helpers, session)
}

/** Whether a series was held, and now takes place once more, on a date to come. Otherwise it would be over already. */
const isLeftWithOneDate = (platform: Platform, before: EventRecord, after: EventRecord): boolean =>
  readSchedule(before).series.recurringEvent &&
  isPutOff(after, platform.clock.now()) &&
  ['published', 'ended'].includes(lifecycleOf(platform, before))

/** Stores changes of a session. An empty room leaves its room alone. */
export function changeSession(
  platform: Platform,
  session: EventRecord,
  given: AnyRecord,
  more: AnyRecord = {},
) {
  const fields = withoutFormerHost(platform, session, withoutFormerHelpers(platform, session, given))
  const roomId = readFirstText(fields, 'room_id', 'associatedRoomId') || readFirstText(session, 'room_id')
  const sent = mergeSpellings(fields, session)
  const changes = {
    ...readSessionChanges({ ...sent, roomId, associatedRoomId: roomId }, session),
    ...noteEarlierRoom(platform, session, roomId),
    ...noteEarlierTitle(session, readFirstText(sent, 'title')),
    ...more,
  }
  Object.assign(changes, endFormerLinks(platform, session, { ...session, ...changes }))
  const changed = { ...session, ...changes }
  const hasLost = roomId === readFirstText(session, 'room_id') && hasLostRoom(platform, changed, roomId)
  const needsRoom = hasLost || (!roomId && typeOf(changed) !== 'meeting')
  const planner = { ownerId: session.ownerId ?? '', createdBy: textOf(session.createdBy) }
  const hasPage = eventPagesIn(platform).count({ linkedMeetingId: session.id }) > 0
  return platform.records.transaction(() => {
    const room = needsRoom ? addOwnRoom(platform, planner, changed, { hasPage }) : {}
    // Forms have stored the link to the lost room.
    const link = hasLost ? { meetingLink: '' } : {}
    const hasOneDate = isLeftWithOneDate(platform, session, changed)
    if (hasOneDate) closeMeeting(platform, session)
    const anew = hasOneDate ? NOT_HELD_YET : {}
    const hasNewDates = takesPlaceAgain(platform, session, { ...changed, ...anew })
    const replay = hasNewDates ? { replayKeptSince: platform.clock.isoNow() } : {}
    const saved = followSession(
      platform,
      sessionsIn(platform).update(session.id, { ...anew, ...replay, ...changes, ...link, ...room }),
    )
    needQuickSearch(platform, saved, session)
    followOnPages(platform, session, saved)
    if (hasNewRegistrationRules(session, saved))
      raiseVersion(platform, { webinarId: saved.id, ownerId: saved.ownerId })
    // There may be more seats now, or a new date for a past event.
    offerFreeSeats(platform, saved.id)
    return saved
  })
}
