import { DAY_MS } from '@protocol/durations'
import { cutText, textOf } from '@protocol/fields'
import { needEmail } from '../../accounts/users/newAccounts'
import { USERS } from '../../accounts/users/users'
import { networkOf } from '../../ground/effort'
import { bodyOf, type Fields, normalizeEmail, queryOf } from '../../ground/http/fields'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { badRequest } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Family, Platform } from '../../platform'
import { catchUpDaily } from '../ledger/catchUp'
import { alertAbout } from '../ledger/systemAlerts'
import { affiliateOf, referrerOf } from './affiliates'
import { followBillingSwitches } from './billingSwitches'
import { refer, REFERRALS } from './commissions'
import { payoutRoutes } from './payoutRoutes'
import { CLICKS, programRoutes } from './programRoutes'
import { seedReferrers } from './seedReferrers'

/** The referrer of somebody who doesn't have an account yet. */
interface ReferralIntent {
  email: string
  refCode: string
  /**
   * The address that this came from. It only counts for a sign-up from the same address. Otherwise
   * people could name themselves as the referrer of any email address.
   */
  ip: string
}

const INTENTS = recordKind<ReferralIntent>('referral-intent', ['email'])

const intentsIn = ({ records }: Pick<Platform, 'records'>) => records.of(INTENTS)

export const readReferralCode = (fields: Fields, name = 'refCode'): string => {
  const code = fields.text(name).trim().toLowerCase()
  return /^[a-z0-9-]{1,50}$/.test(code) ? code : ''
}

export const intendedReferral = (platform: Pick<Platform, 'records'>, email: string, ip: string): string =>
  intentsIn(platform).find({ email, ip })?.refCode ?? ''

/** A new user gets a link of their own, and becomes the customer of the person who referred them. */
function enrollNewUser(platform: Platform, userId: string) {
  const referrerId = referrerOf(platform, textOf(platform.records.of(USERS).need(userId).referredBy))
  if (referrerId) refer(platform, referrerId, userId)
  affiliateOf(platform, userId)
}

const MAX_CLICKS_PER_DAY = 500
const LONGEST_DESTINATION = 200

function noteManyClicks(platform: Platform, slug: string) {
  // Only reads the one click that would exceed the limit. Counting all clicks each time would be
  // slow.
  const one = platform.records.of(CLICKS).find({ slug }, { descending: true, skip: MAX_CLICKS_PER_DAY })
  if (!one || Date.parse(one.createdAt) < platform.clock.now() - DAY_MS) return
  const what = `The referral link was opened more than ${MAX_CLICKS_PER_DAY} times within a day.`
  alertAbout(platform, referrerOf(platform, slug), 'suspicious_affiliate_click_activity', what)
}

/** Alerts staff when somebody with an account signs up again by a referral link. */
function noteKnownCustomer(platform: Platform, { email, refCode }: ReferralIntent) {
  const referrerId = referrerOf(platform, refCode)
  const customerId = platform.records.of(USERS).find({ email })?.id
  if (!referrerId || !customerId) return
  const firstReferrerId = platform.records.of(REFERRALS).find({ customerId })?.ownerId
  if (customerId === referrerId)
    alertAbout(
      platform,
      referrerId,
      'self_referral_attempt',
      'Their own address was entered under their referral link.',
    )
  else if (firstReferrerId && firstReferrerId !== referrerId)
    alertAbout(
      platform,
      referrerId,
      'duplicate_conversion_attempt',
      `${email} came by their link but already has another referrer.`,
    )
}

/** The referral program: who sent people here, and what that earns. */
export const referralsFamily: Family = {
  seed: (platform, { hostId, isForChecks }) => (isForChecks ? seedReferrers(platform, hostId) : undefined),
  routes(api, platform) {
    platform.events.on('account.created', ({ ownerId }) => enrollNewUser(platform, ownerId))
    followBillingSwitches(platform)
    catchUpDaily(platform)
    programRoutes(api, platform)
    payoutRoutes(api, platform)
    const { clock, events } = platform
    /**
     * Limits how many future sign-ups are stored from one network, because anybody can send them.
     */
    const intents = new RateLimit(clock.now, { allowed: 60, windowMs: 10 * 60_000 })
    /**
     * Limits how many clicks are stored from one network. Further ones still lead to the page, but
     * aren't counted. Nor are the referrers' own.
     */
    const clicks = new RateLimit(clock.now, { allowed: 100, windowMs: 10 * 60_000 })
    events.on('platform.reset', () => [intents, clicks].forEach((limit) => limit.clear()))

    const needCode = (fields: Fields, name?: string) => {
      const code = readReferralCode(fields, name)
      if (!code) throw badRequest('This is no referral code.')
      return code
    }

    api.get('/affiliate/redirect', (request) => {
      const query = queryOf(request)
      const slug = needCode(query, 'slug')
      const ownerId = referrerOf(platform, slug)
      const isOwn = ownerId !== null && platform.callers.find(request)?.user.id === ownerId
      if (isOwn || !clicks.allow(networkOf(request.ip)))
        return { success: true, click_id: platform.records.nextId() }
      const destination = cutText(query.text('dest'), LONGEST_DESTINATION)
      const visit = { slug, destination, ownerId }
      const click = platform.records.of(CLICKS).create(visit)
      noteManyClicks(platform, slug)
      return { success: true, click_id: click.id }
    })

    api.post('/affiliate/intent', (request) => {
      const body = bodyOf(request)
      const { ip } = request
      const email = needEmail(normalizeEmail(body.text('email')))
      const intent = { email, refCode: needCode(body), ip }
      countTry(intents, networkOf(ip))
      // The first code stays.
      if (!intendedReferral(platform, intent.email, ip)) intentsIn(platform).create(intent)
      noteKnownCustomer(platform, intent)
      return { success: true }
    })

    api.get('/outside/white-label-program', (request, reply) => {
      const code = readReferralCode(queryOf(request), 'ref')
      return sendOutsidePage(reply, {
        service: 'Product website',
        title: 'Halvo White Label Program',
        text: code ? `You were sent here by “${code}”.` : 'Run live video under your own name.',
        links: [{ label: 'Open Halvo Studio', address: '/' }],
      })
    })
  },
}
