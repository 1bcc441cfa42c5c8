/*
 * Draws the first product of the element, or a blank one that bears the element's name. The card
 * passes that product to the media part, which shows picture and stock, and to the buy button,
 * which turns stock, link and view into one of several forms. An inventory of null means no stock
 * is shown, while 0 means sold out; both parts depend on that difference.
 */
import { ArrowUpRight, ShoppingBag } from 'lucide-react'
import { useState } from 'react'
import { fillSentence } from '@/lib/language/fillSentence'
import { useTranslation } from '@/lib/language/translate'
import { LIVE_ELEMENT_CONTENT_SCHEMAS, type LiveElementContent } from '../../records/designed/contentSchemas'
import type { LiveCardProps } from './LiveCardProps'
import {
  CardFrame,
  CardIcon,
  CardPrice,
  CardSubLine,
  RisingTitle,
  ExternalLinkButton,
  InertButton,
} from './parts/cardParts'
import { formatPrice, hasText } from './parts/cardTexts'
import { OdometerText } from './parts/OdometerText'

type Product = LiveElementContent<'product_showcase'>['products'][number]
type ProductProps = LiveCardProps<'product_showcase'> & { product: Product }

/** An element without a product shows its own name on a blank one. */
const blankProducts = (name: string) =>
  LIVE_ELEMENT_CONTENT_SCHEMAS.product_showcase({ products: [{ name: name || undefined }] }).products

function ProductMedia({ product: { name, imageUrl, inventory, badgeText }, level }: ProductProps) {
  const t = useTranslation()
  // Remembers which address failed and not merely that one did, so a changed `imageUrl` is tried
  // again without a reset.
  const [brokenUrl, setBrokenUrl] = useState('')
  // Built even when the inventory is null, but placed only for a count other than 0.
  const count = <OdometerText text={inventory ?? ''} dir="down" animate={level !== 'calm'} />
  return (
    <div className="hve-prod-media">
      {imageUrl && imageUrl !== brokenUrl ? (
        <img
          src={imageUrl}
          alt={name}
          loading="lazy"
          decoding="async"
          onError={() => setBrokenUrl(imageUrl)}
        />
      ) : (
        <CardIcon icon={ShoppingBag} />
      )}
      <div className="hve-prod-badges">
        {inventory !== null && (
          <span className="hve-badge" data-in>
            {inventory === 0 ? t('Sold out') : fillSentence(t('{count} left'), { count })}
          </span>
        )}
        {hasText(badgeText) && (
          <span className="hve-badge hve-badge--own" data-in>
            {badgeText}
          </span>
        )}
      </div>
    </div>
  )
}

function BuyButton({
  product: { id, inventory, ctaText, ctaUrl },
  model,
  view,
  canAnswer,
  actions,
}: ProductProps) {
  const t = useTranslation()
  // Stock is tested before the link, so a sold-out product can't be opened even if it has a
  // `ctaUrl`. Null is not 0 and passes on.
  if (inventory === 0) {
    return (
      <button type="button" className="hve-btn" disabled>
        {t('Sold out')}
      </button>
    )
  }
  const face = (
    <>
      <CardIcon icon={ShoppingBag} />
      {ctaText}
      {ctaUrl && <CardIcon icon={ArrowUpRight} />}
    </>
  )
  // With no link, an attendee gets no button at all, while the other views keep an inert one to
  // show its look. A static view stays inert even with a link.
  if (!ctaUrl || view === 'static') return view !== 'attendee' && <InertButton>{face}</InertButton>
  // Only reports the click; the anchor itself opens the page. Whoever may not answer can still
  // follow the link, unreported.
  const report = canAnswer ? () => actions.onProductClick?.(model, id) : undefined
  return (
    <ExternalLinkButton href={ctaUrl} label={ctaText} onClick={report}>
      {face}
    </ExternalLinkButton>
  )
}

/** One product with its picture, price, stock and buy link. */
export function LiveElementProductCard(props: LiveCardProps<'product_showcase'>) {
  const { model, level } = props
  const product = model.content.products[0] ?? blankProducts(model.name)[0]
  if (!product) return null
  // A price of 0 is left blank, and the older price appears only when it is higher. For 20 against
  // 30 both are shown, for 0 against 30 only the "was" price, and a missing older price counts as
  // 0.
  const { name, shortDescription, price, compareAtPrice, currency } = product
  return (
    <CardFrame model={model} level={level}>
      <ProductMedia {...props} product={product} />
      <div className="hve-body">
        <RisingTitle text={name} />
        <CardSubLine text={shortDescription} />
        <div className="hve-buy" data-in>
          <CardPrice
            price={price > 0 ? formatPrice(price, currency) : ''}
            was={(compareAtPrice ?? 0) > price ? formatPrice(compareAtPrice, currency) : ''}
          />
          <BuyButton {...props} product={product} />
        </div>
      </div>
    </CardFrame>
  )
}
