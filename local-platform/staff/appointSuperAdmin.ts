import { hasProvedAddress } from '../accounts/users/provedAddress'
import { USERS } from '../accounts/users/users'
import { normalizeEmail } from '../ground/http/fields'
import { StartProblem } from '../ground/storage/database'
import type { Platform } from '../platform'
import { AUDIT_ENTRIES } from './guard/auditEntries'
import { aboutUser } from './users/staffUsers'

/** Makes the first staff member, at the word of whoever starts the platform. The account keeps its own password. */
export function appointSuperAdmin({ records }: Platform, email: string): void {
  const user = records.of(USERS).find({ email: normalizeEmail(email) })
  if (!user) throw new StartProblem(`--staff needs the email address of an account, and "${email}" has none.`)
  if (!hasProvedAddress(user))
    throw new StartProblem(
      `Nobody has shown yet that "${email}" is theirs. Reset the password of its account first.`,
    )
  if (user.adminRole === 'super_admin') return
  records.together(() => {
    records.of(USERS).update(user.id, { adminRole: 'super_admin' })
    const note = aboutUser(user, 'Staff role: super_admin')
    records.of(AUDIT_ENTRIES).create({ ...note, action: 'platform.user.access.update', actor: null, ip: '' })
  })
}
