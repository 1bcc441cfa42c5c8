import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { normalizeWebAddress } from '@/lib/forms/fieldChecks'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useElementSize } from '@/lib/look/useElementSize'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { OnControlShelf } from '../../layer/ControlShelf'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { normalizeProductShowcase, type ShowcaseLayout } from '../../records/showcase/productShowcase'
import {
  showcaseAutoHideMs,
  showcaseMotionVariants,
  showcaseScrollStyle,
} from '../../records/showcase/showcaseOnStage'
import type { ShowcaseProduct } from '../../records/showcase/showcaseProduct'
import { ClickStats, ProductShowcaseControlBar, RoundButton } from './hostTools'
import { ShowcaseProducts } from './ShowcaseProducts'
import {
  showcaseBackdrop,
  showcasePlacementAlignment,
  showcaseScaleOrigin,
  showcaseWidthLimit,
} from './showcaseRules'
import { useShowcaseView } from './useShowcaseView'
import './showcase.css'

const MOTION = { duration: 250, easing: 'ease-out' }

/** Plays the panel's entrance. `leave` plays its exit and then closes it. */
function useEntrance({ animation, placement }: ShowcaseLayout, onClose?: () => void) {
  const ref = useRef<HTMLDivElement>(null)
  const [isLeaving, setLeaving] = useState(false)
  const close = useEffectEvent(() => {
    onClose?.()
    setLeaving(false)
  })
  useLayoutEffect(() => {
    const states = showcaseMotionVariants(prefersReducedMotion() ? 'fade' : animation, placement)
    const frames = (isLeaving ? [states.animate, states.exit] : [states.initial, states.animate]).map(
      ({ opacity, x = 0, y = 0, scale = 1 }) => ({
        opacity,
        transform: `translate(${x}px, ${y}px) scale(${scale})`,
      }),
    )
    const motion = ref.current?.animate(frames, { ...MOTION, fill: isLeaving ? 'forwards' : 'none' })
    const timer = isLeaving ? setTimeout(close, MOTION.duration) : undefined
    return () => {
      motion?.cancel()
      clearTimeout(timer)
    }
  }, [animation, placement, isLeaving])
  return { ref, leave: onClose && (() => setLeaving(true)) }
}

function useAutoHide(delayMs: number | null, leave?: () => void) {
  const hide = useEffectEvent(() => leave?.())
  useEffect(() => {
    if (delayMs === null) return undefined
    const timer = setTimeout(hide, delayMs)
    return () => clearTimeout(timer)
  }, [delayMs])
}

/** A product showcase on stage; in a preview it shrinks to fit. */
export default function ProductShowcaseStage({ element, isStaged, stage, onClose }: ElementRendererProps) {
  const t = useTranslation()
  const showcase = useMemo(() => normalizeProductShowcase(element.data), [element.data])
  const { layout, branding, mode } = showcase
  const { placement } = layout
  const embedded = stage.view === 'preview'
  const isHost = stage.view === 'host'
  const view = useShowcaseView(showcase)
  const { ref, leave } = useEntrance(layout, onClose)
  useAutoHide(showcaseAutoHideMs(layout, { embedded: embedded || isStaged }), leave)
  useGoogleFonts([branding.fontFamily])
  const [room, measureRoom] = useElementSize()
  const [content, measureContent] = useElementSize()
  const fit = embedded ? Math.min(1, room.height / content.height || 1) : 1

  function buy(product: ShowcaseProduct) {
    if (!isStaged) stage.actions.clickProduct?.(element, product.id)
    if (product.ctaType === 'message_host') return stage.actions.messageHost?.(() => leave?.())
    const address = normalizeWebAddress(product.ctaUrl)
    if (address.ok) openLinkInNewWindow(address.url)
  }

  const backdrop = showcaseBackdrop(layout, branding)
  const isFullscreen = placement === 'fullscreen'
  const isBar = placement === 'bottom_bar' || (placement === 'lower_third' && mode !== 'grid')
  return (
    <section
      aria-label={showcase.name}
      data-showcase-bar={isBar || undefined}
      data-showcase-fullscreen={isFullscreen || undefined}
      data-showcase-alone={(!embedded && !isFullscreen && !isBar && mode !== 'grid') || undefined}
      className={cn(
        'absolute inset-0 p-2 [container:showcase/size] sm:p-4',
        backdrop && 'pointer-events-auto',
      )}
      style={{
        background: backdrop ?? undefined,
        paddingBottom: isHost ? 'calc(var(--hv-control-shelf, 0px) + 0.5rem)' : undefined,
      }}
    >
      <div
        ref={measureRoom}
        className={cn('showcase-room flex size-full', showcasePlacementAlignment(placement))}
      >
        <div
          ref={ref}
          className={cn(
            'pointer-events-auto w-full',
            isFullscreen &&
              !embedded &&
              'flex max-h-full touch-pan-y flex-col overflow-y-auto overscroll-contain',
          )}
          style={{
            maxWidth: showcaseWidthLimit(layout, mode === 'grid' || isBar),
            scale: fit,
            transformOrigin: showcaseScaleOrigin(placement),
            ...showcaseScrollStyle(placement, { embedded }),
          }}
        >
          <div ref={measureContent} className="flex min-h-0 flex-col">
            <ShowcaseProducts showcase={showcase} view={view} isHost={isHost} onBuy={buy} />
          </div>
        </div>
      </div>
      {isHost && leave && (
        <OnControlShelf>
          <ProductShowcaseControlBar showcase={showcase} view={view} onClose={leave} />
        </OnControlShelf>
      )}
      {isHost && view.showStats && <ClickStats showcase={showcase} />}
      {!isHost && leave && (
        <RoundButton
          isAlone
          icon={X}
          label={t('Close store')}
          className="absolute top-3 right-3"
          onClick={leave}
        />
      )}
    </section>
  )
}
