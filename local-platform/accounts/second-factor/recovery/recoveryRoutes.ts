/*
 * Exposes over HTTP the steps for replacing a lost second factor. A sign-in challenge opens a
 * recovery, tokens confirm, cancel or look it up, and a fresh challenge completes it by asking for
 * a new phone. The rules on states and deadlines sit behind openRecoveries; the handlers only read
 * fields and shape answers. The help route stands apart: it needs no challenge, so it is limited
 * per network.
 */
import type { FastifyInstance } from 'fastify'
import { HOUR_MS } from '@protocol/durations'
import { networkOf } from '../../../ground/effort'
import { bodyOf, normalizeEmail } from '../../../ground/http/fields'
import { RateLimit } from '../../../ground/http/rateLimit'
import { badRequest } from '../../../ground/refusal'
import type { Platform } from '../../../platform'
import { USERS } from '../../users/users'
import { askForPhone, needChallenge } from '../challenges'
import { rateLimited } from '../smsCodes'
import { HELP_REQUESTS } from './helpRequests'
import { openRecoveries } from './recoveries'

/** The ways back in for people who cannot pass the second factor. */
export function recoveryRoutes(api: FastifyInstance, platform: Platform) {
  const { clock, events, records } = platform
  const recoveries = openRecoveries(platform)
  const helpAsked = new RateLimit(clock.now, { allowed: 5, windowMs: HOUR_MS })
  events.on('platform.reset', () => helpAsked.clear())

  api.post('/auth/mfa/recovery/request', (request) => {
    const { userId } = needChallenge(platform, bodyOf(request).text('challenge'))
    const { expiresAt, ...answer } = recoveries.request(records.of(USERS).need(userId))
    return { success: true, ...answer, expiresAt, recovery: { state: 'requested' } }
  })

  api.post('/auth/mfa/recovery/status', (request) => {
    const recovery = recoveries.need(bodyOf(request).text('requestToken'))
    return { success: true, recovery: recoveries.stateOf(recovery) }
  })

  api.post('/auth/mfa/recovery/complete', (request) => {
    const body = bodyOf(request)
    const { userId, entry } = needChallenge(platform, body.text('challenge'))
    // The user comes from the challenge and not from the request token, so an approved recovery
    // cannot be completed by someone who signed in as another person.
    const { id } = recoveries.needApproved(body.text('requestToken'), userId)
    return askForPhone(platform, records.of(USERS).need(userId), entry, id)
  })

  api.post('/auth/mfa/recovery/confirm', (request) => {
    const { waitUntil } = recoveries.confirm(bodyOf(request).text('token'))
    return { success: true, recovery: { state: 'waiting', waitUntil } }
  })

  api.post('/auth/mfa/recovery/cancel', (request) => {
    recoveries.cancel(bodyOf(request).text('token'))
    return { success: true, cancelled: true }
  })

  api.post('/auth/mfa/help-request', (request) => {
    const body = bodyOf(request)
    const email = normalizeEmail(body.text('email'))
    if (!email.includes('@')) throw badRequest('Enter the email address you sign in with.')
    const network = networkOf(request.ip)
    // Checking comes before counting, so a refused call does not lengthen the wait. A malformed
    // address was turned away earlier and costs nothing either.
    const waitSeconds = helpAsked.waitSeconds(network)
    if (waitSeconds > 0) throw rateLimited(waitSeconds)
    helpAsked.count(network)
    // Free text for a human reader: it is cut to 40 characters but not checked as a phone number.
    const phone = body.text('phone').trim().slice(0, 40)
    records.of(HELP_REQUESTS).create({ email, phone, status: 'open' })
    return { success: true }
  })
}
