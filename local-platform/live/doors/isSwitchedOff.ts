import { isClosed } from '../../accounts/users/closedAccounts'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'

/** Whether nobody can start a room: guests must not be told that it will begin. */
export function isSwitchedOff({ records }: Platform, room: Stored<Room>): boolean {
  if (room.isActive === false) return true
  const owner = records.of(USERS).get(room.ownerId ?? '')
  if (!owner || !isClosed(owner)) return false
  const hasCoHosts = Boolean(room.coHostIds?.length || room.sessionCoHosts?.length)
  return !hasCoHosts && records.of(TEAM_MEMBERS).find({ ownerId: owner.id, status: 'active' }) === null
}
