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

/** Where somebody who was invited by their role makes an account; empty for everybody else. */
export function roleInviteSignUpLink({ email, returnTo, roleInvite }: SignInContext): string {
  if (!roleInvite || !returnTo || !email) return ''
  return `${createPageUrl('SignUp')}?${new URLSearchParams({ email, returnTo, roleInvite: '1' })}`
}
