import type { AnyRecord } from '@protocol/fields'
import { MADE_BY_HAND, type Stored, recordKind } from '../../ground/storage/records'

export interface User {
  email: string
  name: string
  passwordHash: string | null
  /** Has a workspace of its own; members only work in the workspace of somebody else. */
  ownsWorkspace: boolean
  /** Staff of the platform: "admin", "super_admin" or "viewer". */
  adminRole?: string | null
  /** Staff have closed the account; only staff open it again. */
  staffBlock?: 'disabled' | 'paused'
  /** Labels by which staff find the account. Its owner never sees them. */
  staffTags?: string[]
  /** Made for tests: left out of the staff's lists and figures. */
  isSynthetic?: true
  lastActiveAt?: string
  /**
   * The address was typed at a sign-up, and nobody has proved yet that they read its mail. Check
   * this with `hasProvedAddress`.
   */
  isAddressUnproved?: true
  /** The deadline to set up a second factor. Missing if one is set up, or if none is required. */
  secondFactorDueAt?: string
  /** The client that made this account and looks after it. */
  clientId?: string
  isSuspendedByClient?: boolean
  /** False switches the assistant off for this user, or only her recaps. */
  oxa?: boolean
  oxaRecaps?: boolean
  phone?: string
  locale?: string
  devicePreferences?: AnyRecord
  [field: string]: unknown
}

export const USERS = recordKind<User>('user', ['email', 'name', 'lastActiveAt', 'staffBlock', 'isSynthetic'])

/** As it is stored. Pages call a co-host a moderator (`protocol/teamRoles.ts`). */
export type StoredTeamRole = 'owner' | 'admin' | 'cohost'

/** A person's place in the workspace of somebody else; the record's owner is the workspace's owner. */
export interface TeamMember {
  userId: string | null
  email: string
  name: string
  role: Exclude<StoredTeamRole, 'owner'>
  status: 'active' | 'pending' | 'expired' | 'suspended' | 'removed' | 'cancelled'
  allRooms: boolean
  roomIds: string[]
  /** In the team of a clinic. */
  telehealthRole?: 'clinician' | 'sales'
  /** When they stopped managing the whole workspace. */
  managedUntil?: string
}

export const TEAM_MEMBERS = recordKind<TeamMember>('team-member', ['userId', 'email'], MADE_BY_HAND)

const UNSHOWN_FIELDS = new Set([
  'passwordHash',
  'ownsWorkspace',
  'ownerId',
  'secondFactorDueAt',
  'staffTags',
  'isSynthetic',
  'isAddressUnproved',
  'lastActiveAt',
])

/** The user as pages get it. */
export function profileOf(
  user: Stored<User>,
  accountId: string,
  member: Stored<TeamMember> | null,
): AnyRecord {
  const { adminRole, secondFactorDueAt } = user
  return {
    ...Object.fromEntries(Object.entries(user).filter(([field]) => !UNSHOWN_FIELDS.has(field))),
    accountId,
    teamMemberId: member?.id ?? null,
    oxa: user.oxa !== false,
    oxaRecaps: user.oxa !== false && user.oxaRecaps !== false,
    contractSignaturesEnabled: true,
    isAdmin: Boolean(adminRole),
    adminRole: adminRole ?? null,
    role: adminRole || 'user',
    ...(secondFactorDueAt && { mfaGraceUntil: Date.parse(secondFactorDueAt) }),
  }
}
