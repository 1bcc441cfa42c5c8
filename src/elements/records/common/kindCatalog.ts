/*
 * Holds the fixed tables from which libraries take the names, colors and icons of element kinds,
 * and the lookup that reads them. A stored type passes through alias resolution and a check
 * against the known kinds before it selects an entry, so callers get a usable entry even for text
 * that is no kind. Each entry points to a group by its key in `ELEMENT_TONES`. The sample requests
 * repeat kind and group by hand, so a kind that moves to another group has to be changed there
 * too.
 */
import type { ElementKind } from '@/lib/elements/elementKinds'
import { text } from '@/lib/language/text'
import { isElementKind, resolveElementTypeAlias } from './elementRecord'

/** The four groups in which libraries sort and color the kinds. */
export const ELEMENT_TONES = {
  announce: { label: text('Promote'), color: '#a64dff', icon: '🔥' },
  ask: { label: text('Engage'), color: '#6a1fbf', icon: '💬' },
  sell: { label: text('Sell'), color: '#00c853', icon: '🛒' },
  show: { label: text('Show'), color: '#cfcfcf', icon: '📺' },
} as const

/**
 * Derived from the table, so a group added or renamed there changes this type, and the compiler
 * finds entries that name a missing group.
 */
export type ElementTone = keyof typeof ELEMENT_TONES

/**
 * What a list needs to draw one kind. The hue belongs to the kind itself and is independent of the
 * color of its group.
 */
export interface ElementKindMeta {
  label: string
  /** In degrees. */
  hue: number
  /**
   * Short text shown as an icon, not necessarily an emoji: sound effects use the letters "SFX".
   */
  emoji: string
  /**
   * Also set for unknown types, which fall under "announce", so a lookup in `ELEMENT_TONES` finds
   * a group for them.
   */
  tone: ElementTone
}

/** How each kind is named and colored. */
const ELEMENT_KIND_CATALOG: Readonly<Record<ElementKind, ElementKindMeta>> = {
  cta: { label: text('CTA Banner'), hue: 330, emoji: '📣', tone: 'announce' },
  talking_point: { label: text('Talking Point'), hue: 270, emoji: '💬', tone: 'announce' },
  qr_code: { label: text('QR Code'), hue: 135, emoji: '▦', tone: 'announce' },
  web_overlay: { label: text('Web Overlay'), hue: 210, emoji: '🌐', tone: 'announce' },
  timer: { label: text('Timer'), hue: 190, emoji: '⏱', tone: 'announce' },
  poll: { label: text('Poll'), hue: 38, emoji: '❓', tone: 'ask' },
  spin_wheel: { label: text('Spin Wheel'), hue: 42, emoji: '✨', tone: 'ask' },
  leaderboard: { label: text('Leaderboard'), hue: 50, emoji: '🏆', tone: 'ask' },
  lead_capture: { label: text('Lead Capture'), hue: 200, emoji: '✉\uFE0F', tone: 'ask' },
  auction: { label: text('Auction'), hue: 300, emoji: '🔨', tone: 'sell' },
  video: { label: text('Video'), hue: 0, emoji: '🎬', tone: 'show' },
  audio: { label: text('Audio'), hue: 140, emoji: '🎵', tone: 'show' },
  sound_effect: { label: text('Sound Effect'), hue: 175, emoji: 'SFX', tone: 'show' },
  presentation: { label: text('Presentation'), hue: 22, emoji: '📊', tone: 'show' },
  prompter: { label: text('Prompter'), hue: 170, emoji: '📝', tone: 'show' },
  image: { label: text('Image / File'), hue: 320, emoji: '🖼', tone: 'show' },
  product_showcase: { label: text('Product Showcase'), hue: 150, emoji: '🛍', tone: 'sell' },
  checkout: { label: text('Checkout'), hue: 260, emoji: '💳', tone: 'sell' },
  contract: { label: text('Contract'), hue: 240, emoji: '📄', tone: 'sell' },
  crypto_ticker: { label: text('Crypto Ticker'), hue: 130, emoji: '📈', tone: 'announce' },
}

/** The entry of a kind or an alias. Any other text gets a neutral entry with its own name. */
export function getElementKindMeta(type: string | null | undefined): ElementKindMeta {
  // Older spellings must be resolved first: "wheel" becomes "spin_wheel" and gets hue 42, where
  // the raw text would end in the neutral entry.
  const kind = resolveElementTypeAlias(type)
  // The check has to come before the index, because a name such as "constructor" would otherwise
  // find an inherited property instead of an entry. The neutral entry shows the text as it was
  // passed in, and an empty or null type is labeled "Element".
  return isElementKind(kind)
    ? ELEMENT_KIND_CATALOG[kind]
    : { label: type || text('Element'), hue: 220, emoji: '✨', tone: 'announce' }
}

/** The accents that the console's library can be given. */
export const ELEMENT_THEME_PALETTES = {
  purple: { a: '#6a1fbf', b: '#00c853', name: text('Purple/Green') },
  sunset: { a: '#6a1fbf', b: '#a64dff', name: text('Purple Depth') },
  ocean: { a: '#001233', b: '#556177', name: text('Navy/Slate') },
  lime: { a: '#00c853', b: '#6a1fbf', name: text('Green/Purple') },
} as const

/** Requests to try Wendro with. `{link}` stands for the VIP page of the host's own site. */
export const WENDRO_SAMPLE_PROMPTS: readonly { text: string; tone: ElementTone; type: ElementKind }[] = [
  { text: text('20% off banner, urgent red'), tone: 'announce', type: 'cta' },
  { text: text('Poll: Python vs Rust vs Go'), tone: 'ask', type: 'poll' },
  { text: text('Talking point: intro next guest'), tone: 'announce', type: 'talking_point' },
  { text: text('QR for {link}'), tone: 'announce', type: 'qr_code' },
  { text: text('Product spotlight: Espresso Drop'), tone: 'sell', type: 'product_showcase' },
  { text: text('Lead capture: free ebook'), tone: 'ask', type: 'lead_capture' },
  { text: text('Bold CTA: starts in 5 min'), tone: 'announce', type: 'cta' },
  { text: text('Poll: best show of 2026'), tone: 'ask', type: 'poll' },
  {
    text: text('Welcome everyone to the show! Thanks for joining us today.'),
    tone: 'show',
    type: 'prompter',
  },
  { text: text('Product: Espresso Drop, dark roast, $24'), tone: 'sell', type: 'product_showcase' },
]
