/*
 * Draws a question as a fixed card above the bottom of the window, either as a host's preview or
 * live. The question passes through a lingering hook, and the card draws what that gives back, so
 * that its text is still there while it moves out. Its measured height goes to `contentRoom`,
 * which tells the stage how much of its foot is taken. Live text is also read out. The buttons
 * only call the handlers from the props; the card itself changes no question.
 */
import { Eye, MessageCircleQuestion, Radio, X } from 'lucide-react'
import { useEffect, useLayoutEffect } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useElementSize } from '@/lib/look/useElementSize'
import { useLingering } from '@/lib/motion/useLingering'
import { readOut } from '@/lib/platform/readOut'
import { contentRoom } from '@/stage/contentRoom'
import type { StageQuestion } from './stageQuestion'

const DEFAULT_OFFSET_PX = 96
const SMALLEST_HEIGHT_PX = 160
const MARGIN_PX = 16
/**
 * The same length as `duration-300` in the card's class list. Change both together, or the card is
 * removed before or after its transition ends.
 */
const RISE_MS = 300
/** Between the card and the stage's foot. */
const FOOT_GAP_PX = 12

interface StageQuestionCardProps {
  /** Keep it the same object while it is the same question. */
  question: StageQuestion | null
  onClose?: () => void
  canClose?: boolean
  /** "staged" is a preview that only this host sees. */
  phase?: 'staged' | 'live'
  /**
   * Giving it also turns on the phase badge; the button itself appears only while the phase is
   * "staged".
   */
  onGoLive?: () => void
  closeLabel?: string
  /** From the bottom of the window. */
  bottomOffsetPx?: number
}

/** If the window is too short, the card moves down and scrolls. */
function placementOf(wanted = DEFAULT_OFFSET_PX) {
  // Negative offsets become 0, and NaN or infinite ones the default. With 96 in a window 800px
  // high, the card sits at 96px and may be 688px high, which leaves 16px above it. In one of
  // 240px, it moves down to 64px and may still be 160px high.
  const offset = Number.isFinite(wanted) ? Math.max(0, wanted) : DEFAULT_OFFSET_PX
  return {
    bottom: `min(${offset}px, 100dvh - ${SMALLEST_HEIGHT_PX + MARGIN_PX}px)`,
    maxHeight: `max(${SMALLEST_HEIGHT_PX}px, 100dvh - ${offset + MARGIN_PX}px)`,
  }
}

/** Tells the stage how much of its foot the card takes. Returns the card's ref. */
function useHeightReport(isShown: boolean): (card: HTMLElement | null) => void {
  const [{ height }, measure] = useElementSize()
  // A height of 100px is reported as 112px; without a height, the gap isn't claimed either.
  const questionPx = isShown && height > 0 ? height + FOOT_GAP_PX : 0
  useLayoutEffect(() => {
    contentRoom.patch({ questionPx })
    // Runs before each new report and on unmounting, so no room stays reserved for a card that is
    // gone.
    return () => contentRoom.patch({ questionPx: 0 })
  }, [questionPx])
  return measure
}

function PhaseBadge({ isStaged }: { isStaged: boolean }) {
  const t = useTranslation()
  return isStaged ? (
    <Badge variant="warning">
      <Eye aria-hidden />
      {t('Preview · host only')}
    </Badge>
  ) : (
    <Badge className="bg-live text-white">
      <span className="size-1.5 rounded-full bg-white motion-safe:animate-breathe" />
      {t('Live')}
    </Badge>
  )
}

/** A question of the audience, floating over the lower part of the stage. */
export function StageQuestionCard({
  question,
  onClose,
  canClose = true,
  phase = 'live',
  onGoLive,
  closeLabel = text('Remove question from stage'),
  bottomOffsetPx,
}: StageQuestionCardProps) {
  const t = useTranslation()
  const { shown, isLeaving } = useLingering(question, RISE_MS)
  // A leaving card reports 0 at once, so the stage can have the room back while the card still
  // fades.
  const measure = useHeightReport(shown !== null && !isLeaving)
  // Taken from `question` and not from `shown`, so a card on its way out isn't announced. A
  // preview gives undefined and stays silent.
  const live = phase === 'live' ? question?.question : undefined
  // Depends on the text, so a new object with the same question, for example after a vote, isn't
  // read out again.
  useEffect(() => {
    if (live) readOut(`${t('Question from Audience')}: ${live}`)
  }, [live, t])
  // Returns after the hooks, which React needs in the same order at each render.
  if (!shown) return null
  const isStaged = phase === 'staged'
  return (
    <section
      ref={measure}
      aria-label={t('Question from Audience')}
      inert={isLeaving}
      style={placementOf(bottomOffsetPx)}
      className={cn(
        'dark fixed right-[calc(0.75rem+var(--studio-panel-width,0px))] left-[calc(0.75rem+var(--studio-sidebar-width,0px))] z-45 mx-auto flex max-w-2xl flex-col gap-3.5 overflow-y-auto rounded-2xl border bg-stage-tile p-4 text-foreground shadow-float sm:p-5 sideways:max-w-lg sideways:gap-1 sideways:px-3 sideways:py-2',
        'duration-300 ease-out motion-safe:transition-[opacity,translate] starting:translate-y-12.5 starting:opacity-0',
        isStaged && 'outline-2 outline-warning',
        isLeaving && 'translate-y-12.5 opacity-0',
      )}
    >
      <header className="flex items-start gap-3">
        <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-brand-gradient text-white sideways:hidden">
          <MessageCircleQuestion aria-hidden className="size-5" />
        </span>
        <div className="flex min-w-0 flex-1 flex-wrap items-center justify-between gap-x-3 gap-y-1.5">
          <div className="min-w-0 sideways:flex sideways:gap-2">
            <h2 className="text-sm font-semibold">{t('Question from Audience')}</h2>
            <p className="truncate text-sm text-muted-foreground">
              {shown.anonymous ? t('Anonymous') : shown.asker_name}
            </p>
          </div>
          {onGoLive && <PhaseBadge isStaged={isStaged} />}
        </div>
        {canClose && (
          <Button
            variant="ghost"
            size="icon"
            aria-label={t(closeLabel)}
            className="mt-0.5 -mr-1.5 text-muted-foreground"
            onClick={onClose}
          >
            <X aria-hidden />
          </Button>
        )}
      </header>
      <blockquote
        dir="auto"
        className="rounded-xl border bg-white/4 px-4 py-3.5 text-base font-medium whitespace-pre-wrap wrap-anywhere sm:text-xl sideways:border-0 sideways:bg-transparent sideways:p-0 sideways:text-sm"
      >
        {shown.question}
      </blockquote>
      {shown.votes > 0 && (
        <p className="text-sm text-muted-foreground tabular-nums">
          {shown.votes === 1
            ? t('⬆️ {count} upvote', { count: shown.votes })
            : t('⬆️ {count} upvotes', { count: shown.votes })}
        </p>
      )}
      {onGoLive && isStaged && (
        <Button size="lg" className="w-full" onClick={onGoLive}>
          <Radio aria-hidden />
          {t('Go Live to Attendees')}
        </Button>
      )}
    </section>
  )
}
