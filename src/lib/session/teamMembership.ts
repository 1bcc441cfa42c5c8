import { limitSignal } from '../async/limitSignal'
import { API_BASE_URL } from '../settings/appParams'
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

/** Reads a membership from an answer or its `data`; null without an e-mail address. */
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

const TEAM_ROLES: readonly unknown[] = ['owner', 'admin', 'moderator', 'cohost']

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
  return TEAM_ROLES.includes(role) && typeof allRooms === 'boolean' && Array.isArray(roomIds)
}

const failure = (message: string, status: number): Error => Object.assign(new Error(message), { status })

/** Reads the answer of GET "/team/me"; null when the user is in no team. Anything but a sound answer is an error. */
export async function parseTeamMembershipResponse(response: Response): Promise<TeamAccess | null> {
  if (!response.ok) throw failure(`/team/me failed (${response.status})`, response.status)
  const body = (await response.json().catch(() => null)) as { success?: unknown; data?: unknown } | null
  if (body?.success === true && (body.data === null || isTeamAccess(body.data))) return body.data
  throw failure('Invalid /team/me response', response.status)
}

const TIMEOUT_MS = 60_000

/** Asks what the signed-in user is in the team. When the server refuses the token, the session is checked first. */
export async function fetchTeamMe(recheckSession: () => Promise<void>): Promise<TeamAccess | null> {
  const token = getAuthToken()
  const response = await fetch(`${API_BASE_URL}/team/me`, {
    headers: token ? { Authorization: `Bearer ${token}` } : {},
    signal: limitSignal(undefined, TIMEOUT_MS),
  })
  if (response.status === 401 && getAuthToken() === token) await recheckSession()
  return parseTeamMembershipResponse(response)
}
