import { trimmedTextOf } from '@protocol/fields'
import type { User } from './session/user'

type AnyUser = User | null | undefined

/** A staff role as it is compared: "Super Admin" and "superadmin" are "super_admin". */
function normalizeAdminRole(value: unknown): string {
  const role = trimmedTextOf(value)
    .toLowerCase()
    .replace(/[-\s]+/g, '_')
  return role === 'superadmin' ? 'super_admin' : role
}

const hasStaffRole = (user: AnyUser, role: string) =>
  !!user?.isAdmin && normalizeAdminRole(user.adminRole || user.admin_role) === role

/** Whether the user is platform staff with every right. */
export const isSuperAdmin = (user: AnyUser): boolean => hasStaffRole(user, 'super_admin')

/** Whether the user is platform staff who may only look. */
export const isViewerAdmin = (user: AnyUser): boolean => hasStaffRole(user, 'viewer')

/** Whether the user is platform staff of any kind. */
export const isPlatformAdmin = (user: AnyUser): boolean =>
  !!user?.isAdmin || ['admin', 'super_admin'].includes(normalizeAdminRole(user?.role))

/** Whether the record names the user's address as its owner's. It decides menus; the server decides rights. */
export const isRecordOwner = (user: AnyUser, record: { owner_email?: string } | null | undefined): boolean =>
  !!user?.email && user.email.toLowerCase() === record?.owner_email?.toLowerCase()

/** Whether the user has the agency portal: they run members under a brand of their own. */
export const isAgencyUser = (user: AnyUser): boolean =>
  Boolean(user?.whitelabel_enabled ?? user?.whitelabelEnabled)
