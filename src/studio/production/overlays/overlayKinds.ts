import {
  Bell,
  Clock,
  Coins,
  Image,
  Layers,
  MessageCircle,
  MousePointerClick,
  Newspaper,
  PanelBottom,
  PartyPopper,
} from 'lucide-react'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { text, translate } from '@/lib/language/translate'
import { readLiveBranding } from '@/stage/rules/branding/liveBranding'
import { defaultOverlaySettings, type StageOverlay } from '@/stage/rules/overlays/stageOverlay'

/** The kinds of overlay, in the order in which they are offered. */
export const OVERLAY_KINDS = [
  { id: 'lower-third', name: text('Lower Third'), icon: PanelBottom },
  { id: 'logo', name: text('Logo'), icon: Image },
  { id: 'ticker', name: text('News Ticker'), icon: Newspaper },
  { id: 'countdown', name: text('Countdown'), icon: Clock },
  { id: 'social', name: text('Social Feed'), icon: MessageCircle },
  { id: 'alert', name: text('Alert Box'), icon: Bell },
  { id: 'cta', name: text('Call-to-Action'), icon: MousePointerClick },
  { id: 'token-reward', name: text('Digital Reward'), icon: Coins },
  { id: 'celebration', name: text('Celebration'), icon: PartyPopper },
] as const

/** The name and icon of a kind, also of an unknown one. */
export const overlayKindOf = (kind: string) =>
  OVERLAY_KINDS.find(({ id }) => id === kind) ?? { name: text('Overlay'), icon: Layers }

/** The level of the overlay in front; 0 when there is none. */
export const highestLevelOf = (overlays: readonly StageOverlay[]) =>
  Math.max(0, ...overlays.map(({ zIndex }) => zIndex))

/** How long the words of a ticker take to pass, in seconds. */
const TICKER_PACES: Readonly<Record<string, number>> = { slow: 80, fast: 30 }

/** The look that the room's brand kit has for a ticker or call to action, if that is switched on there. */
function brandedSettings(kind: string, brandKit: unknown): AnyRecord {
  const { ticker, ctaBanner } = readLiveBranding(brandKit)
  const look = recordOf({ ticker, cta: ctaBanner }[kind])
  if (look.enabled !== true) return {}
  const speed = kind === 'ticker' && TICKER_PACES[textOf(look.scroll_speed)]
  return {
    bgColor: textOf(look.background_color),
    textColor: textOf(look.text_color),
    ...(speed && { speed }),
  }
}

/** A hidden overlay of a kind, in front of those that are there. */
export const createOverlay = (
  kind: string,
  others: readonly StageOverlay[],
  brandKit?: unknown,
): StageOverlay => ({
  id: `overlay-${Date.now()}`,
  type: kind,
  name: translate('New {kind}', { kind: translate(overlayKindOf(kind).name) }),
  isVisible: false,
  position: 'bottom-left',
  opacity: 100,
  zIndex: highestLevelOf(others) + 1,
  settings: { ...defaultOverlaySettings(kind), ...brandedSettings(kind, brandKit) },
})
