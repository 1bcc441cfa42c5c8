import { appParams } from '../settings/appParams'
import { createPageUrl } from './pageUrl'
import { isWebAddress } from './parseUrl'

/**
 * Where new people make an account, with the referral code of the person who sent them. It is the
 * application's own page or, if sign-up is closed there, the address in the settings. Empty if only
 * the team sets up accounts.
 */
export function signUpAddress(
  refCode: string,
  {
    studioSignupDisabled,
    signupUrl,
  }: Pick<typeof appParams, 'studioSignupDisabled' | 'signupUrl'> = appParams,
): string {
  const address = studioSignupDisabled ? signupUrl : createPageUrl('SignUp')
  if (studioSignupDisabled && !isWebAddress(address)) return ''
  const mark = address.includes('?') ? '&' : '?'
  return refCode ? `${address}${mark}ref=${encodeURIComponent(refCode)}` : address
}
