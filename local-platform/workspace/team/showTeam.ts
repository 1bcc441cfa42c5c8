/*
 * Builds the rows of the team page from members, accounts, sign-ins, invitations and rooms.
 * listTeam makes the owner's row straight from the account and puts it before the members, who
 * each pass through showTeamMember. Both kinds of row share showAccountOf for the picture and the
 * last sign-in.
 */
import { invitationsIn } from '../../accounts/invites/invitations'
import { SIGN_INS } from '../../accounts/users/signIns'
import { TEAM_MEMBERS, type TeamMember, type User, USERS } from '../../accounts/users/users'
import { showInPieces } from '../../ground/inPieces'
import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { pictureOf } from '../../live/people/pictureOf'
import type { Platform } from '../../platform'
import { ROOMS } from '../rooms/roomRecord'

/**
 * Expiry is worked out on reading and not stored. A pending member whose invitation ends exactly
 * now is already expired; one without an invitation stays pending.
 */
export function statusInTeam(platform: Platform, { id, status }: Stored<TeamMember>): TeamMember['status'] {
  const invitation = status === 'pending' && invitationsIn(platform).find({ memberId: id })
  return invitation && Date.parse(invitation.expiresAt) <= platform.clock.now() ? 'expired' : status
}

/**
 * Without an account, as for somebody who has not joined yet, the id and the last sign-in are
 * null.
 */
const showAccountOf = ({ records, files }: Platform, user: Stored<User> | null) => ({
  userId: user?.id ?? null,
  avatar_url: pictureOf({ files }, user ?? undefined),
  last_login_at:
    user && (records.of(SIGN_INS).find({ userId: user.id }, { descending: true })?.createdAt ?? null),
})

/**
 * A member as the team page shows them. For former members, only known data is shown, not newer
 * changes of their account.
 */
export function showTeamMember(platform: Platform, member: Stored<TeamMember>) {
  const { records } = platform
  // Leaving the account out for a removed member also drops the picture, the last sign-in and the
  // fallback for an empty name.
  const user = member.userId && member.status !== 'removed' ? records.of(USERS).get(member.userId) : null
  // Names come from the rooms that are found, so assigned_rooms can be shorter than room_ids and
  // should not be paired with it by position.
  const rooms = records.of(ROOMS).list({ id: oneOf(member.roomIds) })
  return {
    ...showAccountOf(platform, user),
    id: member.id,
    email: member.email,
    user_email: member.email,
    name: member.name || (user?.name ?? ''),
    role: member.role,
    status: statusInTeam(platform, member),
    all_rooms: member.allRooms,
    room_ids: member.roomIds,
    assigned_rooms: rooms.map(({ name }) => name),
    telehealthRole: member.telehealthRole ?? null,
    date_added: member.createdAt,
  }
}

/** Everybody in a workspace, its owner first. */
export async function listTeam(platform: Platform, ownerId: string) {
  const owner = platform.records.of(USERS).need(ownerId)
  const { id, name, email, createdAt } = owner
  // The owner's access is fixed here, not read from a member record. The row's id is that of the
  // account, while other rows carry the id of the membership.
  const place = { role: 'owner', status: 'active', all_rooms: true, room_ids: [], assigned_rooms: [] }
  const show = (member: Stored<TeamMember>) => showTeamMember(platform, member)
  return [
    {
      ...showAccountOf(platform, owner),
      ...place,
      id,
      name,
      email,
      user_email: email,
      date_added: createdAt,
    },
    ...(await showInPieces(platform.records.of(TEAM_MEMBERS), { ownerId }, show)),
  ]
}
