import type { PartnerWorkspace, PlatformRoom } from '@protocol/staffOperations'
import { type User, USERS } from '../../accounts/users/users'
import type { Fields } from '../../ground/http/fields'
import { showInPieces } from '../../ground/inPieces'
import { containing, type Match, noneOf, oneOf, within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { AGENCIES, type Agency, agencyOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { CLIENT_MEMBERS, type ClientMember } from '../../workspace/members/clientMembers'
import { type Room, ROOMS } from '../../workspace/rooms/roomRecord'
import { pageWanted } from '../guard/staffRoutes'

const PARTNERS_PAGE_SIZE = 50
/** The type of rooms that have none stored. */
const USUAL_TYPE = 'meeting'
/** Makes the store read all records of a kind, because no index helps with these searches. */
const ANY_ID = { id: within({}) }

const ROOM_SORT_FIELDS = new Map<string, keyof Stored<Room>>([
  ['createdAt', 'createdAt'],
  ['roomPermalink', 'roomPermalink'],
])

function showRoom({ records }: Platform, room: Stored<Room>): PlatformRoom {
  const { id, name, sessionType = USUAL_TYPE, roomPermalink, createdAt } = room
  const owner = records.of(USERS).get(room.ownerId ?? '')
  const ofOwner = { ownerName: owner?.name, ownerEmail: owner?.email }
  return { id, roomId: id, roomName: name, roomType: sessionType, roomPermalink, createdAt, ...ofOwner }
}

function matchRooms({ records }: Platform, words: string): Match<Stored<Room>> {
  const isListed = { isStudioRoom: noneOf([true]) }
  if (!words) return isListed
  if (!words.includes('@'))
    return {
      ...ANY_ID,
      anyOf: [
        { ...isListed, name: containing(words) },
        { ...isListed, roomPermalink: containing(words) },
        // Guests of a room without a link of its own read its id out to staff.
        { id: words },
      ],
    }
  const owners = records.of(USERS).list({ ...ANY_ID, email: containing(words) })
  return { ...isListed, ownerId: oneOf(owners.map(({ id }) => id)) }
}

/** One page of the persistent rooms. Words with "@" are looked for in their owners' addresses, others in their names and links. */
export function findRooms(platform: Platform, query: Fields) {
  const rooms = platform.records.of(ROOMS)
  const match = matchRooms(platform, query.text('search').trim())
  const { limit, skip } = pageWanted(query)
  const sortBy = query.text('sortBy')
  const typeOf = ({ sessionType = USUAL_TYPE }: Room) => sessionType
  // The store would put rooms without a type last, apart from the other meeting rooms.
  const page =
    sortBy === 'roomType'
      ? rooms
          .list(match, { orderBy: 'name' })
          .toSorted((one, other) => typeOf(one).localeCompare(typeOf(other)))
          .slice(skip, skip + limit)
      : rooms.list(match, { orderBy: ROOM_SORT_FIELDS.get(sortBy) ?? 'name', limit, skip })
  return { rooms: page.map((room) => showRoom(platform, room)), total: rooms.count(match) }
}

/** Whether a member has ever been in their account. */
const hasJoined = (user: User | null) => Boolean(user?.passwordHash || user?.lastActiveAt)

/** The owner counts as a member, as in the partner's own portal. */
async function showPartner({ records }: Platform, agency: Stored<Agency>): Promise<PartnerWorkspace> {
  const { id, name, status, domain, domainVerified, ownerId } = agency
  const users = records.of(USERS)
  const owner = users.get(ownerId ?? '')
  // It loses its site and its brand with its owner's account.
  const isDisabled = owner?.staffBlock === 'disabled'
  const ofAgency = { ownerId, status: noneOf(['suspended']) }
  const standingOf = ({ userId, invitedAt }: ClientMember) => ({
    user: users.get(userId ?? ''),
    isInvited: Boolean(invitedAt),
  })
  const members = await showInPieces(records.of(CLIENT_MEMBERS), ofAgency, standingOf)
  const accounts = [owner, ...members.map(({ user }) => user)]
  return {
    id,
    name,
    email: owner?.email ?? '',
    status: isDisabled ? 'suspended' : status,
    enabled: owner?.whitelabelEnabled === true && !isDisabled,
    domain,
    domainVerified,
    memberships: accounts.filter((user) => hasJoined(user) && !user?.staffBlock).length,
    pendingInvitations: members.filter(({ user, isInvited }) => isInvited && !hasJoined(user)).length,
    ownerId: owner?.id ?? '',
  }
}

/** One page of the white-label workspaces, by name. */
export async function findPartners(platform: Platform, query: Fields) {
  const users = platform.records.of(USERS)
  // A partner who has not opened the portal yet has no record of their agency.
  for (const { id } of users.list({ ...ANY_ID, whitelabelEnabled: true })) agencyOf(platform, id)
  const words = query.text('search').trim().toLowerCase()
  const found = platform.records
    .of(AGENCIES)
    .list({}, { orderBy: 'name' })
    .filter(({ name, domain, ownerId }) =>
      [name, domain, users.get(ownerId ?? '')?.email].some((field) => field?.toLowerCase().includes(words)),
    )
  const { skip } = pageWanted(query)
  const partners: PartnerWorkspace[] = []
  for (const agency of found.slice(skip, skip + PARTNERS_PAGE_SIZE))
    partners.push(await showPartner(platform, agency))
  return { partners, total: found.length, limit: PARTNERS_PAGE_SIZE }
}
