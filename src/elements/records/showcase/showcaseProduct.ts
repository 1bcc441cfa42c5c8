import { isRecord, listOf, recordOf, type AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { firstPresent, numberOr, presentField, textOr } from './showcaseFields'

export interface ProductImage {
  url: string
  alt: string
  isPrimary: boolean
}

/** A product of a classic showcase with every field present. */
export interface ShowcaseProduct {
  id: string
  name: string
  description: string
  shortDescription: string
  price: number
  currency: string
  compareAtPrice: number | null
  images: ProductImage[]
  ctaText: string
  ctaUrl: string
  /** "external", "message_host" or "none". */
  ctaType: string
  couponCode: string
  badgeText: string
  /** Null where no stock is shown. */
  inventory: number | null
  features: unknown[]
  [field: string]: unknown
}

const IMAGE_FIELDS = ['imageUrl', 'image_url', 'image']
const THUMBNAIL_FIELDS = ['thumbnailUrl', 'thumbnail_url']
const LINK_FIELDS = ['ctaUrl', 'buyUrl', 'buttonUrl', 'url']

/** The buy link as it is stored; the stage checks it again before it opens it. */
const cleanProductLink = (link: unknown) => textOr(link).trim()

/** One address, one record or a list of both as a list of pictures. */
function normalizeProductImages(images: unknown, alt = ''): ProductImage[] {
  const entries = Array.isArray(images) ? listOf(images) : [images]
  return entries.flatMap((entry, index) => {
    const image = typeof entry === 'string' ? { url: entry } : recordOf(entry)
    const url = textOr(presentField(image, 'url', 'file_url', 'fileUrl', 'image_url', 'imageUrl', 'src'))
    const isPrimary = Boolean(image.isPrimary ?? image.is_primary ?? index === 0)
    return url ? [{ ...image, url, alt: textOr(image.alt, alt), isPrimary }] : []
  })
}

/** A product in any of its stored shapes; what it lacks is taken from the showcase around it. */
export function normalizeShowcaseProduct(stored: unknown, position = 0, around?: unknown): ShowcaseProduct {
  const product = recordOf(stored)
  const showcase = recordOf(around)
  const read = (own: string[], shared: string[] = []) =>
    firstPresent(presentField(product, ...own), presentField(showcase, ...shared))
  const name = textOr(read(['name', 'productName', 'title'], ['name', 'title']), 'Product')
  return {
    ...product,
    id: textOr(read(['id', '_id', 'product_id', 'productId']), `prod_${position + 1}`),
    name,
    description: textOr(read(['description', 'body'], ['description', 'subtitle'])),
    shortDescription: textOr(read(['shortDescription', 'short_description', 'tagline'], ['tagline'])),
    price: numberOr(read(['price', 'amount'], ['price']), 0),
    currency: textOr(read(['currency'], ['currency']), 'USD'),
    compareAtPrice: numberOr(read(['compareAtPrice', 'compare_at_price']), null),
    images: normalizeProductImages(
      read(['images', ...IMAGE_FIELDS, ...THUMBNAIL_FIELDS], IMAGE_FIELDS),
      name,
    ),
    ctaText: textOr(read(['ctaText', 'buttonText', 'buyText'], ['ctaText', 'buttonText']), 'Buy Now'),
    ctaUrl: cleanProductLink(read(LINK_FIELDS, ['ctaUrl', 'buyUrl'])),
    ctaType: textOr(read(['ctaType', 'cta_type'], ['ctaType']), 'external'),
    couponCode: textOr(read(['couponCode', 'coupon_code'], ['couponCode'])),
    badgeText: textOr(read(['badgeText', 'badge_text'], ['badgeText'])),
    inventory: numberOr(read(['inventory', 'stock']), null),
    features: listOf(product.features).filter(Boolean),
  }
}

/** The one product that older showcases hold in their top-level fields; null when there is none. */
export function legacyShowcaseProduct(showcase: AnyRecord): AnyRecord | null {
  const read = (...names: string[]) => presentField(showcase, ...names)
  const imageUrl = read(...IMAGE_FIELDS, ...THUMBNAIL_FIELDS)
  const ctaUrl = cleanProductLink(read(...LINK_FIELDS))
  const name = read('productName', 'product_name', 'name', 'title')
  const price = read('price', 'amount')
  if (firstPresent(name, imageUrl, ctaUrl, price) === undefined) return null
  const { currency, ctaType, couponCode, badgeText, inventory, features } = showcase
  return {
    id: read('product_id', 'productId'),
    name,
    description: read('description', 'subtitle', 'subheadline'),
    shortDescription: read('shortDescription', 'short_description', 'tagline'),
    price,
    currency,
    compareAtPrice: read('compareAtPrice', 'compare_at_price'),
    imageUrl,
    ctaText: read('ctaText', 'buttonText', 'buyText'),
    ctaUrl,
    ctaType,
    couponCode,
    badgeText,
    inventory,
    features,
  }
}

/** A new product with an id of its own. */
export function createShowcaseProduct(overrides: AnyRecord = {}): ShowcaseProduct {
  const id = `prod_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`
  return normalizeShowcaseProduct({ id, ...overrides })
}

/** The picture that stands for a product. */
export function getPrimaryProductImage(product: unknown): ProductImage | null {
  if (!isRecord(product)) return null
  const source = presentField(product, 'images', ...IMAGE_FIELDS)
  const images = normalizeProductImages(source, textOr(product.name, 'Product image'))
  return images.find(({ isPrimary }) => isPrimary) ?? images[0] ?? null
}

/** A product's price as the showcase writes it: "$24.00", "EUR 24.00", "Free"; empty without a price. */
export function formatProductPrice(product: unknown): string {
  const price = numberOr(recordOf(product).price, null)
  if (price === null) return ''
  if (price === 0) return text('Free')
  const currency = textOr(recordOf(product).currency, 'USD')
  return `${currency === 'USD' ? '$' : `${currency} `}${price.toFixed(2)}`
}
