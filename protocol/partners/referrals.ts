import type { PayoutMethod, PayoutProgram, PayoutRun, TaxFormType } from './payouts'
import type { StudioRewardsWeek } from './rewards'

/** A member of the Orvane partner network, and a direct referrer. */
export const AFFILIATE_TYPES = {
  GENEALOGY_MEMBER: 'genealogy_member',
  ORGANIC_AFFILIATE: 'organic_affiliate',
} as const

type AffiliateType = (typeof AFFILIATE_TYPES)[keyof typeof AFFILIATE_TYPES]

const DEFAULT_COMMISSION_RATE = 0.1

/** The rate of an Orvane member, by their level in the network. */
const PARTICIPATION_LEVEL_RATES: ReadonlyMap<string, number> = new Map([
  ['droid', 0.1],
  ['tramwick', 0.3],
  ['impact_tramwick', 0.4],
])

/** What a referred customer can buy. */
const SUBSCRIPTION_TIER_LABELS: ReadonlyMap<string, string> = new Map([
  ['Basic', 'Basic'],
  ['Business', 'Business'],
  ['Whitelabel', 'White Label Program'],
])

interface RateFacts {
  affiliateType?: string
  participationLevel?: string | null
  customCommissionRate?: number | null
}

/**
 * Whether an affiliate is an Orvane member. Orvane pays them for referrals; here they only earn
 * Studio Rewards.
 */
export const belongsToOrvane = ({ affiliateType }: RateFacts): boolean =>
  affiliateType === AFFILIATE_TYPES.GENEALOGY_MEMBER

/**
 * Whether new payments earn commission here. Otherwise only the rest of earlier commission can be
 * paid out.
 */
export const earnsCommission = (
  affiliate: Pick<ReferralAccount, 'affiliateType' | 'commissionPercent'>,
): boolean => !belongsToOrvane(affiliate) && affiliate.commissionPercent > 0

/**
 * Whether an Orvane member earned commission before they joined Orvane. It is still paid here,
 * under the old terms.
 */
export const hasEarlierCommission = ({
  affiliate,
  commissions,
}: Pick<ReferralProgramSummary, 'affiliate' | 'commissions'>): boolean =>
  belongsToOrvane(affiliate) && commissions.lifetime > 0

/** The rate of an affiliate's type and level, as a fraction. */
const getDefaultCommissionRate = (affiliate: RateFacts = {}): number =>
  belongsToOrvane(affiliate)
    ? (PARTICIPATION_LEVEL_RATES.get(affiliate.participationLevel ?? 'droid') ?? DEFAULT_COMMISSION_RATE)
    : DEFAULT_COMMISSION_RATE

/** The rate that applies: the staff's override, 0 included, else the default. */
export const getAffiliateCommissionRate = (affiliate: RateFacts = {}): number =>
  affiliate.customCommissionRate ?? getDefaultCommissionRate(affiliate)

/** A rate as percent with at most two decimals: 0.07 is 7. */
export const percentOf = (rate: number): number => Number((rate * 100).toFixed(2))

/** The name of a subscription tier for people. */
export const formatSubscriptionTier = (tier?: string | null): string =>
  SUBSCRIPTION_TIER_LABELS.get(tier ?? '') ?? (tier || 'Unknown')

/** A new payout method, which applies after the open request is finished. */
export interface ScheduledPayoutChange {
  method: PayoutMethod
  paypalEmail?: string
  wallet?: string
  effectiveRun: string
}

export interface TaxFormOnFile {
  type: TaxFormType
  uploadedAt: string
  checkedAt?: string
}

/** A referrer as they see themselves. */
export interface ReferralAccount {
  userId: string
  affiliateType: AffiliateType
  /** Empty while the link is being made. */
  shareSlug: string
  /** What they earn of each payment now. Staff can agree another rate than the usual one. */
  commissionPercent: number
  orvaneRefId?: string
  /** How commission is paid; absent until payouts are set up. */
  method?: PayoutMethod
  paypalEmail?: string
  /** Receives Studio Rewards. */
  wallet?: string
  /** Receives commission that is paid by Rally. */
  referralWallet?: string
  tax?: TaxFormOnFile
  pendingPayout?: ScheduledPayoutChange
}

/** What every tab of Referrals & Rewards reads. Commissions are cents, rewards are units. */
export interface ReferralProgramSummary {
  affiliate: ReferralAccount
  commissions: { available: number; maturing: number; requestedOrPaid: number; lifetime: number }
  rewards: {
    available: number
    rate: number
    weekStart: string
    weeks: StudioRewardsWeek[]
    requestedOrPaid: number
    lifetime: number
  }
  runs: Record<PayoutProgram, PayoutRun>
  payoutsEnabled: boolean
  clicks: number
  /** Customers who came by the link and have paid. */
  payingCustomers: number
  conversionRate: number
  earnOnJoin: boolean
}

export type ReferralPaymentState =
  | 'Maturing'
  | 'Available'
  | 'Requested'
  | 'Paid'
  | 'Refunded'
  | 'Not earned'
  | 'Paid by Orvane'
  | 'Awaiting Orvane'

/** One payment of a referred customer. */
export interface ReferralPayment {
  _id: string
  date?: string
  customer: string
  plan: string
  monthNumber?: number
  paidCents?: number
  earnedCents: number
  /** The rate at which it was earned. */
  commissionPercent: number
  state: ReferralPaymentState
  /** Orvane rewards this payment, so it earns nothing here. */
  isByOrvane: boolean
  maturesAt?: string
  /** Why staff have taken its commission back. */
  clawbackReason?: string
}

export interface ReferredCustomer {
  _id: string
  customer: string
  /** Empty until they have bought one. */
  plan: string
  status: string
  payments?: number
  nextRenewalAt?: string
  earnedCents: number
  /** Orvane rewards at least one of their payments. */
  isByOrvane: boolean
}

/** A part of a list; the server decides its size. */
export interface OffsetPage<Row> {
  rows: Row[]
  offset: number
  pageSize: number
  hasMore: boolean
}
