/*
 * Holds the default brand kit and completes a stored record from it. The kit's type is derived
 * from the default object, so values and shape change together. `normalizeBrandKit` merges the
 * record over the defaults group by group and leaves the overlay settings to a helper that goes
 * one level deeper. The result is a new object, and the defaults stay untouched.
 */
import { idText, recordOf, textOf } from '@protocol/fields'

export const SYSTEM_COLOR_KEYS = ['success_color', 'warning_color', 'error_color', 'muted_color'] as const

/** A new kit. */
export const BRAND_KIT_DEFAULTS = {
  name: '',
  description: '',
  ai_style_description: '',
  colors: {
    primary: '#6a1fbf',
    accent: '#00c853',
    background: '#001233',
    text: '#ffffff',
    secondary_text: '#9ca3af',
    success_color: '#00c853',
    warning_color: '#ff9800',
    error_color: '#f44336',
    muted_color: '#6b7280',
  },
  fonts: { heading: 'Inter', body: 'Inter', caption: 'Inter' },
  logos: { main_logo_url: '', light_bg_logo_url: '', square_logo_url: '', watermark_url: '' },
  frame_settings: { style: 'rounded', border_width: 2, border_color: '#6a1fbf', shadow: true },
  lower_third: {
    enabled: true,
    template: 'modern',
    background_color: '#001233',
    text_color: '#ffffff',
    accent_color: '#6a1fbf',
    show_logo: true,
  },
  overlay_defaults: {
    watermark_enabled: true,
    watermark_position: 'bottom-right',
    watermark_opacity: 0.7,
    name_tag: {
      enabled: true,
      style: 'filled',
      background_color: '#001233',
      text_color: '#ffffff',
      font_size: 'medium',
      position: 'bottom',
      sample_name: 'Your Name',
      sample_role: 'Your Role',
    },
    ticker: {
      enabled: false,
      position: 'bottom',
      background_color: '#6a1fbf',
      text_color: '#ffffff',
      scroll_speed: 'medium',
      sample_text: 'Live updates and announcements appear here',
    },
    product_pin: {
      enabled: false,
      position: 'bottom-right',
      background_color: '#001233',
      accent_stripe_color: '#00c853',
      font_size: 'medium',
      sample_product_name: 'Featured Product',
      sample_price: '$49',
    },
    cta_banner: {
      enabled: false,
      position: 'bottom',
      background_color: '#6a1fbf',
      text_color: '#ffffff',
      button_color: '#00c853',
      sample_text: 'Ready to take the next step?',
      button_label: 'Learn More',
    },
  },
  /** True while a system color follows the automatic value, false once a person set it. */
  system_color_auto_flags: { success_color: true, warning_color: true, error_color: true, muted_color: true },
  backgrounds: [] as unknown[],
}

/**
 * Each field added to the defaults becomes a required field of `BrandKit`.
 */
type KitGroups = typeof BRAND_KIT_DEFAULTS

/** An account's stored brand: colors, fonts, logos, tile frame, lower third and overlay settings. */
export interface BrandKit extends KitGroups {
  id?: string
  _id?: string
  account_id?: string
  source_preview_url?: string
  is_default?: boolean
  is_global_default?: boolean
}

/**
 * `_id` counts only when `id` yields an empty text; with neither, the result is undefined, not ''.
 */
export function getBrandKitId(kit: unknown): string | undefined {
  const { id, _id } = recordOf(kit)
  return idText(id) || idText(_id) || undefined
}

/**
 * Merges one level only: a group nested inside is replaced whole, so callers merge those
 * themselves.
 */
const over = <Group extends object>(defaults: Group, stored: unknown): Group => ({
  ...defaults,
  ...recordOf(stored),
})

/** The overlay settings with every gap filled. */
function mergeOverlayDefaults(overlayDefaults?: unknown): BrandKit['overlay_defaults'] {
  const defaults = BRAND_KIT_DEFAULTS.overlay_defaults
  const stored = recordOf(overlayDefaults)
  // The first spread alone would let a stored `ticker` of { enabled: true } drop `scroll_speed`,
  // so the nested groups are merged after it and must stay below it.
  return {
    ...over(defaults, stored),
    name_tag: over(defaults.name_tag, stored.name_tag),
    ticker: over(defaults.ticker, stored.ticker),
    product_pin: over(defaults.product_pin, stored.product_pin),
    cta_banner: over(defaults.cta_banner, stored.cta_banner),
  }
}

/** A complete kit. What the record holds wins, also an empty value; only absent keys take the default. */
export function normalizeBrandKit(record?: unknown): BrandKit {
  const stored = recordOf(record)
  const flags = { ...BRAND_KIT_DEFAULTS.system_color_auto_flags }
  // A stored flag wins, also when false. Without one, a color counts as automatic if it is absent
  // or empty: '#0f0' gives false, a missing `error_color` gives true.
  for (const key of SYSTEM_COLOR_KEYS)
    flags[key] = !!(recordOf(stored.system_color_auto_flags)[key] ?? !recordOf(stored.colors)[key])
  // The spread comes first to carry over fields such as `id`; the lines below then rebuild the
  // groups that it replaced whole. The clone keeps kits without stored `backgrounds` from sharing
  // one array.
  return {
    ...over(structuredClone(BRAND_KIT_DEFAULTS), stored),
    name: textOf(stored.name),
    description: textOf(stored.description),
    colors: over(BRAND_KIT_DEFAULTS.colors, stored.colors),
    fonts: over(BRAND_KIT_DEFAULTS.fonts, stored.fonts),
    logos: over(BRAND_KIT_DEFAULTS.logos, stored.logos),
    frame_settings: over(BRAND_KIT_DEFAULTS.frame_settings, stored.frame_settings),
    lower_third: over(BRAND_KIT_DEFAULTS.lower_third, stored.lower_third),
    overlay_defaults: mergeOverlayDefaults(stored.overlay_defaults),
    system_color_auto_flags: flags,
  }
}
