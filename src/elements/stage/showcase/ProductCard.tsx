import { ExternalLink, MessageCircle, Package, ShoppingCart, Star, Tag } from 'lucide-react'
import { useState } from 'react'
import { idText } from '@protocol/fields'
import { filledWith } from '@/lib/branding/brandColors'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import type { ProductShowcase } from '../../records/showcase/productShowcase'
import {
  formatProductPrice,
  getPrimaryProductImage,
  type ShowcaseProduct,
} from '../../records/showcase/showcaseProduct'
import { productBadges, showcaseButtonStyle } from './showcaseRules'

interface ProductProps {
  product: ShowcaseProduct
  showcase: ProductShowcase
}

const NAME_SIZES = { premium: 'text-lg', standard: 'text-base', minimal: 'text-sm' }

/** A product's main picture, fitted and scaled as the showcase says; a package where there is none or it fails to load. */
export function ShowcaseProductImage({
  product,
  showcase: { layout },
  className,
}: ProductProps & { className?: string }) {
  const image = getPrimaryProductImage(product)
  const [broken, setBroken] = useState('')
  const address = image?.url === broken ? null : safeLink(image?.url)
  return (
    <div
      className={cn(
        'relative grid place-items-center overflow-hidden',
        address ? 'bg-black/20' : 'bg-linear-135 from-brand-purple/30 to-brand-green/20',
        className,
      )}
    >
      {address ? (
        <img
          src={address}
          alt={image?.alt || product.name}
          className="absolute inset-0 size-full"
          style={{ objectFit: layout.imageFit, scale: layout.imageScale / 100 }}
          onError={() => setBroken(image?.url ?? '')}
        />
      ) : (
        <Package aria-hidden className="size-1/3 stroke-1 opacity-50" />
      )}
    </div>
  )
}

function Badges({ product, showcase: { layout, branding } }: ProductProps) {
  const t = useTranslation()
  const colors = { own: branding.primaryColor, discount: branding.accentColor, stock: '#dc2626' }
  return (
    <div className="absolute top-2 left-2 flex max-w-[70%] flex-col items-start gap-1 in-data-showcase-bar:max-w-[30%]">
      {productBadges(t, product, layout).map(({ kind, label }) => (
        <span
          key={kind}
          style={filledWith(colors[kind])}
          className="max-w-full truncate rounded-full px-2 py-0.5 text-xs font-bold shadow-sm"
        >
          {label}
        </span>
      ))}
    </div>
  )
}

function BuyButton({ product, showcase: { branding }, onBuy }: ProductProps & { onBuy: () => void }) {
  const t = useTranslation()
  const { ctaType, ctaText, ctaUrl, inventory } = product
  const isMessage = ctaType === 'message_host'
  const Icon = isMessage ? MessageCircle : ShoppingCart
  return (
    <button
      type="button"
      disabled={inventory === 0}
      onClick={onBuy}
      style={showcaseButtonStyle(branding)}
      className="showcase-buy focus-ring mt-1 flex min-h-11 items-center justify-center gap-2 rounded-lg px-3 py-2 text-sm font-semibold transition enabled:hover:brightness-110 disabled:opacity-50"
    >
      <Icon aria-hidden className="size-4 shrink-0" />
      {inventory === 0 ? t('Sold Out') : t(ctaText || (isMessage ? 'Message Host' : 'Buy Now'))}
      {ctaUrl && !isMessage && <ExternalLink aria-hidden className="size-3 shrink-0 opacity-70" />}
    </button>
  )
}

function Facts({ product, showcase: { layout, branding }, isLarge }: ProductProps & { isLarge: boolean }) {
  const { name, description, shortDescription, features } = product
  const { cardStyle, showFeatures } = layout
  const words = isLarge ? description : shortDescription || description
  return (
    <>
      <h3 className={cn('line-clamp-2 leading-snug font-semibold tracking-tight', NAME_SIZES[cardStyle])}>
        {name}
      </h3>
      {cardStyle !== 'minimal' && words && <p className="-mt-1 line-clamp-2 text-sm opacity-75">{words}</p>}
      {cardStyle === 'premium' && showFeatures && (
        <ul className="flex flex-col gap-1 text-sm empty:hidden">
          {features.slice(0, 3).map((feature, index) => (
            <li key={index} className="flex gap-2">
              <Star
                aria-hidden
                className="mt-0.75 size-3.5 shrink-0 fill-current"
                style={{ color: branding.accentColor }}
              />
              {idText(feature)}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

export interface ProductCardProps extends ProductProps {
  isLarge?: boolean
  showPricing: boolean
  /** The id of the product that stands out, if one does. */
  spotlightId?: string | null
  onBuy: (product: ShowcaseProduct) => void
  /** For the host, in a grid. */
  onSpotlight?: (id: string | null) => void
}

/** One product of a showcase. */
export function ProductCard({
  product,
  showcase,
  isLarge = false,
  showPricing,
  spotlightId,
  onBuy,
  onSpotlight,
}: ProductCardProps) {
  const t = useTranslation()
  const { layout, branding } = showcase
  const { id, compareAtPrice, couponCode, ctaType } = product
  const isSpotlighted = spotlightId === id
  const isPremium = layout.cardStyle === 'premium'
  const ground = branding.cardBackgroundColor
  const spotlightLabel = isSpotlighted ? t('Remove spotlight') : t('Spotlight product (only for you)')
  return (
    <article
      className={cn(
        'showcase-card group',
        isPremium && 'ring ring-white/20',
        isSpotlighted ? 'scale-102' : spotlightId && 'opacity-42',
      )}
      style={{
        backgroundColor: ground,
        backgroundImage: isPremium ? `linear-gradient(145deg, ${ground}, rgb(255 255 255 / 6%))` : undefined,
        color: branding.textColor,
        fontFamily: `"${branding.fontFamily}", Inter, sans-serif`,
      }}
    >
      <ShowcaseProductImage
        product={product}
        showcase={showcase}
        className={cn('showcase-picture', isLarge ? 'aspect-4/3' : 'aspect-square')}
      />
      <Badges product={product} showcase={showcase} />
      {onSpotlight && (
        <button
          type="button"
          title={spotlightLabel}
          aria-label={spotlightLabel}
          onClick={() => onSpotlight(isSpotlighted ? null : id)}
          className="focus-ring absolute top-2 right-2 grid size-9 place-items-center rounded-full bg-black/60 text-white opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100 pointer-coarse:opacity-100"
        >
          <Star aria-hidden className={cn('size-4', isSpotlighted && 'fill-current')} />
        </button>
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-2 p-3.5 wrap-anywhere">
        <Facts product={product} showcase={showcase} isLarge={isLarge} />
        <div className="mt-auto flex flex-wrap items-baseline gap-x-2 gap-y-1.5 tabular-nums empty:hidden">
          {showPricing && (
            <span className="text-xl font-bold" style={{ color: branding.accentColor }}>
              {t(formatProductPrice(product))}
            </span>
          )}
          {showPricing && layout.showComparePrice && Boolean(compareAtPrice) && (
            <s className="text-sm opacity-60">{formatProductPrice({ ...product, price: compareAtPrice })}</s>
          )}
        </div>
        {layout.showCoupon && couponCode && (
          <span className="flex items-center gap-1.5 self-start rounded-md border border-dashed border-current/40 px-2 py-1 font-mono text-xs">
            <Tag aria-hidden className="size-3 shrink-0" />
            {couponCode}
          </span>
        )}
        {ctaType !== 'none' && (
          <BuyButton product={product} showcase={showcase} onBuy={() => onBuy(product)} />
        )}
      </div>
    </article>
  )
}
