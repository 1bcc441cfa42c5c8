import type { Platform } from '../../platform'
import { type User, USERS } from './users'

/**
 * Whether the owner of an account is known to read the mail of its address. Only then do they get
 * what was given to the address: a role in a room or session, a recording, a commission.
 */
export const hasProvedAddress = ({ isAddressUnproved }: Pick<User, 'isAddressUnproved'>): boolean =>
  !isAddressUnproved

/**
 * Called when somebody has done what only a reader of the mailbox can do. They now get what was
 * given to the address.
 */
export function proveAddress(
  { records, events }: Pick<Platform, 'records' | 'events'>,
  userId: string,
): void {
  const users = records.of(USERS)
  const user = users.get(userId)
  if (!user || hasProvedAddress(user)) return
  records.transaction(() => {
    users.update(userId, { isAddressUnproved: undefined })
    events.announce('address.proved', userId, { email: user.email })
  })
}
