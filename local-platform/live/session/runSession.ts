import { randomBytes } from 'node:crypto'
import type { HostControls, MeetingType } from '@protocol/room/records'
import { startingBrandOf } from '../../workspace/brand-kits/roomBranding'
import { isOxaAllowed } from '../assistant/visit'
import type { Live } from '../live'
import { type Ender, finishRun, listRunning } from '../recap/runs'
import type { LiveRoom } from '../rooms/liveRoom'
import { newRoomState } from '../rooms/roomState'

const newId = (room: LiveRoom, startedAt: number) =>
  `${room.key}-${startedAt.toString(36)}${randomBytes(3).toString('hex')}`

export function startSession(
  { platform }: Live,
  room: LiveRoom,
  {
    startedBy,
    ...start
  }: {
    sessionName: string
    sessionType: MeetingType
    hostControls?: Partial<HostControls>
    startedBy?: string
  },
) {
  const startedAt = Math.max(platform.clock.now(), room.lastStartedAt + 1)
  room.lastStartedAt = startedAt
  const sessionId = newId(room, startedAt)
  room.state = newRoomState({ ...start, sessionId, sittingId: room.nextSittingId, startedAt })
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

/** Ends the session for everybody. Pages that were inside learn it at once, others when they ask the door. */
export function endSession(live: Live, room: LiveRoom, endedBy: Ender | null = null) {
  const { platform } = live
  const { state } = room
  if (!state) return
  // A room that ran empty has ended with its last person.
  const lastSeenAt = (room.places.size === 0 && state.lastSeenAt) || platform.clock.now()
  platform.events.announce('room.ending', room.ownerId, { roomId: room.id, lastSeenAt })
  for (const startedAt of listRunning(state)) finishRun(live, room, startedAt, endedBy, lastSeenAt)
  room.tell('meeting-state:ended', undefined)
  const people = [...room.places.values()].map(({ person }) => person)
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

/** A new session for the people who are there: chat and stage begin anew, the door stays as it was. */
export function restartSession({ platform }: Live, room: LiveRoom) {
  const before = room.state
  if (!before) return
  const startedAt = Math.max(platform.clock.now(), before.meetingStartedAt + 1)
  room.lastStartedAt = startedAt
  const { sittingId, sessionName, sessionType, hostControls } = before
  const fresh = newRoomState({
    sessionId: newId(room, startedAt),
    sittingId,
    startedAt,
    sessionName,
    sessionType,
    hostControls,
  })
  const { hostId, isHostChosen, cohostIds, roleAssignments, shareBlocks } = before
  const { admittedIds, identities, personKeys, removals, bannedParticipants, shadowBannedParticipants } =
    before
  const { eventId, seats, greenRoomParticipants, lockedParticipants } = before
  room.state = {
    ...fresh,
    brandKit: before.brandKit,
    oxa: before.oxa,
    assistant: before.assistant,
    wasAssistantInvited: before.wasAssistantInvited,
    formerSessionIds: [...before.formerSessionIds, before.sessionId],
    hostId,
    isHostChosen,
    cohostIds,
    madeByStandIn: before.madeByStandIn,
    roleAssignments,
    shareBlocks,
    admittedIds,
    awayUntil: before.awayUntil,
    identities,
    personKeys,
    removals,
    bannedParticipants,
    shadowBannedParticipants,
    eventId,
    seats,
    // Nobody who waits backstage is on stage because the session began anew.
    greenRoomParticipants,
    lockedParticipants,
  }
  room.changed()
}
