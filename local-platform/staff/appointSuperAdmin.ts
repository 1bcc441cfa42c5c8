import { hasProvedAddress } from '../accounts/users/provedAddress'
import { USERS } from '../accounts/users/users'
import { normalizeEmail } from '../ground/http/fields'
import { StartProblem } from '../ground/storage/database'
import type { Platform } from '../platform'
import { AUDIT_ENTRIES } from './guard/auditEntries'
import { aboutUser } from './users/staffUsers'

/** The address that was named at the last start. */
const LAST_NAMED = 'super-admin-of-start'

/**
 * Makes the account that the start of the platform names a super admin. It keeps its password.
 * If the same address is named again, nothing happens: it may just be part of a script, and
 * colleagues may have removed the role since.
 */
export function appointSuperAdmin({ records }: Platform, named = ''): void {
  const email = normalizeEmail(named)
  if (email === (records.fact(LAST_NAMED) ?? '')) {
    if (email && records.of(USERS).find({ email })?.adminRole !== 'super_admin')
      console.warn(`"${email}" has lost that role since. To give it again, start once without --staff.`)
    return
  }
  records.transaction(() => {
    if (email) appoint({ records }, email)
    records.setFact(LAST_NAMED, email)
  })
}

function appoint({ records }: Pick<Platform, 'records'>, email: string): void {
  const user = records.of(USERS).find({ email })
  if (!user) throw new StartProblem(`--staff needs the email address of an account, and "${email}" has none.`)
  if (!hasProvedAddress(user))
    throw new StartProblem(
      `Nobody has shown yet that "${email}" is theirs. Reset the password of its account first.`,
    )
  console.log(`"${email}" is a super admin: sign in and open Platform Admin.`)
  if (user.adminRole === 'super_admin') return
  records.of(USERS).update(user.id, { adminRole: 'super_admin' })
  const note = aboutUser(user, 'Staff role: super_admin')
  records.of(AUDIT_ENTRIES).create({ ...note, action: 'platform.user.access.update', actor: null, ip: '' })
}
