import type { PayoutRequest, TaxFormType } from '@protocol/partners/payouts'
import { formatUtcDateRange, yearIfOld } from '@protocol/utcDays'
import { text } from '@/lib/language/translate'

/** The console's tab for a referrer. */
export const REFERRALS_TAB = 'referrals-rewards'
/** The console's tab under which staff manage all affiliates. */
export const REFERRALS_MANAGEMENT_TAB = 'referrals-management'
export const REFERRALS_TAB_LABEL = text('Referrals & Rewards')

export const REFERRALS_REWARDS_TABS = [
  { id: 'overview', label: text('Overview') },
  { id: 'conversions', label: text('Conversions') },
  { id: 'studio-rewards', label: text('Studio Rewards') },
  { id: 'payouts', label: text('Payouts') },
] as const

/** The entry of the payments filter that filters nothing; the server knows it by this text. */
export const ALL_STATUSES = text('All statuses')

/** The states of a referred payment, for direct referrers and for Orvane members. */
export const REFERRAL_PAYMENT_STATUSES = {
  direct: [
    text('Maturing'),
    text('Available'),
    text('Requested'),
    text('Paid'),
    text('Refunded'),
    text('Not earned'),
  ],
  orvane: [text('Paid by Orvane'), text('Awaiting Orvane'), text('Refunded')],
}

/** Which tax form a PayPal payout needs from whom. */
export const PAYOUT_TAX_FORMS: readonly { id: TaxFormType; who: string; form: string }[] = [
  { id: 'w9', who: text('US person or business'), form: 'W-9' },
  { id: 'w8ben', who: text('Individual outside the US'), form: 'W-8BEN' },
  { id: 'w8bene', who: text('Business outside the US'), form: 'W-8BEN-E' },
]

const PAYOUT_STATUSES = new Map<string | undefined, string>([
  ['completed', text('Paid')],
  ['rejected', text('Rejected')],
  ['failed', text('Failed')],
  ['processing', text('Processing')],
  ['reconciliation_required', text('Being reviewed')],
])

/** Where a payout request stands, to be translated. */
export const payoutStatusLabel = ({
  status,
  approvedAt,
  reviewHold,
}: Pick<PayoutRequest, 'status' | 'approvedAt' | 'reviewHold'>): string => {
  const usual = PAYOUT_STATUSES.get(status)
  if (usual !== undefined) return usual
  if (reviewHold) return text('Changed by a refund')
  return approvedAt ? text('Approved for payout run') : text('In review')
}

/** Enough of a wallet address to know it again. */
export const shortenWalletAddress = (address: string): string => `${address.slice(0, 8)}…${address.slice(-5)}`

const SIX_DAYS_MS = 6 * 24 * 60 * 60_000

/** The days of a reward week: "Mar 3 to 9". */
export function formatRewardsWeekRange(weekStart: string): string {
  const weekEnd = Date.parse(weekStart) + SIX_DAYS_MS
  return formatUtcDateRange(weekStart, weekEnd) + yearIfOld(weekEnd)
}
