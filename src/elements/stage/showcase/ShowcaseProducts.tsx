import { ChevronLeft, ChevronRight, Package } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { RoundButton } from './hostTools'
import { ProductCard, type ProductCardProps, ShowcaseProductImage } from './ProductCard'
import type { ShowcaseView } from './useShowcaseView'

const SLIDE_MS = 250

interface ShowcaseProductsProps extends Pick<ProductCardProps, 'showcase' | 'onBuy'> {
  view: ShowcaseView
  isHost: boolean
}

function ProductShowcaseEmptyState() {
  const t = useTranslation()
  return (
    <p className="flex flex-col items-center gap-2 rounded-2xl border border-white/10 bg-stage-tile p-8 text-sm text-white/70">
      <Package aria-hidden className="size-8" />
      {t('No products configured')}
    </p>
  )
}

/** One card at a time: the shown one slides out, then the next one in. */
function Carousel({ showcase, view, onBuy, isLarge }: ShowcaseProductsProps & { isLarge: boolean }) {
  const t = useTranslation()
  const { activeIndex, showPricing } = view
  const [shownIndex, setShownIndex] = useState(activeIndex)
  useEffect(() => {
    const timer = setTimeout(() => setShownIndex(activeIndex), prefersReducedMotion() ? 0 : SLIDE_MS)
    return () => clearTimeout(timer)
  }, [activeIndex])
  const product = showcase.products[shownIndex] ?? showcase.products[0]
  const edge = 'showcase-arrow absolute top-1/3 -translate-y-1/2'
  return (
    <div className="relative mx-auto flex min-h-0 w-full flex-col overflow-x-clip in-data-showcase-fullscreen:max-w-lg">
      {/* A new card is a new scroll area, so it starts at its top. */}
      <div
        key={`${shownIndex} ${shownIndex === activeIndex}`}
        className={cn(
          'min-h-0 in-data-showcase-fullscreen:overflow-y-auto',
          shownIndex === activeIndex ? 'showcase-slide-in' : 'showcase-slide-out',
        )}
      >
        {product && <ProductCard {...{ product, showcase, showPricing, isLarge, onBuy }} />}
      </div>
      {showcase.products.length > 1 && (
        <>
          <RoundButton
            isAlone
            icon={ChevronLeft}
            label={t('Previous product')}
            className={`${edge} left-2`}
            onClick={() => view.step(-1)}
          />
          <RoundButton
            isAlone
            icon={ChevronRight}
            label={t('Next product')}
            className={`${edge} showcase-next right-2`}
            onClick={() => view.step(1)}
          />
        </>
      )}
    </div>
  )
}

/** The products of a showcase: one of them, a grid, or a carousel. */
export function ShowcaseProducts(props: ShowcaseProductsProps) {
  const { showcase, view, isHost, onBuy } = props
  const { mode, products, layout } = showcase
  const product = products[view.activeIndex]
  const isFullscreen = layout.placement === 'fullscreen'
  const isLarge = isFullscreen || layout.size === 'large'
  const card = { showcase, onBuy, showPricing: view.showPricing }
  if (!product) return <ProductShowcaseEmptyState />
  if (mode === 'carousel') return <Carousel {...props} isLarge={isLarge} />
  if (mode === 'grid') {
    const spotlightId = products.find(({ id }) => id === view.spotlightId)?.id
    return (
      <div
        className={cn(
          'grid grid-cols-2 gap-3 p-1 @max-3xl:in-data-showcase-bar:grid-cols-1',
          layout.gridColumns === 3 && '@lg:grid-cols-3',
        )}
      >
        {products.map((one) => (
          <ProductCard
            key={one.id}
            {...card}
            product={one}
            spotlightId={spotlightId}
            onSpotlight={isHost ? view.setSpotlightId : undefined}
          />
        ))}
      </div>
    )
  }
  if (!isFullscreen) return <ProductCard key={product.id} {...card} product={product} isLarge={isLarge} />
  return (
    <div key={product.id} className="grid items-center gap-8 text-white @3xl:grid-cols-2">
      <ShowcaseProductImage
        product={product}
        showcase={showcase}
        className="aspect-square rounded-2xl @max-3xl:hidden"
      />
      <ProductCard {...card} product={product} isLarge />
    </div>
  )
}
