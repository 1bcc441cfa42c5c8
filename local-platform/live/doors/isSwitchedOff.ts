import { isClosed } from '../../accounts/users/closedAccounts'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { listPlannedIn } from '../../events/schedule/plannedInRoom'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'

/**
 * Whether a room will not begin, so that guests need not wait. A planned event can start even while
 * its room is switched off.
 */
export function isSwitchedOff(platform: Platform, room: Stored<Room>): boolean {
  const isUnused = room.isActive === false && listPlannedIn(platform, room, 1).length === 0
  return isUnused || hasLostItsHosts(platform, room)
}

/** Whether the account of a room's owner is closed, and nobody else can run the room. */
export function hasLostItsHosts({ records }: Platform, room: Stored<Room>): boolean {
  const owner = records.of(USERS).get(room.ownerId ?? '')
  if (!owner || !isClosed(owner)) return false
  const hasCoHosts = Boolean(room.coHostIds?.length || room.sessionCoHosts?.length)
  return !hasCoHosts && records.of(TEAM_MEMBERS).find({ ownerId: owner.id, status: 'active' }) === null
}
