import { appParams } from '../settings/appParams'
import { isWebAddress } from './parseUrl'
import { createPageUrl } from './pageUrl'

/**
 * Where strangers make an account, with the code of whoever sent them: in the application, else where the setting leads out.
 * Empty where only the team sets up accounts.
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
