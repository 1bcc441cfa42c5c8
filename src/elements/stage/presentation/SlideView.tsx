/*
 * Shows one page of a deck, either drawn from a PDF or as a single image, and covers loading,
 * failure and retry. Both kinds of slide report to the same `show` function once they are visible,
 * which plays the transition and clears an earlier failure. Until then a spinner stands in, and a
 * failure puts a panel over the hidden slide.
 */
import { RotateCw } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { PdfCanvasViewer } from '@/components/pdf/PdfCanvasViewer'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { usePrefersReducedMotion } from '@/lib/look/mediaQueries'
import { safeLink } from '@/lib/safety/safeLink'
import type { Deck } from '../../records/media/presentation'
import { BarButton, MediaFailurePanel } from '../playback/barControls'
import { playSlideTransition } from './slideTransitions'
import type { SlideZoom } from './useSlideZoom'

const SLIDE_FAILED = text("This slide couldn't load.")

interface SlideViewProps {
  deck: Pick<Deck, 'name' | 'pdfUrl' | 'images' | 'transition'>
  page: number
  zoom: SlideZoom
  onPageCount: (count: number) => void
  /** What else to offer when the file cannot be shown. */
  fallback?: ReactNode
}

/** One page of a deck in its box, or a panel that says why it is not there. */
export function SlideView({ deck, page, zoom, onPageCount, fallback }: SlideViewProps) {
  const t = useTranslation()
  const slideRef = useRef<HTMLDivElement>(null)
  const isStill = usePrefersReducedMotion()
  // Null until the first draw of the current attempt. That brings up the spinner and also keeps
  // the first slide from playing a transition.
  const [shownPage, setShownPage] = useState<number | null>(null)
  const [failure, setFailure] = useState<{ message: string; isReconnecting?: boolean } | null>(null)
  const [attempt, setAttempt] = useState(0)
  // A PDF wins over images. Pages count from 1, so page 1 reads `images[0]`.
  const address = safeLink(deck.pdfUrl || deck.images[page - 1])
  // Without an address nothing gets loaded that could report an error, so the message is set here,
  // and the panel leaves out its retry button.
  const message = address ? failure?.message : SLIDE_FAILED
  const { zoom: scale, panX, panY } = zoom.view

  // The direction comes from the page shown before, so it is worked out ahead of the state update:
  // going from 3 to 5 gives 1, from 5 to 3 gives -1. Drawing the same page again plays nothing.
  const show = (drawn: number) => {
    if (slideRef.current && shownPage !== null && shownPage !== drawn && !isStill)
      playSlideTransition(slideRef.current, deck.transition, Math.sign(drawn - shownPage))
    setShownPage(drawn)
    setFailure(null)
  }
  // The new `attempt` is the key of the slide box, so React mounts the viewer or image afresh and
  // it loads again.
  const retry = () => {
    setFailure(null)
    setShownPage(null)
    setAttempt(attempt + 1)
  }

  // On failure the slide box turns invisible but stays mounted, so a viewer that recovers by
  // itself can still call `show` and remove the panel.
  return (
    <div className="relative min-h-0 min-w-0 flex-1 overflow-hidden">
      <div
        key={attempt}
        ref={slideRef}
        className={cn(
          'absolute inset-0',
          zoom.isZoomed && 'cursor-grab touch-none active:cursor-grabbing',
          message && 'invisible',
        )}
        {...zoom.dragging}
      >
        {address && deck.pdfUrl && (
          <PdfCanvasViewer
            {...{ panX, panY }}
            fileUrl={address}
            pageNumber={page}
            zoom={scale}
            drawsAhead={!zoom.isZoomed}
            className="*:rounded-lg"
            onLoaded={onPageCount}
            onPainted={show}
            onError={(why, details) => setFailure({ message: why, isReconnecting: details?.reconnecting })}
          />
        )}
        {address && !deck.pdfUrl && (
          <img
            src={address}
            alt={t('Presentation page {page} of {count}', { page, count: deck.images.length })}
            draggable={false}
            className="size-full object-contain"
            style={{ scale, translate: `${panX}px ${panY}px` }}
            onLoad={() => show(page)}
            onError={() => setFailure({ message: SLIDE_FAILED })}
          />
        )}
      </div>
      {!message && shownPage === null && <Spinner className="absolute inset-0 m-auto size-8 text-white/70" />}
      {message && (
        <MediaFailurePanel message={failure?.isReconnecting ? t('Reconnecting…') : t(message)}>
          {address && (
            <BarButton icon={RotateCw} tone="main" title={t('Try Again')} onClick={retry}>
              {t('Try Again')}
            </BarButton>
          )}
          {fallback}
        </MediaFailurePanel>
      )}
    </div>
  )
}
