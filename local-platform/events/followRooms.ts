import { listOf, numberOrNull, textOf } from '@protocol/fields'
import { isViewerId } from '@protocol/room/viewers'
import { EARLY_START_MS } from '@/public/model/event-state/nextRecurringOccurrence'
import { liveOf } from '../live/live'
import type { RoomState } from '../live/rooms/roomState'
import { hasHadAudience, isPaused, isRehearsal, isWebinarOver } from '../live/session/kinds'
import type { PlatformEvent } from '../ground/events'
import { noneOf } from '../ground/storage/conditions'
import type { Platform } from '../platform'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { type EventRecord, firstText, isSessionOf, isVisit, sessionsIn } from './eventRecords'
import { needsRegistration, nextStartOf, nounOf, readSchedule } from './eventSettings'
import { listRuns, openNextMeeting } from './registrations/attendance'
import { changeRegistration } from './registrations/decisions'
import {
  hasSeat,
  type Registration,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
  type StoredRegistration,
} from './registrations/registration'
import { eventOfGuest } from './schedule/showOfRoom'

/** What happens in a room is written into the session's record and its registrations. */

/** The session that a room holds now. A webinar counts from its launch: a rehearsal neither starts nor ends it. */
function findHeldSession(platform: Platform, roomId: string): EventRecord | null {
  const state = liveOf(platform).rooms.byId(roomId)?.state
  const isHeldNow = state && (!isRehearsal(state) || isPaused(state)) && !isWebinarOver(state)
  const session = isHeldNow ? sessionsIn(platform).get(state.eventId ?? '') : null
  const mayRun = session && !['draft', 'cancelled', 'canceled'].includes(firstText(session, 'status'))
  return mayRun && isSessionOf(platform, session, roomId) ? session : null
}

/** Whether a session is being held, whatever was written into its record meanwhile. */
export const isHeld = (platform: Platform, session: EventRecord): boolean =>
  findHeldSession(platform, textOf(session.heldInRoomId))?.id === session.id

/**
 * Whether the hosts of a meeting that has ended are back in its room before its time is up: after a break, or since they had
 * ended it by mistake. From the console they come back without the meeting, but its people have one link for all of it. Hosts
 * may also have ended it early, and see somebody else by now.
 */
export function isTakenUpAgain(platform: Platform, session: EventRecord): boolean {
  const { room } = liveOf(platform).rooms.find(firstText(session, 'room_id')) ?? {}
  const { startMs, durationMs } = readSchedule(session)
  const isInTime = startMs !== null && platform.clock.now() < startMs + durationMs
  const isMeeting = nounOf(session) === 'meeting' && !isVisit(platform, session)
  if (!isInTime || !isMeeting || !room?.state || room.state.eventId) return false
  return [...room.places.values()].every(
    ({ standing, person }) => standing || eventOfGuest(platform, room, person.participantId) === session.id,
  )
}

function noteAttendance(
  platform: Platform,
  registration: StoredRegistration,
  status: string,
  changes: Partial<Registration>,
) {
  const mayMove = hasSeat(registration) && !registration.manualStatusOverride
  changeRegistration(platform, registration.id, { ...changes, ...(mayMove && { status }) }, 'attendance')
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

function endRun(platform: Platform, session: EventRecord, endedAtMs: number) {
  // Where anybody may join, those who have registered may have come by the open link, too.
  const isAttendanceKnown = needsRegistration(platform, session)
  const replayStatus = firstText(session, 'replay_status') || 'unavailable'
  const endedAt = new Date(endedAtMs).toISOString()
  const ended = { status: 'completed', currentStatus: 'ended', endedAt }
  changeSession(platform, session, { ...ended, replayStatus, heldInRoomId: undefined })
  platform.records.together(() => {
    for (const registration of registrationsIn(platform).list({ webinarId: session.id }).filter(hasSeat)) {
      const { attendedLive = false } = registration
      const missed = isAttendanceKnown ? 'no_show' : registration.status
      noteAttendance(platform, registration, attendedLive ? 'attended' : missed, {
        ...endStay(registration, endedAtMs),
        isNoShow: isAttendanceKnown && !attendedLive,
      })
    }
  })
  platform.events.announce('attendance.recorded', session.ownerId ?? '', { webinarId: session.id })
}

function followRoom(platform: Platform, { ownerId, data }: PlatformEvent) {
  const roomId = textOf(data.roomId)
  const held = findHeldSession(platform, roomId)
  for (const session of sessionsIn(platform).list({ ownerId, heldInRoomId: roomId })) {
    if (session.id !== held?.id) endRun(platform, session, endOf(platform, data))
  }
  if (!held || held.heldInRoomId === roomId) return
  openNextMeeting(platform, held)
  const startedAt = platform.clock.isoNow()
  const runStarts = [...listOf(held.runStarts), startedAt]
  const earlierRuns = listRuns(sessionsIn(platform).need(held.id)).map((run) => ({
    ...run,
    endedAt: run.endedAt ?? startedAt,
  }))
  changeSession(platform, held, {
    status: 'scheduled',
    currentStatus: 'live',
    startedAt,
    startedInRoomId: roomId,
    endedAt: null,
    runStarts,
    earlierRuns,
    heldInRoomId: roomId,
  })
  // Who has stayed since the event before comes to this one without entering anew.
  for (const { person } of liveOf(platform).rooms.byId(roomId)?.places.values() ?? []) {
    const stayed = { roomId, participantId: person.participantId }
    const registration = findRegistrationOf(platform, stayed)
    if (registration?.webinarId === held.id && !registration.lastJoinedAt)
      followPerson(platform, stayed, true)
  }
}

/** Whoever is gone sooner has waited for nobody, and may be back: their computer may only start anew. */
const SHORTEST_WAIT_MS = 10 * 60_000

/** Whether somebody has registered for a session and not come yet. */
function isAnybodyMissing(platform: Platform, session: EventRecord): boolean {
  if (!needsRegistration(platform, session)) return false
  const seated = { webinarId: session.id, status: noneOf(STATUSES_WITHOUT_SEAT) }
  const registrations = registrationsIn(platform)
  return registrations.count(seated) > registrations.count({ ...seated, attendedLive: true })
}

/** Whether somebody has got something of a session, and not only its hosts have waited there, or tried out the room. */
function wasHeld(
  platform: Platform,
  session: EventRecord,
  state: RoomState,
  { isForAll, endedAt }: { isForAll: boolean; endedAt: number },
): boolean {
  const { attendance = {}, identities, seats, converters, hasOwnStream, sessionId } = state
  const people = new Set(Object.keys(attendance).map((id) => identities[id] ?? id))
  const hasGuests =
    Object.values(attendance).some(({ isHostOf }) => !isHostOf) ||
    Object.keys(identities).some((id) => isViewerId(id) && !people.has(identities[id] ?? id)) ||
    Object.keys(seats).length > 0
  const wasOnAir = state.sessionType !== 'meeting' || hasHadAudience(state) || converters || hasOwnStream
  if (wasOnAir) return true
  const startMs = nextStartOf(session, endedAt) ?? 0
  const isDue = endedAt >= startMs
  // Hosts may have tried it out with a guest while all others are still to come. A visit has one patient.
  const isTrial = endedAt < startMs - EARLY_START_MS || (!isDue && isAnybodyMissing(platform, session))
  const isAhead = isTrial && !isVisit(platform, session)
  if (hasGuests && !isAhead) return true
  // Hosts may have recorded it for those who could not come.
  const isRecorded = platform.records.of(RECORDINGS).find({ sessionId }) !== null
  if (isForAll) return isDue || isRecorded
  if (!isDue) return false
  // Whoever has registered and not come to a host who waited has missed it.
  const hasWaited = endedAt >= startMs + SHORTEST_WAIT_MS
  return isRecorded || people.size > 1 || (hasWaited && needsRegistration(platform, session))
}

/**
 * A session that its hosts have only tried out, or at which nobody has come yet, is still ahead: whoever is invited would
 * read that it is over.
 */
function takeBackStart(platform: Platform, { data }: PlatformEvent) {
  const roomId = textOf(data.roomId)
  const state = liveOf(platform).rooms.byId(roomId)?.state
  const session = findHeldSession(platform, roomId)
  if (!state || session?.heldInRoomId !== roomId) return
  const wasOpenBefore = listOf(session.earlierRuns).length > 0
  const end = { isForAll: data.isForAll === true, endedAt: endOf(platform, data) }
  if (wasOpenBefore || wasHeld(platform, session, state, end)) return
  const runStarts = listOf(session.runStarts).slice(0, -1)
  // Of a series, the meeting before this one is the last that was held.
  const { earlierEndedAt: endedAt = null } = session
  const startedAt = endedAt && runStarts.at(-1)
  const before = { currentStatus: 'scheduled', startedAt, endedAt, runStarts, heldInRoomId: undefined }
  changeSession(platform, session, before)
}

/** When a stay or a session was over: that may be told later. */
const endOf = ({ clock }: Platform, { lastSeenAt }: PlatformEvent['data']): number =>
  numberOrNull(lastSeenAt) ?? clock.now()

/** Of whoever came by their personal link; else by the open one, in the browser in which they had registered. */
function findRegistrationOf(platform: Platform, { roomId, participantId }: PlatformEvent['data']) {
  const room = liveOf(platform).rooms.byId(textOf(roomId))
  const { seats = {}, personKeys = {}, eventId } = room?.state ?? {}
  const [id] = Object.entries(seats).find(([, seat]) => seat.participantId === participantId) ?? []
  if (id) return registrationsIn(platform).get(id)
  const device = personKeys[textOf(participantId)]
    ?.find((key) => key.startsWith('device:'))
    ?.slice('device:'.length)
  if (!eventId || !device || room?.placeOfAnybody(textOf(participantId))?.standing) return null
  return registrationsIn(platform).find({ webinarId: eventId, device, status: noneOf(STATUSES_WITHOUT_SEAT) })
}

function followPerson(platform: Platform, data: PlatformEvent['data'], hasJoined: boolean) {
  const registration = findRegistrationOf(platform, data)
  if (!registration) return
  if (!hasJoined && !registration.firstJoinedAt) return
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

/** The seats of a webinar's audience do not outlive a restart: whoever watches on is seated, and counted, anew. */
function endStaysBeforeRestart(platform: Platform) {
  for (const room of liveOf(platform).rooms.all()) {
    const { seats = {}, storedAt = platform.clock.now() } = room.state ?? {}
    for (const [registrationId, { participantId }] of Object.entries(seats)) {
      const registration = registrationsIn(platform).get(registrationId)
      if (registration?.lastJoinedAt && !room.placeOf(participantId))
        noteAttendance(platform, registration, 'left', endStay(registration, storedAt))
    }
  }
}

export function followRooms(platform: Platform) {
  const { events } = platform
  endStaysBeforeRestart(platform)
  events.on('room.ending', (event) => takeBackStart(platform, event))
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
