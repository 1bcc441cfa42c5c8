import { buildSignInLink } from '@/lib/links/returnPath'
import type { Platform } from '../../platform'
import { USERS } from '../users/users'

/** For whoever is invited as the owner of an address: the way to an account, and from there on to `address`. */
export const linksToAccount = ({ origin, records }: Platform, email: string, address: string) => {
  if (records.of(USERS).find({ email })) return []
  const returnTo = address.slice(origin.length)
  const path = buildSignInLink('/SignUp', { email, returnTo, roleInvite: true })
  return [{ label: 'Create your account', address: origin + path }]
}
