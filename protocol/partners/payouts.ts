/** What is paid out: a referrer's commission, or the digital rewards earned by using Studio. */
export type PayoutProgram = 'referral' | 'studio'

export type PayoutMethod = 'paypal' | 'rally'

export type PayoutStatus =
  | 'pending'
  | 'processing'
  | 'reconciliation_required'
  | 'completed'
  | 'failed'
  | 'rejected'

/** One payout run. Its days are UTC, written "2027-01-30". */
export interface PayoutRun {
  /** The day of the run before it is moved off a weekend. It identifies the run. */
  runDate: string
  windowStart: string
  /** The last day to request for this run. */
  windowEnd: string
  reviewStart: string
  reviewEnd: string
  payDate: string
}

/** A payout request as its owner sees it. `initiatedAt` and `amount` are the names of older rows. */
export interface PayoutRequest {
  _id: string
  status?: string
  requestedAt?: string
  initiatedAt?: string
  amountCents?: number
  feeCents?: number | null
  payoutMethod?: string
  tokensRequested?: number
  amount?: number
  method?: string
  run?: PayoutRun
  approvedAt?: string | null
  /** A refund has reduced the commission in this request. The amount will be returned, not paid. */
  reviewHold?: 'commission_refunded'
  /** The latest pay date that passed without a payment. */
  missedPayDate?: string
  /** Where the money goes. Later changes of the payout settings don't count. */
  destination?: string
  processedAt?: string
  completedAt?: string
  rejectionReason?: string
}

/** What somebody saw when they confirmed a request. The server refuses terms that are out of date. */
export type PayoutRequestTerms = { destination: string; runDate: string; method: PayoutMethod } & (
  | { kind: 'referral'; amountCents: number; feeCents: number | null; taxUploadedAt?: string }
  | { kind: 'studio'; units: number; rate: number }
)

export type TaxFormType = 'w9' | 'w8ben' | 'w8bene'

/** A payout can be requested from this value on. */
export const MINIMUM_PAYOUT_CENTS = 10_000

/** A tax form must be smaller than this. */
export const TAX_FORM_LIMIT_BYTES = 10_000_000

/** The form of a Rally wallet address, as the `pattern` of a field takes it. */
export const WALLET_PATTERN = '0x[0-9a-fA-F]{40}'

/** Whether rewards can be sent to this address. What goes to the address of all zeros is lost. */
export const isRallyWallet = (address: string | null | undefined): address is string =>
  new RegExp(`^${WALLET_PATTERN}$`).test(address ?? '') && !/^0x0+$/.test(address ?? '')

/** What PayPal takes of a payout. */
export const paypalFeeCents = (cents: number, form: TaxFormType): number =>
  form === 'w9' ? 25 : Math.min(2_000, Math.round(cents / 50))

/**
 * The value of digital rewards at a rate in dollars. The inner rounding keeps an exact half from
 * being rounded down.
 */
export const rewardsValueCents = (units: number, rate: number): number =>
  Math.round(Number((units * rate * 100).toFixed(6)))
