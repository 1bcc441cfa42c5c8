import { buildSignInLink } from '@/lib/links/returnPath'

/**
 * Leaves this page for the sign-in page with a full page load, so that nothing of the old session stays behind. Whoever
 * has not asked to leave comes back: they may have opened a link in a mail.
 */
export function leaveForSignIn({ comesBack = false } = {}): void {
  const { pathname, search, hash } = window.location
  window.location.assign(buildSignInLink('/Login', { returnTo: comesBack ? pathname + search + hash : '' }))
}
