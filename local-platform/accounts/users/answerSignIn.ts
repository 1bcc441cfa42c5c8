import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { joinTeam } from '../invites/joinTeam'
import { refuseClosedAccount } from './closedAccounts'
import { setSessionCookie, clearSessionCookie } from './sessionCookie'
import { profileOf, type User, USERS } from './users'

/** How somebody signs in, and where they go afterwards. */
export interface Entry {
  /** "password", "invite", … */
  method: string
  isRemembered: boolean
  /** The invitation that this sign-in accepts. */
  invitationId?: string
  /** Where the page goes on. */
  redirectTo?: string
}

/** The interface's languages besides English, which needs no entry. */
const LOCALES: Readonly<Record<string, string | undefined>> = { es: 'es-ES', pt: 'pt-BR' }

/** The language in which this browser sees the sign-in pages. */
function readLocale(acceptLanguage = ''): string | undefined {
  const languages = acceptLanguage.split(',').map((tag) => tag.trim().slice(0, 2).toLowerCase())
  return LOCALES[languages.find((language) => language === 'en' || LOCALES[language]) ?? '']
}

/**
 * The end of every sign-in: the person gets a session, and a cookie if this browser should remember
 * it.
 */
export function answerSignIn(
  platform: Platform,
  request: FastifyRequest,
  reply: FastifyReply,
  { user, method, isRemembered, invitationId, redirectTo }: Entry & { user: Stored<User> },
) {
  const { signIns, callers, records } = platform
  refuseClosedAccount(platform, user)
  if (invitationId) joinTeam(platform, invitationId, user)
  // At the first sign-in, the interface keeps the language of the sign-in page.
  const locale = user.lastActiveAt || user.locale ? undefined : readLocale(request.headers['accept-language'])
  if (locale) records.of(USERS).update(user.id, { locale })
  const userAgent = request.headers['user-agent'] ?? ''
  const { token, signIn } = signIns.start(user, { method, isRemembered, userAgent, ip: request.ip })
  if (isRemembered) setSessionCookie(reply, token, signIn.expiresAt)
  else clearSessionCookie(reply)
  const { accountId, member } = callers.describe(user, signIn)
  return { success: true, token, user: profileOf(user, accountId, member), ...(redirectTo && { redirectTo }) }
}
