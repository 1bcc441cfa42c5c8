import { buildSignInLink } from '@/lib/links/returnPath'

/**
 * Opens the sign-in page with a full page load, so that nothing of the old session stays behind.
 * With `comesBack`, the user returns to this page afterwards, for example to a link from a mail.
 */
export function leaveForSignIn({ comesBack = false } = {}): void {
  const { pathname, search, hash } = window.location
  window.location.assign(buildSignInLink('/Login', { returnTo: comesBack ? pathname + search + hash : '' }))
}
