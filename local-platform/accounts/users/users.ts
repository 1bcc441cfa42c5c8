import type { AnyRecord } from '@protocol/fields'
import { type Stored, recordKind } from '../../ground/storage/records'

export interface User {
  email: string
  name: string
  passwordHash: string | null
  /** Has a workspace of its own; members only work in the workspace of somebody else. */
  ownsWorkspace: boolean
  /** Staff of the platform: "admin", "super_admin" or "viewer". */
  adminRole?: string | null
  /** From then on nobody gets in without a second factor; absent once it is set up, or when nobody asks for it. */
  secondFactorDueAt?: string
  phone?: string
  locale?: string
  devicePreferences?: AnyRecord
  [field: string]: unknown
}

export const USERS = recordKind<User>('user', ['email'])

export type TeamRole = 'owner' | 'admin' | 'cohost'

/** A person's place in the workspace of somebody else; the record's owner is the workspace's owner. */
export interface TeamMember {
  userId: string | null
  email: string
  name: string
  role: Exclude<TeamRole, 'owner'>
  status: 'active' | 'pending' | 'expired' | 'suspended' | 'removed' | 'cancelled'
  allRooms: boolean
  roomIds: string[]
  /** In the team of a clinic. */
  telehealthRole?: 'clinician' | 'sales'
}

export const TEAM_MEMBERS = recordKind<TeamMember>('team-member', ['userId', 'email'])

/** What a person may change in the own profile. Rights, address and password have their own ways. */
export const EDITABLE_PROFILE_FIELDS = [
  'name',
  'username',
  'phone',
  'companyName',
  'logo',
  'avatarUrl',
  'locale',
  'timezone',
  'onboardingCompleted',
  'installedOverlayPacks',
  'studioSettings',
] as const

/** The user as pages get it. */
export function profileOf(
  user: Stored<User>,
  accountId: string,
  member: Stored<TeamMember> | null,
): AnyRecord {
  const { passwordHash: _, ownsWorkspace: __, ownerId: ___, adminRole, secondFactorDueAt, ...profile } = user
  return {
    ...profile,
    accountId,
    teamMemberId: member?.id ?? null,
    isAdmin: Boolean(adminRole),
    adminRole: adminRole ?? null,
    role: adminRole || 'user',
    ...(secondFactorDueAt && { mfaGraceUntil: Date.parse(secondFactorDueAt) }),
  }
}
