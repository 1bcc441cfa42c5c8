import { listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { isViewerId } from '@protocol/room/viewers'
import { EARLY_START_MS } from '@/public/model/event-state/nextRecurringOccurrence'
import { toInstant } from '@/public/model/eventFields'
import { USERS } from '../accounts/users/users'
import type { PlatformEvent } from '../ground/events'
import { noneOf } from '../ground/storage/conditions'
import { isAppointment } from '../live/clinic/isForPatients'
import { timeTogether } from '../live/doors/endedFor'
import { liveOf } from '../live/live'
import { provedEmailOf } from '../live/people/provedEmail'
import { attendanceOf } from '../live/people/recognise'
import { momentAt, type RoomAttendance } from '../live/people/stays'
import { LOOK_MS } from '../live/people/talks'
import { findRoomRecord } from '../live/rooms/roomRecords'
import type { RoomState } from '../live/rooms/roomState'
import { hasHadAudience, isPaused, isRehearsal, isWebinarOver } from '../live/session/kinds'
import type { Platform } from '../platform'
import { recordsByItself } from '../workspace/presets/presetRecord'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import {
  appointmentIdOf,
  type EventRecord,
  findAppointment,
  readFirstText,
  isSessionOf,
  isVisit,
  sessionsIn,
} from './eventRecords'
import { isPutOff, needsRegistration, nextStartOf, nounOf, readSchedule } from './eventSettings'
import {
  closeMeeting,
  isSameMeeting,
  listRuns,
  NO_ATTENDANCE,
  NOT_HELD_YET,
  openNextMeeting,
  stateBeforeStart,
  takeBackMeeting,
} from './registrations/attendance'
import { changeRegistration } from './registrations/decisions'
import {
  findRegistration,
  hasSeat,
  type Registration,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
  type StoredRegistration,
} from './registrations/registration'
import { eventOfGuest } from './schedule/showOfRoom'

/** What happens in a room is written into the session's record and its registrations. */

/**
 * The session that a room holds now. A webinar only counts after its launch, so a rehearsal neither
 * starts nor ends it.
 */
function findHeldSession(platform: Platform, roomId: string): EventRecord | null {
  const state = liveOf(platform).rooms.byId(roomId)?.state
  const isHeldNow = state && (!isRehearsal(state) || isPaused(state)) && !isWebinarOver(state)
  const session = isHeldNow ? sessionsIn(platform).get(state.eventId ?? '') : null
  const mayRun = session && !['draft', 'cancelled', 'canceled'].includes(readFirstText(session, 'status'))
  return mayRun && isSessionOf(platform, session, roomId) ? session : null
}

/** Whether a session is being held, whatever was written into its record meanwhile. */
export const isHeld = (platform: Platform, session: EventRecord): boolean =>
  findHeldSession(platform, textOf(session.heldInRoomId))?.id === session.id

/**
 * Whether the hosts of a finished meeting are back in its room during the planned time, after a
 * break or after ending it by mistake.
 * From the console they come back without the meeting's id, but its guests have one link for all of
 * it. If somebody else is in the room, the hosts ended the meeting early and now see other people.
 */
export function isTakenUpAgain(platform: Platform, session: EventRecord): boolean {
  const { room } = liveOf(platform).rooms.find(readFirstText(session, 'room_id')) ?? {}
  const { startMs, durationMs } = readSchedule(session)
  const isInTime = startMs !== null && platform.clock.now() < startMs + durationMs
  const isMeeting = nounOf(session) === 'meeting' && !isVisit(platform, session)
  if (!isInTime || !isMeeting || !room?.state || room.state.eventId) return false
  return [...room.participants.values()].every(
    ({ standing, person }) => standing || eventOfGuest(platform, room, person.participantId) === session.id,
  )
}

function noteAttendance(
  platform: Platform,
  registration: StoredRegistration,
  status: string,
  changes: Partial<Registration>,
) {
  // Approving somebody by hand says nothing about whether they come.
  const mayMove = registration.status === 'approved' || !registration.manualStatusOverride
  const moved = hasSeat(registration) && mayMove && { status, manualStatusOverride: undefined }
  changeRegistration(platform, registration.id, { ...changes, ...moved }, 'attendance')
}

/** The changes that end somebody's stay; none when they are not in. */
function endStay(
  { lastJoinedAt, totalDurationSeconds = 0 }: Registration,
  endedAt: number,
): Partial<Registration> {
  if (!lastJoinedAt) return {}
  const seconds = Math.max(0, Math.round((endedAt - Date.parse(lastJoinedAt)) / 1000))
  return {
    lastJoinedAt: undefined,
    lastLeftAt: new Date(endedAt).toISOString(),
    totalDurationSeconds: totalDurationSeconds + seconds,
  }
}

function changeSession(platform: Platform, { id, ownerId }: EventRecord, changes: object) {
  sessionsIn(platform).update(id, { ...changes })
  platform.events.announce('record.updated', ownerId ?? '', { kind: 'scheduled-meeting', id })
}

/** Ends what was held of a session that takes place on a later date. */
function putOff(platform: Platform, session: EventRecord, endedAtMs: number) {
  const present = registrationsIn(platform)
    .list({ webinarId: session.id, attendedLive: true })
    .filter(({ lastJoinedAt }) => lastJoinedAt)
  for (const registration of present)
    changeRegistration(platform, registration.id, endStay(registration, endedAtMs), 'attendance')
  closeMeeting(platform, { ...session, endedAt: new Date(endedAtMs).toISOString() })
  changeSession(platform, session, { ...NOT_HELD_YET, heldInRoomId: undefined })
}

function endRun(platform: Platform, session: EventRecord, endedAtMs: number) {
  if (isPutOff(session, endedAtMs)) return putOff(platform, session, endedAtMs)
  // If anybody may join, registrants may also have come by the open link, so nobody knows who was
  // absent.
  const isAttendanceKnown = needsRegistration(platform, session)
  const replayStatus = readFirstText(session, 'replay_status') || 'unavailable'
  const endedAt = new Date(endedAtMs).toISOString()
  const ended = { status: 'completed', currentStatus: 'ended', endedAt, beforeStart: undefined }
  changeSession(platform, session, { ...ended, replayStatus, heldInRoomId: undefined })
  platform.records.transaction(() => {
    for (const registration of registrationsIn(platform).list({ webinarId: session.id }).filter(hasSeat)) {
      const { attendedLive = false, type } = registration
      const wasExpected = attendedLive || type !== 'replay'
      if (!wasExpected) continue
      const missed = isAttendanceKnown ? 'no_show' : registration.status
      noteAttendance(platform, registration, attendedLive ? 'attended' : missed, {
        ...endStay(registration, endedAtMs),
        isNoShow: isAttendanceKnown && !attendedLive,
      })
    }
  })
  platform.events.announce('attendance.recorded', session.ownerId ?? '', { webinarId: session.id })
}

/**
 * Before a meeting begins, forgets who was in its room: they have helped to try it out, or came to another call. Those
 * who are still there attend the meeting from when they came.
 */
function forgetTrials(platform: Platform, webinarId: string) {
  for (const registration of registrationsIn(platform).list({ webinarId, attendedLive: true })) {
    const { firstJoinedAt, lastJoinedAt } = registration
    const isSetByHost = !firstJoinedAt
    if (isSetByHost) continue
    if (!lastJoinedAt) noteAttendance(platform, registration, 'registered', NO_ATTENDANCE)
    else
      noteAttendance(platform, registration, 'active', {
        firstJoinedAt: lastJoinedAt,
        lastLeftAt: undefined,
        totalDurationSeconds: undefined,
        rejoinCount: undefined,
      })
  }
}

function followRoom(platform: Platform, { ownerId, data }: PlatformEvent) {
  const roomId = textOf(data.roomId)
  const held = findHeldSession(platform, roomId)
  for (const session of sessionsIn(platform).list({ ownerId, heldInRoomId: roomId })) {
    if (session.id !== held?.id) endRun(platform, session, endOf(platform, data))
  }
  if (!held || held.heldInRoomId === roomId) return
  const beforeStart = stateBeforeStart(held)
  openNextMeeting(platform, held)
  const startedAt = platform.clock.isoNow()
  const runStarts = [...listOf(held.runStarts), startedAt]
  const runs = listRuns(sessionsIn(platform).need(held.id))
  const earlierRuns = runs.map((run) => ({ ...run, endedAt: run.endedAt ?? startedAt }))
  if (runs.length === 0) forgetTrials(platform, held.id)
  changeSession(platform, held, {
    status: 'scheduled',
    currentStatus: 'live',
    startedAt,
    startedInRoomId: roomId,
    startedFor: readSchedule(held).startMs,
    endedAt: null,
    runStarts,
    earlierRuns,
    beforeStart,
    heldInRoomId: roomId,
    replayKeptSince: undefined,
  })
  // People who stayed after the previous event don't join again, so they are added to this one
  // here.
  for (const { person } of liveOf(platform).rooms.byId(roomId)?.participants.values() ?? []) {
    const stayed = { roomId, participantId: person.participantId }
    const registration = findAttendee(platform, stayed)
    if (registration?.webinarId === held.id && !registration.lastJoinedAt)
      followPerson(platform, stayed, true)
  }
}

interface RoomEnd {
  roomId: string
  endedAt: number
}

/**
 * Hosts who leave sooner haven't really waited for anybody. They may only be restarting their
 * computer.
 */
const SHORTEST_WAIT_MS = 10 * 60_000

/** Whether somebody has registered for a session and not come yet. */
function isAnybodyMissing(platform: Platform, session: EventRecord): boolean {
  if (!needsRegistration(platform, session)) return false
  const seated = { webinarId: session.id, type: noneOf(['replay']), status: noneOf(STATUSES_WITHOUT_SEAT) }
  const registrations = registrationsIn(platform)
  return registrations.count(seated) > registrations.count({ ...seated, attendedLive: true })
}

function hasHadGuests({ attendance, identities, owners, seats }: RoomState): boolean {
  const accountsInside = Object.keys(owners).map((id) => identities[id])
  const hasOnlyWatched = (id: string) =>
    isViewerId(id) && !(identities[id] && accountsInside.includes(identities[id]))
  return (
    Object.values(attendance).some(({ isHostOf }) => !isHostOf) ||
    Object.keys(identities).some(hasOnlyWatched) ||
    Object.keys(seats).length > 0
  )
}

/** Whether an appointment was moved to another room during the visit, and its people have left because of that. */
function goesOnElsewhere(
  platform: Platform,
  session: EventRecord,
  people: readonly RoomAttendance[],
  { roomId, endedAt }: RoomEnd,
): boolean {
  const movedAt = toInstant(session.movedAt)
  if (movedAt === null || findRoomRecord(platform, readFirstText(session, 'room_id'))?.id === roomId)
    return false
  return people.every(({ stays }) => Math.abs((stays.at(-1)?.to?.at ?? endedAt) - movedAt) < LOOK_MS)
}

/**
 * Whether the patient for whom the doctor has opened a room is still expected: only others have come, for appointments
 * of their own, or the visit goes on in another room.
 */
function isPatientExpected(
  platform: Platform,
  session: EventRecord,
  state: RoomState,
  end: RoomEnd,
): boolean {
  const isOfVisits = findRoomRecord(platform, end.roomId)?.kind === 'visit'
  if (!isOfVisits && !isAppointment(platform, session)) return false
  const patients = Object.values(state.attendance).filter(({ isHostOf }) => !isHostOf)
  const own = patients.filter(
    ({ appointmentId }) => appointmentId === undefined || appointmentId === appointmentIdOf(session),
  )
  const haveOthersCome = patients.length > 0 && own.length === 0
  return haveOthersCome || goesOnElsewhere(platform, session, own, end)
}

/**
 * Whether hosts have recorded a session for people who could not come. A recording that starts by itself also shows
 * hosts who only try out the room, and so does a short one before the time. Another may be of the call before.
 */
function isRecordedForOthers(
  { records }: Platform,
  session: EventRecord,
  { sessionId, hostControls }: RoomState,
  { roomId, endedAt, isDue }: RoomEnd & { isDue: boolean },
): boolean {
  const room = findRoomRecord({ records }, roomId)
  if (room && recordsByItself(records, room, hostControls)) return false
  const recordings = records.of(RECORDINGS).list({ sessionId, eventId: session.id })
  return recordings.some(({ startedAt, stoppedAt, isOfEarlierGuest }) => {
    const recordedMs = (stoppedAt ? Date.parse(stoppedAt) : endedAt) - Date.parse(startedAt)
    return !isOfEarlierGuest && (isDue || recordedMs >= SHORTEST_WAIT_MS)
  })
}

/** Whether a session, or an earlier date of it, had been held when its hosts came to the room. */
const hadEnded = ({ beforeStart }: EventRecord): boolean => toInstant(recordOf(beforeStart).endedAt) !== null

/**
 * Whether a session was really held. It wasn't if its hosts only waited there or tried out the
 * room.
 */
function wasHeld(
  platform: Platform,
  session: EventRecord,
  state: RoomState,
  end: RoomEnd & { isForAll: boolean },
): boolean {
  const { converters, hasOwnStream } = state
  const { isForAll, endedAt } = end
  if (isPatientExpected(platform, session, state, end)) return false
  const wasOnAir = state.sessionType !== 'meeting' || hasHadAudience(state) || converters || hasOwnStream
  if (wasOnAir) return true
  // A meeting of a series may run over: by its end, the next one is next week's.
  const startedAt = toInstant(readFirstText(session, 'started_at')) ?? endedAt
  const nextStartMs = nextStartOf(session, startedAt)
  const wasOver = hadEnded(session) && (listOf(session.earlierRuns).length > 0 || nextStartMs === null)
  // Its hosts have come back long after its last date. Only guests make another meeting of that.
  if (wasOver)
    return hasHadGuests(state) || isRecordedForOthers(platform, session, state, { ...end, isDue: false })
  const startMs = nextStartMs ?? 0
  const isDue = endedAt >= startMs
  // With a guest, it may still be a trial: of their devices, or while others are expected later. A visit
  // has only one patient, so it is never one.
  const isShort = endedAt - startedAt < LOOK_MS
  const isTrial =
    endedAt < startMs - EARLY_START_MS || (!isDue && (isShort || isAnybodyMissing(platform, session)))
  const isAhead = isTrial && !isVisit(platform, session)
  if (!isAhead && hasHadGuests(state)) return true
  const isMeantForOthers = isRecordedForOthers(platform, session, state, { ...end, isDue })
  if (isForAll) return isDue || isMeantForOthers
  if (!isDue) return false
  // If the host has waited long enough, registrants who didn't come have missed the session.
  const hasWaited = endedAt >= startMs + SHORTEST_WAIT_MS
  const isRecorded = platform.records.of(RECORDINGS).find({ sessionId: state.sessionId }) !== null
  return (
    isMeantForOthers ||
    Object.keys(state.attendance).length > 1 ||
    (hasWaited && (isRecorded || needsRegistration(platform, session)))
  )
}

/**
 * Puts a session back to how it stood before its hosts came, if it wasn't really held. Otherwise invited
 * people would read that it is over, or that they have missed it.
 */
function takeBackStart(platform: Platform, { data }: PlatformEvent) {
  const roomId = textOf(data.roomId)
  const state = liveOf(platform).rooms.byId(roomId)?.state
  const session = findHeldSession(platform, roomId)
  if (!state || session?.heldInRoomId !== roomId) return
  const endedAt = endOf(platform, data)
  const takesPlaceAgain = hadEnded(session) && isPutOff(session, endedAt)
  if (takesPlaceAgain || isSameMeeting(session)) return
  const end = { roomId, isForAll: data.isForAll === true, endedAt }
  if (wasHeld(platform, session, state, end)) return
  takeBackMeeting(platform, session)
  platform.events.announce('record.updated', session.ownerId ?? '', {
    kind: 'scheduled-meeting',
    id: session.id,
  })
}

/**
 * Completes the appointments of patients who leave their visit, or are there when the session ends.
 * The room holds only the one that the doctor has opened.
 */
function completeAppointments(platform: Platform, { data }: PlatformEvent) {
  const roomId = textOf(data.roomId)
  const room = liveOf(platform).rooms.byId(roomId)
  const { state } = room ?? {}
  // Those who have left before may have got another date since.
  const present = Array.from(room?.participants.values() ?? [], ({ person }) => person.participantId)
  for (const id of data.participantId ? [textOf(data.participantId)] : present) {
    const attendance = state && attendanceOf(state, id)
    if (!attendance || attendance.isHostOf) continue
    const session = findAppointment(platform, attendance.appointmentId)
    if (
      !session ||
      !isAppointment(platform, session) ||
      session.id === state?.eventId ||
      ['draft', 'cancelled'].includes(readFirstText(session, 'status'))
    )
      continue
    const { stays } = attendance
    const endedAtMs = endOf(platform, data)
    if (goesOnElsewhere(platform, session, [attendance], { roomId, endedAt: endedAtMs })) continue
    // Somebody who comes on the wrong day, or tries their link in the morning, is sent away, and expected at their time.
    const earlyMs = (readSchedule(session).startMs ?? 0) - endedAtMs
    const hasOnlyLookedIn = timeTogether(stays, [{ from: momentAt(0), to: momentAt(endedAtMs) }]) < LOOK_MS
    if (earlyMs > EARLY_START_MS || (earlyMs > 0 && hasOnlyLookedIn)) continue
    changeSession(platform, session, {
      status: 'completed',
      currentStatus: 'ended',
      startedAt: new Date(stays[0]?.from.at ?? platform.clock.now()).toISOString(),
      endedAt: new Date(endedAtMs).toISOString(),
      // The doctor may have opened another room for it, before it was moved to this one.
      heldInRoomId: undefined,
    })
  }
}

/** When a stay or a session ended. The event may report this later. */
const endOf = ({ clock }: Platform, { lastSeenAt }: PlatformEvent['data']): number =>
  numberOrNull(lastSeenAt) ?? clock.now()

/**
 * The registration behind a participant's personal link. For people who came by the open link, the
 * one that was made in the same browser.
 */
function findRegistrationOf(platform: Platform, { roomId, participantId }: PlatformEvent['data']) {
  const room = liveOf(platform).rooms.byId(textOf(roomId))
  const { seats = {}, personKeys = {}, eventId } = room?.state ?? {}
  const [id] = Object.entries(seats).find(([, seat]) => seat.participantId === participantId) ?? []
  if (id) return registrationsIn(platform).get(id)
  const device = personKeys[textOf(participantId)]
    ?.find((key) => key.startsWith('device:'))
    ?.slice('device:'.length)
  if (!eventId || !device || room?.anyParticipantOf(textOf(participantId))?.standing) return null
  return registrationsIn(platform).find({ webinarId: eventId, device, status: noneOf(STATUSES_WITHOUT_SEAT) })
}

/**
 * The registration of somebody who runs the event or speaks in it, and has also registered: they come
 * by another link. Only while it is held, because they also come to prepare it.
 */
function findHelpersRegistration(platform: Platform, { roomId, participantId }: PlatformEvent['data']) {
  const live = liveOf(platform)
  const held = findHeldSession(platform, textOf(roomId))
  const { identities = {}, seats = {} } = live.rooms.byId(textOf(roomId))?.state ?? {}
  const [speakerId = null] =
    Object.entries(seats).find(([, seat]) => seat.participantId === participantId) ?? []
  const user = platform.records.of(USERS).get(identities[textOf(participantId)] ?? '')
  const email = held && provedEmailOf(live, user, speakerId)
  const registration = email ? findRegistration(platform, held.id, email) : null
  return registration && hasSeat(registration) ? registration : null
}

const findAttendee = (platform: Platform, data: PlatformEvent['data']) =>
  findRegistrationOf(platform, data) ?? findHelpersRegistration(platform, data)

function followPerson(platform: Platform, data: PlatformEvent['data'], hasJoined: boolean) {
  const registration = findAttendee(platform, data)
  if (!registration) return
  if (!hasJoined && !registration.lastJoinedAt) return
  if (!hasJoined)
    return noteAttendance(platform, registration, 'left', endStay(registration, endOf(platform, data)))
  // Guests may be in the room before their host starts the meeting.
  openNextMeeting(platform, sessionsIn(platform).need(registration.webinarId))
  const { firstJoinedAt, rejoinCount = 0 } = registrationsIn(platform).need(registration.id)
  const now = platform.clock.isoNow()
  noteAttendance(platform, registration, 'active', {
    attendedLive: true,
    isNoShow: false,
    firstJoinedAt: firstJoinedAt ?? now,
    lastJoinedAt: now,
    rejoinCount: rejoinCount + Number(firstJoinedAt !== undefined),
  })
}

/** Ends the stays of people who have registered for a session that the room didn't hold. `endRun` ends all others. */
function endOtherStays(platform: Platform, { data }: PlatformEvent) {
  const roomId = textOf(data.roomId)
  for (const { person } of liveOf(platform).rooms.byId(roomId)?.participants.values() ?? []) {
    const here = { ...data, participantId: person.participantId }
    const { webinarId = '' } = findAttendee(platform, here) ?? {}
    if (webinarId && sessionsIn(platform).get(webinarId)?.heldInRoomId !== roomId)
      followPerson(platform, here, false)
  }
}

/**
 * After a restart, the audience of a webinar has no seats. People who go on watching get a new seat
 * and are counted again, so their earlier stays end here.
 */
function endStaysBeforeRestart(platform: Platform) {
  for (const room of liveOf(platform).rooms.all()) {
    const { seats = {}, storedAt = platform.clock.now() } = room.state ?? {}
    for (const [registrationId, { participantId }] of Object.entries(seats)) {
      const registration = registrationsIn(platform).get(registrationId)
      if (registration?.lastJoinedAt && !room.participantOf(participantId))
        noteAttendance(platform, registration, 'left', endStay(registration, storedAt))
    }
  }
}

export function followRooms(platform: Platform) {
  const { events } = platform
  endStaysBeforeRestart(platform)
  events.on('room.ending', (event) => {
    takeBackStart(platform, event)
    endOtherStays(platform, event)
  })
  events.on(['participant.left', 'room.ending'], (event) => completeAppointments(platform, event))
  events.on(['room.event-changed', 'room.ended'], (event) => followRoom(platform, event))
  events.on(['participant.joined', 'participant.left'], ({ name, data }) =>
    followPerson(platform, data, name === 'participant.joined'),
  )
  events.on('participant.engaged', ({ data }) => {
    const registration = findRegistrationOf(platform, data)
    if (registration && !registration.tookPart)
      registrationsIn(platform).update(registration.id, { tookPart: true })
  })
}
