/*
 * Shows the call to action in a mock stage, in a frame placed as its display mode and position
 * ask. The frame and the handle for moving the text share one host element: the handle looks
 * inside that host for the iframe it measures, so both must stay within it.
 */
import { useRef } from 'react'
import { ctaHasFreeTextBlock, type CtaPayload, normalizeCtaTextLayout } from '@/elements/records/cta/cta'
import { CtaHtmlPreviewFrame } from '@/elements/stage/cta/CtaHtmlPreviewFrame'
import { cn } from '@/lib/look/classNames'
import { MockStagePreview } from '../wizard/MockStagePreview'
import { CtaTextBlockPositioner } from './CtaTextBlockPositioner'

/**
 * Sidebars take 35% of the width, kept between 120 and 200 pixels: a 400 pixel stage gives 140.
 * Positions other than "left", or "top" for a bar, fall to the opposite edge.
 */
function frameClasses({ displayMode, position }: CtaPayload): string {
  if (displayMode === 'vertical')
    return cn('inset-y-0 w-[clamp(120px,35%,200px)]', position === 'left' ? 'left-0' : 'right-0')
  if (displayMode === 'horizontal')
    return cn('inset-x-0 h-[clamp(80px,30%,150px)]', position === 'top' ? 'top-0' : 'bottom-0')
  // Cards are centred sideways. A position without the ending "_center" is centred vertically too.
  return cn(
    'inset-x-0 mx-auto h-[max(150px,48%)] w-[min(82%,380px)]',
    position === 'top_center' && 'top-[6%]',
    position === 'bottom_center' && 'bottom-[6%]',
    !position.endsWith('_center') && 'inset-y-0 my-auto',
  )
}

/** A call to action on a mock stage. Over a background picture its text can be moved. */
export function CtaPreview({
  cta,
  onMoveText,
}: {
  cta: CtaPayload
  onMoveText: (place: { x: number; y: number }) => void
}) {
  const host = useRef<HTMLDivElement>(null)
  // Must match the cases in `frameClasses`: what is neither a sidebar nor a bar is a card, and
  // just a card can dim the stage behind it.
  const isCard = cta.displayMode !== 'vertical' && cta.displayMode !== 'horizontal'
  return (
    <div className="grid size-full items-center p-3">
      <div className="aspect-16/10 max-h-full w-full">
        <MockStagePreview size="full">
          {isCard && cta.backdropBlur && <div className="absolute inset-0 bg-black/35 backdrop-blur-[3px]" />}
          <div ref={host} className={cn('absolute', frameClasses(cta))}>
            <CtaHtmlPreviewFrame cta={cta} displayMode={cta.displayMode} />
            {ctaHasFreeTextBlock(cta) && (
              <CtaTextBlockPositioner
                frameHostRef={host}
                layout={normalizeCtaTextLayout(cta.textLayout)}
                onChange={onMoveText}
              />
            )}
          </div>
        </MockStagePreview>
      </div>
    </div>
  )
}
