import type { Platform } from '../../platform'
import { type User, USERS } from './users'

/**
 * Whether the holder of an account is known to read the mail of its address. Whatever belongs to people by their address
 * (a role in a room or session, a recording, a commission) is given only to such an account.
 */
export const hasProvedAddress = ({ isAddressUnproved }: Pick<User, 'isAddressUnproved'>): boolean =>
  !isAddressUnproved

/** For whoever has just done what only a reader of that mailbox can do. What waits for the address is theirs now. */
export function proveAddress(
  { records, events }: Pick<Platform, 'records' | 'events'>,
  userId: string,
): void {
  const users = records.of(USERS)
  const user = users.get(userId)
  if (!user || hasProvedAddress(user)) return
  records.together(() => {
    users.update(userId, { isAddressUnproved: undefined })
    events.announce('address.proved', userId, { email: user.email })
  })
}
