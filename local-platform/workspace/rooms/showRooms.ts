import { recordOf } from '@protocol/fields'
import { hasTeamPermission } from '@protocol/teamRoles'
import { isShutOut } from '../../accounts/invites/mailLimits'
import { type Caller, isRoomScoped, mayActInRoom } from '../../accounts/users/callers'
import { USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import { isLeftToSpecialist } from '../../live/clinic/visitDoor'
import { liveOf } from '../../live/live'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { roomKeyOf, standingOf } from '../../live/rooms/roomRecords'
import { isRehearsal } from '../../live/session/kinds'
import { waitingRoomOf } from '../../live/waiting-room/waitingRoomOf'
import type { Platform } from '../../platform'
import { showAccount } from '../account/accountFamily'
import { listCoHostedRooms, showCoHosts, teamCoHostsOf } from '../cohosts/roomCoHosts'
import { type Room, ROOM_SWITCHES, ROOM_TEXTS } from './roomRecord'

function settingsOf(room: Room) {
  const stored = recordOf(room)
  return Object.fromEntries([
    ...Object.entries(ROOM_SWITCHES).map(([field, fallback]) => [field, stored[field] ?? fallback] as const),
    ...Object.keys(ROOM_TEXTS).map((field) => [field, stored[field] ?? ''] as const),
  ])
}

function activityOf(platform: Platform, caller: Caller, room: Room, open: LiveRoom | undefined) {
  const waiting = open
    ? [...waitingRoomOf(open).entries.values()].filter(({ decision }) => !decision).length
    : 0
  const inRoom = open ? open.participants.size + open.audience.present().length : 0
  return {
    // A room that its last person has left keeps its state for a minute.
    currentStatus: open?.state && open.participants.size > 0 ? 'live' : 'active',
    // Pages recognize the session of a running meeting by its start.
    ...(open?.state && {
      runStarts: [new Date(open.state.meetingStartedAt).toISOString()],
      isRehearsal: isRehearsal(open.state),
    }),
    liveStats: { attendees: inRoom, waiting },
    stats: { total_sessions: room.launchCount ?? 0, total_participants: room.participantCount ?? 0 },
    lastLaunchedAt: room.lastLaunchedAt ?? null,
    ...(open &&
      room.kind === 'visit' && { warmHandoffInUse: isLeftToSpecialist(platform, open, caller.user.id) }),
  }
}

/**
 * The creator's name, for a colleague's quick room. Its own name could be that of the caller's
 * room.
 */
function showMaker({ records }: Platform, caller: Caller, { isStudioRoom, createdBy }: Room) {
  if (!isStudioRoom || !createdBy || createdBy === caller.user.id) return null
  const { name, email } = records.of(USERS).get(createdBy) ?? {}
  return { makerName: name || email }
}

/**
 * Returns a function that shows rooms to this caller: with all settings and the current state, but
 * without passwords.
 */
export function roomViewFor(platform: Platform, caller: Caller) {
  const openRooms = new Map(
    liveOf(platform)
      .rooms.all()
      .map((open) => [open.id, open]),
  )
  const { owner_name: ownerName, company_name: company } = showAccount(platform, caller)
  const role = caller.role === 'admin' ? 'admin' : 'moderator'
  const isManager = hasTeamPermission(caller.role, 'rooms.edit')
  const colleaguesIn = isManager && !isRoomScoped(caller) && teamCoHostsOf(platform, caller.accountId)
  return (room: Stored<Room>) => ({
    ...settingsOf(room),
    ...activityOf(platform, caller, room, openRooms.get(room.id)),
    id: room.id,
    roomId: roomKeyOf(room),
    name: room.name,
    roomName: room.name,
    roomPermalink: room.roomPermalink,
    roomType: room.sessionType ?? 'meeting',
    kind: room.kind ?? 'room',
    // Colleagues who aren't doctors get a clinic's rooms in their lists, and can't enter them.
    ...(room.kind === 'visit' && { isClosedToViewer: standingOf(caller, room) === null }),
    waitingRoom: room.waitingRoomEnabled ?? false,
    has_password: Boolean(room.passwordHash),
    account_id: room.ownerId,
    ownerId: room.ownerId,
    ownerName,
    createdBy: room.createdBy ?? room.ownerId,
    createdAt: room.createdAt,
    updatedAt: room.editedAt ?? room.createdAt,
    // Co-hosts learn that they are one, and nothing of the others.
    ...(room.coHostIds?.includes(caller.user.id) && { coHosts: [caller.user.id] }),
    ...(isManager && {
      ...showCoHosts(platform, room),
      ...(colleaguesIn && { teamCoHosts: colleaguesIn(room) }),
      ...showMaker(platform, caller, room),
    }),
    ...(caller.member && { roomAccess: { role, workspaceName: company || ownerName } }),
  })
}

/** Rooms of which the caller is an invited co-host, without those of their own team. */
export function showCoHostedRooms(platform: Platform, caller: Caller) {
  return (
    listCoHostedRooms(platform, caller.user.id)
      .filter(({ id, ownerId }) => ownerId !== caller.accountId || !mayActInRoom(caller, id))
      // Nobody can refuse an invitation.
      .filter(({ ownerId }) => !isShutOut(platform, ownerId))
      .map((room) => {
        const shown = roomViewFor(platform, { ...caller, accountId: room.ownerId ?? '', role: 'cohost' })(
          room,
        )
        const { ownerName } = shown
        const invitedBy = room.ownerId === caller.accountId ? undefined : ownerName
        return { ...shown, roomAccess: { role: 'moderator', workspaceName: ownerName, invitedBy } }
      })
  )
}
