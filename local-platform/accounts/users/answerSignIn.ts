import type { FastifyReply, FastifyRequest } from 'fastify'
import { joinTeam } from '../invites/joinTeam'
import type { Platform } from '../../platform'
import type { Stored } from '../../ground/storage/records'
import { refuseClosedAccount } from './closedAccounts'
import { setSessionCookie, clearSessionCookie } from './sessionCookie'
import { profileOf, type User } from './users'

/** How somebody came in, and what they get once they have proved who they are. */
export interface Entry {
  /** "password", "invite", … */
  method: string
  isRemembered: boolean
  /** The invitation that this sign-in accepts. */
  invitationId?: string
  /** Where the page goes on. */
  redirectTo?: string
}

/** Ends every door: whoever has proved who they are gets a session, and a cookie when this browser is to remember it. */
export function answerSignIn(
  platform: Platform,
  request: FastifyRequest,
  reply: FastifyReply,
  { user, method, isRemembered, invitationId, redirectTo }: Entry & { user: Stored<User> },
) {
  const { signIns, callers } = platform
  refuseClosedAccount(platform, user)
  if (invitationId) joinTeam(platform, invitationId, user)
  const userAgent = request.headers['user-agent'] ?? ''
  const { token, signIn } = signIns.start(user, { method, isRemembered, userAgent, ip: request.ip })
  if (isRemembered) setSessionCookie(reply, token, signIn.expiresAt)
  else clearSessionCookie(reply)
  const { accountId, member } = callers.describe(user, signIn)
  return { success: true, token, user: profileOf(user, accountId, member), ...(redirectTo && { redirectTo }) }
}
