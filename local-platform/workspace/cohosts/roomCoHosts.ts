import type { Caller } from '../../accounts/users/callers'
import { USERS } from '../../accounts/users/users'
import { holding, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type Room, ROOMS } from '../rooms/roomRecord'
import { giveSmartLink } from './smartLinks'

type Ground = Pick<Platform, 'records'>

export const without = (list: readonly string[] = [], entry: string) => list.filter((one) => one !== entry)

/** Makes an account a co-host of the room, in place of an invite to its address. */
export const addCoHost = (
  ground: Ground,
  room: Stored<Room>,
  user: { id: string; email: string; name: string },
) =>
  ground.records.together(() => {
    giveSmartLink(ground, room, user)
    return ground.records.of(ROOMS).update(room.id, {
      coHostIds: [...without(room.coHostIds, user.id), user.id],
      coHostInvites: without(room.coHostInvites, user.email),
    })
  })

/** The room after this visit: whoever was invited by address is its co-host from now on. */
export const acceptCoHostInvite = (ground: Ground, caller: Caller | null, room: Stored<Room>): Stored<Room> =>
  caller && room.coHostInvites?.includes(caller.user.email) ? addCoHost(ground, room, caller.user) : room

/** Takes up every invite that went to an address before it had an account. */
export function acceptCoHostInvites(ground: Ground, userId: string) {
  const user = ground.records.of(USERS).need(userId)
  for (const room of ground.records.of(ROOMS).list({ coHostInvites: holding([user.email]) }))
    addCoHost(ground, room, user)
}

/** The rooms that an account co-hosts, of whichever workspace. */
export const listCoHostedRooms = ({ records }: Ground, userId: string) =>
  records.of(ROOMS).list({ coHostIds: holding([userId]) })

/** The co-hosts of a room, for those who manage it. */
export function showCoHosts({ records }: Ground, { coHostIds = [], coHostInvites = [] }: Room) {
  const people = coHostIds.length > 0 ? records.of(USERS).list({ id: oneOf(coHostIds) }) : []
  return {
    coHosts: coHostIds,
    coHostInvites,
    coHostPeople: people.map(({ id, name, email }) => ({ id, name, email })),
    coHostInviteEmails: coHostInvites,
  }
}
