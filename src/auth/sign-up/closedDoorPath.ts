import { invitePath } from '../invite/invitePath'
import { doorLink, readSignInContext } from '../session/signInContext'

/** Where the closed door sends people: invites to their own page, everybody else to the sign-in. */
export function closedDoorPath(search: string): string {
  const invite = new URLSearchParams(search).get('invite') ?? ''
  return /^[\da-f]{64}$/i.test(invite) ? invitePath(invite) : doorLink('Login', readSignInContext(search))
}
