import type { FastifyInstance, FastifyReply } from 'fastify'
import { ownsEvent } from '@protocol/eventOwners'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { zonedDayOf } from '@/lib/time/wallClock'
import { toInstant } from '@/public/model/eventFields'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { isShutOut } from '../../accounts/invites/mailLimits'
import { type Caller, isOwnRecord } from '../../accounts/users/callers'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { sendList } from '../../ground/http/sendList'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import { noneOf } from '../../ground/storage/conditions'
import { followChangedEvent } from '../../live/clinic/followAppointment'
import { liveOf } from '../../live/live'
import { companyIn } from '../../live/people/companies'
import { shutDoor } from '../../live/people/controlHandlers'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { renameSession } from '../../live/session/sessionName'
import type { Platform } from '../../platform'
import {
  contentOf,
  type EntityRequest,
  needEntity,
  openEntity,
} from '../../workspace/entities/entitiesFamily'
import { mayByRole, needOwnLinks, reachOf } from '../../workspace/entities/entityReach'
import { entityKind } from '../../workspace/entities/entityRules'
import { readListQuery } from '../../workspace/entities/readListQuery'
import { recordingRoleOf } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { mayGiveRecordings } from '../../workspace/rooms/pastMeetings'
import { removeRoom } from '../../workspace/rooms/roomAccess'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { type EventRecord, readFirstText, readFirst, sessionsIn } from '../eventRecords'
import {
  changedControls,
  hasWaitingRoom,
  isForInvited,
  isForOne,
  isPutOff,
  nextStartOf,
  readSchedule,
  titleOf,
} from '../eventSettings'
import { mailAllRegistrants } from '../mails/registrantMails'
import { findEventState, findPublicState } from '../publicEvent'
import { registrationsIn, TURNED_AWAY_STATUSES } from '../registrations/registration'
import { replayViewersOf } from '../replays/replayAccess'
import { hasNewTimes, sendInvitations } from './invitations'
import { typeOf } from './readSessionChanges'
import { lifecycleOf, showSession, showToSpeaker } from './showSession'
import {
  changeSession,
  needRightToGive,
  needVisitRoom,
  statusFields,
  storeSession,
  WEBINAR_ROLES,
  webinarRolesOf,
} from './storeSession'

const KIND = 'scheduled-meeting'
const PATH = `/entities/${KIND}`

const conflict = (message: string) => new Refusal(409, message)

const PLAN_FIELDS =
  `scheduledStart scheduledEnd durationMinutes timezone recurringEvent frequency recurrenceEndDate endDate
  excludedDates roomId`.split(/\s+/)

/**
 * The place and times that people know when a session becomes a draft again. If it is published
 * with others, they get a mail.
 */
const planOf = (session: EventRecord): AnyRecord =>
  Object.fromEntries(PLAN_FIELDS.map((name) => [name, session[name] ?? null]))

/** The status fields that a request may set at this point. Only the room itself sets "live". */
function readStatusChange(
  platform: Platform,
  caller: Caller,
  session: EventRecord,
  content: AnyRecord,
): AnyRecord {
  const wanted = readFirstText(content, 'status', 'current_status').toLowerCase()
  const now = lifecycleOf(platform, session)
  const needOwner = () => {
    if (!ownsEvent(session, caller.user.id)) throw forbidden('Only the owner can cancel this event.')
  }
  if (wanted === 'cancelled' || wanted === 'canceled') {
    needOwner()
    if (now !== 'published' && now !== 'draft') throw conflict('This event can no longer be cancelled.')
    return statusFields('cancelled')
  }
  if (wanted === 'completed' || wanted === 'ended') {
    // Before the start, this takes the event from its registrants, like cancelling it. The same is
    // true for a draft.
    if (now === 'published' && Number(readSchedule(session).startMs) > platform.clock.now()) needOwner()
    const isOpen = now === 'published' || now === 'live'
    return isOpen ? { ...statusFields('completed'), endedAt: platform.clock.isoNow() } : {}
  }
  if (wanted === 'scheduled' && now === 'draft') {
    if (readSchedule({ ...session, ...content }).startMs === null)
      throw badRequest('Start date and time is required.')
    return { ...statusFields('scheduled'), knownPlan: null }
  }
  if (wanted !== 'draft' || now !== 'published') return {}
  needOwner()
  return { ...statusFields('draft'), knownPlan: planOf(session) }
}

/**
 * Who may watch an event's recordings by its settings: now, and after it gets a page, if it is
 * still closed to strangers.
 */
const viewersOf = (platform: Platform, session: EventRecord) => [
  ...readWebinarSettings(session).co_host_emails,
  ...replayViewersOf(platform, findPublicState(platform, session.id, null)),
  ...replayViewersOf(platform, findEventState(platform, session.id)).map((viewer) => `${viewer} of a page`),
]

/** Whether a meeting counts as live, but its host has only opened the room before its time. */
function isOnlyPrepared(platform: Platform, session: EventRecord): boolean {
  const now = platform.clock.now()
  const isOpen = typeOf(session) === 'meeting' && lifecycleOf(platform, session) === 'live'
  // For a series whose meeting runs over, the next start from now is that of another date.
  const openedAt = toInstant(readFirst(session, 'started_at')) ?? now
  return isOpen && (nextStartOf(session, openedAt) ?? 0) > now
}

/**
 * If the host changes the hour of a series during or after today's meeting, the change is meant for
 * later dates. So today's date is excluded: otherwise people would be invited twice on one day. The
 * host can restore it.
 */
function keepOncePerDay(platform: Platform, before: EventRecord, after: EventRecord): EventRecord {
  const now = platform.clock.now()
  const { startMs, zone, series } = readSchedule(after)
  if (!series.recurringEvent || startMs === readSchedule(before).startMs) return after
  const today = zonedDayOf(now, zone)
  const isToday = (instant: number | null) => instant !== null && zonedDayOf(instant, zone) === today
  const isLive = (session: EventRecord) => lifecycleOf(platform, session) === 'live'
  const startedToday = isToday(toInstant(readFirst(before, 'started_at')))
  const wasHeldToday = startedToday && (isLive(before) || !isToday(nextStartOf(before, now)))
  // If the meeting runs and the new hour is near, it still counts as today's meeting.
  const comesAgainToday = !isLive(after) && isToday(nextStartOf(after, now))
  if (!wasHeldToday || !comesAgainToday || isOnlyPrepared(platform, before)) return after
  return sessionsIn(platform).update(after.id, { excludedDates: [...series.excludedDates, today].toSorted() })
}

/**
 * Stores a colleague's changes. People who may not see an event's recordings can't give access to
 * them either.
 */
export function changeSessionAs(
  platform: Platform,
  caller: Caller,
  session: EventRecord,
  fields: AnyRecord,
  more: AnyRecord,
) {
  const before = viewersOf(platform, session)
  const recordings = platform.records.of(RECORDINGS).list({ eventId: session.id })
  // This also covers future recordings: a colleague without this right can only open events that
  // they have planned themselves.
  const mayGive = mayGiveRecordings(caller.member) || isOwnRecord(caller, session)
  const seesAll = mayGive && recordings.every((recording) => recordingRoleOf(platform, caller, recording))
  return platform.records.transaction(() => {
    const saved = keepOncePerDay(platform, session, changeSession(platform, session, fields, more))
    needVisitRoom(platform, caller, saved, session)
    needRightToGive(platform, caller, saved, session)
    if (!seesAll && viewersOf(platform, saved).some((viewer) => !before.includes(viewer)))
      throw forbidden(
        text('You may not see the recordings of this event, so you cannot let anybody else watch them.'),
      )
    return saved
  })
}

/**
 * The mail that registrants get after a change, or null. Personal links contain the room, so a new
 * room needs new links.
 */
function newsForRegistrants(before: EventRecord, after: EventRecord) {
  const was = readSchedule(before)
  const is = readSchedule(after)
  const isSeries = is.series.recurringEvent
  // Another zone alone moves the later dates of a series, but not a single session.
  const hasSameRhythm = isSeries && was.zone === is.zone && was.series.frequency === is.series.frequency
  const hasNewRhythm = was.series.recurringEvent && !hasSameRhythm
  const hasNewStart = was.startMs !== is.startMs || hasNewRhythm
  const hasMoved = readFirstText(before, 'room_id') !== readFirstText(after, 'room_id')
  if (hasNewStart) return hasMoved ? 'eventChangedAndMoved' : 'eventChanged'
  if (hasMoved) return 'eventMoved'
  if (was.durationMs !== is.durationMs) return 'lengthChanged'
  return isSeries && hasNewTimes(before, after) ? 'datesChanged' : null
}

/**
 * Whether people still wait for a session that was changed: also while it runs, if it is a series or takes place
 * again on a later date.
 */
function isToCome(platform: Platform, before: EventRecord, after: EventRecord): boolean {
  const lifecycle = lifecycleOf(platform, after)
  const now = platform.clock.now()
  const isAwaited =
    readSchedule(after).series.recurringEvent ||
    isOnlyPrepared(platform, before) ||
    [before, after].some((session) => isPutOff(session, now))
  return lifecycle === 'published' || (lifecycle === 'live' && isAwaited)
}

/** Whether a save takes away all dates that a series still had, but for a meeting that runs. */
function endsSeries(platform: Platform, before: EventRecord, after: EventRecord): boolean {
  const now = platform.clock.now()
  const isPast = (session: EventRecord) => {
    const start = nextStartOf(session, now)
    return start === null || start + readSchedule(session).durationMs <= now
  }
  const isSeries = (session: EventRecord) => readSchedule(session).series.recurringEvent
  const isLastRun = !isSeries(after) && !isPutOff(after, now) && lifecycleOf(platform, after) === 'live'
  const hadDates = isSeries(before) && !isPast(before)
  const hasNoneLeft = isPast(after) || isLastRun
  return hadDates && hasNoneLeft && hasNewTimes(before, after)
}

/**
 * Mails everybody who is affected by a saved change. Returns the session with the results of its
 * invitations.
 */
export function announceSession(
  platform: Platform,
  before: EventRecord | null,
  saved: EventRecord,
  retries = false,
) {
  const isHeldIn = ({ state }: LiveRoom) => state?.eventId === saved.id
  if (before && hasWaitingRoom(saved) && !hasWaitingRoom(before)) shutDoor(liveOf(platform), isHeldIn)
  // Where a meeting has a single guest, or now has others, its new title may name the next ones. Before anybody has
  // come, it is the former title that must not be read.
  const isForOthers =
    isForOne(platform, saved) ||
    (isForInvited(platform, saved) && JSON.stringify(before?.invitees) !== JSON.stringify(saved.invitees))
  const mayRename = ({ state }: LiveRoom) => !isForOthers || (state && !companyIn(state))
  if (before) {
    const rights = changedControls(before, saved)
    const isOfPresent = ({ state }: LiveRoom) => state !== null && companyIn(state)?.eventId === saved.id
    for (const room of liveOf(platform).rooms.all()) {
      if (!isHeldIn(room) && !isOfPresent(room)) continue
      if (isHeldIn(room) && mayRename(room)) renameSession(room, titleOf(before), titleOf(saved))
      // Changes the running room at once, because the Studio has no switches for these. A host may turn
      // the chat off because somebody is disturbing it.
      followChangedEvent(liveOf(platform), room, saved.id, rights)
    }
  }
  const { session, told, inviteEmailResults } = sendInvitations(platform, before, saved, { retries })
  const [ownerId, status, statusBefore] = [session.ownerId ?? '', session.status, before?.status ?? 'draft']
  if (status === 'cancelled' && statusBefore !== 'cancelled')
    mailAllRegistrants(platform, session, 'eventCancelled', told)
  else if (before && endsSeries(platform, before, session))
    mailAllRegistrants(platform, session, 'seriesEnded', told)
  else if (before && isToCome(platform, before, session)) {
    const news = newsForRegistrants({ ...before, ...recordOf(before.knownPlan) }, session)
    if (news) mailAllRegistrants(platform, session, news, told)
  }

  platform.events.announce(before ? 'record.updated' : 'record.created', ownerId, {
    kind: KIND,
    id: session.id,
  })
  if (status === 'scheduled' && statusBefore === 'draft') {
    platform.events.announce(
      typeOf(session) === 'webinar' ? 'webinar.scheduled' : 'meeting.scheduled',
      ownerId,
      {
        id: session.id,
        title: titleOf(session),
        roomId: session.roomId,
        scheduledStart: session.scheduledStart,
      },
    )
  }
  return { ...showSession(platform, session), inviteEmailResults }
}

/**
 * Whether a session can be deleted. If people have registered before it became a draft again, only a
 * cancellation tells them that it won't take place.
 */
export function isDeletable(platform: Platform, { id: webinarId, status, knownPlan }: EventRecord): boolean {
  const registered = { webinarId, status: noneOf(TURNED_AWAY_STATUSES) }
  const isExpected = !!knownPlan && registrationsIn(platform).count(registered) > 0
  return status === 'draft' && !isExpected
}

/** Deletes a draft, with the room that was made for it. */
export function deleteDraft(platform: Platform, session: EventRecord) {
  if (!isDeletable(platform, session)) throw conflict('Only drafts can be deleted. Cancel the event instead.')
  const { records, events } = platform
  records.transaction(() => {
    sessionsIn(platform).remove(session.id)
    records.of(WEBINAR_ROLES).removeWhere({ sessionId: session.id })
  })
  const room = records.of(ROOMS).get(textOf(session.ownRoomId))
  if (room && !room.launchCount && sessionsIn(platform).count({ roomId: room.id }) === 0)
    removeRoom(platform, room)
  events.announce('record.deleted', session.ownerId ?? '', { kind: KIND, id: session.id })
  return { success: true }
}

/**
 * A session for a member of the team. It only contains the link of a shared recording if they may
 * see that recording.
 */
function showToTeam(platform: Platform, caller: Caller, shown: AnyRecord): AnyRecord {
  const { replayShareToken: shareToken, ...others } = shown
  if (!shareToken) return shown
  const recording = platform.records.of(RECORDINGS).find({ shareToken: textOf(shareToken) })
  return recording && recordingRoleOf(platform, caller, recording) ? shown : others
}

/** Every webinar that the caller manages, co-hosts or presents, with their role in it. */
function listHostedWebinars(platform: Platform, request: EntityRequest, reply: FastifyReply) {
  const { rule, caller } = openEntity(platform, request, KIND)
  const sessions = sessionsIn(platform)
  const pieces = mayByRole(rule, caller, 'view')
    ? sessions.listPieces(reachOf(platform, rule, caller, 'view'))
    : []
  const managed = new Set(pieces.flat())
  const read = (ids: readonly string[]) =>
    sessions
      .getAll(ids)
      .filter((session) => typeOf(session) === 'webinar')
      .map((session): AnyRecord => {
        const callerIsOwner = ownsEvent(session, caller.user.id)
        const role = callerIsOwner ? 'owner' : 'admin'
        return {
          ...showToTeam(platform, caller, showSession(platform, session)),
          viewerRole: role,
          viewerManagementRole: role,
          callerIsOwner,
        }
      })
  const invited = webinarRolesOf(platform, caller.user).flatMap(({ sessionId, role }) => {
    const session = sessions.get(sessionId)
    if (!session || session.status === 'draft' || managed.has(sessionId)) return []
    // Nobody can refuse an invitation. Those of somebody who only annoys people end with their account's.
    if (isShutOut(platform, session.ownerId)) return []
    return { ...showToSpeaker(platform, caller, session), viewerRole: role, callerIsOwner: false }
  })
  return sendList(reply, { pieces, read, more: invited, isData: true })
}

/** The sessions of a workspace, for those who plan them. */
export function sessionRoutes(api: FastifyInstance, platform: Platform) {
  api.get('/rooms/webinars', (request: EntityRequest, reply) => listHostedWebinars(platform, request, reply))

  api.get(PATH, (request: EntityRequest, reply) => {
    const { rule, caller, kind } = openEntity(platform, request, KIND)
    if (!mayByRole(rule, caller, 'view')) throw forbidden()
    const { match, listing } = readListQuery(entityKind(KIND), recordOf(request.query))
    const wanted = { ...match, ...reachOf(platform, rule, caller, 'view'), isClassic: null }
    return sendList(reply, {
      pieces: kind.listPieces(wanted, listing),
      read: (ids) =>
        kind.getAll(ids).map((session) => showToTeam(platform, caller, showSession(platform, session))),
    })
  })

  api.get(`${PATH}/:id`, (request: EntityRequest) => {
    const { caller, record } = needEntity(platform, request, 'view', KIND)
    return showToTeam(platform, caller, showSession(platform, record))
  })

  api.post(PATH, upTo(MB), (request: EntityRequest, reply) => {
    const { rule, caller, ownerId } = openEntity(platform, request, KIND)
    if (!mayByRole(rule, caller, 'change')) throw forbidden()
    const content = contentOf(request)
    needOwnLinks(platform, rule, caller, {
      ...content,
      roomId: readFirstText(content, 'room_id', 'associatedRoomId'),
    })
    void reply.code(201)
    return announceSession(
      platform,
      null,
      storeSession(platform, { ownerId, createdBy: caller.user.id }, content),
    )
  })

  api.put(`${PATH}/:id`, upTo(MB), (request: EntityRequest) => {
    const { rule, caller, record } = needEntity(platform, request, 'change', KIND)
    const content = contentOf(request, record)
    needOwnLinks(
      platform,
      rule,
      caller,
      { ...content, roomId: readFirstText(content, 'room_id', 'associatedRoomId') },
      record,
    )
    const status = readStatusChange(platform, caller, record, content)
    const saved = changeSessionAs(platform, caller, record, content, status)
    const shown = announceSession(platform, record, saved, content.retryCalendarInvites === true)
    return showToTeam(platform, caller, shown)
  })

  api.delete(`${PATH}/:id`, (request: EntityRequest) =>
    deleteDraft(platform, needEntity(platform, request, 'remove', KIND).record),
  )
}
