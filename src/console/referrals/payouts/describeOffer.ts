/*
 * Words an account and its payout offer for the screen: where the money goes, what is missing,
 * when it can be withdrawn and what the setup button says. Which gaps exist is already decided in
 * the offer's missing list; these functions only turn its codes into sentences. They take the
 * translator as an argument instead of calling the hook, so they also work outside a component.
 */
import type { PayoutOffer } from '@protocol/partners/payoutOffer'
import { isRallyWallet, MINIMUM_PAYOUT_CENTS } from '@protocol/partners/payouts'
import {
  earnsCommission,
  type ReferralAccount,
  type ScheduledPayoutChange,
} from '@protocol/partners/referrals'
import { formatUtcShortDate } from '@protocol/utcDays'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import type { Fact } from '@/components/money/ReferralsCards'
import type { Translate } from '@/lib/language/translate'
import { shortenWalletAddress } from '../program'

function describeChange(t: Translate, { method, paypalEmail, wallet, effectiveRun }: ScheduledPayoutChange) {
  // A missing address or wallet leaves an empty part, which filter(Boolean) drops below, so the
  // text has no dangling dot.
  const parts =
    method === 'paypal'
      ? ['PayPal', paypalEmail]
      : [t('Rally Digital Rewards'), wallet && shortenWalletAddress(wallet)]
  return t('{method} starting with the {date} run', {
    method: parts.filter(Boolean).join(' · '),
    date: formatUtcShortDate(effectiveRun),
  })
}

/** Where a payout would go, and what that needs. */
export function destinationFacts(t: Translate, affiliate: ReferralAccount, isStudio: boolean): Fact[] {
  const { method, paypalEmail, pendingPayout, tax } = affiliate
  const showWallet = (wallet?: string) =>
    isRallyWallet(wallet) ? shortenWalletAddress(wallet) : t('Not set')
  // Studio Rewards use the account's wallet whatever the method is, and need no tax form row.
  if (isStudio) return [[t('Halvo wallet'), showWallet(affiliate.wallet)]]
  const byPaypal = method === 'paypal'
  // Without a chosen method, a stored referral wallet is not shown as the destination.
  const destination = byPaypal
    ? `PayPal · ${paypalEmail ?? t('Not set')}`
    : showWallet(method && affiliate.referralWallet)
  const uncheckedForm = tax?.uploadedAt ? t('On file') : t('Needed')
  return [
    [t('Payout method'), destination],
    pendingPayout && [t('Scheduled payout method'), describeChange(t, pendingPayout)],
    byPaypal && [t('Tax form'), tax?.checkedAt ? t('Checked') : uncheckedForm],
  ]
}

/** What is missing before a request can be made, one sentence each. */
export const describeGaps = (
  t: Translate,
  { missing, valueCents }: PayoutOffer,
  isStudio: boolean,
): string[] =>
  missing.map((gap) => {
    if (gap === 'setup')
      return isStudio ? t('Add your Halvo wallet to receive Studio Rewards.') : t('Finish payout setup.')
    if (gap === 'maturing') return t('Wait until the rest of your commission has matured.')
    if (gap === 'nothing') return t('There is nothing to pay out.')
    // The code left over is the minimum. With 9,999 of 10,000 cents, the sentence ends in "$0.01
    // more to go".
    const goal = isStudio ? t('Reach $100 in Studio Rewards') : t('Reach $100 available')
    return `${goal} · ${t('{amount} more to go', { amount: formatCentsAsUsd(MINIMUM_PAYOUT_CENTS - valueCents) })}`
  })

/** When available commission can be withdrawn. */
export function withdrawalNote(t: Translate, affiliate: ReferralAccount, { missing }: PayoutOffer) {
  // Accounts that still earn get the general rule, whatever the offer lacks; only the others are
  // described by their gaps.
  if (earnsCommission(affiliate)) return t('Ready to withdraw at $100')
  if (missing.includes('nothing')) return t('Nothing to withdraw')
  return missing.includes('maturing')
    ? t('Ready to withdraw once the rest has matured')
    : t('Ready to withdraw')
}

/** The label of the button that opens the payout setup. */
export function setupLabel(t: Translate, { missing }: PayoutOffer, isOrvaneMember: boolean): string {
  if (missing.includes('setup')) return isOrvaneMember ? t('Add your Halvo wallet') : t('Set up payouts')
  return isOrvaneMember ? t('Edit wallet') : t('Edit payout method or tax form')
}
