import { isWebinarLikeSessionType } from '@protocol/roles'
import { hasTeamPermission } from '@protocol/teamRoles'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { type Caller, isRoomScoped, mayActInRoom } from '../../accounts/users/callers'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { forbidden, notFound } from '../../ground/refusal'
import { type Match, noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { endSession } from '../../live/session/runSession'
import { closeWaitingRoom } from '../../live/waiting-room/reviewWaitingRoom'
import type { Platform } from '../../platform'
import { ENTITY_RULES, entityKind } from '../entities/entityRules'
import { keepFormerAddress } from './formerAddresses'
import { anyColleagueOf, isKeptOutside } from './pastMeetings'
import { type Room, ROOMS } from './roomRecord'

/** Refuses a caller whose team role lacks the permission. */
export function needPermission({ member, role }: Caller, permission: string): void {
  if (!hasTeamPermission(member ?? role, permission)) throw forbidden('Your workspace role may not do this.')
}

/** The rooms that the caller works in. */
export const roomsInReach = (caller: Caller): Match<Stored<Room>> => ({
  ownerId: caller.accountId,
  ...(isRoomScoped(caller) && { id: oneOf(caller.member?.roomIds ?? []) }),
})

/** One of the caller's rooms. Any other counts as missing. */
export function needRoom({ records }: Platform, caller: Caller, id: string): Stored<Room> {
  const room = records.of(ROOMS).get(id)
  if (room?.ownerId !== caller.accountId || !mayActInRoom(caller, id))
    throw notFound('This room does not exist.')
  return room
}

/** Stores a new room. A colleague with some rooms works in the one they made as well. */
export function addRoom(
  { records, events }: Platform,
  { accountId, user, member }: Caller,
  fields: Room,
): Stored<Room> {
  const isOfClinic = isClinicTelehealthAccount(records.of(USERS).get(accountId))
  const isForVisits = isOfClinic && !fields.isStudioRoom
  // Doctors give all patients the same permanent link to their quick meeting. With a waiting room,
  // no patient can walk in on another one.
  const hasLobby = isOfClinic && !isForVisits && !isWebinarLikeSessionType(fields.sessionType)
  return records.transaction(() => {
    const made = records.of(ROOMS).create({
      ...fields,
      ...(isForVisits && { kind: 'visit' }),
      ...(hasLobby && { waitingRoomEnabled: true }),
      ownerId: accountId,
      createdBy: user.id,
    })
    if (member && !member.allRooms)
      records.of(TEAM_MEMBERS).update(member.id, { roomIds: [...member.roomIds, made.id] })
    events.announce('room.created', accountId, { roomId: made.id, name: made.name })
    return made
  })
}

/**
 * Sessions and other records may name the room by its address. They are changed to its id, so that
 * the next room with this address doesn't get them.
 */
export function giveUpAddress(platform: Platform, room: Stored<Room>): void {
  const { id, ownerId, roomPermalink } = room
  const wasForPatients = isKeptOutside(platform, anyColleagueOf(ownerId), room) || undefined
  keepFormerAddress(platform, room, { wasForPatients })
  if (!roomPermalink) return
  for (const name of ENTITY_RULES.keys()) {
    const kind = platform.records.of(entityKind(name))
    for (const record of kind.list({ ownerId, roomId: roomPermalink })) {
      const associated = record.associatedRoomId === roomPermalink && { associatedRoomId: id }
      kind.update(record.id, { roomId: id, ...associated })
    }
  }
  // A landing page may name the room in place of its session.
  const pages = platform.records.of(entityKind('event'))
  for (const page of pages.list({ ownerId, linkedMeetingId: roomPermalink }))
    pages.update(page.id, { linkedMeetingId: id })
}

/** Ends the room's session, takes the room from the colleagues it was assigned to, and deletes it. */
export function removeRoom(platform: Platform, room: Stored<Room>): void {
  const { id, ownerId } = room
  const { records, events } = platform
  const live = liveOf(platform)
  const open = live.rooms.byId(id)
  if (open) {
    endSession(live, open)
    // They ask again, and read that the room is gone.
    closeWaitingRoom(open, 'waiting-room-session-pending')
  }
  records.transaction(() => {
    const members = records.of(TEAM_MEMBERS)
    // The last change of a former colleague's place says when they left.
    for (const { id: memberId, roomIds } of members.list({ ownerId, status: noneOf(['removed']) }))
      if (roomIds.includes(id)) members.update(memberId, { roomIds: roomIds.filter((other) => other !== id) })
    giveUpAddress(platform, room)
    records.of(ROOMS).remove(id)
  })
  events.announce('record.deleted', ownerId ?? '', { kind: 'room', id })
}
