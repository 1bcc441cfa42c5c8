import { readAuction } from '@/elements/records/auction/auction'
import { liveOf } from '../../live/live'
import type { Family, Platform, Seed } from '../../platform'
import { drawPicture } from '../../services/integrations/drawPicture'
import { entityKind } from '../../workspace/entities/entityRules'
import { bookPaymentsOf } from '../payments/payments'
import { BILLS, dollarsOf, RUNS } from './auctionRecords'
import { endOnTime, tellOfStanding } from './auctionsInRooms'

/** Tells the winner and the room's hosts that a bill is paid. */
function announcePayment(platform: Platform, billId: string) {
  const { roomId, winnerId, winnerName, itemName, amountMinor } = platform.records.of(BILLS).need(billId)
  tellOfStanding(platform, roomId, winnerId)
  const notice = { type: 'purchase', customer: winnerName, product: itemName, total: dollarsOf(amountMinor) }
  liveOf(platform).rooms.byId(roomId)?.tell('checkout:host-notice', notice, { to: 'managers' })
}

const SAMPLES = [
  {
    name: 'Signed print',
    item: { name: 'Harbour at Dawn', description: 'Signed print, number 3 of 25.', shippingRequired: true },
    reserve_price: 150,
    buy_now_price: 400,
  },
  {
    name: 'Charity dinner',
    auction_type: 'silent',
    item: { name: 'Dinner with the founders', description: 'An evening for two. All proceeds are donated.' },
    buy_now_price: 1_000,
  },
]

async function seedAuctions({ records, files }: Platform, { hostId: ownerId, isForChecks }: Seed) {
  if (!isForChecks) return
  for (const { item, ...sample } of SAMPLES) {
    const images = [files.urlOf(await files.save('item.svg', drawPicture(item.name, 600, 600), ownerId))]
    const data = readAuction({ ...sample, item: { ...item, images } })
    records.of(entityKind('element')).create({ ownerId, type: 'auction', name: sample.name, data })
  }
}

/** What auctions need outside a room's requests: their payments, and their ends after a restart. */
export const auctionsFamily: Family = {
  routes(_api, platform) {
    const { records, clock, events } = platform
    bookPaymentsOf(platform, 'auction', {
      book({ subjectId }, outcome) {
        if (outcome === 'paid')
          records.of(BILLS).update(subjectId, { status: 'completed', paidAt: clock.isoNow() })
      },
    })
    events.on('payment.settled', ({ data }) => {
      if (data.purpose === 'auction' && data.outcome === 'paid')
        announcePayment(platform, String(data.subjectId))
    })
    for (const run of records.of(RUNS).list({ status: 'active' })) endOnTime(platform, run)
  },
  seed: seedAuctions,
}
