/*
 * Draws one past meeting as a single large button with its title, facts, badges and participants.
 * It keeps no state: the parent says whether it is being opened and handles the press.
 */
import { ChevronRight, Play } from 'lucide-react'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import type { MeetingHistorySession } from './historyRequests'
import { MeetingBadges, MeetingFacts, ParticipantAvatars } from './meetingMarks'
import { sessionTitleOf } from './sessionLabels'

const STAGGER_MS = 30
/**
 * Caps the delay so that cards far down do not appear late. At 30 ms a step, the card with index 4
 * waits 120 ms, and index 15 and all after it wait 450 ms.
 */
const MAX_STAGGERED = 15

export interface MeetingHistoryCardProps {
  session: MeetingHistorySession
  /** Its place in the page. */
  index: number
  /**
   * Swaps the arrow for a spinner that is announced to screen readers. The button itself stays
   * enabled, so `onClick` can fire again meanwhile.
   */
  isOpening: boolean
  onClick: () => void
}

/** One past meeting. The whole card opens it. */
export function MeetingHistoryCard({ session, index, isOpening, onClick }: MeetingHistoryCardProps) {
  const t = useTranslation()
  // Everything inside is a `span`, because a button may hold only phrasing content and not blocks
  // such as `div`. Nothing inside may be a link or button of its own either.
  return (
    <button
      type="button"
      className="focus-ring @container flex size-full items-center gap-4 rounded-xl border bg-card p-4 text-left transition-colors hover:border-input motion-safe:animate-rise"
      style={{
        animationDuration: '250ms',
        animationDelay: `${Math.min(index, MAX_STAGGERED) * STAGGER_MS}ms`,
      }}
      onClick={onClick}
    >
      <span className="flex min-w-0 flex-1 flex-col gap-x-6 gap-y-3 @3xl:flex-row @3xl:items-center @max-3xl:self-start">
        <span className="flex min-w-0 flex-1 flex-col gap-1.5">
          <span className="flex items-center gap-2 text-base font-semibold">
            <span className="truncate">{sessionTitleOf(session, t)}</span>
            {Boolean(session.hasReplay) && (
              <Play aria-hidden className="size-3 shrink-0 fill-current text-success" />
            )}
          </span>
          <MeetingFacts session={session} />
        </span>
        <MeetingBadges session={session} />
        <span className="empty:hidden @3xl:w-40">
          <ParticipantAvatars session={session} />
        </span>
      </span>
      {isOpening ? (
        <span role="status" aria-label={t('Loading meeting details')} className="flex">
          <Spinner />
        </span>
      ) : (
        <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      )}
    </button>
  )
}
