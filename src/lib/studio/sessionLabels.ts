import { text } from '@/lib/language/text'

export const DEFAULT_SESSION_TITLE = text('My Studio Session')

/** A running time: "02:05", and "1:02:05" from one hour on. */
export function formatElapsedClock(seconds: number): string {
  const hours = Math.floor(seconds / 3_600)
  const rest = [Math.floor(seconds / 60) % 60, seconds % 60].map((part) => String(part).padStart(2, '0'))
  return [...(hours > 0 ? [hours] : []), ...rest].join(':')
}

interface Lobby {
  waitingRoomEnabled: boolean
  waitingRoomPendingCount?: unknown
}

export const lobbyButtonLabel = ({ waitingRoomEnabled }: Lobby) =>
  waitingRoomEnabled ? text('Lobby On') : text('Lobby')

export const lobbyButtonTooltip = ({ waitingRoomEnabled }: Lobby) =>
  waitingRoomEnabled
    ? text('Waiting room is on, click to disable')
    : text('Waiting room is off, click to enable')

/** Whether the lobby's button carries the number of those who wait. */
export const showLobbyPendingBadge = ({
  waitingRoomEnabled,
  waitingRoomPendingCount: count,
}: Lobby): boolean => waitingRoomEnabled && Number.isFinite(count) && Number(count) > 0

interface Lock {
  meetingLocked: boolean
}

export const meetingLockLabel = ({ meetingLocked }: Lock) => (meetingLocked ? text('Locked') : text('Lock'))

export const meetingLockTooltip = ({ meetingLocked }: Lock) =>
  meetingLocked ? text('Meeting is locked, click to unlock') : text('Meeting is unlocked, click to lock')

export const meetingLockHint = ({ meetingLocked }: Lock) =>
  meetingLocked
    ? text('Meeting is locked. New guests cannot join. Click to unlock.')
    : text('Meeting is unlocked. Click to block new guests from joining.')
