/*
 * Words the waiting-room and meeting-lock controls of a session from flags that the caller passes
 * in; no state is kept here. The labels ask for their text at each call, whereas the default title
 * asks once, on import.
 */
import { text } from '@/lib/language/text'

export const DEFAULT_SESSION_TITLE = text('My Studio Session')

interface Lobby {
  waitingRoomEnabled: boolean
  /**
   * Only a finite number above zero shows the badge: 3 does, but 0, a missing count or the string
   * "3" does not, as `Number.isFinite` converts nothing.
   */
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
