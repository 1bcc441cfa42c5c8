/*
 * Holds the ready-made looks a kit can start from and turns a chosen one into a full kit. Each
 * template is written as a short palette string and two font names, which template() expands into
 * named colors, fonts and a preview gradient. kitOfTemplate then adds what a template leaves out:
 * empty logos and backgrounds, and a frame and lower third that take their colors from the same
 * palette.
 */
import { text } from '@/lib/language/translate'

/**
 * "all" is a choice for filtering and not a category of its own.
 */
export const TEMPLATE_CATEGORIES = {
  all: text('All Templates'),
  corporate: text('Corporate'),
  creative: text('Creative'),
  minimal: text('Minimal'),
  bold: text('Bold'),
  elegant: text('Elegant'),
  modern: text('Modern'),
}

/**
 * Derived from the list above, so a new category is accepted as soon as it is added there, and a
 * template filed under "all" fails to compile.
 */
type Category = Exclude<keyof typeof TEMPLATE_CATEGORIES, 'all'>

function template(
  name: string,
  category: Category,
  description: string,
  palette: string,
  heading: string,
  body: string,
) {
  // Position decides the meaning, with exactly one space between colors. A doubled space would
  // yield an empty color and shift the rest by one.
  const [primary = '', accent = '', background = '', ink = '', secondary_text = ''] = palette.split(' ')
  // The id comes from the name, "Sunset Studio" giving "sunset-studio", so names must be unique
  // and a rename changes the id. Captions share the body font.
  return {
    id: name.toLowerCase().replaceAll(' ', '-'),
    name,
    category,
    description,
    colors: { primary, accent, background, text: ink, secondary_text },
    fonts: { heading, body, caption: body },
    preview: `radial-gradient(circle at 85% 15%, ${accent}, transparent 55%), linear-gradient(135deg, ${background} 15%, ${primary})`,
  }
}

/** Palettes are primary, accent, background, text and secondary text. */
export const BRAND_KIT_TEMPLATES = [
  template(
    'Boardroom',
    'corporate',
    text('Steady blues for investor updates and town halls.'),
    '#1d4ed8 #38bdf8 #0b1b3a #ffffff #a5b4cf',
    'Inter',
    'Inter',
  ),
  template(
    'Evergreen',
    'corporate',
    text('Deep greens that suit finance, health and advice.'),
    '#047857 #a3e635 #052e25 #ffffff #9cc3b6',
    'Lato',
    'Lato',
  ),
  template(
    'Sunset Studio',
    'creative',
    text('Warm coral and amber for workshops and launches.'),
    '#be123c #f59e0b #2a0f24 #fff7ed #dcb0b8',
    'Poppins',
    'Open Sans',
  ),
  template(
    'Graphite',
    'minimal',
    text('Quiet greys that leave the stage to your content.'),
    '#52525b #a1a1aa #111113 #fafafa #a1a1aa',
    'Inter',
    'Inter',
  ),
  template(
    'Voltage',
    'bold',
    text('High contrast and high energy for live shows.'),
    '#c026d3 #facc15 #0c0a14 #ffffff #b9b2cc',
    'Montserrat',
    'Roboto',
  ),
  template(
    'Gala',
    'elegant',
    text('Gold on midnight, with a serif for special evenings.'),
    '#805a14 #e7c873 #14110f #faf5e9 #b8ad98',
    'Playfair Display',
    'Lato',
  ),
  template(
    'Aurora',
    'modern',
    text('Indigo and teal for product demos and tech talks.'),
    '#4f46e5 #2dd4bf #0a1024 #f8fafc #9fabc4',
    'Poppins',
    'Inter',
  ),
  template(
    'Lagoon',
    'modern',
    text('Fresh ocean tones for classes and communities.'),
    '#0e7490 #fb923c #062430 #f0fdff #97bcc7',
    'Montserrat',
    'Open Sans',
  ),
]

/**
 * Taken from the list itself, so the type follows whatever template() returns.
 */
export type BrandKitTemplate = (typeof BRAND_KIT_TEMPLATES)[number]

/** The kit that a template starts. */
export const kitOfTemplate = ({ name, description, colors, fonts }: BrandKitTemplate) => ({
  name: `${name} Brand Kit`,
  description,
  colors,
  fonts,
  logos: { main_logo_url: '', square_logo_url: '', watermark_url: '' },
  backgrounds: [],
  frame_settings: { style: 'rounded', border_width: 2, border_color: colors.primary, shadow: true },
  lower_third: {
    template: 'modern',
    background_color: colors.background,
    text_color: colors.text,
    accent_color: colors.primary,
    show_logo: true,
  },
  overlay_defaults: { watermark_position: 'bottom-right', watermark_opacity: 0.7 },
})
