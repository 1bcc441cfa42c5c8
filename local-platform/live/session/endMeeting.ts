import { isManagerRole } from '@protocol/roles'
import type { RequestAnswer } from '@protocol/room/events'
import { releaseSeat } from '../audience/seats'
import { tellOfBreakouts } from '../breakouts/breakoutAssignments'
import { closeBreakouts } from '../breakouts/breakoutTimers'
import type { LivePlatform } from '../live'
import { leaveRoom } from '../people/leaveRoom'
import { type Ender, finishRun } from '../recap/runs'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { closeWaitingRoom } from '../waiting-room/reviewWaitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { isEventOver } from './eventProgress'
import { planNextEvent } from './nextEvent'
import { endSession } from './runSession'

interface EndWish {
  /** The run of the webinar that the button was pressed for. */
  launchedAt?: number | null
  /** Null when the platform itself ends it. */
  endedBy: Ender | null
}

/** Ends the meeting for everybody. A button that was pressed for an earlier run of a webinar ends nothing. */
export function endMeeting(
  live: LivePlatform,
  room: LiveRoom,
  { launchedAt, endedBy }: EndWish,
): RequestAnswer & { ended?: boolean } {
  const { state } = room
  if (!state) return { ok: true, ended: true }
  needThisRun(state.webinarLaunchedAt, launchedAt)
  needThisEvent(live, room, state, endedBy)
  const isAnybodyWaiting = waitingRoomOf(room).entries.size > 0
  // Without a plan, or once it is over, hosts see one guest after the other: nobody can tell who waits for the next talk.
  const isUnplanned = state.eventId === null || isEventOver(live.platform, room)
  endSession(live, room, endedBy)
  // People who are early for another session wait on. So do those of this one, if its hosts have
  // only tried out the room.
  const isForNext = isAnybodyWaiting && (isUnplanned || live.isSessionAhead(room))
  closeWaitingRoom(room, isForNext ? 'waiting-room-session-pending' : 'waiting-room-closed')
  return { ok: true, ended: true }
}

function needThisRun(launchedAt: number | null, meant: number | null | undefined) {
  if (!launchedAt || !meant || launchedAt === meant) return
  throw new Denied('end_for_another_run', 'Another session has started meanwhile.')
}

/** How long somebody may not have noticed that the next event has begun. */
const JUST_BEGUN_MS = 10 * 60_000

/**
 * Refuses the first press of a host who has stayed from the event before. The next one has begun by
 * itself, for the colleague who came for it, and they may not have noticed. A second press ends it.
 */
function needThisEvent({ platform }: LivePlatform, room: LiveRoom, state: RoomState, endedBy: Ender | null) {
  const hosts = [...room.participants.values()].filter(
    (participant) =>
      participant.cameFor && participant.cameFor === state.eventId && runsRoom(state, participant),
  )
  const isTheirs = hosts.some(({ person }) => person.accountUserId === endedBy?.userId)
  const { meetingStartedAt, eventSince = meetingStartedAt } = state
  const isNew = platform.clock.now() < eventSince + JUST_BEGUN_MS
  if (!endedBy || isTheirs || !isNew || hosts.length === 0) return
  for (const host of hosts) host.cameFor = undefined
  throw new Denied('end_for_another_run', 'Another session has started meanwhile.')
}

/** Ends the webinar for its audience; those who run the room stay in it. */
export function endWebinar(live: LivePlatform, room: LiveRoom, { launchedAt, endedBy }: EndWish) {
  const { state } = room
  if (!state?.webinarLaunchedAt) return
  needThisRun(state.webinarLaunchedAt, launchedAt)
  const ended = state.webinarLaunchedAt
  const now = live.platform.clock.now()
  finishRun(live, room, ended, endedBy)
  state.webinarLaunchedAt = null
  state.webinarEndedAt = now
  state.lastWebinarEndedAt = now
  state.hasOwnStream = false
  room.tell('meeting-state:webinar-ended', {
    keepRoles: ['host', 'cohost'],
    launchedAt: ended,
    webinarLaunchedAt: ended,
  })
  // The audience waits outside until the next start, even people who were inside before.
  state.admittedIds = state.admittedIds.filter((id) => isManagerRole(roleOf(state, id)))
  closeWaitingRoom(room, 'waiting-room-session-pending')
  for (const seat of room.audience.seats.values()) releaseSeat(live, room, seat, 'left')
  for (const participant of room.participants.values()) {
    if (!runsRoom(state, participant)) leaveRoom(live, room, participant, 'left')
  }
  // Speakers who come back for another run would be sent to the breakout rooms of this one.
  if (state.breakouts?.status === 'active') {
    closeBreakouts({ live, room, state })
    tellOfBreakouts(room, state.breakouts)
  }
  live.webinarEnded.emit(room, state)
  room.tell('meeting-state:session-changed', {
    webinarLaunchedAt: null,
    webinarEndedAt: now,
    lastWebinarEndedAt: now,
  })
  room.changed()
  live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
  planNextEvent(live, room)
}
