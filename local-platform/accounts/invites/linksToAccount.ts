import { buildSignInLink } from '@/lib/links/returnPath'
import type { Platform } from '../../platform'
import { USERS } from '../users/users'

/**
 * For an invited person without an account: a link to create one, which then leads to `address`.
 */
export const linksToAccount = ({ origin, records, settings }: Platform, email: string, address: string) => {
  if (records.of(USERS).find({ email })) return []
  const context = { email, returnTo: address.slice(origin.length), roleInvite: true }
  // If sign-up is closed, the reset mail creates the account.
  return settings.STUDIO_SIGNUP_DISABLED === '1'
    ? [{ label: 'Set a password', address: origin + buildSignInLink('/ForgotPassword', context) }]
    : [{ label: 'Create your account', address: origin + buildSignInLink('/SignUp', context) }]
}
