import { TEAM_ROLES } from '@protocol/teamRoles'
import { ApiError } from '../api/ApiError'
import { requestReply, type Reply } from '../api/requestJson'
import { getAuthToken } from './tokenStore'

/** What the signed-in user is in the account's team. */
export interface TeamMembership {
  readonly userId?: string
  readonly email: string
  readonly accountId?: string
  readonly teamMemberId?: string
  readonly teamRole?: string
  readonly membershipStatus?: string
}

function optionalText(value: unknown): string | undefined {
  return typeof value === 'number' || (typeof value === 'string' && value) ? String(value) : undefined
}

/** Reads a membership from an answer or its `data`; null without an email address. */
export function normalizeTeamMembership(answer: unknown): TeamMembership | null {
  const outer = (answer ?? {}) as Readonly<Record<string, unknown>>
  const record = (outer.data ?? outer) as Readonly<Record<string, unknown>>
  const email = typeof record.email === 'string' ? record.email.trim().toLowerCase() : ''
  if (!email) return null
  return {
    userId: optionalText(record.id || record._id),
    email,
    accountId: optionalText(record.accountId || record.account_id),
    teamMemberId: optionalText(record.teamMemberId || record.team_member_id),
    teamRole: optionalText(record.teamRole || record.team_role),
    membershipStatus: optionalText(record.membershipStatus || record.membership_status),
  }
}

/** Some records call a moderator a co-host. */
const ROLES_IN_ANSWERS: readonly unknown[] = [...TEAM_ROLES, 'cohost']

/** What GET "/team/me" says of the signed-in user. */
export interface TeamAccess {
  readonly role: string
  readonly all_rooms: boolean
  readonly room_ids: readonly string[]
  readonly [field: string]: unknown
}

function isTeamAccess(value: unknown): value is TeamAccess {
  if (typeof value !== 'object' || value === null) return false
  const { role, all_rooms: allRooms, room_ids: roomIds } = value as Partial<TeamAccess>
  return ROLES_IN_ANSWERS.includes(role) && typeof allRooms === 'boolean' && Array.isArray(roomIds)
}

const PATH = '/team/me'

/** Reads the answer of GET "/team/me"; null when the user is in no team. Anything but a sound answer is an error. */
export function parseTeamMembershipResponse({
  status,
  body,
}: Pick<Reply, 'status' | 'body'>): TeamAccess | null {
  const { success, data } = body ?? {}
  if (status < 300 && success === true && (data === null || isTeamAccess(data))) return data
  const message = status < 300 ? `Invalid ${PATH} response` : `${PATH} failed (${status})`
  throw new ApiError(message, { status, path: PATH, method: 'GET' })
}

/** Asks what the signed-in user is in the team. When the server refuses the token, the session is checked first. */
export async function fetchTeamMe(recheckSession: () => Promise<void>): Promise<TeamAccess | null> {
  const token = getAuthToken()
  const reply = await requestReply(PATH)
  if (reply.status === 401 && getAuthToken() === token) await recheckSession()
  return parseTeamMembershipResponse(reply)
}
