import { randomBytes } from 'node:crypto'
import type { HostControls } from '@protocol/room/records'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import { startingBrandOf } from '../../workspace/brand-kits/roomBranding'
import { isOxaAllowed } from '../assistant/oxaPresence'
import { isForVisits } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { type Ender, finishRun, listRunning } from '../recap/runs'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { newRoomState, type RoomState, type SessionStart } from '../rooms/roomState'

const newId = (room: LiveRoom, startedAt: number) =>
  `${room.key}-${startedAt.toString(36)}${randomBytes(3).toString('hex')}`

/**
 * For this long after a meeting without an event, its bans count and its door stays shut. The host
 * may only have left the empty room.
 */
export const KEPT_MS = 60 * 60_000

/**
 * The removals that still count after the room ran empty. For its host, the same event or evening
 * goes on.
 */
function removalsToKeep({ formerRemovals }: LiveRoom, { eventId, meetingStartedAt }: RoomState) {
  if (!formerRemovals) return {}
  const isSameEvent = eventId !== null && eventId === formerRemovals.eventId
  const removals = formerRemovals.removals.filter(({ at }) => isSameEvent || meetingStartedAt - at < KEPT_MS)
  const isKept = (id: string) => removals.some(({ participantId }) => participantId === id)
  return { removals, bannedParticipants: formerRemovals.bannedParticipants.filter(isKept) }
}

/**
 * Whether the host's people have switched the waiting room on, beyond what the room and its event ask for. A guest who
 * was made co-host may have switched it off since.
 */
function isShutByHost(
  live: LivePlatform,
  { id }: LiveRoom,
  { hostControls, hadLobby, eventId, formerEventId }: RoomState,
) {
  const record = live.rooms.find(id)?.record
  const planned = { ...(record && controlsOfRoom(record)), ...live.controlsOfEvent(eventId ?? '') }
  return (hostControls.waitingRoomEnabled || hadLobby) && !planned.waitingRoomEnabled && !formerEventId
}

/**
 * Keeps the waiting room on that a host had switched on in the last session. Otherwise people whom
 * they have made wait would be in because the next appointment begins.
 */
function doorToKeep(
  { platform }: LivePlatform,
  { wasShutAt }: LiveRoom,
  state: RoomState,
): Partial<HostControls> {
  const event = sessionsIn(platform).get(state.eventId ?? '')
  // Registered people come in as the event's host has planned.
  const isForAnybody = state.sessionType === 'meeting' && !(event && needsRegistration(platform, event))
  return isForAnybody && state.meetingStartedAt - wasShutAt < KEPT_MS ? { waitingRoomEnabled: true } : {}
}

export function startSession(
  live: LivePlatform,
  room: LiveRoom,
  {
    startedBy,
    ...start
  }: Omit<SessionStart, 'sessionId' | 'sittingId' | 'startedAt'> & { startedBy?: string },
) {
  const { platform } = live
  const startedAt = Math.max(platform.clock.now(), room.lastStartedAt + 1)
  room.lastStartedAt = startedAt
  const sessionId = newId(room, startedAt)
  room.state = newRoomState({ ...start, sessionId, sittingId: room.nextSittingId, startedAt })
  room.isGoingOn = false
  Object.assign(room.state, removalsToKeep(room, room.state))
  Object.assign(room.state.hostControls, doorToKeep(live, room, room.state))
  room.state.brandKit = startingBrandOf(platform, room.id)
  room.state.oxa = isOxaAllowed(platform, room.ownerId)
  room.changed()
  platform.events.announce('room.started', room.ownerId, {
    roomId: room.id,
    channel: room.key,
    sessionId,
    sessionName: start.sessionName,
    sessionType: start.sessionType,
    startedBy,
  })
  return room.state
}

/**
 * Ends the session for everybody, or for all but those who go on with the next one. Pages that were inside learn it at
 * once, others when they ask the door.
 */
export function endSession(
  live: LivePlatform,
  room: LiveRoom,
  endedBy: Ender | null = null,
  staying: readonly Participant[] = [],
) {
  const { platform } = live
  const { state } = room
  if (!state) return
  // A room that ran empty has ended with its last person.
  const lastSeenAt = (room.participants.size === 0 && state.lastSeenAt) || platform.clock.now()
  const isForAll = endedBy !== null
  platform.events.announce('room.ending', room.ownerId, { roomId: room.id, lastSeenAt, isForAll })
  for (const startedAt of listRunning(state)) finishRun(live, room, startedAt, endedBy, lastSeenAt)
  for (const participant of staying) room.unsubscribe(participant)
  room.tell('meeting-state:ended', undefined)
  const people = [...room.participants.values()].map(({ person }) => person)
  const { eventId, removals, bannedParticipants } = state
  // A host who ends the session for all takes back its bans. In a clinic's visits they end, too, because
  // the next patient may sit at the same tablet.
  const areLifted = endedBy !== null || isForVisits(platform, room)
  room.wasShutAt = isShutByHost(live, room, state) ? lastSeenAt : 0
  room.formerRemovals = areLifted ? null : { eventId, removals, bannedParticipants }
  room.forget()
  room.nextSittingId = platform.records.nextId()
  room.changed()
  platform.events.announce('room.ended', room.ownerId, {
    roomId: room.id,
    channel: room.key,
    sessionId: state.sessionId,
    sessionName: state.sessionName,
    startedAt: state.meetingStartedAt,
    durationMs: lastSeenAt - state.meetingStartedAt,
    lastSeenAt,
    participants: people.map(({ name, participantId }) => ({ name, participantId })),
  })
}
