import { type AnyRecord, idText } from '@protocol/fields'
import { normalizeWebAddress } from '@/lib/forms/fieldChecks'
import type { RawErrorMessage } from '@/lib/language/errorText'
import { text } from '@/lib/language/translate'
import {
  createProductShowcase,
  normalizeProductShowcase,
  type ProductShowcase,
} from '../../records/showcase/productShowcase'
import {
  createShowcaseProduct,
  type ProductImage,
  type ShowcaseProduct,
} from '../../records/showcase/showcaseProduct'
import { UNREADABLE_AMOUNT } from '../../selling/AmountField'

export const SHOWCASE_IMAGE_LIMIT = 6
export const SHOWCASE_FEATURE_LIMIT = 5
const PRODUCT_IMAGE_MAX_BYTES = 5 * 1024 * 1024
export const PRODUCT_IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/gif']

/** A new product starts with empty texts, so that its fields show their placeholders. */
export const blankProduct = (): ShowcaseProduct => ({ ...createShowcaseProduct(), name: '', ctaText: '' })

const PRODUCT_FIELDS = Object.keys(createShowcaseProduct())

/** Stored products hold their fields under other names too, from which an emptied field would be filled again. */
const underOneName = (product: ShowcaseProduct) =>
  Object.fromEntries(
    Object.entries(product).filter(([name]) => PRODUCT_FIELDS.includes(name)),
  ) as ShowcaseProduct

export function readShowcaseDraft(value: AnyRecord | null): ProductShowcase {
  if (!value) return { ...createProductShowcase(), name: '', products: [blankProduct()] }
  const showcase = normalizeProductShowcase(value, { ensureProduct: true })
  return { ...showcase, products: showcase.products.map(underOneName) }
}

export const opensLink = ({ ctaType }: ShowcaseProduct): boolean =>
  ctaType !== 'message_host' && ctaType !== 'none'

/** Why a file cannot be a product's picture; null when it can. */
export function checkProductImage({ type, size }: Pick<File, 'type' | 'size'>): string | null {
  if (!PRODUCT_IMAGE_TYPES.includes(type)) return text('Use JPG, PNG, or GIF for product images.')
  return size > PRODUCT_IMAGE_MAX_BYTES ? text('Product images must be 5 MB or smaller.') : null
}

/** Marks one picture as primary: the one at `url`, else the present one, else the first. */
export function withPrimary(images: readonly ProductImage[], url?: string): ProductImage[] {
  const primary = url ?? (images.find(({ isPrimary }) => isPrimary) ?? images[0])?.url
  return images.map((image) => ({ ...image, isPrimary: image.url === primary }))
}

/** Adds a picture, unless it is there already or the list is full. */
export const withImage = (images: ProductImage[], url: string, alt: string): ProductImage[] =>
  images.length >= SHOWCASE_IMAGE_LIMIT || images.some((image) => image.url === url)
    ? images
    : withPrimary([...images, { url, alt, isPrimary: false }])

/** The first product that cannot be saved, and why; null when all can. */
export function findShowcaseFault({
  products,
}: ProductShowcase): { productId: string; error: RawErrorMessage } | null {
  for (const [index, product] of products.entries()) {
    const fault = (sentence: string) => ({
      productId: product.id,
      error: { text: sentence, vars: { number: index + 1 } },
    })
    if (!product.name.trim()) return fault(text('Give product {number} a name.'))
    if (Number.isNaN(product.price) || Number.isNaN(product.compareAtPrice))
      return { productId: product.id, error: UNREADABLE_AMOUNT }
    if (opensLink(product) && !normalizeWebAddress(product.ctaUrl).ok)
      return fault(text('Give product {number} a valid link for its button.'))
  }
  return null
}

/** The draft as it is stored and previewed. */
export const buildShowcasePayload = (draft: ProductShowcase): ProductShowcase => ({
  ...draft,
  name: draft.name.trim() || (draft.products[0]?.name.trim() ?? ''),
  products: draft.products.map((product) => ({
    ...product,
    ctaText:
      product.ctaText.trim() || (product.ctaType === 'message_host' ? text('Message Host') : text('Buy Now')),
    features: product.features.map(idText).filter(Boolean),
  })),
})
