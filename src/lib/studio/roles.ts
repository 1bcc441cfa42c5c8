import { permissionRoleLabel } from '@protocol/roles'
import type { Translate } from '@/lib/language/translate'

/** The order in which roles are listed, lowest first. The owner has no rank: there is only one. */
export const ROLE_RANK: Readonly<Record<string, number>> = { admin: 0, presenter: 1, attendee: 2, viewer: 3 }

/** A role's label in the interface language; "role|Admin" lets a language word the role apart from the plain word. */
export function translateRoleLabel(t: Translate, role: string): string {
  const key = `role|${role}`
  const label = t(key)
  return label === key ? t(role) : label
}

/** What people in a room are called there: whoever helps to run it is a co-host, whatever their account calls them. */
export function describeRoomRole(t: Translate, role: string): string {
  const label = permissionRoleLabel(role)
  return label === permissionRoleLabel('admin') ? t('Co-host') : translateRoleLabel(t, label)
}
