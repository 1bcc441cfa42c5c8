import type { AnyRecord } from '../fields'
import type { PayoutProgram, PayoutRun } from './payouts'

/** An account as staff lists name it; null once it is deleted. */
type AccountName = { name?: string; email?: string } | null

/** An affiliate as staff see them. */
export interface AffiliateRecord {
  _id: string
  userId?: AccountName
  affiliateType?: string
  participationLevel?: string
  shareSlug?: string
  /** Commission that is not paid out yet. */
  pendingBalanceCents?: number
  lifetimeEarningsCents?: number
  /** Referred customers who have paid. */
  conversionCount?: number
  isActive?: boolean
  /** Staff have paused or disabled the account. */
  isBlocked?: boolean
  /** A fraction from 0 to 1; null for the default rate. */
  customCommissionRate?: number | null
  createdAt?: string
}

export interface AffiliateStats {
  total: number
  active: number
  conversions: number
  pendingCents: number
  paidCents: number
}

interface AffiliateConversion {
  _id: string
  subscriptionTier?: string
  subscriptionTierLabel?: string
  status: string
  monthsPaid: number
}

/** The commission on one payment. Only a "pending" one can be clawed back. */
export interface CommissionEvent {
  _id: string
  monthNumber: number
  payoutStatus: string
  commissionAmountCents: number
  customer?: string
}

export interface AffiliateTypeChange {
  _id: string
  oldType: string
  newType: string
  reason: string
  createdAt?: string
}

/** How much of a list an answer holds. */
export interface HistoryMeta {
  total?: number
  returned?: number
  truncated?: boolean
}

export interface AffiliateDetailRecord {
  affiliate?: AffiliateRecord
  conversions?: AffiliateConversion[]
  commissionEvents?: CommissionEvent[]
  typeChanges?: AffiliateTypeChange[]
  historyMeta?: Partial<Record<'conversions' | 'commissionEvents' | 'typeChanges', HistoryMeta>>
}

/** A commission payout that staff send to a Rally wallet by hand. */
export interface RallyPayout {
  _id: string
  /** The reader's own payout, which somebody else has to send. */
  isOwn?: boolean
  affiliateName?: string
  affiliateEmail?: string
  affiliateId?: { userId?: AccountName }
  usdAmountCents?: number
  suggestedRallyAmount?: number
  walletAddress?: string
  status?: string
  /** Its payee's account is paused or disabled. */
  isHeld?: boolean
  /** Approved for a run that has not begun: it must not be sent, but may have been. */
  isInRun?: boolean
  /** A refund has changed it: it must not be sent, but may have been. */
  isChangedByRefund?: boolean
  createdAt?: string
}

/** What staff record once they have sent a Rally payout. */
export interface RallyReceipt {
  actualRallySent: number
  transactionId: string
  notes: string
}

export interface SystemAlert {
  _id: string
  type?: string
  status?: string
  message?: string
  data?: AnyRecord
  createdAt?: string
  acknowledgedAt?: string
  resolvedAt?: string
  resolutionNotes?: string
}

/** A payment that earns nobody a commission. */
export interface UncreditedOrder {
  _id: string
  userId?: AccountName
  program: 'whitelabel' | 'studio'
  amountCents: number
  paidAt?: string
}

type PayoutRunWindow = Omit<PayoutRun, 'runDate'>

/** An open payout request as staff review it. */
export interface PayoutReviewRow {
  _id: string
  /** The reader's own request, which somebody else has to decide. */
  isOwn?: boolean
  member?: string
  amountCents?: number
  units?: number
  method?: string
  requestedAt?: string
  /** Missing when the request belongs to no run. */
  runDate?: string
  payDate?: string
  approvedAt?: string
  /** Staff have paused or disabled its member's account: it is not sent before that is over. */
  isHeld?: boolean
  submittedAt?: string
  inReport?: boolean
  /** The payment service took it and never said whether it was paid. */
  isUnconfirmed?: boolean
  taxFormUploadedAt?: string
  taxFormCheckedAt?: string
  reviewHold?: 'commission_refunded'
  /** The rest of the amount after a refund, which also puts the request on hold. */
  owedCents?: number
  /** The pay date that the member was promised first. It passed without an approval. */
  missedPayDate?: string
}

export const REVIEW_ACTIONS = ['carry', 'approve', 'undo', 'reject'] as const

/** How staff end a payout that the payment service left unconfirmed: it was paid, or its amount goes back. */
export const SETTLE_ACTIONS = ['confirm', 'release'] as const

export type ReviewAction = (typeof REVIEW_ACTIONS | typeof SETTLE_ACTIONS)[number]

/** The most characters of a reason or a note of the staff. */
export const LONGEST_REASON = 500

export interface ReferralOperations {
  runs: Record<PayoutProgram, PayoutRunWindow>
  requests: Record<PayoutProgram, PayoutReviewRow[]>
  uncredited: UncreditedOrder[]
  /** How many payments, and how many orders of Orvane members' customers, need review. */
  payments: number
  orders: number
  payoutsEnabled: boolean
  canReview: boolean
  canAssign: boolean
  previewEnabled: boolean
}

/** The commission that some of the recorded payments would add. */
export interface PreviewFigures {
  payments: number
  people: number
  referrersAddingCommission: number
  additionalCommissionCents: number
  alreadyRecorded: number
  excluded: number
  unresolved: number
}

export interface PaymentsPreview extends PreviewFigures {
  comparisons: (PreviewFigures & { date: string })[]
  coverage: { earliestPaymentAt?: string; latestPaymentAt?: string; paymentsWithoutDate: number }
}

/** The days of the payments preview begin at midnight in this zone. */
export const PREVIEW_TIME_ZONE = 'America/New_York'

export const MAX_COMPARISONS = 3
