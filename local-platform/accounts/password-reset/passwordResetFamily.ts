import { MINUTE_MS } from '@protocol/durations'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { RateLimit } from '../../ground/http/rateLimit'
import { badRequest, tooManyTries } from '../../ground/refusal'
import type { Family } from '../../platform'
import { isClosed } from '../users/closedAccounts'
import { needNewPassword } from '../users/newAccounts'
import { USERS } from '../users/users'
import { WrongCodes } from '../users/wrongCodes'
import { openResets } from './resets'

const deadLink = () => badRequest('This link is invalid or has expired.', { code: 'RESET_LINK_INVALID' })

export const passwordResetFamily: Family = {
  routes(api, platform) {
    const { clock, events, faults, records } = platform
    const resets = openResets(platform)
    const requests = new RateLimit(clock.now, { allowed: 5, windowMs: 15 * MINUTE_MS })
    const tries = new RateLimit(clock.now, { allowed: 8, windowMs: 15 * MINUTE_MS })
    const wrongCodes = new WrongCodes(platform, { allowed: 8, windowMs: 15 * MINUTE_MS })
    events.on('platform.reset', () => [requests, tries].forEach((limit) => limit.clear()))
    const refuseHaste = (waitSeconds: number) => {
      if (waitSeconds === 0) return
      throw tooManyTries(
        waitSeconds,
        'Too many attempts. Please wait a few minutes and try again.',
        'RESET_RATE_LIMITED',
      )
    }

    /**
     * A used reset still tells whether a password is right, so tries are limited. They are counted
     * before the slow check: otherwise a hundred requests at once would count as one.
     */
    const tryReset = async (reset: ReturnType<typeof resets.byCode>, password: string) => {
      if (!reset) return false
      refuseHaste(tries.waitSeconds(reset.id))
      tries.count(reset.id)
      const isDone = await resets.finish(reset, password)
      if (isDone) tries.forget(reset.id)
      return isDone
    }

    /** Whoever has proved the address may know that the account is closed: the password doesn't open it. */
    const changed = (email: string) => {
      const user = records.of(USERS).find({ email })
      return { success: true, isClosed: user !== null && isClosed(user) }
    }

    // Says the same for every address, so that nobody learns who has an account.
    api.post('/auth/recovery', (request) => {
      const body = bodyOf(request)
      const email = normalizeEmail(body.text('email'))
      if (!email.includes('@')) throw badRequest('Enter your email address.')
      refuseHaste(requests.waitSeconds(email))
      requests.count(email)
      resets.send(email, { returnTo: body.text('returnTo'), isRoleInvite: body.flag('roleInvite') })
      return { success: true, ...(faults.switched('mail.captured') && { delivery: 'capture' }) }
    })

    api.post('/auth/recoveryWithCode', async (request) => {
      const body = bodyOf(request)
      const email = normalizeEmail(body.text('email'))
      const password = needNewPassword(body.text('password'))
      refuseHaste(wrongCodes.waitSeconds(email, request.ip))
      const reset = resets.byCode(email, body.text('code'))
      if (!reset) wrongCodes.failed(email, request.ip)
      if (await tryReset(reset, password)) return changed(email)
      throw badRequest('That code is wrong or has expired. Check it, or request a new one.')
    })

    api.post('/auth/recoveryWithToken', async (request) => {
      const body = bodyOf(request)
      const email = normalizeEmail(body.text('email'))
      const password = needNewPassword(body.text('password'))
      // Wrong codes are not counted here. Otherwise anybody could type some for an address and lock
      // its owner out.
      if (await tryReset(resets.byToken(email, body.text('resetToken')), password)) return changed(email)
      throw deadLink()
    })

    // Pages ask before they show their form: nobody should think of a password for a link that has run out.
    api.post('/auth/recoveryLink', (request) => {
      const body = bodyOf(request)
      const email = normalizeEmail(body.text('email'))
      const reset = resets.byToken(email, body.text('resetToken'))
      if (!reset || reset.usedAt) throw deadLink()
      return { success: true, isFirstPassword: !records.of(USERS).find({ email })?.passwordHash }
    })
  },
}
