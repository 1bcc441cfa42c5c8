import { buildSignInLink } from '@/lib/links/returnPath'
import type { Platform } from '../../platform'
import { USERS } from '../users/users'

/** For whoever is invited as the owner of an address: the way to an account, and from there on to `address`. */
export const linksToAccount = ({ origin, records, settings }: Platform, email: string, address: string) => {
  if (records.of(USERS).find({ email })) return []
  const context = { email, returnTo: address.slice(origin.length), roleInvite: true }
  // Where sign-up is closed, a reset mail makes the account.
  return settings.STUDIO_SIGNUP_DISABLED === '1'
    ? [{ label: 'Set a password', address: origin + buildSignInLink('/ForgotPassword', context) }]
    : [{ label: 'Create your account', address: origin + buildSignInLink('/SignUp', context) }]
}
