import { hasProvedAddress } from '../../accounts/users/provedAddress'
import type { User } from '../../accounts/users/users'
import type { LivePlatform } from '../live'

/** The address that lists and the history show somebody with: one that they read, and not one that their page names. */
export function provedEmailOf(
  live: LivePlatform,
  user: User | undefined,
  registrationId: string | null,
): string | null {
  const registered = registrationId && live.addressOf(registrationId)
  return registered || (user && hasProvedAddress(user) ? user.email : null)
}
