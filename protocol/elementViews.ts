import type { StageElement } from './room/records'

type Fields = Record<string, unknown>

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const without = (fields: Fields, hidden: readonly string[]) =>
  Object.fromEntries(Object.entries(fields).filter(([key]) => !hidden.includes(key)))

const each = (value: unknown, change: (entry: Fields) => Fields) =>
  Array.isArray(value) ? value.map((entry: unknown) => (isFields(entry) ? change(entry) : entry)) : value

const SILENT_PRICES = ['current_price', 'highest_bid', 'total_bids', 'unique_bidders']

/** While a silent auction runs, nobody but its hosts may learn where it stands. */
function hideSilentAuction(data: Fields): Fields {
  const session = data._auctionSession
  if (data.auction_type !== 'silent' || !isFields(session)) return data
  const isOver = session.status === 'ended' || session.status === 'completed'
  return isOver ? data : { ...data, _auctionSession: without(session, SILENT_PRICES) }
}

/** By element type: what everybody else sees of the data of those who run the room. */
const PUBLIC_DATA: Record<string, (data: Fields) => Fields> = {
  checkout: (data) => ({
    ...without(data, ['discountCodes', 'discount_codes']),
    ...(data.products === undefined
      ? {}
      : { products: each(data.products, (product) => without(product, ['download_url', 'downloadUrl'])) }),
    ...(isFields(data.confirmation)
      ? { confirmation: without(data.confirmation, ['downloadUrl', 'download_url']) }
      : {}),
  }),
  lead_capture: (data) => without(data, ['webhookUrl', 'webhook_url']),
  auction: (data) => hideSilentAuction(without(data, ['reserve_price', 'reservePrice'])),
  presentation: (data) => ({
    ...without(data, ['notes', 'speakerNotes', 'speaker_notes']),
    ...(data.slides === undefined
      ? {}
      : { slides: each(data.slides, (slide) => without(slide, ['notes', 'speakerNotes', 'speaker_notes'])) }),
  }),
  poll: (data) => without(data, ['votes']),
}

/** An element as those see it who do not run the room. */
export function publicElement(element: StageElement): StageElement {
  const narrow = PUBLIC_DATA[element.type]
  return narrow ? { ...element, data: narrow(element.data ?? {}) } : element
}
