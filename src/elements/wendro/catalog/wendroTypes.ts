/*
 * Sorts the element kinds into four intents and translates the names that callers use into kinds.
 * The categories are the source: the list of kinds is flattened from them, the alias map is built
 * from that list, and resolving accepts nothing else. A kind left out of every category can
 * therefore not be resolved, even if it has aliases. The constants are computed in this order at
 * load, so their declarations cannot be swapped freely.
 */
import { trimmedTextOf } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import type { WendroIntent } from '@/lib/elements/wendroCatalog'
import { text } from '@/lib/language/text'

export interface WendroCategory {
  label: string
  emoji: string
  color: string
  description: string
  /**
   * A kind should stand in one category only. In two, it would appear twice in `WENDRO_TYPES`, and
   * its intent would be the first of them.
   */
  types: readonly ElementKind[]
  /** How a request of this category begins. */
  scaffold: string
}

/**
 * Sets the order in which categories are searched and flattened. `satisfies` checks that each
 * member is an intent, not that every intent is listed.
 */
export const WENDRO_INTENTS = ['announce', 'ask', 'show', 'sell'] as const satisfies readonly WendroIntent[]

/** The four things a host may want to do, each with the kinds that do it. */
export const WENDRO_CATEGORIES: Readonly<Record<WendroIntent, WendroCategory>> = {
  announce: {
    label: text('Announce'),
    emoji: '📢',
    color: '#ec4899',
    description: text('Banners, QR codes, browser, timers, tickers'),
    types: ['cta', 'talking_point', 'qr_code', 'web_overlay', 'timer', 'crypto_ticker'],
    scaffold: `${text('Announce:')} `,
  },
  ask: {
    label: text('Ask'),
    emoji: '❓',
    color: '#f59e0b',
    description: text('Polls, lead capture, spin wheels, leaderboards'),
    types: ['poll', 'lead_capture', 'spin_wheel', 'leaderboard'],
    scaffold: `${text('Ask the audience:')} `,
  },
  show: {
    label: text('Show'),
    emoji: '🎬',
    color: '#ef4444',
    description: text('Image, video, audio, sound effects, slides, prompter'),
    types: ['image', 'video', 'audio', 'sound_effect', 'presentation', 'prompter'],
    scaffold: `${text('Show:')} `,
  },
  sell: {
    label: text('Sell'),
    emoji: '💰',
    color: '#22c55e',
    description: text('Products, checkout, auctions, contracts'),
    types: ['product_showcase', 'checkout', 'auction', 'contract'],
    scaffold: `${text('Sell:')} `,
  },
}

/** The category of that key, if there is one. */
export function findWendroCategory(key: unknown): WendroCategory | undefined {
  // Comparing with the known intents, instead of indexing by the key, keeps inherited names such
  // as "constructor" out and narrows the type.
  const intent = WENDRO_INTENTS.find((known) => known === key)
  return intent && WENDRO_CATEGORIES[intent]
}

/**
 * Runs from the kinds of announce to those of sell, so `cta` comes first and `contract` last.
 */
export const WENDRO_TYPES: readonly ElementKind[] = WENDRO_INTENTS.flatMap(
  (intent) => WENDRO_CATEGORIES[intent].types,
)

/** The model writes the content of these kinds. All others are built from the request itself. */
export const WENDRO_CONTENT_TYPES = [
  'cta',
  'talking_point',
  'poll',
  'lead_capture',
  'product_showcase',
  'checkout',
  'auction',
  'contract',
] as const satisfies readonly ElementKind[]

export type WendroContentType = (typeof WENDRO_CONTENT_TYPES)[number]

/**
 * Uses `some` because `includes` on this tuple of literals would not accept an arbitrary string as
 * its argument.
 */
export const isWendroContentType = (kind: string): kind is WendroContentType =>
  WENDRO_CONTENT_TYPES.some((known) => known === kind)

/** What the model is told about each kind. */
export const WENDRO_TYPE_DESCRIPTIONS: Readonly<Record<ElementKind, string>> = {
  cta: 'A banner with a button (data: headline, tagline, buttonText, buttonUrl, backgroundColor).',
  talking_point: 'A short line of text over the stage (data: text, style, icon, autoHide in seconds).',
  qr_code: 'A code that viewers scan to open a link.',
  web_overlay: 'A live website shown on stage.',
  timer: 'A countdown or a stopwatch.',
  crypto_ticker: 'Live prices of crypto coins.',
  poll: 'A question that viewers vote on (data: question, options, poll_type).',
  lead_capture: 'A form that collects contact details or booking requests (data: formConfig).',
  spin_wheel: 'A wheel that picks a winner or a reward.',
  leaderboard: 'A ranking of people by score.',
  image: 'A picture or a one-page PDF from a link.',
  video: 'A video clip from a link.',
  audio: 'Music or ambient sound from a link.',
  sound_effect: 'A short one-shot sound from a link.',
  presentation: 'A slide deck or a PDF of several pages from a link.',
  prompter: 'A script that only the host sees and reads aloud.',
  product_showcase: 'Product cards (data: products with name, price, description, ctaText, ctaUrl).',
  checkout: 'A card on which viewers order and pay (data: products with name, price, description).',
  auction: 'Live bidding on one item (data: item, starting_price, duration in minutes, auction_type).',
  contract: 'An agreement to sign (data: content).',
}

/**
 * An alias in lowercase is found in any capitals; one in camel case only as written. Both
 * "spinWheel" and "SpinWheel" work, the second through "spinwheel". An alias should belong to one
 * kind, since the last one listed wins in the map. Note that "pdf" means a presentation but
 * "pdf_file" an image.
 */
const ALIASES_OF_KIND: Partial<Record<ElementKind, readonly string[]>> = {
  web_overlay: ['browser', 'website', 'webpage', 'web', 'web_overlay', 'webOverlay'],
  cta: ['cta_banner'],
  qr_code: ['qr', 'qrcode', 'qrCode', 'qr_code', 'scan_code'],
  image: ['image', 'img', 'graphic', 'picture', 'file', 'pdf_file'],
  talking_point: ['talkingPoint', 'talkingpoint', 'point'],
  spin_wheel: ['spin', 'wheel', 'spinWheel', 'spinwheel', 'giveaway'],
  presentation: ['slides', 'deck', 'pdf'],
  lead_capture: ['lead', 'leadCapture'],
  product_showcase: ['product', 'productShowcase'],
  crypto_ticker: ['ticker', 'crypto', 'cryptoTicker'],
  sound_effect: ['sound', 'sfx', 'soundEffect', 'soundeffect'],
}

/** What a model or a caller may call a kind. Stored records have other aliases: `ELEMENT_KIND_ALIASES`. */
const WENDRO_TYPE_ALIASES: ReadonlyMap<string, ElementKind> = new Map(
  WENDRO_TYPES.flatMap((kind) => (ALIASES_OF_KIND[kind] ?? []).map((alias) => [alias, kind] as const)),
)

/** The kind that a name or an alias stands for; empty when Wendro makes no such thing. */
export function resolveWendroType(value: unknown): ElementKind | '' {
  const name = trimmedTextOf(value)
  // The exact spelling goes first, because lowercasing would lose camel case aliases such as
  // "leadCapture".
  const aliased = WENDRO_TYPE_ALIASES.get(name) ?? WENDRO_TYPE_ALIASES.get(name.toLowerCase())
  // Aliases come before the kinds' own names, so an alias that equals another kind's name would
  // hide that kind. The own names are compared as written, without lowercasing.
  return aliased ?? WENDRO_TYPES.find((kind) => kind === name) ?? ''
}

/** The category that a kind belongs to. */
export function getWendroIntentForType(type: unknown): WendroIntent | null {
  const kind = resolveWendroType(type)
  // The test of `kind` stops the empty result of an unknown name, which then ends as null, and
  // narrows the type for `includes`.
  return WENDRO_INTENTS.find((intent) => kind && WENDRO_CATEGORIES[intent].types.includes(kind)) ?? null
}
