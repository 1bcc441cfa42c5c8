/** The kinds of stage elements, in the order in which libraries list them. */
export const ELEMENT_KINDS = [
  'cta',
  'talking_point',
  'qr_code',
  'web_overlay',
  'timer',
  'poll',
  'spin_wheel',
  'leaderboard',
  'lead_capture',
  'auction',
  'video',
  'audio',
  'sound_effect',
  'presentation',
  'prompter',
  'image',
  'product_showcase',
  'checkout',
  'contract',
  'crypto_ticker',
] as const

export type ElementKind = (typeof ELEMENT_KINDS)[number]

const ALIASES_OF_KIND: Partial<Record<ElementKind, readonly string[]>> = {
  talking_point: ['talkingPoint', 'talkingpoint', 'point'],
  qr_code: ['qr', 'qrcode', 'qrCode', 'qr_code', 'scan_code'],
  web_overlay: ['webOverlay', 'weboverlay', 'website', 'web_page', 'webpage', 'browser', 'web'],
  sound_effect: ['sound', 'sfx', 'soundEffect', 'soundeffect'],
  lead_capture: ['leadCapture', 'leadcapture', 'email_capture', 'emailCapture', 'lead'],
  spin_wheel: ['spinWheel', 'spinwheel', 'wheel', 'spin', 'giveaway'],
  product_showcase: ['productShowcase', 'productshowcase', 'product'],
  crypto_ticker: ['cryptoTicker', 'cryptoticker', 'ticker', 'crypto'],
  presentation: ['slides', 'deck'],
  cta: ['cta_banner'],
}

/** Other names under which records and requests know a kind. */
const ELEMENT_KIND_ALIASES: ReadonlyMap<string, ElementKind> = new Map(
  Object.entries(ALIASES_OF_KIND).flatMap(([kind, aliases]) =>
    aliases.map((alias) => [alias, kind as ElementKind] as const),
  ),
)

/** The kind that a name stands for. An unknown name comes back trimmed, in its own spelling. */
export function canonicalElementKind(name: string | null | undefined): string {
  const trimmed = (name ?? '').trim()
  return ELEMENT_KIND_ALIASES.get(trimmed) ?? ELEMENT_KIND_ALIASES.get(trimmed.toLowerCase()) ?? trimmed
}
