import { numberOrNull, recordOf, textOf, firstFilled } from '@protocol/fields'
import { BRAND_KIT_DEFAULTS, getBrandKitId } from './brandKit'

const DEFAULT_COLORS = BRAND_KIT_DEFAULTS.colors

function colorsOf(group: unknown) {
  const color = (key: keyof typeof DEFAULT_COLORS) => firstFilled(recordOf(group)[key], DEFAULT_COLORS[key])
  return {
    primaryColor: color('primary'),
    accentColor: color('accent'),
    backgroundColor: color('background'),
    textColor: color('text'),
    secondaryTextColor: color('secondary_text'),
    successColor: color('success_color'),
    warningColor: color('warning_color'),
    errorColor: color('error_color'),
    mutedColor: color('muted_color'),
  }
}

function fontsOf(group: unknown) {
  const { heading, body, caption } = recordOf(group)
  return {
    font: firstFilled(heading, 'Inter'),
    bodyFont: firstFilled(body, heading, 'Inter'),
    captionFont: firstFilled(caption, body, heading, 'Inter'),
  }
}

function logosOf(group: unknown) {
  const logos = recordOf(group)
  const logoUrl = firstFilled(logos.main_logo_url, logos.light_bg_logo_url, logos.square_logo_url)
  return {
    logoUrl,
    lightBgLogoUrl: textOf(logos.light_bg_logo_url),
    squareLogoUrl: textOf(logos.square_logo_url),
    watermarkUrl: textOf(logos.watermark_url),
    showLogo: logoUrl !== '',
    logoPosition: 'top-right',
    logoSize: 56,
  }
}

function frameOf(group: unknown, primaryColor: string) {
  const frame = recordOf(group)
  return {
    frame: firstFilled(frame.style, 'rounded'),
    frameColor: firstFilled(frame.border_color, primaryColor),
    frameBorderWidth: numberOrNull(frame.border_width) ?? 2,
    frameShadow: !!(frame.shadow ?? true),
  }
}

function lowerThirdOf(group: unknown, primaryColor: string) {
  const lowerThird = recordOf(group)
  return {
    showLowerThird: lowerThird.enabled !== false,
    lowerThirdTemplate: firstFilled(lowerThird.template, 'modern'),
    lowerThirdBackground: textOf(lowerThird.background_color) !== '',
    lowerThirdBgColor: firstFilled(lowerThird.background_color, '#000000'),
    lowerThirdTextColor: firstFilled(lowerThird.text_color, '#ffffff'),
    lowerThirdTitleColor: firstFilled(lowerThird.text_color, '#9ca3af'),
    lowerThirdBorderColor: firstFilled(lowerThird.accent_color, primaryColor),
    lowerThirdShowLogo: lowerThird.show_logo !== false,
  }
}

function overlaysOf(group: unknown) {
  const overlays = recordOf(group)
  const hasNoNameTags = recordOf(overlays.name_tag).enabled === false
  return {
    // If the field is missing, the switch in the branding panel decides.
    ...(hasNoNameTags && { hideParticipantNames: true }),
    watermarkEnabled: !!(overlays.watermark_enabled ?? true),
    watermarkPosition: textOf(overlays.watermark_position ?? 'bottom-right'),
    watermarkOpacity: numberOrNull(overlays.watermark_opacity) ?? 0.7,
    nameTag: recordOf(overlays.name_tag),
    ticker: recordOf(overlays.ticker),
    productPin: recordOf(overlays.product_pin),
    ctaBanner: recordOf(overlays.cta_banner),
    overlayDefaults: overlays,
  }
}

/** The flat record that a live room draws from, with every gap of the kit filled. */
export function brandKitToLiveBranding(value?: unknown) {
  const kit = recordOf(value)
  const colors = colorsOf(kit.colors)
  return {
    brandKitId: getBrandKitId(kit) ?? null,
    ...colors,
    ...fontsOf(kit.fonts),
    ...logosOf(kit.logos),
    ...frameOf(kit.frame_settings, colors.primaryColor),
    ...lowerThirdOf(kit.lower_third, colors.primaryColor),
    ...overlaysOf(kit.overlay_defaults),
  }
}

/** Defaults of the fields that only the Studio's branding panel sets. */
const PANEL_LOOK = {
  lowerThirdShape: 'minimal',
  lowerThirdUnderline: false,
  lowerThirdBorder: false,
  lowerThirdAnimation: 'slide-left',
  hideParticipantNames: false,
  gradientColor1: DEFAULT_COLORS.primary,
  gradientColor2: DEFAULT_COLORS.accent,
}

/** All that only the panel writes: its look, the host's words and the stage's background. */
const PANEL_DEFAULTS = {
  ...PANEL_LOOK,
  lowerThirdName: '',
  lowerThirdTitle: '',
  /** The media uid of the host for whom the words were written; empty for whoever hosts. */
  lowerThirdHostUid: '',
  generatedBgUrl: '',
  activeBackground: '',
}

/**
 * The changes when a running room gets another kit. They replace the whole look, so that nothing of
 * the former brand stays. The logo's size, the host's texts and the background are kept.
 */
export const brandingOfChosenKit = (kit: unknown, { logoSize }: Pick<LiveBranding, 'logoSize'>) => ({
  ...PANEL_LOOK,
  ...brandKitToLiveBranding(kit),
  logoSize,
})

/** The brand of a live room: a converted kit, amended by the branding panel. */
export type LiveBranding = ReturnType<typeof brandKitToLiveBranding> & Partial<typeof PANEL_DEFAULTS>

/** A room's brand with every field present. */
export type StageBranding = Required<LiveBranding>

const STAGE_DEFAULTS: StageBranding = {
  ...brandKitToLiveBranding(),
  ...PANEL_DEFAULTS,
  lowerThirdBackground: true,
}

/** Reads the brand that the room sent: a field that is absent, empty or of another type takes its default. */
export function readLiveBranding(value: unknown): StageBranding {
  const sent = recordOf(value)
  const fields = Object.entries(STAGE_DEFAULTS).map(([name, fallback]) => {
    const isUsable = typeof sent[name] === typeof fallback && sent[name] !== '' && sent[name] !== null
    return [name, isUsable ? sent[name] : fallback]
  })
  return { ...(Object.fromEntries(fields) as StageBranding), brandKitId: textOf(sent.brandKitId) || null }
}
