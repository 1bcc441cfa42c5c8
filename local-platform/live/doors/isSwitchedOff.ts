import { isClosed } from '../../accounts/users/closedAccounts'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { listPlannedIn } from '../../events/schedule/plannedInRoom'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { standingOf } from '../rooms/roomRecords'

/**
 * Whether a room will not begin, so that guests need not wait. A planned event can start even while
 * its room is switched off.
 */
export function isSwitchedOff(platform: Platform, room: Stored<Room>): boolean {
  const isUnused = room.isActive === false && listPlannedIn(platform, room, 1).length === 0
  return isUnused || hasLostItsHosts(platform, room)
}

/** Whether the account of a room's owner is closed, and nobody else can run the room. */
export function hasLostItsHosts({ records, callers }: Platform, room: Stored<Room>): boolean {
  const users = records.of(USERS)
  const owner = users.get(room.ownerId ?? '')
  if (!owner || !isClosed(owner) || room.sessionCoHosts?.length) return false
  const colleagues = records.of(TEAM_MEMBERS).list({ ownerId: owner.id, status: 'active' })
  const canRunIt = (userId: string | null) => {
    const user = users.get(userId ?? '')
    return user !== null && !isClosed(user) && standingOf(callers.describeUser(user), room) !== null
  }
  return ![...(room.coHostIds ?? []), ...colleagues.map(({ userId }) => userId)].some(canRunIt)
}
