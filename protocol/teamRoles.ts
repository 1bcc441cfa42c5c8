import { firstField, idText, listOf, recordOf, textOf, type AnyRecord } from './fields'
import { ROLE_PERMISSIONS } from './roles'

/** The roles of a workspace's team. A co-host is a moderator. */
export const TEAM_ROLES = ['owner', 'admin', 'moderator'] as const

export type TeamRole = (typeof TEAM_ROLES)[number]

/** The permission holds in the member's own rooms only. */
const ASSIGNED_ROOMS = 'Assigned rooms'

type Grant = boolean | typeof ASSIGNED_ROOMS

/** A bare role, or a record of a team member. */
export type TeamSubject = string | object | null | undefined

/** What each role may do, by "resource.action". Moderators run their rooms and nothing of the workspace. */
const ROLE_PERMISSION_MATRIX: ReadonlyMap<string, Readonly<Record<TeamRole, Grant>>> = new Map(
  Object.entries(ROLE_PERMISSIONS).flatMap(([resource, actions]) =>
    Object.entries(actions).map(([action, roles]): [string, Record<TeamRole, Grant>] => {
      const isForAdmins = roles.includes('admin')
      const inOwnRooms = isForAdmins && ASSIGNED_ROOMS
      const isAboutARoom = ['studio', 'rooms', 'recordings'].includes(resource)
      return [
        `${resource}.${action}`,
        {
          owner: roles.includes('owner'),
          admin: isAboutARoom ? inOwnRooms : isForAdmins,
          moderator: resource === 'studio' && inOwnRooms,
        },
      ]
    }),
  ),
)

/** Any role text as one of the three roles; an unknown one gets the fewest rights. */
export function normalizeTeamRole(role: unknown): TeamRole {
  const name = textOf(role).trim().toLowerCase()
  return TEAM_ROLES.find((known) => known === name) ?? 'moderator'
}

/** What the matrix holds for a role; a key that it lacks is refused to everybody. */
const lookupRolePermission = (role: unknown, key: string): Grant =>
  ROLE_PERMISSION_MATRIX.get(key)?.[normalizeTeamRole(role)] ?? false

function roleOf(subject: TeamSubject): unknown {
  if (typeof subject === 'string') return subject
  const member = recordOf(subject)
  return (
    member.teamRole || member.role || recordOf(member.membership).role || recordOf(member.teamMember).role
  )
}

const roomAccessOf = (subject: TeamSubject): AnyRecord =>
  recordOf(firstField(recordOf(subject), 'membership', 'teamMember') ?? subject)

/** The rooms that are assigned to a member. */
export function getMemberRoomIds(subject: TeamSubject): string[] {
  const access = roomAccessOf(subject)
  return [...listOf(access.room_ids), ...listOf(access.roomIds)].map(idText).filter(Boolean)
}

/** Whether a member may act in every room of the workspace. */
export function memberHasAllRooms(subject: TeamSubject): boolean {
  const access = roomAccessOf(subject)
  return Boolean(access.all_rooms || access.allRooms)
}

/**
 * Whether a role or member may do "resource.action". If rights are limited to some rooms, pass the
 * room.
 */
export function hasTeamPermission(
  subject: TeamSubject,
  key: string,
  { roomId }: { roomId?: string | number | null } = {},
): boolean {
  const role = roleOf(subject)
  const grant = role ? lookupRolePermission(role, key) : false
  if (grant !== ASSIGNED_ROOMS) return grant
  const room = idText(roomId)
  if (typeof subject === 'string' || !room || memberHasAllRooms(subject)) return true
  return getMemberRoomIds(subject).includes(room)
}

/** Socket notice to a person's open pages: their rights have changed, so what they show has to be read again. */
export const ACCESS_CHANGED_NOTICE = 'team:access-changed'
