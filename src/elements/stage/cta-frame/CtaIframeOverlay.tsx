/*
 * Shows a call to action as a sandboxed frame, placed either as a centered card over the stage or
 * as a panel or band at one of its edges. The outer component reads mode, position and entry
 * animation from the loose data, fills in defaults and picks one of the two placements. Both draw
 * the same frame and run the same motion for coming and going. Only the centered card follows its
 * content: the framed document posts its height, and a listener that checks the sender passes it
 * to the card's style.
 */
import { X } from 'lucide-react'
import { useEffect, useMemo, useRef, useState, type Ref } from 'react'
import { idText, numberOf, numberOrNull, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { trustedFrameDocument } from '@/lib/safety/trustedTypes'
import { buildCtaDocument } from '../cta/buildCtaDocument'
import { useComeAndGo, type ComeAndGo } from '../useComeAndGo'
import {
  CTA_FRAME_SANDBOX,
  ctaCenteredPlacement,
  ctaEntryVariants,
  ctaOverlaySizeStyle,
  STAGE_BOTTOM,
  STAGE_TOP,
} from './ctaOverlayRules'

/**
 * Used until the document has reported its own height, so the card does not start out flat.
 */
const FIRST_HEIGHT_PX = 200
/**
 * The layer behind a centered card fades whatever motion the card itself has, so a sliding card
 * does not drag its backdrop along.
 */
const LAYER_FADE = ctaEntryVariants('fade', 'centered', 'center')

interface CtaIframeOverlayProps {
  /** The call to action's data, with its `name` and `id`. */
  cta?: AnyRecord | null
  /**
   * Without it no dismiss button is drawn.
   */
  onClose?: () => void
  /** Presses beside a centered card reach the stage. */
  passthroughBackdrop?: boolean
  /** A side panel or band takes the whole box that its caller has sized. */
  fill?: boolean
  isLeaving?: boolean
}

/**
 * What both placements get once the outer component has ruled out missing data and settled the
 * defaults.
 */
interface PlacedProps extends CtaIframeOverlayProps {
  cta: AnyRecord
  mode: string
  position: string
  motion: ComeAndGo
}

function CtaDismissButton({ onClose, side = 'right' }: { onClose: () => void; side?: 'left' | 'right' }) {
  const t = useTranslation()
  return (
    <button
      type="button"
      aria-label={t('Dismiss call-to-action')}
      className={cn(
        'focus-ring absolute top-2 z-10 grid size-7 place-items-center rounded-full bg-black/60 text-white backdrop-blur-sm',
        'transition-colors after:absolute after:-inset-2 hover:bg-black/80',
        side === 'left' ? 'left-2' : 'right-2',
      )}
      onClick={onClose}
    >
      <X aria-hidden className="size-4" />
    </button>
  )
}

/**
 * Builds the document and loads it through srcDoc. Only a centered card asks it to report its
 * size; panels and bands get theirs from the stage, so they pass no ref and listen to nothing.
 */
function CtaFrame({ cta, mode, ref }: { cta: AnyRecord; mode: string; ref?: Ref<HTMLIFrameElement> }) {
  const t = useTranslation()
  const html = buildCtaDocument(cta, mode, { resizeToContent: mode === 'centered' })
  // A new trusted value, even of the same text, would load the frame again.
  const source = useMemo(() => trustedFrameDocument(html), [html])
  return (
    <iframe
      ref={ref}
      title={textOf(cta.name) || t('Call to action')}
      sandbox={CTA_FRAME_SANDBOX}
      srcDoc={source}
      className="block size-full border-0 scheme-normal"
    />
  )
}

/** The height that the framed document reports. Its messages have no origin: compare the sender. */
function useReportedHeight() {
  const frameRef = useRef<HTMLIFrameElement>(null)
  const [height, setHeight] = useState(FIRST_HEIGHT_PX)
  useEffect(() => {
    const listen = ({ source, data }: MessageEvent) => {
      const message = recordOf(data)
      // A height that is missing or not a number becomes 0 and is dropped by the check below, so
      // the last good height stays.
      const reported = numberOrNull(message.height) ?? 0
      // The first test rules out a message without a source, which could otherwise equal the null
      // window of a frame that is not attached.
      const isOwn = source && source === frameRef.current?.contentWindow
      if (isOwn && message.type === 'halvo-cta-size' && reported > 0) setHeight(reported)
    }
    window.addEventListener('message', listen)
    // The listener sits on the window and outlives the component unless it is removed here.
    return () => window.removeEventListener('message', listen)
  }, [])
  return { frameRef, height }
}

/**
 * Stacks two moving boxes: the layer fades and the card runs the chosen motion, both driven by
 * isLeaving. The card takes the reported height but is capped at four fifths of the layer. It
 * takes presses itself, so it stays usable when the layer lets them through.
 */
function CtaCenteredFrame({
  cta,
  mode,
  position,
  motion,
  onClose,
  passthroughBackdrop,
  isLeaving,
}: PlacedProps) {
  const layerRef = useComeAndGo(LAYER_FADE, isLeaving)
  const cardRef = useComeAndGo(motion, isLeaving)
  const { frameRef, height } = useReportedHeight()
  return (
    <div
      ref={layerRef}
      className={cn(
        'absolute inset-0 z-45 flex justify-center',
        passthroughBackdrop ? 'pointer-events-none' : 'pointer-events-auto',
        Boolean(cta.backdropBlur) && 'bg-black/50 backdrop-blur-xs',
      )}
      style={ctaCenteredPlacement(position)}
    >
      <div
        ref={cardRef}
        className="pointer-events-auto relative max-h-4/5 overflow-hidden rounded-2xl shadow-2xl ring ring-white/10"
        style={{ width: 'clamp(300px, 80%, 900px)', maxWidth: numberOf(cta.maxWidth) || 800, height }}
      >
        {onClose && <CtaDismissButton onClose={onClose} />}
        <CtaFrame ref={frameRef} cta={cta} mode={mode} />
      </div>
    </div>
  )
}

/** By the stage's edge: the panel's place among its neighbors, its border and its margins. */
const EDGES = {
  left: { className: 'order-first self-stretch border-r', marginTop: STAGE_TOP, marginBottom: STAGE_BOTTOM },
  right: { className: 'order-last self-stretch border-l', marginTop: STAGE_TOP, marginBottom: STAGE_BOTTOM },
  top: { className: 'order-first w-full border-b', marginTop: STAGE_TOP },
  bottom: { className: 'order-last w-full border-t', marginBottom: STAGE_BOTTOM },
}

/**
 * Settles on an edge for any position. A vertical panel goes right unless it says left, and a
 * horizontal band goes bottom unless it says top, so the default 'center' ends up right or bottom.
 */
function edgeOf(mode: string, position: string): keyof typeof EDGES {
  if (mode === 'vertical') return position === 'left' ? 'left' : 'right'
  return position === 'top' ? 'top' : 'bottom'
}

function CtaEdgeFrame({ cta, mode, position, motion, onClose, fill, isLeaving }: PlacedProps) {
  const ref = useComeAndGo(motion, isLeaving)
  const edge = edgeOf(mode, position)
  // Splits off the classes, so that what remains is just the margins and can go straight into the
  // style.
  const { className, ...margins } = EDGES[edge]
  // Fills the one axis that the mode sizes: the width of a side panel, the height of a band. The
  // other axis comes from the edge's classes.
  const whole = mode === 'vertical' ? { width: '100%' } : { height: '100%' }
  // The dismiss button sits on the inner side of a right panel, toward the stage, and on the right
  // everywhere else.
  return (
    <div
      ref={ref}
      className={cn('pointer-events-auto relative z-45 shrink-0 border-white/10 shadow-2xl', className)}
      style={{ ...margins, ...(fill ? whole : ctaOverlaySizeStyle(mode)) }}
    >
      {onClose && <CtaDismissButton onClose={onClose} side={edge === 'right' ? 'left' : 'right'} />}
      <CtaFrame cta={cta} mode={mode} />
    </div>
  )
}

/** A classic call to action in its sandboxed frame: a centered card, or a side panel or band in a flex box. */
export function CtaIframeOverlay({ cta, ...props }: CtaIframeOverlayProps) {
  if (!cta) return null
  const mode = textOf(cta.displayMode) || 'centered'
  const position = textOf(cta.position) || 'center'
  const motion = ctaEntryVariants(textOf(recordOf(cta.animation).entry), mode, position)
  // Only the vertical and horizontal modes have a size of their own, so whichever other mode comes
  // in is shown as a centered card.
  const Placed = ctaOverlaySizeStyle(mode) ? CtaEdgeFrame : CtaCenteredFrame
  // The key mounts a new frame when another call to action takes over, so the height starts at 200
  // again and the entry motion runs anew.
  return <Placed key={idText(cta.id)} {...props} cta={cta} mode={mode} position={position} motion={motion} />
}
