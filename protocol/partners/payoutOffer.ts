import {
  isRallyWallet,
  MINIMUM_PAYOUT_CENTS,
  type PayoutProgram,
  type PayoutRequestTerms,
  paypalFeeCents,
  rewardsValueCents,
} from './payouts'
import { earnsCommission, type ReferralProgramSummary } from './referrals'

export type PayoutFacts = Pick<ReferralProgramSummary, 'affiliate' | 'commissions' | 'runs'> & {
  rewards: { available: number; rate: number }
}

/**
 * Why a payout can't be requested: the payout method or its tax form is missing, or the value is
 * below the minimum.
 * The minimum doesn't apply to people who earn no new commission. They can request the rest of what
 * they earned earlier, once it has matured.
 */
type PayoutGap = 'setup' | 'minimum' | 'maturing' | 'nothing'

export interface PayoutOffer {
  valueCents: number
  feeCents: number | null
  destination: string
  missing: PayoutGap[]
  /** Absent while something is missing. */
  request?: PayoutRequestTerms
}

/**
 * What can be requested now, its fee, and what is missing. The page shows this, and the server
 * checks requests with it.
 */
export function payoutOffer(program: PayoutProgram, facts: PayoutFacts): PayoutOffer {
  const { affiliate, commissions, rewards, runs } = facts
  const { tax, paypalEmail, wallet, referralWallet } = affiliate
  const isStudio = program === 'studio'
  const method = isStudio ? 'rally' : affiliate.method
  const byPaypal = method === 'paypal'
  const valueCents = isStudio ? rewardsValueCents(rewards.available, rewards.rate) : commissions.available
  const rallyWallet = isStudio ? wallet : referralWallet
  const destination = (byPaypal ? paypalEmail : rallyWallet) ?? ''
  const feeCents = byPaypal && tax ? paypalFeeCents(valueCents, tax.type) : null

  const missing: PayoutGap[] = []
  const isPaypalReady = byPaypal && !!destination && !!tax?.uploadedAt
  const isWalletReady = method === 'rally' && isRallyWallet(destination)
  if (!isPaypalReady && !isWalletReady) missing.push('setup')
  if (valueCents < MINIMUM_PAYOUT_CENTS) {
    if (isStudio || earnsCommission(affiliate)) missing.push('minimum')
    else if (commissions.maturing > 0) missing.push('maturing')
    else if (valueCents <= (feeCents ?? 0)) missing.push('nothing')
  }
  const offer = { valueCents, feeCents, destination, missing }
  if (!method || missing.length > 0) return offer

  const common = { destination, method, runDate: runs[program].runDate }
  const request: PayoutRequestTerms = isStudio
    ? { kind: 'studio', ...common, units: rewards.available, rate: rewards.rate }
    : { kind: 'referral', ...common, amountCents: valueCents, feeCents, taxUploadedAt: tax?.uploadedAt }
  return { ...offer, request }
}
