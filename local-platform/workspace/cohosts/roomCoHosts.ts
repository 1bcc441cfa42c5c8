import { type Caller, mayActInRoom } from '../../accounts/users/callers'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { listHolding, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type Room, ROOMS } from '../rooms/roomRecord'
import { statusInTeam } from '../team/showTeam'
import { giveSmartLink } from './smartLinks'

type Ground = Pick<Platform, 'records'>

export const without = (list: readonly string[] = [], entry: string) => list.filter((one) => one !== entry)

/** Makes an account a co-host of the room, in place of an invite to its address. */
export const addCoHost = (
  ground: Ground,
  room: Stored<Room>,
  user: { id: string; email: string; name: string },
) =>
  ground.records.transaction(() => {
    giveSmartLink(ground, room, user)
    return ground.records.of(ROOMS).update(room.id, {
      coHostIds: [...without(room.coHostIds, user.id), user.id],
      coHostInvites: without(room.coHostInvites, user.email),
    })
  })

/** Returns the room. If the caller was invited by address, they are its co-host from now on. */
export const acceptCoHostInvite = (ground: Ground, caller: Caller | null, room: Stored<Room>): Stored<Room> =>
  caller && hasProvedAddress(caller.user) && room.coHostInvites?.includes(caller.user.email)
    ? addCoHost(ground, room, caller.user)
    : room

/** Takes up all that was given to an address before it had an account that proved it. */
export function acceptCoHostInvites(platform: Platform, userId: string) {
  const { events, records } = platform
  const user = records.of(USERS).get(userId)
  if (!user || !hasProvedAddress(user)) return
  const [rooms, email] = [records.of(ROOMS), listHolding(user.email)]
  const invited = rooms.list({ coHostInvites: email }).map((room) => addCoHost(platform, room, user))
  const hosts = [...invited, ...rooms.list({ sessionCoHosts: email })].map(({ ownerId }) => ownerId ?? '')
  for (const ownerId of new Set(hosts)) events.announce('access.changed', ownerId, { userId })
}

/** The rooms that an account co-hosts, of whichever workspace. */
export const listCoHostedRooms = ({ records }: Ground, userId: string) =>
  records.of(ROOMS).list({ coHostIds: listHolding(userId) })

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

/**
 * Returns the colleagues who run a room because they are co-hosts in the team, including invited
 * ones.
 */
export function teamCoHostsOf(platform: Platform, ownerId: string) {
  const members = platform.records
    .of(TEAM_MEMBERS)
    .list({ ownerId, role: 'cohost', status: oneOf(['active', 'pending']) })
    .map((member) => ({ member, status: statusInTeam(platform, member) }))
    .filter(({ status }) => status !== 'expired')
  return ({ id, coHostIds = [], coHostInvites = [] }: Stored<Room>) =>
    members
      .filter(({ member }) => mayActInRoom({ member }, id))
      .filter(
        ({ member: { userId, email } }) =>
          !coHostIds.includes(userId ?? '') && !coHostInvites.includes(email),
      )
      .map(({ member: { userId, name, email }, status }) => ({
        userId,
        name,
        email,
        isPending: status === 'pending',
      }))
}
