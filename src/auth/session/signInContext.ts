import { createPageUrl } from '@/lib/links/pageUrl'
import { buildSignInLink, sanitizeReturnPath } from '@/lib/links/returnPath'

/** What the doors hand to each other in their addresses, so that nobody has to type it twice. */
export interface SignInContext {
  readonly email: string
  readonly returnTo: string
  readonly roleInvite: boolean
}

export function readSignInContext(search: string): SignInContext {
  const query = new URLSearchParams(search)
  return {
    email: query.get('email') ?? '',
    returnTo: sanitizeReturnPath(query.get('returnTo')),
    roleInvite: query.get('roleInvite') === '1',
  }
}

/** The way to another door, with everything that is known. */
export const doorLink = (
  door: 'Login' | 'ForgotPassword' | 'ResetPassword',
  context: Partial<SignInContext>,
): string => buildSignInLink(createPageUrl(door), context)

/**
 * The address of the application's own sign-up page: for people who were invited to a role, and for
 * everybody if the setting names a page of the application. Empty if sign-up is elsewhere.
 */
export function inAppSignUpLink(context: SignInContext, signupUrl: string): string {
  const { email, returnTo, roleInvite } = context
  if (roleInvite && returnTo && email) return buildSignInLink(createPageUrl('SignUp'), context)
  if (!signupUrl.startsWith('/')) return ''
  // Without a page to return to, a new user gets the tour.
  return buildSignInLink(signupUrl, { email, returnTo: returnTo === '/' ? '' : returnTo })
}
