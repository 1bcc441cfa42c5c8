import { hasProvedAddress } from '../../accounts/users/provedAddress'
import type { User } from '../../accounts/users/users'
import type { LivePlatform } from '../live'

/**
 * The address that lists and the history show for somebody. They have proved that it is theirs;
 * what a page says does not count.
 */
export function provedEmailOf(
  live: LivePlatform,
  user: User | null | undefined,
  registrationId: string | null,
): string | null {
  const registered = registrationId && live.addressOf(registrationId)
  return registered || (user && hasProvedAddress(user) ? user.email : null)
}
