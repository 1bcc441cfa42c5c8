import type { FastifyRequest } from 'fastify'
import type { Caller } from '../../accounts/users/callers'
import { isClosed } from '../../accounts/users/closedAccounts'
import { type User, USERS } from '../../accounts/users/users'
import { forbidden } from '../../ground/refusal'
import { noneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** "read" is every staff member's, "write" an admin's too, "super" a super admin's alone. */
export type StaffRight = 'read' | 'write' | 'super'

export const STAFF_ROLES = ['viewer', 'admin', 'super_admin'] as const

const ROLES_WITH: Record<StaffRight, readonly string[]> = {
  read: STAFF_ROLES,
  write: ['admin', 'super_admin'],
  super: ['super_admin'],
}

/** Whether the user's staff role holds a right. Customers and unknown roles hold none. */
export const hasStaffRight = (user: Pick<User, 'adminRole'>, right: StaffRight): boolean =>
  ROLES_WITH[right].includes(user.adminRole ?? '')

/** The staff members who hold a right and can sign in to use it. */
export const listStaffWith = ({ records }: Pick<Platform, 'records'>, right: StaffRight): Stored<User>[] =>
  records
    .of(USERS)
    .list({ adminRole: noneOf([null]) })
    .filter((user) => hasStaffRight(user, right) && !isClosed(user))

/**
 * Refuses decisions of staff members about their own account: money, rights and suspicions are for
 * colleagues to decide.
 */
export function needOthers({ user }: Caller, userId: unknown) {
  if (user.id === userId) throw forbidden('You cannot do this to your own account.')
}

/**
 * Refuses what only another super admin may do, such as clearing a second factor: somebody may have
 * taken over this session. The only super admin has nobody to ask.
 */
export function needColleague(platform: Pick<Platform, 'records'>, staff: Caller, userId: unknown) {
  if (listStaffWith(platform, 'super').some(({ id }) => id !== staff.user.id)) needOthers(staff, userId)
}

/**
 * The staff member who sends a request. Others get a 403, because a 401 would sign their page out.
 */
export function needStaff(
  { callers }: Pick<Platform, 'callers'>,
  request: FastifyRequest,
  right: StaffRight,
): Caller {
  const caller = callers.need(request)
  if (hasStaffRight(caller.user, right)) return caller
  if (!hasStaffRight(caller.user, 'read'))
    throw forbidden('Your account does not have platform admin access.')
  throw forbidden(right === 'super' ? 'Only super admins can do this.' : 'Your role can only view this.')
}
