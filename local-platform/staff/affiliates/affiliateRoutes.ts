/*
 * Lets super staff search affiliates and correct their rate, active state, type or a single
 * commission. Each correction passes through one wrapper, which loads the affiliate, checks the
 * member of staff, runs a `Change` and turns the sentence it returns into an audit note. Where a
 * `Change` returns null it has stored nothing, and no note is made. Rate and active state share
 * one path that compares the commission before and after to decide whether the affiliate is
 * notified.
 */
import { choiceOf } from '@protocol/fields'
import { AFFILIATE_TYPES, belongsToOrvane } from '@protocol/partners/referrals'
import type { AuditAction } from '@protocol/staff'
import { text } from '@/lib/language/text'
import { formatInEnglish } from '@/lib/minorUnits'
import { USERS } from '../../accounts/users/users'
import type { Fields } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import { containing, oneOf, within } from '../../ground/storage/conditions'
import { CUSTOMER_PAYMENTS } from '../../partners/ledger/customerPayments'
import {
  type Affiliate,
  AFFILIATES,
  commissionPercentOf,
  type StoredAffiliate,
} from '../../partners/referrals/affiliates'
import { clawBack } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { needOthers } from '../guard/staffRights'
import { pageWanted, type StaffCall, type StaffRoutes } from '../guard/staffRoutes'
import { namedLike } from '../users/findUsers'
import { auditNoteOn, needReason } from './auditWords'
import { readAffiliateStats, showAffiliateDetail, showAffiliateRecord, TYPE_CHANGES } from './showAffiliates'

/** Changes an affiliate and returns a description, or null if nothing had to be changed. */
type Change = (platform: Platform, affiliate: StoredAffiliate, call: StaffCall) => string | null

/**
 * An unknown key becomes null, which the search takes as no filter and the type change refuses.
 */
const typeOf = (key: string) => choiceOf(key, Object.values(AFFILIATE_TYPES), null)

function findAffiliates(platform: Platform, query: Fields) {
  const affiliates = platform.records.of(AFFILIATES)
  const words = query.text('search').trim()
  const affiliateType = typeOf(query.text('typeFilter'))
  const named = words ? platform.records.of(USERS).list(namedLike(words)) : []
  // A filter that was not given adds no key, so without any the match covers all affiliates. With
  // search words, either the owner is among the users found by them or the share slug contains
  // them.
  const match = {
    ...(affiliateType && { affiliateType }),
    ...(words && {
      id: within({}),
      anyOf: [{ ownerId: oneOf(named.map(({ id }) => id)) }, { shareSlug: containing(words) }],
    }),
  }
  const page = affiliates.list(match, { ...pageWanted(query), descending: true })
  return { data: page.map((one) => showAffiliateRecord(platform, one)), total: affiliates.count(match) }
}

/** Changes an affiliate, and notifies them if this switches their commission off or on. */
function changeCommission(platform: Platform, before: StoredAffiliate, changes: Partial<Affiliate>) {
  const after = platform.records.of(AFFILIATES).update(before.id, changes)
  const isOn = commissionPercentOf(after) > 0
  // `>` binds tighter than `===`, so two booleans are compared. A percent going from 10 to 20 is
  // above zero both times and sends nothing, while 10 to 0 does notify.
  if (belongsToOrvane(after) || isOn === commissionPercentOf(before) > 0) return
  notify(platform, after.userId, {
    type: 'referral_commission',
    title: isOn
      ? text('Your referral commission is on again')
      : text('Your referral commission is switched off'),
    message: isOn
      ? text('New payments by people you refer earn you commission.')
      : text('New payments by people you refer earn you nothing. Questions? Contact support.'),
    actionUrl: '/Dashboard?tab=referrals-rewards',
  })
}

const setRate: Change = (platform, affiliate, { body, staff }) => {
  const rate = body.number('customCommissionRate')
  // Only a literal null in the body clears the override. A missing field is refused, so it cannot
  // wipe a rate by accident. Rates are fractions, and both 0 and 1 are allowed.
  const isValid = rate === null ? body.all.customCommissionRate === null : rate >= 0 && rate <= 1
  if (!isValid) throw badRequest('Enter a commission percent from 0 to 100.')
  if (rate === affiliate.customCommissionRate) return null
  // The setter follows the rate: a number, even 0, comes with the id of the member of staff, and
  // clearing the override passes undefined.
  const rateSetBy = rate === null ? undefined : staff.user.id
  changeCommission(platform, affiliate, { customCommissionRate: rate, rateSetBy })
  // Rounding removes floating-point noise and `Number` drops trailing zeros: 0.07 * 100 gives
  // 7.000000000000001, then "7.00", then 7.
  return rate === null
    ? 'Cleared the commission override'
    : `Set the commission to ${Number((rate * 100).toFixed(2))}%`
}

/** A request that names the state it wants can be repeated without switching back. */
const toggleActive: Change = (platform, affiliate, { body }) => {
  // Without a boolean in the body the state is flipped, so repeating such a request does switch
  // back.
  const isActive = typeof body.all.isActive === 'boolean' ? body.all.isActive : !affiliate.isActive
  if (isActive === affiliate.isActive) return null
  changeCommission(platform, affiliate, { isActive })
  return isActive ? 'Activated the affiliate' : 'Deactivated the affiliate'
}

/** Who pays the referrer for new payments after their type was changed. */
function describeNewPayer(affiliate: Affiliate) {
  if (belongsToOrvane(affiliate))
    return text(
      'Orvane pays you for new payments by people you refer. What you have earned here stays yours.',
    )
  return commissionPercentOf(affiliate) > 0
    ? text('Halvo Studio pays you for new payments by people you refer, and Orvane no longer does.')
    : text('New payments by people you refer earn you nothing. Questions? Contact support.')
}

const changeType: Change = (platform, { id, userId, affiliateType: oldType }, { body }) => {
  const newType = typeOf(body.text('newType'))
  if (!newType) throw badRequest('Choose a type and enter an audit reason.')
  // The reason is demanded before the types are compared, so a request without one is refused even
  // if the type would stay the same.
  const reason = needReason(body)
  if (newType === oldType) return null
  const after = platform.records.of(AFFILIATES).update(id, { affiliateType: newType })
  platform.records.of(TYPE_CHANGES).create({ ownerId: userId, oldType, newType, reason })
  notify(platform, userId, {
    type: 'referral_commission',
    title: text('Your referral rewards have changed'),
    message: describeNewPayer(after),
    actionUrl: '/Dashboard?tab=referrals-rewards',
  })
  // Equal types were ruled out above, so the new type alone gives the direction. This holds as
  // long as there are just two types.
  const change = newType === AFFILIATE_TYPES.GENEALOGY_MEMBER ? 'Regular to Orvane' : 'Orvane to Regular'
  return `Changed the type from ${change}: ${reason}`
}

const clawBackCommission: Change = (platform, { userId }, { body, param }) => {
  const { id, ownerId, earnedCents } = platform.records.of(CUSTOMER_PAYMENTS).need(param('eventId'))
  // The path names both an affiliate and a payment. A payment owned by somebody else counts as not
  // found, so it cannot be clawed back through the wrong affiliate.
  if (ownerId !== userId) throw notFound()
  const reason = needReason(body)
  clawBack(platform, id, reason)
  return `Clawed back ${formatInEnglish(earnedCents, 'USD')}: ${reason}`
}

/** The affiliates, and what super admins can correct about them. */
export function affiliateRoutes(routes: StaffRoutes, platform: Platform) {
  const affiliates = platform.records.of(AFFILIATES)
  const change = (method: 'POST' | 'PATCH', path: string, action: AuditAction, work: Change) =>
    routes.change(method, `/:id${path}`, { action, right: 'super' }, (call) => {
      // The staff check comes before `work`, so a refusal there leaves the affiliate as it was.
      const affiliate = affiliates.need(call.param('id'))
      needOthers(call.staff, affiliate.userId)
      const summary = work(platform, affiliate, call)
      // The affiliate is read again for the answer, because the one loaded above dates from before
      // the change.
      return {
        data: { data: showAffiliateRecord(platform, affiliates.need(affiliate.id)) },
        audit: summary ? auditNoteOn(platform, 'affiliate', affiliate.userId, summary) : null,
      }
    })

  routes.read('', ({ query }) => findAffiliates(platform, query), 'super')
  routes.read('/stats', () => ({ data: readAffiliateStats(platform) }), 'super')
  routes.read(
    '/:id',
    ({ param }) => ({ data: showAffiliateDetail(platform, affiliates.need(param('id'))) }),
    'super',
  )

  change('PATCH', '', 'platform.affiliate.update', setRate)
  change('POST', '/toggle-active', 'platform.affiliate.update', toggleActive)
  change('POST', '/type', 'platform.affiliate.update', changeType)
  change('POST', '/commissions/:eventId/clawback', 'platform.affiliate.clawback', clawBackCommission)
}
