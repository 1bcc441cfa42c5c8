import { type AnyRecord, idText, isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { contrastRatio, mixHex, normalizeHexColor } from '@/lib/look/hexColors'
import { overDefaults } from '../overDefaults'
import { findCtaTemplate } from './ctaTemplates'

export type CtaDisplayMode = 'horizontal' | 'vertical' | 'centered'

const TEXT_STYLE = { text: '', font: 'Inter', weight: 'normal', alignment: 'center' }
const BUTTON = { url: '', size: 'md', textColor: '#ffffff', borderRadius: 8 }
const FIRST_BUTTON = {
  ...BUTTON,
  text: text<string>('Get Started'),
  bgColor: '#00c853',
  hoverColor: '#00b348',
  useGradient: false,
  gradientColor2: '#6a1fbf',
}

/** The groups of a record that are merged field by field. */
const GROUPS = {
  headline: { ...TEXT_STYLE, size: 28, weight: 'bold', color: '#ffffff', italic: false },
  tagline: { ...TEXT_STYLE, size: 16, color: '#cccccc', italic: false },
  bodyText: { ...TEXT_STYLE, size: 14, color: '#999999' },
  secondaryButton: {
    ...BUTTON,
    enabled: false,
    text: text<string>('Learn More'),
    bgColor: 'transparent',
    borderColor: '#ffffff',
  },
  image: {
    url: '',
    position: 'right',
    size: 'medium',
    scale: 100,
    fit: 'cover',
    borderRadius: 8,
    shadow: true,
  },
  textLayout: { x: 50, y: 50, scrim: true },
  background: {
    type: 'gradient',
    color: '#6a1fbf',
    gradientColor2: '#001233',
    gradientDirection: '135deg',
    imageUrl: '',
    imageOpacity: 100,
    overlayColor: '#00000080',
    blur: false,
  },
  theme: { primaryColor: '#6a1fbf', accentColor: '#00c853', borderRadius: 20 },
  pricing: { enabled: false, price: '', originalPrice: '', currency: '$' },
  eventDetails: { enabled: false, date: '', time: '' },
  animation: { entry: 'fade', exit: 'fade' },
  padding: { top: 24, right: 24, bottom: 24, left: 24 },
}

type CtaGroups = typeof GROUPS
type CtaButton = typeof FIRST_BUTTON & { enabled?: boolean }
export type CtaTextStyle = CtaGroups['bodyText'] & { italic?: boolean }
export type CtaTextLayout = CtaGroups['textLayout']

/** The data of a classic call to action. */
export interface CtaPayload extends CtaGroups {
  templateId: string
  brand_kit_id: string | null
  folder_id?: string
  name: string
  displayMode: string
  position: string
  buttons: CtaButton[]
  listItems: string[]
  maxWidth: number
  backdropBlur: boolean
}

/** The colors and fonts that a brand kit gives a call to action. */
export interface CtaBrandPatch {
  brand_kit_id?: string
  headline?: Partial<CtaTextStyle>
  tagline?: Partial<CtaTextStyle>
  bodyText?: Partial<CtaTextStyle>
  buttons?: Partial<CtaButton>[]
  secondaryButton?: Partial<CtaGroups['secondaryButton']>
  background?: Partial<CtaGroups['background']>
}

/** The least contrast ratios: of large letters, and of a button on its card. */
const LEGIBLE = 3
const VISIBLE = 1.8
const INKS = ['#ffffff', '#15100c']

/** The first wanted color that is legible on the whole gradient, else the clearer of `INKS`. */
function inkOn(ends: readonly string[], ...wanted: readonly string[]): string {
  const known = ends.flatMap((end) => normalizeHexColor(end) ?? [])
  const clarity = (ink: string) =>
    normalizeHexColor(ink) ? Math.min(21, ...known.map((end) => contrastRatio(ink, end))) : LEGIBLE
  const best = INKS.toSorted((one, other) => clarity(other) - clarity(one))[0] ?? ''
  return wanted.find((ink) => clarity(ink) >= LEGIBLE) ?? best
}

/** Maps a brand kit onto a call to action; no kit gives an empty patch. */
export function ctaBrandKitPatch(kit: unknown): CtaBrandPatch {
  if (!isRecord(kit)) return {}
  const colors = recordOf(kit.colors)
  const fonts = recordOf(kit.fonts)
  const primary = textOf(colors.primary) || '#6a1fbf'
  const accent = textOf(colors.accent) || primary
  const gradientColor2 = primary === accent ? textOf(colors.background) || '#001233' : primary
  const card = [accent, gradientColor2]
  const color = inkOn(card, textOf(colors.text) || '#ffffff')
  const body = {
    color: inkOn(card, textOf(colors.secondary_text) || '#cccccc', color),
    font: textOf(fonts.body) || 'Inter',
  }
  const [from, to] = card.map((end) => normalizeHexColor(end))
  const isSeen = !from || !to || contrastRatio(from, mixHex(from, to, 0.5)) >= VISIBLE
  const own = { bgColor: accent, textColor: color, hoverColor: accent, gradientColor2: primary }
  return {
    brand_kit_id: idText(kit.id),
    headline: { color, font: textOf(fonts.heading) || 'Inter' },
    tagline: body,
    bodyText: body,
    buttons: [
      isSeen ? own : { ...own, bgColor: color, textColor: inkOn([color], accent), hoverColor: color },
    ],
    secondaryButton: { textColor: color, borderColor: color },
    background: { type: 'gradient', color: accent, gradientColor2 },
  }
}

const filledOver = <Group extends object>(group: Group, patch: object = {}): Group => ({
  ...group,
  ...Object.fromEntries(Object.entries(patch).filter(([, value]) => value)),
})

/** Gives a design the colors and fonts of a patch, and changes nothing else. */
export function applyCtaBrandPatch(cta: CtaPayload, patch: CtaBrandPatch): CtaPayload {
  const background = { ...filledOver(cta.background, patch.background), type: cta.background.type }
  const buttons = cta.buttons.map((button, index) => filledOver(button, patch.buttons?.[index]))
  const accentColor = buttons[0]?.bgColor ?? cta.theme.accentColor
  return {
    ...cta,
    brand_kit_id: patch.brand_kit_id || cta.brand_kit_id,
    headline: filledOver(cta.headline, patch.headline),
    tagline: filledOver(cta.tagline, patch.tagline),
    bodyText: filledOver(cta.bodyText, patch.bodyText),
    secondaryButton: filledOver(cta.secondaryButton, patch.secondaryButton),
    buttons,
    background,
    theme: { ...cta.theme, primaryColor: background.color, accentColor },
  }
}

/** A complete new record with the texts of a template and the look of a brand patch. */
export function createCtaDefaults(templateId = 'offer', patch: CtaBrandPatch = {}): CtaPayload {
  const content = findCtaTemplate(templateId)?.defaultContent
  const plain: CtaPayload = {
    ...structuredClone(GROUPS),
    templateId,
    brand_kit_id: null,
    name: '',
    displayMode: 'horizontal',
    position: 'bottom',
    headline: { ...GROUPS.headline, text: content?.headline ?? '' },
    tagline: { ...GROUPS.tagline, text: content?.tagline ?? '' },
    buttons: [FIRST_BUTTON],
    listItems: [],
    maxWidth: 800,
    backdropBlur: true,
  }
  return applyCtaBrandPatch(plain, patch)
}

/** A copy of a stored design with the fields of older records upgraded; anything but a record comes back as it is. */
export function normalizeCtaConfig(data: AnyRecord): AnyRecord
export function normalizeCtaConfig(data: unknown): unknown
export function normalizeCtaConfig(data: unknown): unknown {
  if (!isRecord(data)) return data
  const cta = { ...data }
  for (const key of ['headline', 'tagline', 'bodyText'])
    if (typeof cta[key] === 'string') cta[key] = { text: cta[key] }
  if (!Array.isArray(cta.buttons) && (cta.buttonText || cta.buttonUrl))
    cta.buttons = [{ text: cta.buttonText || '', url: cta.buttonUrl || '', enabled: !!cta.buttonText }]
  if (!cta.background && (cta.backgroundColor || cta.backgroundType))
    cta.background = { type: cta.backgroundType || 'solid', color: cta.backgroundColor || '#6a1fbf' }
  const [first, ...others] = listOf(cta.buttons)
  if (cta.accentColor && isRecord(first) && !first.bgColor)
    cta.buttons = [{ ...first, bgColor: cta.accentColor }, ...others]
  for (const key of ['headline', 'tagline']) {
    const line = cta[key]
    if (cta.textColor && isRecord(line) && !line.color) cta[key] = { ...line, color: cta.textColor }
  }
  if (!cta.textLayout && isRecord(cta.text_layout)) cta.textLayout = cta.text_layout
  return cta
}

/** A stored design, complete: what it lacks comes from the defaults, by default those of its template. */
export function readCta(data: unknown, given?: CtaPayload): CtaPayload {
  const stored = normalizeCtaConfig(recordOf(data))
  const defaults = given ?? createCtaDefaults(textOf(stored.templateId) || 'offer')
  const groups = (Object.keys(GROUPS) as (keyof CtaGroups)[]).map((key) => [
    key,
    overDefaults(defaults[key], stored[key]),
  ])
  return {
    ...overDefaults(defaults, stored),
    ...(Object.fromEntries(groups) as CtaGroups),
    brand_kit_id: idText(stored.brand_kit_id) || null,
    buttons: Array.isArray(stored.buttons)
      ? stored.buttons.map((button) => overDefaults(FIRST_BUTTON, button))
      : defaults.buttons,
    listItems: listOf(stored.listItems).map(textOf),
  }
}

/** The place of the free text block, each axis from 0 to 100 percent of its free range. */
export function normalizeCtaTextLayout(layout: unknown): CtaTextLayout {
  const { x, y, scrim } = overDefaults(GROUPS.textLayout, layout)
  const bound = (percent: number) => Math.min(100, Math.max(0, percent))
  return { x: bound(x), y: bound(y), scrim }
}

/** Over a background picture the text can be moved, so that it hides nothing that matters. */
export const ctaHasFreeTextBlock = ({ background }: Pick<CtaPayload, 'background'>): boolean =>
  background.type === 'image' && background.imageUrl !== ''

const SLIDES: Readonly<Record<string, string>> = {
  'vertical left': 'slide-left',
  'vertical right': 'slide-right',
  'horizontal top': 'slide-up',
  'horizontal bottom': 'slide-down',
}

/** The name of a design's entry animation; empty for none. */
export function ctaEntryAnimation(cta: unknown, displayMode: string): string {
  const { animation, position } = recordOf(cta)
  const { entry } = recordOf(animation)
  if (entry === 'none') return ''
  if (entry === 'zoom' || entry === 'bounce') return entry
  if (entry !== 'slide') return 'fade'
  if (displayMode !== 'vertical' && displayMode !== 'horizontal') return 'slide-centered'
  return SLIDES[`${displayMode} ${textOf(position)}`] ?? 'fade'
}
