import { isWebinarLikeSessionType } from '@protocol/roles'
import { hasTeamPermission } from '@protocol/teamRoles'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { type TeamMember, USERS } from '../../accounts/users/users'
import { type Match, noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import { type Room, ROOMS } from './roomRecord'

/** Somebody who works in a workspace; its owner has no place in the team. */
export interface Colleague {
  accountId: string
  member: Pick<TeamMember, 'allRooms' | 'roomIds' | 'telehealthRole'> | null
}

/** Whether the workspace has patients, of whom this colleague is to learn nothing. */
export const isKeptFromVisits = ({ records }: Pick<Platform, 'records'>, { accountId, member }: Colleague) =>
  member !== null &&
  member.telehealthRole !== 'clinician' &&
  isClinicTelehealthAccount(records.of(USERS).get(accountId))

/** Of some rooms of a clinic, those for an audience: webinars, live streams, and classes in rooms of their own. */
function listPublicRooms({ records }: Pick<Platform, 'records'>, match: Match<Stored<Room>>): string[] {
  const rooms = records.of(ROOMS).list({ ...match, kind: noneOf(['visit']) })
  const ownRoomId = oneOf(rooms.map(({ id }) => id))
  const events = records.of(entityKind('scheduled-meeting')).list({ ownRoomId })
  const ofEvents = new Set(events.map((event) => event.ownRoomId))
  return rooms
    .filter(({ id, sessionType }) => isWebinarLikeSessionType(sessionType) || ofEvents.has(id))
    .map(({ id }) => id)
}

/**
 * The rooms into whose past meetings a colleague may look, by what is left of them; null for all rooms. In a clinic, what
 * was said without an audience is for the owner and the doctors: they also see patients in the room of a quick meeting.
 * For anybody else there, a room that is gone may have been a visit's.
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

/** What past meetings have left and a colleague may see, as a search by the room. */
export function pastMeetingsInReach(
  platform: Pick<Platform, 'records'>,
  colleague: Colleague,
): Match<{ roomId: string }> {
  const open = listOpenRooms(platform, colleague)
  return open ? { roomId: oneOf(open) } : {}
}

/** The same for what people also leave outside of meetings, such as an order by a link: then it names no room. */
export function reachBesideVisits(
  platform: Pick<Platform, 'records'>,
  colleague: Colleague,
): Match<{ roomId?: string }> {
  if (!isKeptFromVisits(platform, colleague)) return {}
  return { roomId: oneOf([null, ...(listOpenRooms(platform, colleague) ?? [])]) }
}

/** Whether a colleague may see what the past meetings of one room have left. */
export const mayLookInto = (platform: Pick<Platform, 'records'>, colleague: Colleague, roomId: string) =>
  listOpenRooms(platform, colleague, { id: roomId })?.includes(roomId) ?? true

/** Whether somebody of a workspace decides who else gets recordings: not who runs rooms and sees none themselves. */
export const mayGiveRecordings = (member: TeamMember | null) =>
  member === null || hasTeamPermission(member, 'recordings.view')

/** Somebody who works in all rooms of a workspace, but has no patients there. */
export const anyColleagueOf = (ownerId: string | null): Colleague => ({
  accountId: ownerId ?? '',
  member: { allRooms: true, roomIds: [] },
})
