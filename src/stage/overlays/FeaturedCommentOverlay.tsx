import { X } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, type MouseEvent } from 'react'
import { textOf, type AnyRecord } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useLingering } from '@/lib/motion/useLingering'
import { STAGE_LEVELS, STAGE_VARIABLES } from '../chrome'
import { contentRoom, takenEdges } from '../contentRoom'
import type { Box } from '../geometry/boxes'
import { readLiveBranding } from '../rules/branding/liveBranding'
import { CommentAvatar } from './CommentAvatar'
import { linkifyText } from './linkifyText'

const SLIDE_MS = 300
const CARD_GAP_PX = 8

interface FeaturedCommentOverlayProps {
  comment: AnyRecord | null | undefined
  /** Absent where nobody can dismiss the card: in a recording. */
  onUnfeature?: () => void
  branding?: unknown
  /** Gets the card's height in px, and 0 when it is gone. */
  onHeightChange?: (height: number) => void
}

function useReportedHeight(isShown: boolean, onHeightChange?: (height: number) => void) {
  const card = useRef<HTMLElement>(null)
  const report = useEffectEvent((height: number) => onHeightChange?.(height))
  useEffect(() => {
    const element = isShown ? card.current : null
    report(element?.offsetHeight ?? 0)
    if (!element) return undefined
    const observer =
      typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(() => report(element.offsetHeight))
    observer?.observe(element)
    return () => {
      observer?.disconnect()
      report(0)
    }
  }, [isShown])
  return card
}

/** How many pixels the message must rise to lie over no card; null if there is no free place. */
function liftOver(cards: readonly Box[], { offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement) {
  const beneath = cards
    .filter(({ x, width }) => x < offsetLeft + offsetWidth && x + width > offsetLeft)
    .toSorted((one, other) => other.y + other.height - (one.y + one.height))
  let top = offsetTop
  for (const { y, height } of beneath)
    if (y < top + offsetHeight && y + height > top) top = y - offsetHeight - CARD_GAP_PX
  return top < 0 ? null : offsetTop - top
}

/** Moves the message off the cards, on which people answer, bid and pay. */
function useLiftOverCards(cardRef: RefObject<HTMLElement | null>, comment: unknown): void {
  const cards = useLive(contentRoom, (room) => room.cards)
  useLayoutEffect(() => {
    const card = cardRef.current
    if (!card) return
    const lift = liftOver(cards, card)
    card.style.visibility = lift === null ? 'hidden' : ''
    card.style.transform = lift ? `translateY(${-lift}px)` : ''
  }, [cardRef, cards, comment])
}

const veiled = (color: string) => `color-mix(in srgb, ${color} 93%, transparent)`

/** A chat message on the stage, in its lower left corner and in the brand's colors. */
export function FeaturedCommentOverlay({
  comment,
  onUnfeature,
  branding,
  onHeightChange,
}: FeaturedCommentOverlayProps) {
  const t = useTranslation()
  const { shown, isLeaving } = useLingering(comment, SLIDE_MS)
  // Above prices and tickers that run along the foot.
  const bottomLift = useLive(contentRoom, (room) => takenEdges(room).bottom)
  const card = useReportedHeight(!isLeaving, onHeightChange)
  useLiftOverCards(card, shown)
  if (!shown) return null
  const { font, primaryColor, accentColor } = readLiveBranding(branding)
  // Clicks on the close button bubble up to this handler, so it has none itself.
  const dismiss = ({ target }: MouseEvent) => (target as Element).closest('a') ?? onUnfeature?.()
  return (
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-noninteractive-element-interactions -- keyboards have its button
    <figure
      ref={card}
      data-testid="featured-comment"
      inert={isLeaving}
      className={cn(
        'absolute left-4 flex max-w-[min(28rem,100%-2rem)] gap-3 rounded-2xl p-4 text-white shadow-float backdrop-blur-md',
        'duration-300 ease-out motion-safe:transition-[opacity,translate] starting:-translate-x-10 starting:opacity-0',
        onUnfeature && 'cursor-pointer pr-11',
        isLeaving && '-translate-x-10 opacity-0',
      )}
      style={{
        zIndex: STAGE_LEVELS.featuredComment,
        bottom: `calc(1rem + ${bottomLift ?? `var(${STAGE_VARIABLES.canvasBottom}, 0px)`})`,
        backgroundImage: `linear-gradient(135deg, ${veiled(primaryColor)}, ${veiled(accentColor)})`,
        fontFamily: `${JSON.stringify(font)}, var(--font-sans)`,
      }}
      onClick={dismiss}
    >
      <CommentAvatar
        msg={shown}
        loading="eager"
        className="size-12 ring-2 ring-white/40"
        textClassName="text-base"
      />
      <div className="min-w-0 text-shadow-sm">
        <figcaption className="truncate text-sm font-bold">{textOf(shown.user)}</figcaption>
        <blockquote className="mt-0.5 max-h-[40vh] overflow-y-auto text-base leading-snug font-medium whitespace-pre-wrap wrap-anywhere">
          {linkifyText(textOf(shown.message), 'featured')}
        </blockquote>
      </div>
      {onUnfeature && (
        <button
          type="button"
          aria-label={t('Dismiss attached comment')}
          className="focus-ring absolute top-2 right-2 grid size-7 place-items-center rounded-full bg-black/25 transition-colors hover:bg-black/45"
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </figure>
  )
}
