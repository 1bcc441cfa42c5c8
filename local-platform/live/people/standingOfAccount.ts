import { isClosed } from '../../accounts/users/closedAccounts'
import { USERS } from '../../accounts/users/users'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { type Standing, standingOf } from '../rooms/roomRecords'

/** What an account is in a room by its present rights, whether or not its owner is signed in. */
export function standingOfAccount(
  { platform, rooms }: LivePlatform,
  room: LiveRoom,
  userId: string,
  changes: Partial<Room> = {},
): Standing {
  const user = platform.records.of(USERS).get(userId)
  const record = rooms.find(room.id)?.record
  if (!user || !record || isClosed(user)) return null
  return standingOf(platform.callers.describeUser(user), { ...record, ...changes })
}

/** Like `standingOfAccount`, but null once the account is signed in nowhere. */
export const presentStandingOf = (live: LivePlatform, room: LiveRoom, userId: string): Standing =>
  live.platform.signIns.listOf(userId).length > 0 ? standingOfAccount(live, room, userId) : null
