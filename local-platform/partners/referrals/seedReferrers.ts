/*
 * Fills a platform with referrers, their customers and months of payments, payouts and rewards.
 * seedReferrers saves a tax form, opens one transaction and hands both seeding functions the
 * helpers from openPast. Those go through the ledger, commission and reward functions, often with
 * Books whose clock is set back, so that entries are dated in the past but land in the platform's
 * own records. The order of the calls matters: money must be earned before a payout takes it, and
 * balances are read in between.
 */
import { DAY_MS } from '@protocol/durations'
import { AFFILIATE_TYPES } from '@protocol/partners/referrals'
import { seedPerson } from '../../accounts/users/seedPerson'
import { Clock } from '../../ground/clock'
import type { Platform } from '../../platform'
import { matureCommissions } from '../ledger/customerPayments'
import { balanceOf, type Books, toUnits } from '../ledger/ledger'
import { completePayout, requestPayout } from '../ledger/payouts'
import { grant, grantMilestones, rewardActivity, grantSignupBonus } from '../rewards/grants'
import { type Affiliate, affiliateOf, AFFILIATES } from './affiliates'
import { recordPayment, refer, REFERRALS, refundCustomerPayment } from './commissions'
import { CLICKS } from './programRoutes'

/**
 * Four characters repeated ten times give the 40 after 0x.
 */
const walletOf = (digits: string) => `0x${digits.repeat(10)}`

/** Makes a past by the ledger's own rules, so that every seeded figure adds up. */
function openPast(platform: Platform, hostId: string) {
  const { records } = platform
  const person = seedPerson(platform, hostId)
  const daysAgo = (days: number): Books => {
    const clock = new Clock()
    // The offset builds on aheadMs, so the past keeps its distance when the platform's clock has
    // been moved ahead.
    clock.moveTo(platform.clock.aheadMs - days * DAY_MS)
    return { records, clock }
  }
  return {
    daysAgo,
    referrer(name: string, fields: Partial<Affiliate>, clicks: number) {
      const { id } = person(name, { ownsWorkspace: true })
      const { shareSlug: slug } = records.of(AFFILIATES).update(affiliateOf(platform, id).id, fields)
      for (let click = 0; click < clicks; click += 1)
        records.of(CLICKS).create({ ownerId: id, slug, destination: '' })
      // At 220 days the bonus predates the oldest seeded activity, which is 29 weeks or 203 days
      // back.
      grantSignupBonus(daysAgo(220), id)
      return id
    },
    customer(name: string, referrerId: string | null) {
      const { id } = person(name, { email: `${name.toLowerCase().replace(' ', '.')}@customers.example.com` })
      if (referrerId) refer(platform, referrerId, id)
      return id
    },
    pay(customerId: string, tier: string, paidCents: number, days: number) {
      const paidAt = daysAgo(days).clock.isoNow()
      return recordPayment(platform, { customerId, tier, paidCents, paidAt, isAnnual: false })
    },
  }
}

type Past = ReturnType<typeof openPast>

/** Petra is paid by PayPal: one payout is behind her, $150 are available and more is maturing. */
function seedPetra(platform: Platform, past: Past, fileKey: string) {
  const paypalEmail = 'petra@example.com'
  const tax = { type: 'w8ben', uploadedAt: past.daysAgo(130).clock.isoNow(), fileKey } as const
  const petra = past.referrer(
    'Petra Lindqvist',
    { method: 'paypal', paypalEmail, wallet: walletOf('7a3F'), tax },
    48,
  )
  const plans = [
    ['Marta Keller', 'Whitelabel', 29_900],
    ['Jonas Okafor', 'Business', 9_900],
    ['Amara Diaz', 'Business', 7_300],
    ['Felix Novak', 'Basic', 2_900],
  ] as const
  const customers = plans.map(([name, tier, cents]) => ({ id: past.customer(name, petra), tier, cents }))
  for (const days of [220, 190, 160, 130, 100, 70, 40, 10]) {
    // Runs before this round's payments are recorded, so the payout can draw only on the four
    // rounds from 220 to 130 days ago. It is requested 99 days back and completed 11 days later.
    // The fee is a fiftieth of the amount, so 10,000 cents would cost 200.
    if (days === 100) {
      const books = past.daysAgo(99)
      matureCommissions(books)
      const amount = balanceOf(books, petra, 'referral').available
      const terms = { amount, valueCents: amount, feeCents: amount / 50, destination: paypalEmail }
      const { id } = requestPayout(books, petra, { ...terms, program: 'referral', method: 'paypal' })
      completePayout(past.daysAgo(88), id)
    }
    // The index spreads the customers over neighbouring days: the round of 40 has payments 40, 41,
    // 42 and 43 days ago.
    for (const [index, { id, tier, cents }] of customers.entries()) past.pay(id, tier, cents, days + index)
  }
  const customerId = past.customer('Hugo Brandt', petra)
  refundCustomerPayment(platform, past.pay(customerId, 'Business', 9_900, 18).id)
  const referrals = platform.records.of(REFERRALS)
  referrals.update(referrals.find({ customerId })?.id ?? '', { status: 'churned', nextRenewalAt: undefined })

  for (let week = 29; week >= 0; week -= 1) {
    const books = past.daysAgo(week * 7)
    // Yields one to four activities a week in a repeating cycle: week 29 gives 1 + (32 % 4) = 1,
    // only a host, and week 28 gives all four. The weeks run from the oldest on, so that
    // milestones and badges are dated when they were reached.
    const activities = (['host', 'invite', 'attend', 'invite'] as const).slice(0, 1 + ((week + 3) % 4))
    for (const activity of activities) rewardActivity(books, petra, activity, platform.records.nextId())
  }
}

/** Rafael is paid by Rally and lacks one cent; Orla belongs to Orvane and has just enough digital rewards. */
function seedOthers(platform: Platform, past: Past) {
  const wallet = walletOf('c41d')
  const rafael = past.referrer('Rafael Moreno', { method: 'rally', wallet, referralWallet: wallet }, 6)
  past.pay(past.customer('Ingrid Sato', rafael), 'Whitelabel', 99_990, 45)

  const network = { affiliateType: AFFILIATE_TYPES.GENEALOGY_MEMBER, orvaneRefId: 'ORV-20417' }
  const orla = past.referrer('Orla Quinn', { ...network, method: 'rally', wallet: walletOf('9bE2') }, 9)
  past.pay(past.customer('Tariq Bell', orla), 'Business', 9_900, 12)
  grant(past.daysAgo(20), orla, 'adjustment', 200, { note: 'Launch partner' })
  grantMilestones(past.daysAgo(20), orla)
  // Read after the milestone bonuses are booked, since they raise the balance too. The grant below
  // then tops it up to 250 units; a balance of 215 would lack 35.
  const lacking = 250 - toUnits(balanceOf(platform, orla, 'studio').available)
  grant(past.daysAgo(3), orla, 'adjustment', lacking, { note: 'Community award' })

  past.pay(past.customer('Yuki Marsh', null), 'Business', 9_900, 5)
  past.pay(past.customer('Bruno Adler', null), 'Whitelabel', 29_900, 8)
}

/** Referrers of each kind with a history, for checks by hand. */
export async function seedReferrers(platform: Platform, hostId: string) {
  // Awaited up front, because the transaction's callback is synchronous and cannot wait for a
  // file.
  const form = await platform.files.save('w-8ben.pdf', '%PDF-1.4\n%%EOF\n', null, { isGuarded: true })
  const past = openPast(platform, hostId)
  platform.records.transaction(() => {
    seedPetra(platform, past, form.key)
    seedOthers(platform, past)
  })
}
