import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { canPresentRole } from '@protocol/roles'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { meetingTypeOf } from '@/realtime/room/records/session/meetingTypes'
import { type Caller, managesWorkspace } from '../../accounts/users/callers'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import {
  type EventRecord,
  readFirstText,
  hasLeftRoom,
  isSessionOf,
  sessionsIn,
  startingWithin,
} from '../../events/eventRecords'
import {
  isDue,
  isForOne,
  needsRegistration,
  nextStartOf,
  nounOf,
  readSchedule,
  titleOf,
} from '../../events/eventSettings'
import { findLinkedMeeting } from '../../events/schedule/showOfRoom'
import { openSpeakerLink, speakerLinkOf } from '../../events/speakers/speakers'
import { type Fields, queryOf } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import { listHolding, type Match, oneOf, within } from '../../ground/storage/conditions'
import { idTimeOf } from '../../ground/storage/ids'
import type { Stored } from '../../ground/storage/records'
import { readField } from '../../ground/storage/spellings'
import { whiteLabelOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { acceptCoHostInvite } from '../../workspace/cohosts/roomCoHosts'
import { isOfficialName } from '../../workspace/rooms/isOfficialName'
import type { Room } from '../../workspace/rooms/roomRecord'
import { isInClass, isOfClinic, mayNamePatient } from '../clinic/isForPatients'
import {
  appointmentOfInvite,
  doctorWithPatient,
  isLinkOfTitle,
  type LinkedAppointment,
} from '../clinic/visitDoor'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import { findRoomRecord, roomKeyOf, standingOf } from '../rooms/roomRecords'
import { isEventOver } from '../session/eventProgress'
import { type EventHost, eventTurnOf } from '../session/eventTurn'
import { chooseMeetingType, isOnAir, isRehearsal, plannedKindOf } from '../session/kinds'
import { type AdmissionGrant, readGrant } from './admissionGrants'
import { isGrantGood } from './isGrantGood'
import { isMeetingElsewhere } from './isMeetingElsewhere'
import { describeNextShow, showStart } from './nextShow'
import { grantIn } from './tokenRoutes'

/** All that a visitor learns of a room's record. A setting that their pages need is added here. */
const SHOWN_TO_VISITORS = `name sessionType privacyMode requireRegistration maxParticipants
  muteParticipants muteParticipantsOnEntry
  allowChat allowScreenSharing allowReactions allowRaiseHand allowRecording
  waitingRoomTextEnabled waitingRoomTitle waitingRoomMessage waitingRoomSubText waitingRoomUrl
  exitUrlEnabled exitUrl customButtonEnabled customButtonText customButtonUrl
  customBackgroundEnabled meetingBackgroundType meetingBackgroundSolid meetingBackgroundImage`.split(/\s+/)

const SHOWN_TO_HOSTS = [
  'description',
  'autoAdmitRegistered',
  'autoRecordWebinar',
  'defaultTemplateId',
  'defaultBrandKitId',
]

/** A room keeps a setting as a field of its own or among its `settings`. */
function pickFields(room: object, names: readonly string[]) {
  const record = recordOf(room)
  const settings = recordOf(record.settings)
  return Object.fromEntries(names.map((name) => [name, readField(record, name) ?? readField(settings, name)]))
}

/** An attendee's link may contain only its webinar's id. */
function findRoom({ platform, rooms }: LivePlatform, query: Fields) {
  const name = query.text('name')
  const webinar = name === query.text('webinarId') ? sessionsIn(platform).get(name) : null
  if (webinar) return rooms.find(readFirstText(webinar, 'room_id'))
  const found = rooms.find(name)
  // A room's own name opens it, too, and anybody can call one "Billing".
  const isByAddress = found?.record.roomPermalink === name.trim().toLowerCase()
  return isByAddress || !isOfficialName(name) ? found : null
}

/** Pages send a grant of each room that their tab has been in. */
const readGrants = ({ platform }: LivePlatform, sent: string): AdmissionGrant[] =>
  sent.split(',').flatMap((grant) => readGrant(platform, grant) ?? [])

/** The background of the session that runs here, or else of the one that the link names. */
function settingsOfSession({ platform }: LivePlatform, room: LiveRoom, askedId: string) {
  const session = sessionsIn(platform).get(room.state?.eventId ?? askedId)
  if (!session || !isSessionOf(platform, session, room.id)) return {}
  const { allow_custom_background, custom_background_url } = readWebinarSettings(session)
  if (!allow_custom_background || !custom_background_url) return {}
  return {
    customBackgroundEnabled: true,
    meetingBackgroundType: 'image',
    meetingBackgroundImage: custom_background_url,
  }
}

/**
 * Whether the hosts of a webinar's room are in a call, for example after their event. Newcomers
 * then take part instead of watching.
 */
function isCallOfBroadcaster({ platform }: LivePlatform, room: LiveRoom, { sessionType }: Room): boolean {
  const isCall = room.state?.sessionType === 'meeting' || isEventOver(platform, room)
  return isCall && chooseMeetingType(null, sessionType, null) !== 'meeting'
}

/** Whether an account has been in the running session before, with a role that may present. */
function hasPart({ state }: LiveRoom, accountUserId: string | undefined): boolean {
  if (!state || !accountUserId) return false
  const ids = Object.keys(state.identities).filter((id) => state.identities[id] === accountUserId)
  return ids.some((id) => canPresentRole(roleOf(state, id)))
}

/** Somebody who opens a room's link this long after they came in means its next meeting. */
const MEANT_FOR_MS = 12 * 3_600_000

const MAX_PER_TITLE = 20

/** Invited people keep a link with the title that their meeting had then. */
const calledBy = (title: string): Match<AnyRecord>[] => [{ title }, { earlierTitles: listHolding(title) }]

/** What a guest's link says of the meeting for which it was made. */
interface MeetingLink {
  webinarId: string
  title: string
  /** As `findLinkedMeeting` says. Empty for an older link, which has only the title. */
  eventId: string
  /** A patient's names their appointment: in a doctor's personal room, many have one title. */
  appointment: LinkedAppointment | null
  /** What its owner has chosen where it may lead to several sessions. */
  pick: string
}

/**
 * Whether a title is that of a doctor's meetings alone. They may be called after their patients, and anybody can guess
 * that.
 */
function isOfDoctorsMeeting(platform: Platform, { ownerId }: Stored<Room>, title: string): boolean {
  if (!title || !isOfClinic(platform, { ownerId: ownerId ?? '' })) return false
  const called = calledBy(title).flatMap((named) =>
    sessionsIn(platform).list({ ownerId, ...named }, { orderBy: 'scheduledStart', limit: MAX_PER_TITLE }),
  )
  const isForAll = (session: EventRecord) =>
    findRoomRecord(platform, readFirstText(session, 'room_id')) !== null && !mayNamePatient(platform, session)
  return called.length > 0 && !called.some(isForAll)
}

function readMeetingLink(
  { platform }: LivePlatform,
  request: FastifyRequest,
  { room, record }: { room: LiveRoom; record: Stored<Room> },
): MeetingLink {
  const query = queryOf(request)
  const invite = request.headers['x-halvo-visit-invite']
  const title = query.text('eventName')
  const isGuess = isOfDoctorsMeeting(platform, record, title) && !isLinkOfTitle(platform, room, invite, title)
  const invitedTo =
    isGuess || record.kind === 'visit' ? null : findLinkedMeeting(platform, query.text('eventId'))
  return {
    webinarId: query.text('webinarId'),
    title: isGuess ? '' : title,
    eventId: invitedTo?.id ?? '',
    pick: query.text('pick'),
    appointment: record.kind === 'visit' ? null : appointmentOfInvite(platform, room, invite),
  }
}

function meantBy({ title, eventId, appointment }: MeetingLink): Match<AnyRecord>[] {
  const id = appointment?.id ?? eventId
  return id ? [{ id }] : calledBy(title)
}

/**
 * Finds the planned meetings that a guest's link names; an older one has only their title. Empty for a room's own
 * link, which contains the room's name.
 */
function namedIn(record: Stored<Room>, link: MeetingLink): Match<AnyRecord>[] {
  const { title, eventId, appointment } = link
  const isOfRoom = !title || title === record.name || record.kind === 'visit'
  if (isOfRoom && !appointment && !eventId) return []
  const place = { ownerId: record.ownerId, roomId: oneOf([record.id, roomKeyOf(record)]) }
  return meantBy(link).map((named) => ({ ...place, ...named }))
}

/** The planned meetings that a link with a title may mean now. */
function listTitled({ platform }: LivePlatform, meant: readonly Match<AnyRecord>[]): EventRecord[] {
  const open = startingWithin({ from: platform.clock.now() - MEANT_FOR_MS })
  const latest = { orderBy: 'scheduledStart', limit: MAX_PER_TITLE } as const
  return meant.flatMap((called) =>
    open.flatMap((time) => sessionsIn(platform).list({ ...called, ...time }, latest)),
  )
}

/**
 * Whether a session is over for good. Hosts may come back to a meeting until its time is up: some
 * try their room out before the start, and end it. The same goes for a live stream, unless they
 * ended it after its start.
 */
function isDone(session: EventRecord, now: number): boolean {
  if (session.status !== 'completed') return false
  // A series is over when the time of its last date is up, even if the hosts ended that date early.
  if (session.recurringEvent === true) return nextStartOf({ ...session, endedAt: null }, now) === null
  const { startMs, durationMs } = readSchedule(session)
  const plannedMs = startMs ?? 0
  const isMeeting = (meetingTypeOf(readFirstText(session, 'session_type')) ?? 'meeting') === 'meeting'
  const wasHeld = !isMeeting && Date.parse(readFirstText(session, 'endedAt')) >= plannedMs
  return wasHeld || now > plannedMs + durationMs
}

/** Whether a guest's link was made for a meeting that was held and does not take place again. */
function isOfPastMeeting(live: LivePlatform, record: Stored<Room>, link: MeetingLink): boolean {
  const meant = namedIn(record, link)
  const now = live.platform.clock.now()
  const endedAt = within({ before: new Date(now).toISOString() })
  const wasHeld = meant.some((called) => sessionsIn(live.platform).count({ ...called, endedAt }) > 0)
  return wasHeld && listTitled(live, meant).every((session) => isDone(session, now))
}

/** The meetings that a guest's link may be for, past ones excluded. */
function listMeant(live: LivePlatform, record: Stored<Room>, link: MeetingLink): EventRecord[] {
  const { platform } = live
  const { webinarId, title, appointment } = link
  const named = record.kind === 'visit' ? null : sessionsIn(platform).get(webinarId)
  if (named) return isSessionOf(platform, named, record.id) ? [named] : []
  const found = listTitled(live, namedIn(record, link))
  if (appointment) return appointment.isForOthers ? [] : found
  // With an earlier title, a meeting may have been for another guest.
  return found.filter((session) => readFirstText(session, 'title') === title || !isForOne(platform, session))
}

/** A series is stored as completed after each of its meetings. */
const isOpen = ({ status, recurringEvent }: EventRecord) =>
  status !== 'draft' && (status !== 'completed' || recurringEvent === true)

/** The event that a room holds. A planned webinar has not begun while the guests of the call before are there. */
function heldEventOf({ platform }: LivePlatform, { state }: LiveRoom): string | null {
  const isPlannedAsMeeting = (plannedKindOf(platform, state?.eventId ?? null) ?? 'meeting') === 'meeting'
  const hasBegun = state?.sessionType !== 'meeting' || isPlannedAsMeeting
  return hasBegun ? (state?.eventId ?? null) : null
}

/**
 * The event that a guest's link was made for, if it is about to begin and is not the running one.
 * Its guests must not join the audience of that. Before an empty room, the audience of a webinar or
 * live stream waits for it at any time: in the waiting room of meetings, a host would have to let
 * them in.
 */
function findOwnEvent(live: LivePlatform, record: Stored<Room>, room: LiveRoom, link: MeetingLink) {
  const now = live.platform.clock.now()
  const meant = listMeant(live, record, link)
  const heldId = heldEventOf(live, room)
  // The running event may take longer, and have the same title as the next. Then the guest belongs
  // to it.
  if (meant.some(({ id }) => id === heldId)) return undefined
  const open = meant.filter((session) => isOpen(session) && session.status !== 'cancelled')
  const isAwaited = (session: EventRecord) =>
    room.state === null && nounOf(session) !== 'meeting' && (nextStartOf(session, now) ?? 0) > now
  return open.find((session) => isDue(session, now)) ?? open.find(isAwaited)
}

/**
 * Leads to the registration of the event that a room holds. Whoever comes by the plain link of a doctor's room during a
 * class may be a patient, and chooses.
 */
function leadToRegistration(
  live: LivePlatform,
  { room, record }: { room: LiveRoom; record: Stored<Room> },
  event: EventRecord,
  link: MeetingLink,
) {
  const registration = { door: `/Register?webinar_id=${event.id}` }
  const isOfEvent = link.pick === event.id || listMeant(live, record, link).some(({ id }) => id === event.id)
  if (isOfEvent || !isInClass(live.platform, room)) return registration
  if (link.pick === record.id) return {}
  const choose = [
    { pick: event.id, title: titleOf(event) },
    { pick: record.id, title: record.name },
  ]
  return { choose }
}

/**
 * Where newcomers go while an event has the room: first to its registration, and a webinar's
 * audience to a page of its own.
 */
function leadAudienceOn(live: LivePlatform, record: Stored<Room>, room: LiveRoom, link: MeetingLink) {
  const { platform } = live
  const { key, state } = room
  const own = findOwnEvent(live, record, room, link)
  // The event's hosts may be in a call before it. Its audience must not join that, or the event
  // could not start.
  if (own && nounOf(own) !== 'meeting')
    return needsRegistration(platform, own)
      ? { door: `/Register?webinar_id=${own.id}` }
      : { forward: { roomId: key, webinarId: own.id, onNow: false, title: readFirstText(own, 'title') } }
  if (!state?.eventId || isEventOver(platform, room)) return {}
  const webinarId = state.eventId
  const event = sessionsIn(platform).get(webinarId)
  const isRegistered = event && needsRegistration(platform, event)
  if (!isRegistered && state.sessionType !== 'webinar' && !isRehearsal(state)) return {}
  if (own) return { door: buildStudioUrl({ roomId: key, guest: true, type: 'meeting', webinarId: own.id }) }
  // A patient waits until the doctor has time.
  if (link.appointment) return {}
  if (isRegistered) return leadToRegistration(live, { room, record }, event, link)
  const onNow = state.webinarLaunchedAt !== null
  return { forward: { roomId: key, webinarId, onNow, title: readFirstText(event ?? {}, 'title') } }
}

/**
 * Whether the meeting of a guest's link has moved to another room. Here they would wait in vain, or
 * come into somebody else's meeting. They are not told where it is, because hosts also move away
 * from people who have the link.
 */
function hasMoved(live: LivePlatform, record: Stored<Room>, link: MeetingLink): boolean {
  const { platform } = live
  if (link.webinarId) return isMeetingElsewhere(live, record, link.webinarId)
  const meant = namedIn(record, link)
  const listOn = (match: readonly Match<AnyRecord>[]) =>
    listTitled(live, match).filter(({ status }) => status !== 'draft' && status !== 'cancelled')
  // Several meetings may have one title. The link may mean one that is still to come here.
  const isStillHere = listOn(meant).some((session) => !isDone(session, platform.clock.now()))
  if (meant.length === 0 || isStillHere) return false
  const anywhere = meantBy(link).map((named) => ({ ownerId: record.ownerId, ...named }))
  return listOn(anywhere).some((session) => hasLeftRoom(platform, session, record.id))
}

/**
 * Leads a speaker on whose webinar has moved to another room. They get no new link by mail, as
 * registrants do, and would stand outside when the show begins.
 */
function leadSpeakerOn({ platform }: LivePlatform, query: Fields): { door?: string } {
  const speaker = openSpeakerLink(platform, query.text('r'))?.speaker
  const session = speaker && sessionsIn(platform).get(speaker.webinarId)
  const isIn = (name: string) => session && isSessionOf(platform, session, name)
  // A link to a room that is gone would lead back here, for ever.
  if (!session || isIn(query.text('name')) || !isIn(readFirstText(session, 'room_id'))) return {}
  return { door: speakerLinkOf(platform, session, speaker).slice(platform.origin.length) }
}

/**
 * For a host who comes for an event: how that is called now, because their link may be older. Or the
 * title of another one that a colleague still holds there.
 */
function findMeetingTitle(
  live: LivePlatform,
  record: Stored<Room>,
  room: LiveRoom,
  host: EventHost,
  query: Fields,
) {
  const [held, asked] = [room.state?.eventId, query.text('webinarId')].map((id) =>
    sessionsIn(live.platform).get(id ?? ''),
  )
  if (!asked || record.kind === 'visit') return {}
  if (!isSessionOf(live.platform, asked, record.id))
    return readFirstText(asked, 'room_id') ? { meetingTitle: record.name } : {}
  const isOther = held && held.id !== asked.id && eventTurnOf(live, room, host, asked) === 'waits'
  return { meetingTitle: titleOf(isOther ? held : asked) }
}

/** What is planned in a room that was made for an event, and has its name. */
function listOfOwnRoom(live: LivePlatform, record: Stored<Room>, title: string): EventRecord[] {
  const { id, ownerId, kind, name } = record
  const isMeant = kind !== 'visit' && title === name
  return isMeant && sessionsIn(live.platform).find({ ownerId, ownRoomId: id })
    ? listTitled(live, [{ ownerId, roomId: id }])
    : []
}

/**
 * The latest meeting of a link's title, if nobody has held it: whoever opens an old link reads its date. Empty in a
 * clinic, where it may be another patient's.
 */
function findMissed({ platform }: LivePlatform, record: Stored<Room>, link: MeetingLink): EventRecord[] {
  const [called] = namedIn(record, link)
  if (!called || isOfClinic(platform, { ownerId: record.ownerId ?? '' })) return []
  const latest = { orderBy: 'scheduledStart', descending: true, limit: 1 } as const
  return sessionsIn(platform)
    .list(called, latest)
    .filter(({ status }) => status === 'scheduled')
}

/**
 * When the meeting of a guest's link begins, or that it was cancelled, so that nobody waits in
 * vain.
 */
function describePlan(live: LivePlatform, record: Stored<Room>, link: MeetingLink) {
  if (link.appointment?.isForOthers) return { isElsewhere: true }
  const called = listMeant(live, record, link)
  const found = called.length > 0 ? called : listOfOwnRoom(live, record, link.title)
  const meant = (found.length > 0 ? found : findMissed(live, record, link)).filter(isOpen)
  const planned = meant.filter(({ status }) => status !== 'cancelled')
  if (planned.length < meant.length && planned.length === 0) return { isCancelled: true }
  const starts = planned.flatMap((session) => {
    const startMs = nextStartOf(session, live.platform.clock.now())
    return startMs === null ? [] : { session, startMs }
  })
  const [next] = starts.toSorted((one, other) => one.startMs - other.startMs)
  if (next) return { planned: showStart(next.session, next.startMs) }
  const namesRoomAlone = !link.webinarId && !link.appointment && (!link.title || link.title === record.name)
  return namesRoomAlone && record.kind !== 'visit' ? describeNextShow(live.platform, record) : {}
}

/**
 * Whether a guest's link is for a meeting that is still to come, and not for the one that the tab was in.
 * A series may have ended early today.
 */
function isForLater(live: LivePlatform, record: Stored<Room>, link: MeetingLink, cameAt: number): boolean {
  const now = live.platform.clock.now()
  const meant = listMeant(live, record, link)
  const isAhead = (session: EventRecord) => (nextStartOf({ ...session, endedAt: null }, now) ?? 0) > now
  const wasHeldSince = ({ endedAt }: EventRecord) => Date.parse(String(endedAt)) >= cameAt
  return meant.length > 0 && meant.every((session) => isAhead(session) && !wasHeldSince(session))
}

/**
 * Whether the hosts are in another meeting than the one of a guest's link. A call without an event may be any that is
 * due.
 */
function isOtherHeld(
  live: LivePlatform,
  record: Stored<Room>,
  { state }: LiveRoom,
  link: MeetingLink,
): boolean {
  const meant = state ? listMeant(live, record, link) : []
  const now = live.platform.clock.now()
  const isHeld = (session: EventRecord) =>
    state?.eventId ? session.id === state.eventId : isDue(session, now)
  return meant.length > 0 && !meant.some(isHeld)
}

/** Whether somebody runs the webinar of their link once its host has opened it. Until then they wait, as guests do. */
function willCoHost(
  { platform }: LivePlatform,
  caller: Caller | null,
  record: Stored<Room>,
  link: MeetingLink,
) {
  const event = sessionsIn(platform).get(link.webinarId)
  if (!event || !caller || !hasProvedAddress(caller.user) || !isSessionOf(platform, event, record.id))
    return false
  return readWebinarSettings(event).co_host_emails.includes(caller.user.email)
}

/** The roles of people who run the room, as pages call them. */
const ROLES = { owner: 'host', admin: 'cohost' }

/** Finds a room by the name in a link, and says what a page needs to know before anybody enters. */
export function lookupRoute(api: FastifyInstance, live: LivePlatform) {
  api.get('/element/meeting-by-name', (request) => {
    const { platform } = live
    const query = queryOf(request)
    const found = findRoom(live, query)
    if (!found) {
      const leadsOn = leadSpeakerOn(live, query)
      if (leadsOn.door) return leadsOn
      // Pages read 400, and only that, as "there is no such room".
      throw badRequest('There is no room of that name.', { code: 'ROOM_NOT_FOUND' })
    }
    const { record, room } = found
    const { key } = room
    const link = readMeetingLink(live, request, found)
    const caller = platform.callers.find(request)
    const colleague = caller?.accountId === record.ownerId ? caller : null
    const standing = standingOf(caller, acceptCoHostInvite(platform, caller, record))
    const grants = readGrants(live, grantIn(request)).filter(({ roomId }) => roomId === room.id)
    const isInside = grants.some(({ sittingId }) => sittingId === room.sittingId)
    // People who run the room can open it again at any time.
    const isOver = grants.length > 0 && !isInside && !standing
    const cameAt = Math.max(0, ...grants.map(({ id }) => idTimeOf(id)))
    const isMeant = platform.clock.now() - cameAt < MEANT_FOR_MS && !isForLater(live, record, link, cameAt)
    // A good grant is not enough: people who have left keep theirs, also while the host sees the
    // next guest. So they must still be admitted.
    const isStillIn = grants.some(
      (grant) =>
        room.state?.admittedIds.includes(grant.participantId) && isGrantGood(live, room, grant, standing),
    )
    const isPast = !standing && isOfPastMeeting(live, record, link)
    const authRequired = Boolean(record.privacyMode) && !caller
    // A personal link, or one that names its webinar, says by itself where its owner belongs.
    const isPlainLink = !query.text('webinarId') && !query.text('r')
    const isNewcomer = !standing && !isInside && !authRequired && !hasPart(room, caller?.user.id)
    const isElsewhere = isNewcomer && hasMoved(live, record, link)
    const settings = pickFields(
      { ...record, ...settingsOfSession(live, room, query.text('webinarId')) },
      standing ? [...SHOWN_TO_VISITORS, ...SHOWN_TO_HOSTS] : SHOWN_TO_VISITORS,
    )
    const isCall = !standing && isCallOfBroadcaster(live, room, record)
    const controls = room.state?.hostControls
    const isMutedOnEntry = controls?.muteAll || controls?.muteAttendees
    const isOfEvent =
      query.text('r') !== '' || (link.webinarId !== '' && link.webinarId === room.state?.eventId)
    const mayBePatient = !standing && !isOfEvent && isInClass(platform, room)
    const isOtherLive = !standing && isOtherHeld(live, record, room, link)
    const mayReadPlan = !standing && !authRequired && (room.state === null || isOtherLive)
    return {
      ...(isPlainLink && isNewcomer && !isElsewhere && leadAudienceOn(live, record, room, link)),
      ...(isElsewhere && leadSpeakerOn(live, query)),
      meeting: {
        ...settings,
        sessionType: isCall ? 'meeting' : settings.sessionType,
        // If the host keeps people muted, for example by a preset, newcomers start muted, too.
        muteParticipantsOnEntry: isMutedOnEntry ? true : settings.muteParticipantsOnEntry,
        id: record.id,
        _id: record.id,
        roomId: key,
        meetingId: key,
        roomPermalink: key,
        roomName: record.name,
        source: 'meeting',
        kind: record.kind ?? 'room',
        // The next patient may sit at the same tablet, so pages must not offer an earlier name
        // there.
        isOfClinic: isOfClinic(platform, room),
        ownerBrand: whiteLabelOf(platform, room.ownerId),
        isNow: room.state !== null,
        // If the session is on air, hosts who come back must not read that they enter off-air.
        ...(standing && { isOnAir: room.state !== null && isOnAir(room.state) }),
        // Co-hosts from other workspaces run the room, but change nothing of its library.
        ...(standing && {
          isOfTeam: colleague !== null,
          managesWorkspace: colleague !== null && managesWorkspace(colleague),
        }),
        meetingEnded: ((isOver && isMeant) || isPast) && room.state === null,
        previousSessionEnded: isOver,
        isElsewhere,
        // The hosts may have gone on to their next event, while its guests' links still name the
        // one before.
        isStillIn,
        isLocked: !standing && !isStillIn && controls?.meetingLocked === true,
        ...(mayReadPlan && describePlan(live, record, link)),
        ...(isOtherLive && { isOtherLive }),
        ...(standing &&
          findMeetingTitle(live, record, room, { accountUserId: caller?.user.id ?? null, standing }, query)),
        ...(standing && { doctorWithPatient: doctorWithPatient(platform, room, caller) }),
        role: standing ? ROLES[standing] : 'guest',
        ...(!standing && willCoHost(live, caller, record, link) && { willCoHost: true }),
        authRequired,
        requirePassword: Boolean(record.requirePassword),
        waitingRoomEnabled:
          mayBePatient || (controls?.waitingRoomEnabled ?? Boolean(record.waitingRoomEnabled)),
      },
      notStarted: room.state === null,
    }
  })
}
