/*
 * Joins what the composer needs to present each kind into one list when the module loads. The rows
 * bring keys, colors, input modes and examples, the shared catalog brings labels and descriptions,
 * and the intent comes from the categories in `wendroTypes`. Lookups then search the finished
 * list, after the given name has been resolved to a kind. The join is done once, so a later change
 * in one of its sources does not reach the entries.
 */
import type { ElementKind } from '@/lib/elements/elementKinds'
import { findWendroCatalogEntry, type WendroIntent } from '@/lib/elements/wendroCatalog'
import { text } from '@/lib/language/text'
import type { AssetKind } from '../../editors/media-library/assets'
import { getWendroIntentForType, resolveWendroType } from './wendroTypes'

/**
 * The handwritten part of an entry. The rows form a plain array, so the type checker does not
 * report a kind that has no row; a lookup of such a kind simply finds nothing.
 */
interface TypeRow {
  /**
   * A short name that can differ from the type, such as "slides" for `presentation` or "ticker"
   * for `crypto_ticker`. It must be unique and must not equal another row's type, because a lookup
   * accepts either and stops at the first match.
   */
  key: string
  /**
   * Links the row to the other sources: the shared catalog and the categories are both searched by
   * it.
   */
  type: ElementKind
  /**
   * Doubles as the full label when the shared catalog has none for the type.
   */
  shortLabel: string
  /**
   * Not necessarily a pictograph: the sound effect row has the plain letters "SFX", so a layout
   * has to leave room for text.
   */
  emoji: string
  /**
   * Not unique, so it cannot identify a kind: audio and the ticker share one color, and so do
   * sound effects and the prompter.
   */
  color: string
  /** What the request box takes. */
  inputMode: 'prompt' | 'url' | 'url_or_file' | 'file_or_prompt'
  /** Which of the account's files can be picked. */
  assetFilter?: AssetKind
  /**
   * Phrases pass through `text`, while bare addresses are plain strings.
   */
  placeholder: string
  /**
   * May mix phrases and addresses, as the image row does, so a consumer cannot assume that each
   * one is a link or that each one is a prompt.
   */
  examples: readonly string[]
}

/** How the composer presents one kind. */
export interface WendroTypeEntry extends TypeRow {
  /**
   * The shared catalog's label, which can differ from `shortLabel`.
   */
  label: string
  /**
   * An empty string, never undefined, when the shared catalog has no description.
   */
  description: string
  /**
   * Null would mean that the type is in no category. Each type in the present rows is in one, so a
   * null here points to a new row whose kind was not added to `WENDRO_CATEGORIES`.
   */
  intent: WendroIntent | null
  /**
   * Follows from `assetFilter` alone and not from `inputMode`. In the present rows the two agree;
   * a new row that takes files needs both, or the entry will contradict itself.
   */
  acceptsAsset: boolean
}

/**
 * The order here is the order of the catalog. Several rows can share an asset filter: contracts
 * and slides both pick documents, audio and sound effects both pick audio. The filter therefore
 * narrows the files but does not tell the kind.
 */
const ROWS: readonly TypeRow[] = [
  {
    key: 'qr',
    type: 'qr_code',
    shortLabel: text('QR'),
    emoji: '▦',
    color: '#00c853',
    inputMode: 'url',
    placeholder: 'https://example.com/live-offer/checkout',
    examples: [
      text('QR for example.com/offer'),
      text('Scan to join example.com/waitlist'),
      text('QR for example.com/vip/checkout'),
    ],
  },
  {
    key: 'browser',
    type: 'web_overlay',
    shortLabel: text('Browser'),
    emoji: '🌐',
    color: '#3b82f6',
    inputMode: 'url',
    placeholder: 'https://example.com/pricing',
    examples: ['example.com', 'example.com/book', 'example.com/shop'],
  },
  {
    key: 'image',
    type: 'image',
    shortLabel: text('Image'),
    emoji: '🖼️',
    color: '#f472b6',
    inputMode: 'url_or_file',
    assetFilter: 'image',
    placeholder: text('Paste image URL or pick account file'),
    examples: [
      'https://example.com/card.png',
      text('Pick the event graphic'),
      text('Upload a one-page PDF handout'),
    ],
  },
  {
    key: 'cta',
    type: 'cta',
    shortLabel: text('CTA'),
    emoji: '📣',
    color: '#ec4899',
    inputMode: 'prompt',
    placeholder: text('20% off coupon banner, urgent red'),
    examples: [
      text('20% off coupon banner, urgent red'),
      text('Book a strategy call CTA'),
      text('Replay offer with one button'),
    ],
  },
  {
    key: 'poll',
    type: 'poll',
    shortLabel: text('Poll'),
    emoji: '❓',
    color: '#f59e0b',
    inputMode: 'prompt',
    placeholder: text('Poll: what should we build next?'),
    examples: [
      text('Poll: Python vs Rust vs Go'),
      text('Ask if they want the replay'),
      text('Rate this demo from 1 to 5'),
    ],
  },
  {
    key: 'spin_wheel',
    type: 'spin_wheel',
    shortLabel: text('Wheel'),
    emoji: '🎁',
    color: '#fbbf24',
    inputMode: 'prompt',
    placeholder: text('Giveaway wheel for Ava, Ben, Chloe, Diego'),
    examples: [
      text('Giveaway wheel for Ava, Ben, Chloe, Diego'),
      text('Discount wheel with 10%, 20%, free shipping'),
      text('Pick a random Q&A question'),
    ],
  },
  {
    key: 'contract',
    type: 'contract',
    shortLabel: text('Contract'),
    emoji: '📄',
    color: '#6366f1',
    inputMode: 'file_or_prompt',
    assetFilter: 'document',
    placeholder: text('Pick a PDF or describe the agreement'),
    examples: [
      text('Upload the NDA PDF'),
      text('Simple speaker release for today'),
      text('Consulting agreement for one guest'),
    ],
  },
  {
    key: 'timer',
    type: 'timer',
    shortLabel: text('Timer'),
    emoji: '⏱️',
    color: '#06b6d4',
    inputMode: 'prompt',
    placeholder: text('5 minute countdown for Q&A'),
    examples: [
      text('5 minute countdown'),
      text('30 second break timer'),
      text('10 minutes until doors close'),
    ],
  },
  {
    key: 'video',
    type: 'video',
    shortLabel: text('Video'),
    emoji: '🎬',
    color: '#ef4444',
    inputMode: 'url_or_file',
    assetFilter: 'video',
    placeholder: text('Paste video URL or pick account file'),
    examples: [
      'https://example.com/intro.mp4',
      text('Pick the product demo clip'),
      text('Use account video file'),
    ],
  },
  {
    key: 'audio',
    type: 'audio',
    shortLabel: text('Audio'),
    emoji: '🎵',
    color: '#22c55e',
    inputMode: 'url_or_file',
    assetFilter: 'audio',
    placeholder: text('Paste audio URL or pick account file'),
    examples: ['https://example.com/theme.mp3', text('Pick intro music'), text('Loop background ambience')],
  },
  {
    key: 'sound_effect',
    type: 'sound_effect',
    shortLabel: text('SFX'),
    emoji: 'SFX',
    color: '#14b8a6',
    inputMode: 'url_or_file',
    assetFilter: 'audio',
    placeholder: text('Paste a short sting URL or pick account audio'),
    examples: [
      text('Cash register sting'),
      text('Upload the applause cue'),
      text('Play a short notification chime'),
    ],
  },
  {
    key: 'slides',
    type: 'presentation',
    shortLabel: text('Slides'),
    emoji: '📊',
    color: '#f97316',
    inputMode: 'url_or_file',
    assetFilter: 'document',
    placeholder: text('Paste PDF URL or pick account file'),
    examples: [
      'https://example.com/deck.pdf',
      text('Pick the Q2 roadmap deck'),
      text('Upload the pitch deck PDF'),
    ],
  },
  {
    key: 'talking_point',
    type: 'talking_point',
    shortLabel: text('Point'),
    emoji: '💬',
    color: '#a855f7',
    inputMode: 'prompt',
    placeholder: text('Talking point: next guest is Maya'),
    examples: [
      text('Talking point: next guest is Maya'),
      text('Mention the bonus worksheet'),
      text('Reminder: answer questions after demo'),
    ],
  },
  {
    key: 'lead_capture',
    type: 'lead_capture',
    shortLabel: text('Lead'),
    emoji: '✉️',
    color: '#38bdf8',
    inputMode: 'prompt',
    placeholder: text('Lead form for free ebook'),
    examples: [text('Lead form for free ebook'), text('Replay signup form'), text('Book a call form')],
  },
  {
    key: 'product_showcase',
    type: 'product_showcase',
    shortLabel: text('Product'),
    emoji: '🛍️',
    color: '#10b981',
    inputMode: 'prompt',
    placeholder: text('Product spotlight for espresso drop, $24'),
    examples: [
      text('Product spotlight for espresso drop, $24'),
      text('Show the VIP workshop offer'),
      text('Feature the membership bundle'),
    ],
  },
  {
    key: 'checkout',
    type: 'checkout',
    shortLabel: text('Checkout'),
    emoji: '💳',
    color: '#8b5cf6',
    inputMode: 'prompt',
    placeholder: text('Checkout for VIP workshop, $299'),
    examples: [
      text('Checkout for VIP workshop, $299'),
      text('Sell replay pass for $49'),
      text('Invoice checkout for coaching package'),
    ],
  },
  {
    key: 'auction',
    type: 'auction',
    shortLabel: text('Auction'),
    emoji: '🔨',
    color: '#d946ef',
    inputMode: 'prompt',
    placeholder: text('Auction signed poster, starts at $100'),
    examples: [
      text('Auction signed poster, starts at $100'),
      text('15 minute silent auction for coaching'),
      text('Auction VIP ticket bundle'),
    ],
  },
  {
    key: 'prompter',
    type: 'prompter',
    shortLabel: text('Script'),
    emoji: '📝',
    color: '#14b8a6',
    inputMode: 'prompt',
    placeholder: text('Paste the host script or intro lines'),
    examples: [
      text('Paste the opening script'),
      text('Intro our sponsor then welcome Maya'),
      text('Closing pitch script'),
    ],
  },
  {
    key: 'leaderboard',
    type: 'leaderboard',
    shortLabel: text('Board'),
    emoji: '🏆',
    color: '#eab308',
    inputMode: 'prompt',
    placeholder: text('Leaderboard for top chatters'),
    examples: [
      text('Leaderboard for top chatters'),
      text('Top 5 bidders board'),
      text('Community points leaderboard'),
    ],
  },
  {
    key: 'ticker',
    type: 'crypto_ticker',
    shortLabel: text('Ticker'),
    emoji: '📈',
    color: '#22c55e',
    inputMode: 'prompt',
    placeholder: text('BTC, ETH, SOL ticker at bottom'),
    examples: [
      text('BTC, ETH, SOL ticker'),
      text('Bitcoin and Ethereum scrolling ticker'),
      text('SOL ADA MATIC prices'),
    ],
  },
]

export const WENDRO_TYPE_CATALOG: readonly WendroTypeEntry[] = ROWS.map((row) => {
  // The empty object lets a type without a shared entry through, with its short label and no
  // description. The defaults replace only undefined values, so an empty label in the shared
  // catalog would stay empty.
  const { label = row.shortLabel, description = '' } = findWendroCatalogEntry(row.type) ?? {}
  // Reads the categories while this module loads, so `wendroTypes` must be ready by then and must
  // not import this module in turn.
  const intent = getWendroIntentForType(row.type)
  // The row is spread first and the joined fields follow, so a row cannot override them.
  return { ...row, label, description, intent, acceptsAsset: !!row.assetFilter }
})

/** The entry of a kind, of one of its aliases or of an entry's key. */
export function getWendroTypeEntry(typeOrKey: unknown): WendroTypeEntry | undefined {
  // An unknown name resolves to an empty string, which no row has as its type, so it cannot match
  // by accident.
  const kind = resolveWendroType(typeOrKey)
  // "Slides" resolves to `presentation` and is found by type, whatever its capitals. The key is
  // compared with the raw value, so it has to match exactly; that test keeps a row reachable by
  // its key even if no alias is listed for it.
  return WENDRO_TYPE_CATALOG.find(({ type, key }) => type === kind || key === typeOrKey)
}
