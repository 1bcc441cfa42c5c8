import { text, type Translate } from '@/lib/language/translate'

/** The labels of a chooser, by value, in the order in which they are offered. */
export type Choices = Readonly<Record<string, string>>

const BRAND_FONTS = ['Inter', 'Roboto', 'Open Sans', 'Poppins', 'Montserrat', 'Lato', 'Playfair Display']

export const FRAME_STYLES: Choices = {
  none: text('None'),
  rounded: text('Rounded'),
  sharp: text('Sharp'),
  gradient: text('Gradient'),
}

export const LOWER_THIRD_TEMPLATES: Choices = {
  minimal: text('Minimal'),
  modern: text('Modern'),
  classic: text('Classic'),
  gradient: text('Gradient'),
  bold: text('Bold'),
  broadcast: text('Broadcast'),
  elegant: text('Elegant'),
  corporate: text('Corporate'),
  creative: text('Creative'),
}

export const WATERMARK_POSITIONS: Choices = {
  'top-left': text('Top left'),
  'top-right': text('Top right'),
  'bottom-left': text('Bottom left'),
  'bottom-right': text('Bottom right'),
}

/** A chooser's options in the interface language. */
export const optionsOf = (t: Translate, choices: Choices) =>
  Object.entries(choices).map(([value, label]) => ({ value, label: t(label) }))

/** The fonts on offer, plus the kit's own: a kit made from a website may have another one. */
export const fontOptions = (present: string) =>
  [...new Set([...BRAND_FONTS, present])].filter(Boolean).map((value) => ({ value, label: value }))

/** A family as a style, with the interface's own as the fall-back. */
export const fontStack = (family: string): string => `${JSON.stringify(family)}, var(--font-sans)`
