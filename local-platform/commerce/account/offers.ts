import { type AnyRecord, recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { readCheckout } from '@/elements/records/selling/checkout'
import type { Caller } from '../../accounts/users/callers'
import { forbidden } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { managesSelling } from './paymentAccount'

/** What buyers pay at a checkout. The catalogue says what its own products cost. */
function offerOf({ name, data }: AnyRecord) {
  const { products, pricing, discountCodes } = readCheckout({ name, ...recordOf(data) })
  const { taxEnabled, taxRate, shippingEnabled, shippingOptions } = pricing
  return {
    lines: products.map((line) => line.productId ?? [line.name, line.price, line.currency]),
    tax: taxEnabled && taxRate,
    shipping: shippingEnabled && shippingOptions.map(({ price }) => price),
    codes: pricing.discountCodesEnabled ? discountCodes.filter(({ enabled }) => enabled) : [],
  }
}

/**
 * Lets nobody else change what buyers pay at a stored checkout, or give discounts. A new checkout, and its own maker's
 * changes of it, need no more than that.
 */
export function needOfferToStore(
  { records }: Pick<Platform, 'records'>,
  caller: Caller,
  content: AnyRecord,
  stored: Stored<AnyRecord> | null,
): void {
  if (managesSelling(caller) || (stored ?? content).type !== 'checkout') return
  // A line without a name of its own has the checkout's, which may change.
  const offer = offerOf({ ...stored, ...content, ...(stored && { name: stored.name }) })
  const isOwn = !stored || stored.createdBy === caller.user.id
  if (isOwn && offer.codes.length === 0) return
  const known = stored ? [stored] : records.of(ELEMENTS).list({ ownerId: caller.accountId, type: 'checkout' })
  if (known.some((one) => JSON.stringify(offerOf(one)) === JSON.stringify(offer))) return
  throw forbidden(text('Only those who manage sales can change prices and discounts.'))
}
