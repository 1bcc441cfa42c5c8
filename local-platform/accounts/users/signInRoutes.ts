import type { FastifyInstance } from 'fastify'
import { MINUTE_MS } from '@protocol/durations'
import { networkOf } from '../../ground/effort'
import { bodyOf, normalizeEmail, queryOf } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { letIn } from '../second-factor/letIn'
import { provePassword } from './accountPassword'
import { tokenOf } from './callers'
import { clearSessionCookie, readSessionCookie } from './sessionCookie'
import { USERS } from './users'

export function signInRoutes(api: FastifyInstance, platform: Platform) {
  const { records, signIns, clock, events } = platform
  const tries = new RateLimit(clock.now, { allowed: 10, windowMs: 15 * MINUTE_MS })
  events.on('platform.reset', () => tries.clear())

  api.post('/auth/login', async (request, reply) => {
    const body = bodyOf(request)
    const email = normalizeEmail(body.text('email'))
    const known = records.of(USERS).find({ email })
    // Tries count for one password, so people who have just set a new one may use it at once.
    const source = `${networkOf(request.ip)} ${email} ${known?.passwordHash}`
    // Counted before the slow check. Otherwise a hundred requests at once would count as one try.
    countTry(tries, source, 'Too many incorrect sign-in attempts.', 'SIGN_IN_RATE_LIMITED')
    const user = await provePassword(platform, known, body.text('password'))
    if (!user) throw badRequest('Incorrect email or password')
    tries.forget(source)
    return letIn(platform, request, reply, {
      user,
      method: 'password',
      isRemembered: body.flag('remember'),
    })
  })

  api.get('/auth/restore-token', (request, reply) => {
    void reply.header('Cache-Control', 'no-store')
    // Somebody who opens this address itself would have their token on the screen. A host can have everybody
    // in a room open it, as a web page on stage.
    const { 'sec-fetch-dest': askedFor = 'empty' } = request.headers
    if (askedFor !== 'empty') return { success: false }
    const token = readSessionCookie(request)
    return signIns.find(token) ? { success: true, token } : { success: false }
  })

  api.post('/auth/clear-token', (request, reply) => {
    if (queryOf(request).text('reason') === 'signed-out') {
      for (const token of [tokenOf(request), readSessionCookie(request)]) {
        const signIn = signIns.find(token)
        if (signIn) signIns.end(signIn.id, 'signed_out')
      }
    }
    clearSessionCookie(reply)
    return { success: true }
  })

  api.post('/auth/logout', (request, reply) => {
    signIns.end(platform.callers.need(request).signIn.id, 'signed_out')
    clearSessionCookie(reply)
    return { success: true }
  })
}
