import { isWebinarLikeSessionType } from '@protocol/roles'
import { hasTeamPermission } from '@protocol/teamRoles'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { type TeamMember, USERS } from '../../accounts/users/users'
import { type Match, noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import { type Room, ROOMS } from './roomRecord'

/** A person who works in a workspace. `member` is null for its owner, who isn't in the team. */
export interface Colleague {
  accountId: string
  member: Pick<TeamMember, 'allRooms' | 'roomIds' | 'telehealthRole'> | null
}

/** Whether the workspace has patients and this colleague must not learn about them. */
export const isKeptFromVisits = ({ records }: Pick<Platform, 'records'>, { accountId, member }: Colleague) =>
  member !== null &&
  member.telehealthRole !== 'clinician' &&
  isClinicTelehealthAccount(records.of(USERS).get(accountId))

/**
 * The clinic's rooms for an audience: webinars, live streams, and classes that have their own room.
 */
function listPublicRooms({ records }: Pick<Platform, 'records'>, match: Match<Stored<Room>>): string[] {
  const isOfEvent = (ownRoomId: string) =>
    records.of(entityKind('scheduled-meeting')).count({ ownRoomId }) > 0
  return records
    .of(ROOMS)
    .list({ ...match, kind: noneOf(['visit']) })
    .filter(({ id, sessionType }) => isWebinarLikeSessionType(sessionType) || isOfEvent(id))
    .map(({ id }) => id)
}

/**
 * The rooms whose past meetings a colleague may look into. Null means all rooms.
 * In a clinic, only the owner and the doctors may see meetings without an audience, because doctors
 * also see patients in ordinary quick meetings. For others, deleted rooms are closed, too: they may
 * have been for visits.
 */
function listOpenRooms(
  platform: Pick<Platform, 'records'>,
  colleague: Colleague,
  among: Match<Stored<Room>> = {},
): string[] | null {
  const { accountId: ownerId, member } = colleague
  const assigned = !member || member.allRooms ? null : member.roomIds
  if (!isKeptFromVisits(platform, colleague)) return assigned
  return listPublicRooms(platform, { ...among, ownerId }).filter((id) => !assigned || assigned.includes(id))
}

/** The records of past meetings that a colleague may see, as a search by room. */
export function pastMeetingsInReach(
  platform: Pick<Platform, 'records'>,
  colleague: Colleague,
): Match<{ roomId: string }> {
  const open = listOpenRooms(platform, colleague)
  return open ? { roomId: oneOf(open) } : {}
}

/**
 * The same for records that can also be made outside of meetings, such as an order by a link. These
 * have no room.
 */
export function reachBesideVisits(
  platform: Pick<Platform, 'records'>,
  colleague: Colleague,
): Match<{ roomId?: string }> {
  if (!isKeptFromVisits(platform, colleague)) return {}
  return { roomId: oneOf([null, ...(listOpenRooms(platform, colleague) ?? [])]) }
}

/** Whether a colleague may see the records of past meetings in a room. */
export const mayLookInto = (platform: Pick<Platform, 'records'>, colleague: Colleague, roomId: string) =>
  listOpenRooms(platform, colleague, { id: roomId })?.includes(roomId) ?? true

/**
 * Whether a person may decide who else gets recordings. People without access to recordings can't.
 */
export const mayGiveRecordings = (member: TeamMember | null) =>
  member === null || hasTeamPermission(member, 'recordings.view')

/** Any colleague who works in all rooms but may not see patients. */
export const anyColleagueOf = (ownerId: string | null): Colleague => ({
  accountId: ownerId ?? '',
  member: { allRooms: true, roomIds: [] },
})

/**
 * Whether somebody who helps to run a room learns nothing about its running meeting from outside,
 * because a doctor may be with a patient there.
 */
export function isKeptOutside(
  platform: Pick<Platform, 'records'>,
  caller: Colleague,
  { id, ownerId }: { id: string; ownerId: string | null },
): boolean {
  // A co-host from elsewhere learns no more than a colleague who may not see patients.
  const colleague = caller.accountId === ownerId ? caller : anyColleagueOf(ownerId)
  return isKeptFromVisits(platform, colleague) && !mayLookInto(platform, colleague, id)
}
