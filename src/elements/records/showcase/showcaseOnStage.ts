import { numberOr } from './showcaseFields'

const SLIDE_PX = 42

/** After how long the showcase hides itself; null when it stays, as it always does inside an editor. */
export function showcaseAutoHideMs(
  layout: { autoHideSeconds?: unknown } | null | undefined,
  { embedded = false } = {},
): number | null {
  const seconds = numberOr(layout?.autoHideSeconds, 0)
  return embedded || seconds <= 0 ? null : seconds * 1000
}

type MotionState = Partial<Record<'opacity' | 'scale' | 'x' | 'y', number>>

/** How the showcase comes and goes; `side` is its placement. */
export function showcaseMotionVariants(
  animation: string | undefined,
  side?: string,
): Record<'initial' | 'animate' | 'exit', MotionState> {
  if (animation === 'fade') return { initial: { opacity: 0 }, animate: { opacity: 1 }, exit: { opacity: 0 } }
  if (animation === 'pop') {
    return {
      initial: { opacity: 0, scale: 0.92 },
      animate: { opacity: 1, scale: 1 },
      exit: { opacity: 0, scale: 0.96 },
    }
  }
  const isAtSide = side === 'left' || side === 'right'
  const away = { opacity: 0, ...(isAtSide ? { x: side === 'left' ? -SLIDE_PX : SLIDE_PX } : { y: SLIDE_PX }) }
  return { initial: away, animate: { opacity: 1, x: 0, y: 0 }, exit: away }
}

const SCROLLING = {
  maxHeight: '100%',
  overflowY: 'auto',
  overscrollBehavior: 'contain',
  WebkitOverflowScrolling: 'touch',
  touchAction: 'pan-y pinch-zoom',
} as const

/** The style that lets a showcase scroll when it is taller than the stage. */
export const showcaseScrollStyle = (
  placement: string,
  { embedded = false } = {},
): Partial<typeof SCROLLING> => (embedded || placement === 'fullscreen' ? {} : SCROLLING)
