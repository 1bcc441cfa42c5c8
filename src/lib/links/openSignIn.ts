import { createPageUrl } from './pageUrl'
import { buildSignInLink } from './returnPath'

/** Leaves for the sign-in page, which leads back here. */
export function openSignIn(): void {
  const { pathname, search, hash } = window.location
  window.location.assign(buildSignInLink(createPageUrl('Login'), { returnTo: pathname + search + hash }))
}
