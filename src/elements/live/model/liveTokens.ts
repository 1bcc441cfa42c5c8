/*
 * Derives a card's colors and font from a brand kit, a preset and the host's overrides. It gives
 * them out in two forms, as CSS variables for the card and as a plain palette for the designer,
 * and both go through `brandOf` and `overrideTokens`. An undefined token means that nothing was
 * overridden: the CSS form drops it, and the palette puts the preset's color in its place. The
 * functions keep no state.
 */
import { idText, isRecord, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import {
  adjustForContrast,
  contrastRatio,
  inkFor,
  mixHex,
  normalizeHexColor,
  READABLE,
  readableOn,
} from '@/lib/look/hexColors'
import type { LiveElementPreset } from '../../records/designed/liveElementCatalog'
import type {
  LiveColorRole,
  LiveElementKit,
  LiveElementOverrides,
} from '../../records/designed/liveElementDesign'
import { cleanFontName, DEFAULT_LIVE_FONT, EDITORIAL_FONT, resolveLiveFont } from './liveFonts'

const LIVE_KIT_DEFAULTS = { primary: '#6A20BF', accent: '#00C853', font: DEFAULT_LIVE_FONT } as const
/**
 * Besides being the studio background, this is the color against which the brand and the accent
 * are measured for their on-dark variants.
 */
const LIVE_CARD_DARK = '#0E1116'
const LIVE_CARD_LIGHT = '#F7F7F8'
const EDITORIAL_INK = '#111418'

type Kit = LiveElementKit | null | undefined
type Overrides = LiveElementOverrides | null | undefined
type Tokens = Record<string, string | undefined>

interface Brand {
  primary: string
  accent: string
}

/** What a design keeps of a stored brand kit. */
export function brandKitToLiveKit(kit: unknown): Required<LiveElementKit> | null {
  if (!isRecord(kit)) return null
  const colors = recordOf(kit.colors)
  // The secondary color steps in only when the accent is empty. An accent that is set but isn't a
  // usable hex color becomes the default instead.
  return {
    id: idText(kit.id) || idText(kit._id),
    name: textOf(kit.name),
    primary: normalizeHexColor(colors.primary, LIVE_KIT_DEFAULTS.primary),
    accent: normalizeHexColor(colors.accent || colors.secondary, LIVE_KIT_DEFAULTS.accent),
    font: trimmedTextOf(recordOf(kit.fonts).heading) || LIVE_KIT_DEFAULTS.font,
  }
}

function brandOf(kit: Kit, overrides: Overrides): Brand {
  // Each role is settled by itself: a usable override, then a usable kit color, then the default.
  // A kit may thus supply one color and the defaults the other.
  const read = (role: keyof Brand): string =>
    normalizeHexColor(overrides?.[role]) ?? normalizeHexColor(kit?.[role], LIVE_KIT_DEFAULTS[role])
  return { primary: read('primary'), accent: read('accent') }
}

/** The colors of a style before any override. They are also written in the cards' style sheet. */
function presetColors(preset: LiveElementPreset, brand: string) {
  // Spotlight swaps the pair: the brand fills the card and its ink fills the button, so both uses
  // rest on this one contrast.
  const ink = inkFor(brand)
  return {
    studio: { background: LIVE_CARD_DARK, text: '#F5F7FA', muted: '#B4BAC5', button: brand, buttonText: ink },
    spotlight: {
      background: brand,
      text: ink,
      muted: mixHex(ink, brand, 0.1),
      button: ink,
      buttonText: brand,
    },
    editorial: {
      background: LIVE_CARD_LIGHT,
      text: EDITORIAL_INK,
      muted: '#4A505B',
      button: EDITORIAL_INK,
      buttonText: '#FFFFFF',
    },
  }[preset]
}

function brandTokens({ primary, accent }: Brand): Tokens {
  const onDark = adjustForContrast(primary, LIVE_CARD_DARK, 7, 1)
  // An accent this close to the dark card is given up as spark color, and the lightened brand is
  // used. Black, for example, has a contrast of about 1.1 here.
  const isAccentDim = contrastRatio(accent, LIVE_CARD_DARK) < 3
  return {
    '--k-brand': primary,
    '--k-brand-ink': inkFor(primary),
    '--k-brand-light': adjustForContrast(primary, LIVE_CARD_LIGHT, READABLE, -1),
    '--k-brand-dark': onDark,
    '--k-accent': accent,
    '--k-accent-ink': inkFor(accent),
    '--k-spark': isAccentDim ? onDark : adjustForContrast(accent, LIVE_CARD_DARK, 8.5, 1),
  }
}

/** The host's own colors, and those that must follow them to stay readable. */
function overrideTokens(brand: Brand, overrides: Overrides, preset: LiveElementPreset): Tokens {
  const own = (role: LiveColorRole) => normalizeHexColor(overrides?.[role])
  const usual = presetColors(preset, brand.primary)
  const background = own('background')
  // Gives nothing unless the host set a background. Without one the preset's colors already match,
  // and the tokens built with this stay out.
  const fit = (color: string) => background && readableOn(background, color)
  // The preset's background stands in here, so that a text color set alone can still be given a
  // matching soft ink.
  const base = background ?? usual.background
  // The host's own text color is taken as it is, even if it is hard to read. Only a derived ink is
  // fitted: on '#ffffff' it comes out as '#2E2E2E'.
  const ink = own('text') ?? fit(inkFor(base))
  const softInk = ink && mixHex(ink, base, 0.25)
  // With an own text color the soft ink skips `fit`, which would drop it whenever no background is
  // set.
  const readableSoftInk = own('text') ? softInk : softInk && fit(softInk)
  const button = own('button') ?? fit(usual.button)
  // Needs an own background, and then `ink` is set too. For '#2E2E2E', `wash(6)` gives
  // `color-mix(in srgb, #2E2E2E 6%, transparent)`.
  const wash = (percent: number) => background && `color-mix(in srgb, ${ink} ${percent}%, transparent)`
  return {
    '--o-bg': background,
    '--o-ink': ink,
    '--o-muted': own('muted') ?? readableSoftInk,
    '--o-btn': button,
    '--o-btn-ink': own('buttonText') ?? (button && readableOn(button, inkFor(button))),
    '--o-line': wash(26),
    '--o-soft': wash(6),
    '--o-chip-bg': wash(8),
    '--o-tint': fit(brand.primary),
    '--o-urgent': fit({ studio: '#FF7A7E', spotlight: brand.accent, editorial: '#C8102E' }[preset]),
  }
}

function fontTokens(kit: Kit, overrides: Overrides, preset: LiveElementPreset): Tokens {
  const { name, stack, weight, track } = resolveLiveFont(kit, overrides)
  // Looks at the resolved font, but the weight it changes is written only if the override names a
  // font: Fraunces on an editorial card then gets 600 instead of 640.
  const isEditorialSerif = preset === 'editorial' && name === EDITORIAL_FONT
  return {
    '--k-display': stack,
    '--k-display-wght': String(weight),
    '--k-display-track': track,
    ...(cleanFontName(overrides?.font) && {
      '--o-display': stack,
      '--o-display-wght': String(isEditorialSerif ? 600 : weight),
      '--o-display-track': track,
    }),
  }
}

/** The CSS variables that give a card its colors and font: `--k-` from the kit, `--o-` from overrides. */
export function liveElementTokens(
  kit: Kit,
  overrides?: Overrides,
  preset: LiveElementPreset = 'studio',
): Tokens {
  const brand = brandOf(kit, overrides)
  const tokens = {
    ...brandTokens(brand),
    ...fontTokens(kit, overrides, preset),
    ...overrideTokens(brand, overrides, preset),
  }
  // With no overrides just the ten `--k-` variables remain, seven for the brand and three for the
  // font.
  return Object.fromEntries(Object.entries(tokens).filter(([, value]) => value))
}

type LivePalette = Record<LiveColorRole | 'font', string>

/** The colors and the font that a card ends up with, for the designer to show and check. */
export function liveElementPalette(kit: Kit, preset: LiveElementPreset, overrides?: Overrides): LivePalette {
  const brand = brandOf(kit, overrides)
  const usual = presetColors(preset, brand.primary)
  const tokens = overrideTokens(brand, overrides, preset)
  // An editorial card shows its serif whatever font the kit names; only an override replaces it.
  const isSerif = preset === 'editorial' && !cleanFontName(overrides?.font)
  return {
    ...brand,
    background: tokens['--o-bg'] ?? usual.background,
    text: tokens['--o-ink'] ?? usual.text,
    muted: tokens['--o-muted'] ?? usual.muted,
    button: tokens['--o-btn'] ?? usual.button,
    buttonText: tokens['--o-btn-ink'] ?? usual.buttonText,
    font: isSerif ? EDITORIAL_FONT : resolveLiveFont(kit, overrides).name,
  }
}
