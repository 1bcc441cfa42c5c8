/*
 * Gives the sample workspace its dealings with the platform: referred customers who pay, team
 * members who have signed in, and two support tickets. Each step first moves the platform's one
 * shared clock, and the records made after it take their times from there. The order of steps
 * therefore decides what is dated when. At the end the clock goes back to where the chapter found
 * it, and commissions mature only then.
 */
import { seedPerson } from '../../accounts/users/seedPerson'
import { SIGN_INS } from '../../accounts/users/signIns'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { matureCommissions } from '../../partners/ledger/customerPayments'
import { affiliateOf, AFFILIATES } from '../../partners/referrals/affiliates'
import { recordPayment, refer } from '../../partners/referrals/commissions'
import { CLICKS } from '../../partners/referrals/programRoutes'
import type { Platform } from '../../platform'
import { storeTicket, SUPPORT_TICKETS } from '../../workspace/support/tickets'
import type { Story } from '../Story'

const REFERRED = [
  { name: 'Elin Strand', tier: 'Business', paidCents: 9_900, firstDaysAgo: 66 },
  { name: 'Kofi Mensah', tier: 'Basic', paidCents: 2_900, firstDaysAgo: 41 },
  { name: 'Rosa Aldana', tier: 'Business', paidCents: 9_900, firstDaysAgo: 9 },
]

function addReferrals(story: Story) {
  const { platform, ownerId } = story
  const { clock, records } = platform
  // The affiliate exists before the first customer is referred, 66 days ago, and before the first
  // click, 64 days ago.
  story.goTo(68)
  const affiliate = affiliateOf(platform, ownerId)
  const payout = { method: 'paypal', paypalEmail: 'june@thistlemoor.example' } as const
  const { shareSlug: slug } = records.of(AFFILIATES).update(affiliate.id, payout)
  for (let visit = 0; visit < 27; visit += 1) {
    // Two days apart: visit 0 falls 64 days ago and visit 26 falls 12 days ago.
    story.goTo(64 - visit * 2)
    records.of(CLICKS).create({ ownerId, slug, destination: '' })
  }
  for (const { name, tier, paidCents, firstDaysAgo } of REFERRED) {
    story.goTo(firstDaysAgo)
    const email = `${name.toLowerCase().replace(' ', '.')}@customers.example.com`
    const customerId = seedPerson(platform, ownerId)(name, { email, ownsWorkspace: true }).id
    refer(platform, ownerId, customerId)
    // One payment every thirty days, ending before today: a customer from 66 days ago pays at 66,
    // 36 and 6, one from 41 at 41 and 11, one from 9 just once.
    for (let daysAgo = firstDaysAgo; daysAgo > 0; daysAgo -= 30) {
      story.goTo(daysAgo)
      recordPayment(platform, { customerId, tier, paidCents, paidAt: clock.isoNow(), isAnnual: false })
    }
  }
}

/** Signs somebody in and out again, so that they have been there. */
function signInOnce({ records, clock }: Platform, userId: string) {
  // A single time serves for the last sight, the expiry and the end, so the sign-in is stored as
  // already over.
  const at = clock.isoNow()
  const how = { method: 'password', ip: '127.0.0.1', userAgent: '', isRemembered: false }
  const ended = { lastSeenAt: at, expiresAt: at, endedAt: at, endReason: 'signed_out' } as const
  records.of(SIGN_INS).create({ ...how, ...ended, userId })
  records.of(USERS).update(userId, { lastActiveAt: at })
}

/**
 * What happens between the business and the platform: referrals, support requests and
 * notifications.
 */
export function addAccountMatters(story: Story) {
  const { platform, ownerId } = story
  const { clock, records } = platform
  // Read before the first `goTo`, which moves the clock; read later, it would no longer be the
  // offset to return to.
  const { aheadMs } = clock
  addReferrals(story)

  story.goTo(3, 8)
  for (const { userId } of records.of(TEAM_MEMBERS).list({ ownerId, status: 'active' }))
    if (userId) signInOnce(platform, userId)

  const owner = records.of(USERS).need(ownerId)
  story.goTo(29)
  const solved = storeTicket(platform, owner, {
    category: 'billing',
    subject: 'Invoice with our VAT number',
    description: 'Our accountant needs the VAT number on every invoice. Where can we enter it?',
  })
  const solvedAt = clock.isoNow()
  records
    .of(SUPPORT_TICKETS)
    .update(solved.id, { status: 'resolved', resolvedAt: solvedAt, changedAt: solvedAt })
  story.goTo(2)
  storeTicket(platform, owner, {
    category: 'feature',
    subject: 'A second camera above the wheel',
    description: 'We film our hands from above. Can the overhead camera be the large picture while I speak?',
  })
  // Commissions must mature after this line. With the clock still two days back, the call would
  // run at a past time.
  clock.moveTo(aheadMs)
  matureCommissions(platform)
}
