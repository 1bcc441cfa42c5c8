import { type AnyRecord, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readAuction } from '@/elements/records/auction/auction'
import { isAuctionOver } from '@/elements/records/auction/bidding'
import { readCheckout } from '@/elements/records/selling/checkout'
import { text } from '@/lib/language/text'
import { type Caller, isOwnRecord } from '../../accounts/users/callers'
import { isOfWorkspace } from '../../contracts/element/storedContracts'
import type { Stored } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { AUCTION_RUNS } from '../auctions/auctionRecords'
import { sellsInRoom } from './payees'
import { forSellers, managesSelling } from './paymentAccount'

/** The prices and discounts of an element. */
interface Offer {
  prices: readonly unknown[]
  discounts: readonly unknown[]
}

/**
 * By element type. For products of the catalog only their id counts, because the catalog has
 * the prices.
 */
const OFFERS = new Map<unknown, (element: AnyRecord) => Offer>([
  [
    'checkout',
    ({ data }) => {
      // A line without its own name shows the checkout's. Anybody may change that, so it doesn't
      // count as a new price.
      const { products, pricing, discountCodes } = readCheckout({ ...recordOf(data), name: '' })
      const { taxEnabled, taxRate, shippingEnabled, shippingOptions } = pricing
      return {
        prices: [
          products.map((line) => line.productId ?? [line.name, line.price, line.currency]),
          taxEnabled && taxRate,
          shippingEnabled && shippingOptions.map(({ price }) => price),
        ],
        discounts: pricing.discountCodesEnabled ? discountCodes.filter(({ enabled }) => enabled) : [],
      }
    },
  ],
  [
    'auction',
    ({ data }) => {
      const { starting_price, reserve_price, buy_now_price, bid_increment, increment_type } =
        readAuction(data)
      return {
        prices: [starting_price, reserve_price, buy_now_price, bid_increment, increment_type],
        discounts: [],
      }
    },
  ],
])

const isSame = (one: Offer, other: Offer) => JSON.stringify(one) === JSON.stringify(other)

const MAY_NOT_PRICE = text('Only those who manage sales can change prices and discounts.')

/**
 * Refuses changes of prices and discounts in stored checkouts and auctions, unless the caller
 * manages sales.
 * Others may still set the prices of a new element or one that they created, but add no new
 * discounts.
 */
export function needOfferToStore(
  { records }: Pick<Platform, 'records'>,
  caller: Caller,
  content: AnyRecord,
  stored: Stored<AnyRecord> | null,
): void {
  const { type } = stored ?? content
  const offerOf = OFFERS.get(type)
  if (!offerOf || managesSelling(caller)) return
  const offer = offerOf({ ...stored, ...content })
  const isOwn = !stored || isOwnRecord(caller, stored)
  if (isOwn && offer.discounts.length === 0) return
  const known = stored ? [stored] : records.of(ELEMENTS).list({ ownerId: caller.accountId, type: 'checkout' })
  if (!known.some((one) => isSame(offerOf(one), offer))) throw forSellers(MAY_NOT_PRICE)
}

/**
 * The same for auctions on a stage, because an auction's run takes its terms from there. It also
 * covers a lot that was removed from the stage or the library while its run goes on.
 * Checkouts are left out: they use the stored prices.
 */
export function needPricesToShow(caller: RoomCaller, element: StageElement): void {
  const offerOf = OFFERS.get(element.type)
  if (!offerOf || element.type !== 'auction' || sellsInRoom(caller)) return
  const { live, room, state } = caller
  const { records } = live.platform
  const last = records.of(AUCTION_RUNS).find({ roomId: room.id, elementId: element.id }, { descending: true })
  const isOfToday = last && (!isAuctionOver(last) || last.roomSessionId === state.sessionId)
  const known =
    records.of(ELEMENTS).find({ id: element.id, ownerId: room.ownerId, type: element.type }) ??
    (isOfToday && { data: last.terms })
  // A guest's own lot would be sold in the host's name.
  const isPrepared = known ? isSame(offerOf(known), offerOf(element)) : isOfWorkspace(caller)
  if (!isPrepared) throw new Denied('not_allowed', MAY_NOT_PRICE)
}
