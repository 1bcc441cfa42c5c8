import type { User } from '../../accounts/users/users'
import { otherPayeesOf } from '../../commerce/account/payees'
import { takesCards } from '../../commerce/account/paymentAccount'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { AFFILIATES } from '../referrals/affiliates'
import { IS_OPEN, PAYOUTS } from './payouts'

const MAX_NAMED = 10

/**
 * Names the accounts that still get somebody's money after a new password, for a mail. Somebody who
 * knew the old password may have entered them. Empty if all of it goes to the person's own address.
 */
export function describePayees(platform: Platform, owner: Stored<User>): string {
  const { id, email } = owner
  const { records } = platform
  const { method, paypalEmail, wallet, referralWallet, pendingPayout } =
    records.of(AFFILIATES).find({ userId: id }) ?? {}
  const underWay = records.of(PAYOUTS).list({ ownerId: id, status: IS_OPEN })
  const accounts = [
    ...underWay.map(({ destination }) => destination),
    method === 'paypal' ? paypalEmail : referralWallet,
    wallet,
    pendingPayout?.paypalEmail,
    pendingPayout?.wallet,
    ...otherPayeesOf(platform, owner).slice(0, MAX_NAMED),
    takesCards(platform, id) ? 'the Stripe account that is connected' : '',
  ]
  const others = [...new Set(accounts)].filter((account) => account && account !== email)
  if (others.length === 0) return ''
  const advice = underWay.some(({ destination }) => destination !== email)
    ? ' A payout is under way: if you do not know where it goes, write to support at once, who can stop it.'
    : ''
  return `Your money goes to: ${others.join(', ')}. Correct whatever is not yours.${advice}`
}
