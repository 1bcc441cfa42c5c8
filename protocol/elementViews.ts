import { toSnakeCase } from './recordKeys'
import type { StageElement } from './room/records'

type Fields = Record<string, unknown>

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What a checkout gives for the money. Buyers get it with their paid order. */
const FOR_BUYERS = [
  'products.download_url',
  'confirmation.download_url',
  'confirmation.redirect_url',
  'automation_config.actions',
  'automation_config.onboarding_message',
]

/**
 * By element type, the fields that only people who run the room see. A dot leads into a block, or
 * into each entry of a list.
 */
const HIDDEN = new Map<string, readonly string[]>([
  ['checkout', ['discount_codes', ...FOR_BUYERS]],
  [
    'lead_capture',
    [
      'webhook_url',
      'submit_behavior.webhook_url',
      'form_config.webhook_url',
      // Somebody who has sent the form gets both with the answer.
      'download_url',
      'form_config.download_url',
      'submit_behavior.redirect_url',
    ],
  ],
  // The room tells the winner's code with the result.
  ['spin_wheel', ['segments.code', 'rewards.code', 'entries.code']],
  ['auction', ['reserve_price']],
  ['presentation', ['notes', 'speaker_notes', 'slides.notes', 'slides.speaker_notes']],
  ['poll', ['votes']],
  [
    'contract',
    [
      'host_email',
      'participant_email',
      'integration',
      'sent_to_device',
      'signatures.ip_address',
      'signatures.user_email',
      'signatures.is_address_proved',
    ],
  ],
])

/**
 * Types with hidden addresses, prizes, prices, destinations of answers, or presenters' notes. Only
 * the host's team sees these. A guest who was made co-host sees what all other guests see.
 */
const FOR_TEAM = ['contract', 'spin_wheel', 'auction', 'lead_capture', 'presentation']

/**
 * Whether only the host's team sees an element's hidden fields, and not everybody who runs the
 * room.
 */
export const isForTeam = ({ type }: Pick<StageElement, 'type'>) => FOR_TEAM.includes(type.toLowerCase())

/** Hidden for every type: who has clicked, and what a host asked the AI for, which may name a price or a code. */
const ALWAYS_HIDDEN = ['_clicked_by', 'wendro_prompt']

/** Blocks in which an element holds its settings once more: a pack's lie in `config` inside `data`. */
const SETTINGS_BLOCKS = ['data', 'settings', 'config']

/** Hidden while a silent auction runs. Only its host may know how it goes. */
const HIDDEN_IN_SILENCE = ['current_price', 'highest_bid', 'total_bids', 'unique_bidders', 'reserve_met'].map(
  (field) => `_auction_session.${field}`,
)

function isSilentAuction({ auction_type, auctionType = auction_type, _auctionSession: session }: Fields) {
  const isOver = isFields(session) && (session.status === 'ended' || session.status === 'completed')
  return auctionType === 'silent' && !isOver
}

/**
 * The counts of a poll whose results only hosts may see. They change with each vote, so they would
 * show who voted for what.
 */
const HIDDEN_RESULTS = ['options.votes', 'total_votes']

function hasHiddenResults({ results_settings: settings }: Fields) {
  return isFields(settings) && !settings.show_immediately && !settings.show_after_voting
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

function withoutInAnyBlock(fields: Fields, hidden: readonly string[]): Fields {
  const shown = without(fields, hidden) as Fields
  for (const name of SETTINGS_BLOCKS) {
    const block = shown[name]
    if (isFields(block)) shown[name] = withoutInAnyBlock(block, hidden)
  }
  return shown
}

/** Leaves out what only people who run the room may see. */
export function publicFields({ type, data }: Pick<StageElement, 'type' | 'data'>, fields: Fields): Fields {
  return withoutInAnyBlock(fields, [
    ...ALWAYS_HIDDEN,
    ...(HIDDEN.get(type.toLowerCase()) ?? []),
    ...(isSilentAuction(data) ? HIDDEN_IN_SILENCE : []),
    ...(type.toLowerCase() === 'poll' && hasHiddenResults(data) ? HIDDEN_RESULTS : []),
  ])
}

/**
 * Finds the stored entry of one that was sent back: the entry with the same id, or the one at the
 * same position.
 */
function entryBehind(sent: unknown, index: number, entries: readonly unknown[]): unknown {
  const idOf = (entry: unknown) => (isFields(entry) ? entry.id : undefined)
  const inPlace = entries[index]
  return (
    entries.find((entry) => idOf(entry) !== undefined && idOf(entry) === idOf(sent)) ??
    (idOf(inPlace) === undefined ? inPlace : undefined)
  )
}

function restored(sent: unknown, source: unknown, hidden: readonly string[]): unknown {
  if (Array.isArray(sent)) {
    const entries: unknown[] = Array.isArray(source) ? source : []
    return sent.map((entry: unknown, index) => restored(entry, entryBehind(entry, index, entries), hidden))
  }
  if (!isFields(sent) || !isFields(source)) return sent
  const isHidden = ([key]: [string, unknown]) => hidden.includes(toSnakeCase(key))
  const shown = Object.entries(sent).filter((field) => !isHidden(field))
  const whole = shown.map(([key, value]) => {
    const block = `${toSnakeCase(key)}.`
    const inside = hidden.filter((path) => path.startsWith(block)).map((path) => path.slice(block.length))
    if (inside.length > 0) return [key, restored(value, source[key], inside)]
    return [key, SETTINGS_BLOCKS.includes(key) ? restored(value, source[key], hidden) : value]
  })
  return Object.fromEntries([...whole, ...Object.entries(source).filter(isHidden)])
}

/**
 * Restores hidden fields. Somebody who never got them sends the element back without them, so they
 * are taken from the source.
 */
export const withHidden = <Sent extends Fields>(
  { type }: Pick<StageElement, 'type'>,
  sent: Sent,
  source: Fields,
): Sent => restored(sent, source, HIDDEN.get(type.toLowerCase()) ?? []) as Sent

/** The kind of the one element that carries all overlays of a room. */
export const STREAM_OVERLAYS_ELEMENT_TYPE = 'stream_overlays'

/** Hosts prepare overlays unseen, and keep those that they have shown to somebody else. */
function withoutHiddenOverlays(element: StageElement): StageElement {
  const { overlays } = element.data
  if (element.type !== STREAM_OVERLAYS_ELEMENT_TYPE || !Array.isArray(overlays)) return element
  const shown = overlays.filter((overlay) => isFields(overlay) && overlay.isVisible === true)
  return { ...element, data: { ...element.data, overlays: shown } }
}

/** An element as people see it who don't run the room. */
export const publicElement = (element: StageElement) =>
  withoutHiddenOverlays(publicFields(element, element) as StageElement)

/** Who has signed a contract, and how. */
const OF_SIGNERS = ['signature_data', 'user_name', 'user_id', 'seen_signature'].map(
  (field) => `signatures.${field}`,
)

/** Who is asked to sign. */
const OF_RECEIVER = ['sent_to_name', 'sent_to_participant_id', 'sent_to_user_id']

/** Empties these fields. Pages add changes to what they have, and would keep the receiver before. */
const withoutReceiver = (fields: Fields): Fields =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => {
      if (OF_RECEIVER.includes(toSnakeCase(name))) return [name, null]
      return [name, SETTINGS_BLOCKS.includes(name) && isFields(value) ? withoutReceiver(value) : value]
    }),
  )

/** A contract's fields without its signers. The people in an audience don't know each other. */
export const withoutSigners = (fields: Fields): Fields =>
  withoutInAnyBlock(withoutReceiver(fields), OF_SIGNERS)

/** An element as a whole audience sees it. */
export const elementForAudience = (element: StageElement) =>
  (element.type.toLowerCase() === 'contract'
    ? withoutSigners(publicFields(element, element))
    : publicElement(element)) as StageElement
