import { invitePath } from '../invite/invitePath'
import { doorLink, readSignInContext } from '../session/signInContext'

/** Where a closed sign-up page leads: to an invite's own page, or to the sign-in page. */
export function closedDoorPath(search: string): string {
  const invite = new URLSearchParams(search).get('invite') ?? ''
  return /^[\da-f]{64}$/i.test(invite) ? invitePath(invite) : doorLink('Login', readSignInContext(search))
}
