import type { Caller } from '../../accounts/users/callers'
import { isClosed } from '../../accounts/users/closedAccounts'
import { USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import { isKeptOutside } from '../../workspace/rooms/pastMeetings'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isOfEventOnly, type Standing, standingOf } from '../rooms/roomRecords'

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

/** What somebody who runs a room by their account must not read of its meeting. */
export const hostLimitsOf = (
  { platform }: LivePlatform,
  room: Stored<Room>,
  caller: Omit<Caller, 'signIn'> | null,
): Pick<Participant, 'isOfEventOnly' | 'isKeptFromVisits'> => ({
  isOfEventOnly: isOfEventOnly(caller, room),
  isKeptFromVisits:
    caller !== null && standingOf(caller, room) === 'admin' && isKeptOutside(platform, caller, room),
})
