import {
  AFFILIATE_TYPES,
  getAffiliateCommissionRate,
  percentOf,
  type ReferralAccount,
  type TaxFormOnFile,
} from '@protocol/partners/referrals'
import { USERS } from '../../accounts/users/users'
import { nextNumber } from '../../ground/nextNumber'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Books } from '../ledger/ledger'
import { runAfter, runFor } from '../ledger/payoutCalendar'
import { openPayoutOf, type StoredPayout } from '../ledger/payouts'

/** Somebody's place in the referral program. Every user has one. */
export interface Affiliate extends Omit<ReferralAccount, 'tax' | 'commissionPercent'> {
  participationLevel?: string
  customCommissionRate: number | null
  /** The staff member who set this rate. */
  rateSetBy?: string
  /** If false, new payments earn them nothing. */
  isActive: boolean
  /** `fileKey` names a guarded file, which has no open address. */
  tax?: TaxFormOnFile & { fileKey: string }
}

export type StoredAffiliate = Stored<Affiliate>

export const AFFILIATES = recordKind<Affiliate>('affiliate', ['userId', 'affiliateType'])

/**
 * All names that a referrer's link has ever had, because old links must keep working. Links without
 * an owner belonged to deleted accounts.
 */
const LINKS = recordKind<{ slug: string }>('referral-link', ['slug'])

const LONGEST_SLUG = 50

/** "José's Team" becomes "jose-s-team"; empty when nothing usable is left. */
export const toSlug = (name: string): string =>
  name
    .normalize('NFD')
    .replaceAll(/\p{M}/gu, '')
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, '-')
    .slice(0, LONGEST_SLUG)
    .replaceAll(/^-|-$/g, '')

type Ground = Pick<Books, 'records'>

/** The user whose link this is. */
export const referrerOf = ({ records }: Ground, slug: string): string | null =>
  records.of(LINKS).find({ slug })?.ownerId ?? null

/**
 * Reserves the link names of a deleted account. Old links remain in blogs and videos, and nobody
 * else may earn from their readers.
 */
export function keepLinksOf({ records }: Ground, userId: string): void {
  const links = records.of(LINKS)
  for (const { id } of links.list({ ownerId: userId })) links.update(id, { ownerId: null })
}

/** Gives a link name to the user. If it belongs or belonged to somebody else, a number is added. */
export function claimSlug(books: Ground, userId: string, wanted: string): string {
  for (let number = 1; ; number = nextNumber(number)) {
    const ending = number === 1 ? '' : `-${number}`
    const slug = wanted.slice(0, LONGEST_SLUG - ending.length) + ending
    const link = books.records.of(LINKS).find({ slug })
    if (!link) books.records.of(LINKS).create({ slug, ownerId: userId })
    if (!link || link.ownerId === userId) return slug
  }
}

function enroll(books: Books, userId: string): StoredAffiliate {
  const { name } = books.records.of(USERS).need(userId)
  return books.records.transaction(() =>
    books.records.of(AFFILIATES).create({
      ownerId: userId,
      userId,
      affiliateType: AFFILIATE_TYPES.ORGANIC_AFFILIATE,
      shareSlug: claimSlug(books, userId, toSlug(name) || 'friend'),
      customCommissionRate: null,
      isActive: true,
    }),
  )
}

/**
 * The first payout run that uses a new payout method. An open request keeps its confirmed
 * destination, unless a refund has changed it: then it is never paid.
 */
export const effectiveRunOf = ({ clock }: Books, { run, reviewHold }: StoredPayout): string =>
  (run && !reviewHold ? runAfter('referral', run) : runFor('referral', clock.now())).runDate

/** A user's affiliate record, made at first need. A payout method that waited for a request to end now applies. */
export function affiliateOf(books: Books, userId: string): StoredAffiliate {
  const affiliates = books.records.of(AFFILIATES)
  const affiliate = affiliates.find({ userId }) ?? enroll(books, userId)
  const { pendingPayout } = affiliate
  if (!pendingPayout) return affiliate
  const open = openPayoutOf(books, userId, 'referral')
  // The request may have moved to a later run since the change was saved.
  if (open)
    return { ...affiliate, pendingPayout: { ...pendingPayout, effectiveRun: effectiveRunOf(books, open) } }
  return affiliates.update(affiliate.id, { ...methodFields(pendingPayout), pendingPayout: undefined })
}

/** What a payout method changes in the record: the other method's destination is kept for a change back. */
export const methodFields = ({
  method,
  paypalEmail,
  wallet,
}: Pick<Affiliate, 'method' | 'paypalEmail' | 'wallet'>): Partial<Affiliate> =>
  method === 'paypal' ? { method, paypalEmail } : { method, referralWallet: wallet }

/** What somebody earns of each payment now, in percent. */
export const commissionPercentOf = (affiliate: Affiliate): number =>
  affiliate.isActive ? percentOf(getAffiliateCommissionRate(affiliate)) : 0

/** The record as its owner sees it. */
export function showAffiliate(affiliate: Affiliate): ReferralAccount {
  const { userId, affiliateType, shareSlug, orvaneRefId, tax } = affiliate
  const { method, paypalEmail, wallet, referralWallet, pendingPayout } = affiliate
  const form = tax && { type: tax.type, uploadedAt: tax.uploadedAt, checkedAt: tax.checkedAt }
  const payout = { method, paypalEmail, wallet, referralWallet, pendingPayout }
  const commissionPercent = commissionPercentOf(affiliate)
  return { userId, affiliateType, shareSlug, commissionPercent, orvaneRefId, ...payout, tax: form }
}
