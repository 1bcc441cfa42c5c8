/*
 * Reads a stored showcase into one complete shape, so that its users need no checks for missing
 * fields. The products are settled first, because the mode and the fallback name depend on them;
 * layout and branding are then read from the same record. A setting is looked for in its own group
 * before the top level, and a default fills in what neither holds. Unknown fields are carried
 * over, and new showcases take the same path as stored ones.
 */
import { firstField, listOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import { clampNumberOr, firstPresent, pickAllowed, presentField, textOr } from './showcaseFields'
import {
  createShowcaseProduct,
  legacyShowcaseProduct,
  normalizeShowcaseProduct,
  type ShowcaseProduct,
} from './showcaseProduct'

/**
 * These lists serve twice: the readers check stored texts against them, and the types are derived
 * from them, so a choice added here is accepted and typed at once.
 */
const SHOWCASE_MODES = ['single', 'grid', 'carousel'] as const
const SHOWCASE_SIZES = ['compact', 'standard', 'large'] as const
const SHOWCASE_PLACEMENTS = ['left', 'right', 'center', 'lower_third', 'bottom_bar', 'fullscreen'] as const
const SHOWCASE_IMAGE_FITS = ['contain', 'cover'] as const
const SHOWCASE_ANIMATIONS = ['slide', 'fade', 'pop'] as const
const SHOWCASE_BUTTON_STYLES = ['gradient', 'solid', 'outline'] as const
const SHOWCASE_CARD_STYLES = ['standard', 'premium', 'minimal'] as const

type ShowcaseMode = (typeof SHOWCASE_MODES)[number]

export interface ShowcaseLayout {
  showPricing: boolean
  showInventory: boolean
  showComparePrice: boolean
  showDiscountBadge: boolean
  showFeatures: boolean
  showCoupon: boolean
  size: (typeof SHOWCASE_SIZES)[number]
  placement: (typeof SHOWCASE_PLACEMENTS)[number]
  imageFit: (typeof SHOWCASE_IMAGE_FITS)[number]
  /** Percent, 60 to 140. */
  imageScale: number
  animation: (typeof SHOWCASE_ANIMATIONS)[number]
  /** 0 stays until it is closed. */
  autoHideSeconds: number
  /** Dims the stage behind a centered or full-screen showcase. */
  backdrop: boolean
  carouselAutoAdvance: boolean
  /** Milliseconds for each product. */
  carouselInterval: number
  /**
   * Only 3, as a number or as text, gives three columns; any other value gives two.
   */
  gridColumns: 2 | 3
  cardStyle: (typeof SHOWCASE_CARD_STYLES)[number]
}

/**
 * Colors and font take any text that is not blank, while buttonStyle has to be in its list.
 */
export interface ShowcaseBranding {
  primaryColor: string
  accentColor: string
  textColor: string
  cardBackgroundColor: string
  backgroundColor: string
  fontFamily: string
  buttonStyle: (typeof SHOWCASE_BUTTON_STYLES)[number]
}

/** The data of a classic showcase with every field present. */
export interface ProductShowcase {
  name: string
  mode: ShowcaseMode
  products: ShowcaseProduct[]
  layout: ShowcaseLayout
  branding: ShowcaseBranding
  /**
   * Lets fields that are not named here pass through normalizing; they stay unknown to the type
   * checker.
   */
  [field: string]: unknown
}

const SHOWCASE_LAYOUT_DEFAULTS: Readonly<ShowcaseLayout> = {
  showPricing: true,
  showInventory: false,
  showComparePrice: true,
  showDiscountBadge: true,
  showFeatures: true,
  showCoupon: true,
  size: 'standard',
  placement: 'right',
  imageFit: 'contain',
  imageScale: 100,
  animation: 'slide',
  autoHideSeconds: 0,
  backdrop: false,
  carouselAutoAdvance: false,
  carouselInterval: 5000,
  gridColumns: 2,
  cardStyle: 'standard',
}

const SHOWCASE_BRANDING_DEFAULTS: Readonly<ShowcaseBranding> = {
  primaryColor: '#6a1fbf',
  accentColor: '#00c853',
  textColor: '#ffffff',
  cardBackgroundColor: '#0b1f3d',
  backgroundColor: '#0a0a1a',
  fontFamily: 'Inter',
  buttonStyle: 'gradient',
}

function readLayout(data: AnyRecord): ShowcaseLayout {
  const layout = recordOf(data.layout)
  const usual = SHOWCASE_LAYOUT_DEFAULTS
  // A blank text or null in the layout group does not hide a value at the top level, because
  // presence is tested in each place and then between them.
  const read = (...names: string[]) =>
    firstPresent(presentField(layout, ...names), presentField(data, ...names))
  // The ?? operator keeps a stored false, which || would replace by a default of true. The twin is
  // the snake case name unless one is given, as for showPricing, whose older name is show_prices.
  const flag = (name: keyof ShowcaseLayout, twin = toSnakeCase(name)) =>
    Boolean(firstField(layout, name, twin) ?? firstField(data, name, twin) ?? usual[name])
  // The spread comes first so that the checked values overwrite the raw ones. An unknown choice
  // falls back to its default, so size 'huge' becomes 'standard', but a number out of range moves
  // to the nearest bound: an imageScale of 200 becomes 140 and an autoHideSeconds of -5 becomes 0.
  return {
    ...layout,
    showPricing: flag('showPricing', 'show_prices'),
    showInventory: flag('showInventory'),
    showComparePrice: flag('showComparePrice'),
    showDiscountBadge: flag('showDiscountBadge'),
    showFeatures: flag('showFeatures'),
    showCoupon: flag('showCoupon'),
    size: pickAllowed(read('size'), SHOWCASE_SIZES, usual.size),
    placement: pickAllowed(read('placement', 'position'), SHOWCASE_PLACEMENTS, usual.placement),
    imageFit: pickAllowed(read('imageFit', 'image_fit'), SHOWCASE_IMAGE_FITS, usual.imageFit),
    imageScale: clampNumberOr(read('imageScale', 'image_scale'), 60, 140, usual.imageScale),
    animation: pickAllowed(read('animation'), SHOWCASE_ANIMATIONS, usual.animation),
    autoHideSeconds: clampNumberOr(
      read('autoHideSeconds', 'auto_hide_seconds'),
      0,
      120,
      usual.autoHideSeconds,
    ),
    backdrop: flag('backdrop'),
    carouselAutoAdvance: flag('carouselAutoAdvance'),
    carouselInterval: clampNumberOr(
      read('carouselInterval', 'carousel_interval'),
      1000,
      600_000,
      usual.carouselInterval,
    ),
    gridColumns: Number(read('gridColumns', 'grid_columns')) === 3 ? 3 : 2,
    cardStyle: pickAllowed(read('cardStyle', 'card_style'), SHOWCASE_CARD_STYLES, usual.cardStyle),
  }
}

function readBranding(data: AnyRecord): ShowcaseBranding {
  const branding = recordOf(data.branding)
  const usual = SHOWCASE_BRANDING_DEFAULTS
  // Snake case names are read only inside the branding group; at the top level just the camel case
  // name counts.
  const read = (name: keyof ShowcaseBranding) =>
    textOr(firstPresent(presentField(branding, name, toSnakeCase(name)), data[name]), usual[name])
  return {
    ...branding,
    primaryColor: read('primaryColor'),
    accentColor: read('accentColor'),
    textColor: read('textColor'),
    cardBackgroundColor: read('cardBackgroundColor'),
    backgroundColor: read('backgroundColor'),
    fontFamily: read('fontFamily'),
    buttonStyle: pickAllowed(read('buttonStyle'), SHOWCASE_BUTTON_STYLES, usual.buttonStyle),
  }
}

/** The stored mode; without one, a grid for several products. */
const chooseShowcaseMode = (mode: unknown, productCount: number): ShowcaseMode =>
  pickAllowed(mode, SHOWCASE_MODES, productCount > 1 ? 'grid' : 'single')

/** A showcase in any of the shapes it was ever stored in. Every reader goes through this. */
export function normalizeProductShowcase(stored: unknown, { ensureProduct = false } = {}): ProductShowcase {
  const data = recordOf(stored)
  // Stays empty when neither field has text, so that the name of the first product can stand in
  // below.
  const name = textOr(presentField(data, 'name', 'title'))
  const listed = listOf(data.products)
  // The flat fields of an older record count only when the product list is empty. When they hold
  // no product either, the null is filtered out and the list stays empty.
  const sources = listed.length > 0 ? listed : [legacyShowcaseProduct(data)].filter(Boolean)
  // The whole record goes along so that a product can take what it lacks from it, such as the
  // currency. The index gives a product without an id its place, so the second becomes prod_2.
  const products = sources.map((product, index) => normalizeShowcaseProduct(product, index, data))
  if (ensureProduct && products.length === 0) products.push(createShowcaseProduct({ name }))
  // The mode falls back to a layout stored as text: layout 'carousel' without a mode gives a
  // carousel. Since the spread comes first, the normalized fields replace their stored forms.
  return {
    ...data,
    name: name || (products[0]?.name ?? ''),
    mode: chooseShowcaseMode(firstPresent(data.mode, textOf(data.layout)), products.length),
    products,
    layout: readLayout(data),
    branding: readBranding(data),
  }
}

/** A new showcase with one product. */
export const createProductShowcase = (overrides: AnyRecord = {}): ProductShowcase =>
  normalizeProductShowcase(
    { mode: 'single', products: [createShowcaseProduct()], ...overrides },
    { ensureProduct: true },
  )
