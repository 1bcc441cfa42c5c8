import { textOf } from '@protocol/fields'
import type { PlatformAdminSession, PlatformAdminUserRow } from '@protocol/staff'
import { text } from '@/lib/language/text'
import { deletionOf } from '../../accounts/deletion/deletionRecord'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import type { SignIn } from '../../accounts/users/signIns'
import { type User, USERS } from '../../accounts/users/users'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { AuditNote } from '../guard/auditEntries'
import { hasStaffRight } from '../guard/staffRights'
import type { StaffCall } from '../guard/staffRoutes'

/** An account with this tag is test data. */
export const SYNTHETIC_TAG = 'qa'

/** The notes of staff about an account. They are deleted with it. */
export const STAFF_NOTES = recordKind<{ note: string; author: { name: string; email: string } }>('staff-note')

/**
 * The user whom the path names. Accounts that are being deleted count as missing, because a large
 * one takes time.
 */
export function needUser(platform: Platform, { param }: StaffCall): Stored<User> {
  const user = platform.records.of(USERS).get(param('userId'))
  if (!user || deletionOf(platform, user.id)) throw notFound('User not found')
  return user
}

/** People who have only typed an address can't get rights or money. */
export function needConfirmedAddress(user: User): void {
  if (hasProvedAddress(user)) return
  throw badRequest(
    text(
      'This account has not confirmed its email address yet. Send it a password reset email: a new password confirms it.',
    ),
  )
}

/** Only super admins may change a colleague's account. Otherwise an admin could lock them out. */
export function needRightOver({ staff }: StaffCall, user: Stored<User>): Stored<User> {
  if (user.adminRole && user.id !== staff.user.id && !hasStaffRight(staff.user, 'super'))
    throw forbidden('Only super admins can change a staff account.')
  return user
}

/** The audit log's line about a user. */
export const aboutUser = ({ email }: Pick<User, 'email'>, summary: string): AuditNote => ({
  entityType: 'user',
  entityLabel: email,
  summary,
})

export const showUserRow = (user: Stored<User>): PlatformAdminUserRow => ({
  id: user.id,
  name: textOf(user.name),
  email: user.email,
  status: user.staffBlock ?? (user.isSuspendedByClient ? 'suspended' : 'active'),
  isDisabled: user.staffBlock === 'disabled',
  adminRole: user.adminRole ?? '',
  tags: user.staffTags ?? [],
  lastLogin: user.lastActiveAt ?? null,
})

const showSession = (signIn: Stored<SignIn>): PlatformAdminSession => ({
  id: signIn.id,
  method: signIn.method,
  ip: signIn.ip,
  user_agent: signIn.userAgent,
  last_seen_at: signIn.lastSeenAt,
  created_at: signIn.createdAt,
  expires_at: signIn.expiresAt,
})

/** The sign-ins of a user that still work, newest first. */
export const listValidSessions = ({ signIns, clock }: Platform, userId: string): PlatformAdminSession[] =>
  signIns
    .listOf(userId)
    .filter(({ expiresAt }) => Date.parse(expiresAt) > clock.now())
    .map(showSession)
    .toReversed()
