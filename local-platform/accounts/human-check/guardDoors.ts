/*
 * Refuses a POST to certain account and invite routes unless it carries a token from the human
 * check. One hook runs before the handlers, looks up the route in a table and asks the
 * verification service to confirm the token for the actions listed there. A refusal is thrown, so
 * the handler never starts.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import { SITE_KEY, type VerificationService } from './verificationService'

/**
 * The routes that need a passed human check, with the actions for which pages may have passed it.
 */
const GUARDED_DOORS: Readonly<Record<string, readonly string[]>> = {
  '/auth/login': ['login'],
  '/auth/register': ['signup'],
  // Two actions, because the sign-up form accepts invites, too.
  '/invite/:token/accept': ['invite', 'signup'],
  '/invite/:token/request-new': ['invite'],
  '/auth/recovery': ['recovery'],
  '/auth/recoveryWithCode': ['reset'],
  '/auth/recoveryWithToken': ['reset'],
  '/auth/mfa/send': ['mfa_send'],
  '/auth/mfa/recovery/request': ['mfa_recovery'],
  '/auth/mfa/help-request': ['mfa_help'],
}

export function guardDoors(api: FastifyInstance, service: VerificationService) {
  api.addHook('preHandler', async (request) => {
    const actions = request.method === 'POST' && GUARDED_DOORS[doorOf(request)]
    if (!actions) return
    const { mood } = service
    if (mood === 'off') return
    if (mood === 'unavailable') {
      refuse(503, 'turnstile_unavailable', text('We could not confirm the security check just now.'))
    }
    // Node gives header names in lower case, and a repeated header may arrive as something other
    // than one string, hence the type check.
    const token = request.headers['x-turnstile-token']
    if (typeof token !== 'string' || !token) {
      return refuse(403, 'turnstile_required', text('Please complete the security check.'))
    }
    // A token with another site key doesn't reach the service, so it isn't used up by the attempt.
    const isOurs = request.headers['x-turnstile-site-key'] === SITE_KEY
    const result = isOurs ? service.confirm(token, actions) : 'invalid'
    if (result !== 'valid')
      refuse(403, `turnstile_${result}`, text('Please complete the security check again.'))
  })
}

/**
 * Uses the route's pattern instead of the called address, so a call to "/api/invite/abc/accept"
 * gives "/invite/:token/accept", the spelling in the table.
 */
const doorOf = (request: FastifyRequest) => request.routeOptions.url?.replace(/^\/api/, '') ?? ''

function refuse(status: number, code: string, message: string): never {
  throw new Refusal(status, message, { code })
}
