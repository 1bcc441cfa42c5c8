import { type Caller, mayActInRoom } from '../../accounts/users/callers'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import { sameText } from '../../ground/storage/conditions'
import { isId } from '../../ground/storage/ids'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { isFormerAddress } from '../../workspace/rooms/formerAddresses'
import { type Room, ROOMS } from '../../workspace/rooms/roomRecord'

/** What somebody's account is in a room: the owner's own room, or one that they help to run. */
export type Standing = 'owner' | 'admin' | null

/** A room by its id, the path that leads into it, or its name. */
export function findRoomRecord({ records }: Pick<Platform, 'records'>, name: string): Stored<Room> | null {
  const wanted = name.trim().toLowerCase()
  if (!wanted) return null
  const rooms = records.of(ROOMS)
  const room = rooms.get(wanted) ?? rooms.find({ roomPermalink: wanted })
  if (room || isId(wanted)) return room
  // Rooms are often called like their first address. Once that is given up, its links must lead nowhere.
  if (isFormerAddress({ records }, wanted)) return null
  return rooms.find({ name: sameText(name.trim()), isStudioRoom: null })
}

/** The one name of a room on sockets and in the media network, whatever a link called it. */
export const roomKeyOf = (room: Stored<Room>) => room.roomPermalink || room.id

export function standingOf(
  caller: Omit<Caller, 'signIn'> | null,
  room: Pick<Stored<Room>, 'id' | 'ownerId' | 'kind' | 'coHostIds' | 'sessionCoHosts'>,
): Standing {
  if (!caller) return null
  const isOfWorkspace = caller.accountId === room.ownerId
  if (isOfWorkspace && !caller.member) return 'owner'
  // Nobody comes to a patient by being named as a co-host: only the clinic's own doctors run its visits.
  const isDoctor = isOfWorkspace && caller.member?.telehealthRole === 'clinician'
  if (room.kind === 'visit' && !isDoctor) return null
  if (room.coHostIds?.includes(caller.user.id)) return 'admin'
  if (hasProvedAddress(caller.user) && room.sessionCoHosts?.includes(caller.user.email)) return 'admin'
  return isOfWorkspace && mayActInRoom(caller, room.id) ? 'admin' : null
}

/** Whether somebody runs a room as a co-host of the event that it holds, and by nothing else. */
export const isOfEventOnly = (caller: Omit<Caller, 'signIn'> | null, room: Stored<Room>): boolean =>
  standingOf(caller, room) !== null && standingOf(caller, { ...room, sessionCoHosts: [] }) === null

/** Who a session token belongs to; sockets send it in their payloads. */
export function callerOfToken({ signIns, callers, records }: Platform, token: unknown): Caller | null {
  const signIn = typeof token === 'string' && token ? signIns.find(token) : null
  const user = signIn && records.of(USERS).get(signIn.userId)
  return user ? callers.describe(user, signIn) : null
}
