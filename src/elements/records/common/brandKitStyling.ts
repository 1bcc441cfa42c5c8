import { listOf, recordOf, type AnyRecord, firstFilled } from '@protocol/fields'

/** As much of a brand kit as styles an element. */
export interface StylingKit {
  id?: string
  colors?: Partial<Record<'primary' | 'accent' | 'secondary' | 'background' | 'text', string>>
  fonts?: Partial<Record<'heading' | 'body', string>>
}

type MaybeKit = StylingKit | null | undefined

/** Lays the fields that `style` makes over one group of the record, and notes the kit. */
function styleGroup<Data extends object>(
  data: Data,
  kit: StylingKit,
  group: string,
  style: (own: AnyRecord) => AnyRecord,
): Data {
  const own = recordOf(recordOf(data)[group])
  return { ...data, brand_kit_id: kit.id, [group]: { ...own, ...style(own) } }
}

/** A poll in the kit's look. Its options take turns with all its colors but the background. */
export function applyPollBrandKit<Data extends object>(poll: Data, kit: MaybeKit): Data {
  if (!kit) return poll
  const { colors = {}, fonts = {} } = kit
  const accent = firstFilled(colors.accent, colors.primary, '#00c853')
  const palette = [accent, colors.primary || accent, colors.secondary, colors.text].filter(
    (color) => color && color !== colors.background,
  )
  const options = listOf(recordOf(poll).options).map((option, index) => ({
    ...(typeof option === 'string' ? { text: option } : recordOf(option)),
    color: palette[index % palette.length] ?? accent,
  }))
  return styleGroup({ ...poll, options }, kit, 'appearance', (own) => ({
    accent_color: accent,
    background_color: firstFilled(colors.background, own.background_color, '#001233ee'),
    text_color: firstFilled(colors.text, own.text_color, '#ffffff'),
    font_family: firstFilled(fonts.heading, fonts.body, own.font_family, 'Inter'),
  }))
}

/** A lead form in the kit's colors. */
export function applyLeadCaptureBrandKit<Data extends object>(form: Data, kit: MaybeKit): Data {
  if (!kit) return form
  const { colors = {} } = kit
  return styleGroup(form, kit, 'branding', (own) => ({
    primaryColor: firstFilled(colors.primary, own.primaryColor, '#6a1fbf'),
    buttonColor: firstFilled(colors.accent, colors.primary, own.buttonColor, '#00c853'),
    backgroundColor: firstFilled(colors.background, own.backgroundColor, '#1F2937'),
  }))
}

/** A product showcase in the kit's colors and font. */
export function applyProductShowcaseBrandKit<Data extends object>(showcase: Data, kit: MaybeKit): Data {
  if (!kit) return showcase
  const { colors = {}, fonts = {} } = kit
  return styleGroup(showcase, kit, 'branding', (own) => ({
    primaryColor: firstFilled(colors.primary, own.primaryColor, '#6a1fbf'),
    accentColor: firstFilled(colors.accent, colors.primary, own.accentColor, '#00c853'),
    backgroundColor: firstFilled(colors.background, own.backgroundColor, '#0a0a1a'),
    textColor: firstFilled(colors.text, own.textColor, '#ffffff'),
    cardBackgroundColor: firstFilled(colors.background, own.cardBackgroundColor, '#0b1f3d'),
    buttonStyle: firstFilled(own.buttonStyle, 'gradient'),
    fontFamily: firstFilled(fonts.heading, fonts.body, own.fontFamily, 'Inter'),
  }))
}

/** An auction in the kit's colors. */
export function applyAuctionBrandKit<Data extends object>(auction: Data, kit: MaybeKit): Data {
  if (!kit) return auction
  const { colors = {} } = kit
  return styleGroup(auction, kit, 'branding', (own) => ({
    primaryColor: firstFilled(colors.primary, own.primaryColor),
    accentColor: firstFilled(colors.accent, own.accentColor),
  }))
}

/** A checkout in the kit's color. */
export function applyCheckoutBrandKit<Data extends object>(checkout: Data, kit: MaybeKit): Data {
  if (!kit) return checkout
  return styleGroup(checkout, kit, 'branding', (own) => ({
    primaryColor: firstFilled(kit.colors?.primary, own.primaryColor),
  }))
}
