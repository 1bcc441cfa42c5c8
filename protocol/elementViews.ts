import { toSnakeCase } from './recordKeys'
import type { StageElement } from './room/records'

type Fields = Record<string, unknown>

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** By element type, what only those see who run the room. A dot leads into a block, or into each entry of a list. */
const HIDDEN = new Map<string, readonly string[]>([
  ['checkout', ['discount_codes', 'products.download_url', 'confirmation.download_url']],
  [
    'lead_capture',
    ['webhook_url', 'submit_behavior.webhook_url', 'config.webhook_url', 'form_config.webhook_url'],
  ],
  ['auction', ['reserve_price']],
  ['presentation', ['notes', 'speaker_notes', 'slides.notes', 'slides.speaker_notes']],
  ['poll', ['votes']],
])

/** Hidden for every type: what a host asked for may name a reserve price or a code. */
const REQUEST_TO_AI = 'wendro_prompt'

/** While a silent auction runs, nobody else may learn where it stands. */
const HIDDEN_IN_SILENCE = ['current_price', 'highest_bid', 'total_bids', 'unique_bidders', 'reserve_met'].map(
  (field) => `_auction_session.${field}`,
)

function isSilentAuction({ auction_type, auctionType = auction_type, _auctionSession: session }: Fields) {
  const isOver = isFields(session) && (session.status === 'ended' || session.status === 'completed')
  return auctionType === 'silent' && !isOver
}

function without(value: unknown, hidden: readonly string[]): unknown {
  if (Array.isArray(value)) return value.map((entry: unknown) => without(entry, hidden))
  if (!isFields(value)) return value
  const shown = Object.entries(value).filter(([key]) => !hidden.includes(toSnakeCase(key)))
  return Object.fromEntries(
    shown.map(([key, own]) => {
      const block = `${toSnakeCase(key)}.`
      const inside = hidden.filter((path) => path.startsWith(block)).map((path) => path.slice(block.length))
      return [key, inside.length > 0 ? without(own, inside) : own]
    }),
  )
}

/** Some of an element's fields as those see them who do not run the room. */
export function publicFields({ type, data }: StageElement, fields: Fields): Fields {
  const hidden = HIDDEN.get(type.toLowerCase()) ?? []
  if (hidden.length === 0 && !(REQUEST_TO_AI in fields)) return fields
  return without(fields, [
    REQUEST_TO_AI,
    ...hidden,
    ...(isSilentAuction(data) ? HIDDEN_IN_SILENCE : []),
  ]) as Fields
}

/** An element as those see it who do not run the room. Its settings may stand in more than one place. */
export function publicElement(element: StageElement): StageElement {
  const blocks = ['data', 'settings', 'config'].filter((name) => isFields(element[name]))
  return {
    ...element,
    ...Object.fromEntries(blocks.map((name) => [name, publicFields(element, element[name] as Fields)])),
  }
}
