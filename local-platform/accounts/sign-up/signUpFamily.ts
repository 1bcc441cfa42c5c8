/*
 * Adds the registration route, and the routes that prove an address later. A request has to pass
 * the switch, the checks of its fields, the consent, the limit for its network and the check for a
 * taken address, in this order, before an account is stored. `letIn` then answers for the new
 * account.
 */
import { networkOf } from '../../ground/effort'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { forbidden } from '../../ground/refusal'
import { intendedReferral, readReferralCode } from '../../partners/referrals/referralsFamily'
import type { Family, Platform } from '../../platform'
import { letIn } from '../second-factor/letIn'
import {
  createAccount,
  needConsent,
  needEmail,
  needName,
  needNewPassword,
  refuseTakenAddress,
} from '../users/newAccounts'
import { hashPassword } from '../users/passwords'
import { addressCodeRoutes } from './addressCodes'

/**
 * The limit for one network, which all people in a full hall may share. Accounts are stored, and
 * can mail strangers.
 */
const NEWCOMERS = { allowed: 600, windowMs: 10 * 60_000 }

/** Opens accounts for people who come by themselves, where the installation lets them. */
export const signUpFamily: Family = {
  routes(api, platform) {
    addressCodeRoutes(api, platform)
    const newcomers = new RateLimit(platform.clock.now, NEWCOMERS)
    platform.events.on('platform.reset', () => newcomers.clear())

    api.post('/auth/register', async (request, reply) => {
      needOpenSignUp(platform)
      const body = bodyOf(request)
      const name = needName(body.text('name'))
      const email = needEmail(normalizeEmail(body.text('email')))
      const password = needNewPassword(body.text('password'))
      needConsent(body)
      // Comes after the field checks, so typing errors use up no tries, and before the check for a
      // taken address, so trying out which addresses have accounts is limited too.
      countTry(newcomers, networkOf(request.ip))
      refuseTakenAddress(platform, email)
      // A code in the request wins over a referral remembered for the address or network.
      const referredBy = readReferralCode(body) || intendedReferral(platform, email, request.ip)
      const user = createAccount(platform, {
        name,
        email,
        passwordHash: await hashPassword(password),
        ownsWorkspace: true,
        isAddressUnproved: true,
        acceptedTermsAt: platform.clock.isoNow(),
        ...(referredBy && { referredBy }),
      })
      const redirectTo = '/Onboarding'
      return letIn(platform, request, reply, { user, method: 'sign-up', isRemembered: true, redirectTo })
    })
  },
}

export function needOpenSignUp({ settings }: Pick<Platform, 'settings'>) {
  // Only the exact value `1` closes sign-up.
  if (settings.STUDIO_SIGNUP_DISABLED === '1') throw forbidden('Sign-up is closed at the moment.')
}
