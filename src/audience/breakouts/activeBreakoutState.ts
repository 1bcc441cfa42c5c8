import type { BreakoutMember, BreakoutRoom, BreakoutSession } from '@protocol/room/records'

/** A room of the running session. */
export interface RunningRoom {
  id: string
  name: string
  participants: readonly BreakoutMember[]
  timerMinutes: number | null
  endsAt: number | null
  isActive: boolean
}

/** Somebody's open call for help. */
export interface BreakoutHelpRequestEntry {
  id: string
  roomId: string
  odId: string
  participantName: string
  timestamp: number
}

/** The running session, as the host's dialog and the countdown show it. */
export interface ActiveBreakoutState {
  rooms: readonly RunningRoom[]
  /** The oldest first. */
  helpRequests: readonly BreakoutHelpRequestEntry[]
  useIndividualTimers: boolean
  notifyBeforeEnd: boolean
  notifyMinutes: number
  countdownEndsAt: number | null
  countdownRoomName: string | null
  /** The countdown is that of the next room to end, because the person is in none. */
  countdownIsNextRoom: boolean
}

const NO_COUNTDOWN = { countdownEndsAt: null, countdownRoomName: null, countdownIsNextRoom: false }

function countdownOf({ settings, endsAt, rooms }: BreakoutSession, ownRoomId: string | null) {
  if (!settings.timerEnabled) return NO_COUNTDOWN
  if (!settings.individualTimers) return { ...NO_COUNTDOWN, countdownEndsAt: endsAt }
  const [chosen] = rooms
    .filter((room) => room.isActive && room.endsAt && (!ownRoomId || room.roomId === ownRoomId))
    .toSorted((one, other) => Number(one.endsAt) - Number(other.endsAt))
  return {
    countdownEndsAt: chosen?.endsAt ?? null,
    countdownRoomName: chosen?.roomName ?? null,
    countdownIsNextRoom: !ownRoomId,
  }
}

const helpRequestsOf = ({ roomId, participants }: BreakoutRoom): BreakoutHelpRequestEntry[] =>
  participants.flatMap(({ odId, odName, helpRequestedAt }) =>
    helpRequestedAt
      ? { id: `${roomId}:${odId}`, roomId, odId, participantName: odName, timestamp: helpRequestedAt }
      : [],
  )

/** Reads the session for somebody in the given room, or in none; null while no rooms are open. */
export function readActiveBreakoutState(
  session: BreakoutSession | null,
  ownRoomId: string | null,
): ActiveBreakoutState | null {
  if (session?.status !== 'active') return null
  const { rooms, settings } = session
  return {
    rooms: rooms.map(({ roomId, roomName, participants, timerDuration, endsAt, isActive }) => ({
      id: roomId,
      name: roomName,
      participants,
      timerMinutes: timerDuration ? Math.round(timerDuration / 60) : null,
      endsAt,
      isActive,
    })),
    helpRequests: rooms.flatMap(helpRequestsOf).toSorted((one, other) => one.timestamp - other.timestamp),
    useIndividualTimers: !!settings.timerEnabled && !!settings.individualTimers,
    notifyBeforeEnd: !!settings.endNotificationEnabled,
    notifyMinutes: settings.endNotificationMinutes || 1,
    ...countdownOf(session, ownRoomId),
  }
}
