import { parseUrl } from './parseUrl'

const PLACEHOLDER_ORIGIN = 'https://return-path.invalid'

/** A return path that leads nowhere but to this site; empty for anything else. */
export function sanitizeReturnPath(value: unknown): string {
  const text = typeof value === 'string' ? value : ''
  if (!text.startsWith('/')) return ''
  const url = parseUrl(text, PLACEHOLDER_ORIGIN)
  if (url?.origin !== PLACEHOLDER_ORIGIN) return ''
  const path = url.pathname + url.search + url.hash
  return path.startsWith('//') ? '' : path
}

export interface SignInLinkOptions {
  email?: string | null
  returnTo?: string | null
  roleInvite?: boolean | string | null
}

/** The address of a door that fills in the email and knows where to go afterwards. */
export function buildSignInLink(pagePath: string, options: SignInLinkOptions = {}): string {
  const query = new URLSearchParams()
  const email = options.email?.trim()
  const returnTo = sanitizeReturnPath(options.returnTo)
  if (email) query.set('email', email)
  if (returnTo) query.set('returnTo', returnTo)
  if (options.roleInvite === true || options.roleInvite === '1') query.set('roleInvite', '1')
  return query.size > 0 ? `${pagePath}?${query}` : pagePath
}
