import {
  AudioLines,
  ChartColumn,
  ContactRound,
  FileSignature,
  Film,
  Gavel,
  Globe,
  Image,
  LoaderPinwheel,
  type LucideIcon,
  Megaphone,
  MessageSquareQuote,
  Music,
  Presentation,
  QrCode,
  ScrollText,
  ShoppingBag,
  Timer,
  TrendingUp,
  Trophy,
  Wallet,
} from 'lucide-react'
import { text } from '../language/translate'
import { isBuildFeatureEnabled } from '../settings/features'
import type { ElementKind } from './elementKinds'

const WENDRO_GROUPS = [text('Promote'), text('Engage'), text('Sell'), text('Show')] as const

type WendroGroup = (typeof WENDRO_GROUPS)[number]

/** One kind of element that Wendro can create, as the type picker shows it. */
export interface WendroCatalogEntry {
  type: ElementKind
  group: WendroGroup
  label: string
  description: string
  /** A short line that advertises the kind, shown instead of its description. */
  sell?: string
  /** Made from an uploaded file. */
  upload?: boolean
  /** Made in its own editor, step by step. */
  wizard?: boolean
  icon: LucideIcon
}

/** Every kind, also those that this build does not offer. */
const WENDRO_ELEMENT_CATALOG_ALL: readonly WendroCatalogEntry[] = [
  {
    type: 'cta',
    group: 'Promote',
    label: text('CTA'),
    description: text('AI-written call to action.'),
    icon: Megaphone,
  },
  {
    type: 'talking_point',
    group: 'Promote',
    label: text('Talking Point'),
    description: text('Host cue or on-screen reminder.'),
    icon: MessageSquareQuote,
  },
  {
    type: 'qr_code',
    group: 'Promote',
    label: text('QR Code'),
    description: text('Put a scannable link on stream.'),
    wizard: true,
    icon: QrCode,
  },
  {
    type: 'web_overlay',
    group: 'Promote',
    label: text('Browser'),
    description: text('Show any embeddable website live.'),
    wizard: true,
    icon: Globe,
  },
  {
    type: 'timer',
    group: 'Promote',
    label: text('Timer'),
    description: text('Countdown or stopwatch.'),
    wizard: true,
    icon: Timer,
  },
  {
    type: 'crypto_ticker',
    group: 'Promote',
    label: text('Ticker'),
    description: text('Live crypto price ticker.'),
    wizard: true,
    icon: TrendingUp,
  },
  {
    type: 'poll',
    group: 'Engage',
    label: text('Poll'),
    description: text('Live audience voting.'),
    wizard: true,
    icon: ChartColumn,
  },
  {
    type: 'spin_wheel',
    group: 'Engage',
    label: text('Spin Wheel'),
    description: text('Animated winner or reward picker.'),
    wizard: true,
    icon: LoaderPinwheel,
  },
  {
    type: 'leaderboard',
    group: 'Engage',
    label: text('Leaderboard'),
    description: text('Gamified ranking board.'),
    wizard: true,
    icon: Trophy,
  },
  {
    type: 'lead_capture',
    group: 'Engage',
    label: text('Lead Capture'),
    description: text('Collect emails or bookings.'),
    wizard: true,
    icon: ContactRound,
  },
  {
    type: 'product_showcase',
    group: 'Sell',
    label: text('Product'),
    description: text('Highlight a product live.'),
    wizard: true,
    icon: ShoppingBag,
  },
  {
    type: 'checkout',
    group: 'Sell',
    label: text('Checkout'),
    description: text('Manual checkout card.'),
    wizard: true,
    icon: Wallet,
  },
  {
    type: 'auction',
    group: 'Sell',
    label: text('Auction'),
    description: text('Live bidding moment.'),
    wizard: true,
    icon: Gavel,
  },
  {
    type: 'contract',
    group: 'Sell',
    label: text('Contract'),
    description: text('PDF or generated signing flow.'),
    wizard: true,
    icon: FileSignature,
  },
  {
    type: 'image',
    group: 'Show',
    label: text('Image'),
    description: text('Drop an image or PDF on stage.'),
    upload: true,
    icon: Image,
  },
  {
    type: 'video',
    group: 'Show',
    label: text('Video'),
    description: text('Drop a video clip on stage.'),
    upload: true,
    icon: Film,
  },
  {
    type: 'audio',
    group: 'Show',
    label: text('Audio'),
    description: text('Play ambient or background audio.'),
    upload: true,
    icon: Music,
  },
  {
    type: 'sound_effect',
    group: 'Show',
    label: text('Sound Effect'),
    description: text('Fire a one-shot trigger sound.'),
    upload: true,
    icon: AudioLines,
  },
  {
    type: 'presentation',
    group: 'Show',
    label: text('Slides'),
    description: text('Bring up a deck or PDF.'),
    upload: true,
    icon: Presentation,
  },
  {
    type: 'prompter',
    group: 'Show',
    label: text('Prompter'),
    description: text('Host-only teleprompter.'),
    wizard: true,
    icon: ScrollText,
  },
]

/** Kinds that this build does not offer. */
export const WENDRO_HIDDEN_TYPES: readonly ElementKind[] = isBuildFeatureEnabled('TOKEN_REWARDS')
  ? []
  : ['leaderboard']

const WENDRO_ELEMENT_CATALOG = WENDRO_ELEMENT_CATALOG_ALL.filter(
  ({ type }) => !WENDRO_HIDDEN_TYPES.includes(type),
)

const WENDRO_GROUP_INTENTS = {
  Promote: 'announce',
  Engage: 'ask',
  Sell: 'sell',
  Show: 'show',
} as const satisfies Record<WendroGroup, string>

export type WendroIntent = (typeof WENDRO_GROUP_INTENTS)[WendroGroup]

export const WENDRO_GROUP_INFO: Readonly<
  Record<WendroGroup, { emoji: string; blurb: string; intent: WendroIntent }>
> = {
  Promote: {
    emoji: '🔥',
    blurb: text('Grab attention and drive the next action'),
    intent: WENDRO_GROUP_INTENTS.Promote,
  },
  Engage: {
    emoji: '💬',
    blurb: text('Pull your audience into the moment'),
    intent: WENDRO_GROUP_INTENTS.Engage,
  },
  Sell: {
    emoji: '🛒',
    blurb: text('Turn attention into revenue, live'),
    intent: WENDRO_GROUP_INTENTS.Sell,
  },
  Show: { emoji: '📺', blurb: text('Put media and content on screen'), intent: WENDRO_GROUP_INTENTS.Show },
}

const CARD_BACKGROUND = 'rgba(42, 57, 85, 0.68)'

export const WENDRO_INTENT_COLORS: Readonly<Record<WendroIntent, { border: string; background: string }>> = {
  announce: { border: '#a64dff', background: CARD_BACKGROUND },
  ask: { border: '#6a1fbf', background: CARD_BACKGROUND },
  show: { border: '#cfcfcf', background: CARD_BACKGROUND },
  sell: { border: '#00c853', background: CARD_BACKGROUND },
}

/** What the creation screens show: the offered kinds by group, without empty groups. */
export const WENDRO_GROUPED_CATALOG = WENDRO_GROUPS.map((group) => ({
  group,
  items: WENDRO_ELEMENT_CATALOG.filter((entry) => entry.group === group),
})).filter(({ items }) => items.length > 0)

/** Above every other layer: the folder menu opens from within the creation dialog. */
export const WENDRO_POPUP_LAYER = 99999

/** Finds hidden kinds too, so that elements made earlier keep their name and icon. */
export function findWendroCatalogEntry(type: string): WendroCatalogEntry | undefined {
  return WENDRO_ELEMENT_CATALOG_ALL.find((entry) => entry.type === type)
}
