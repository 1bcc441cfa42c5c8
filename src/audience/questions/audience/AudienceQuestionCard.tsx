/*
 * Fills the shared question card for attendees with a vote button, a line about the asker and the
 * state, and the answer once there is one. The card changes nothing itself: a click goes to the
 * caller, and the new count arrives with the next entry.
 */
import { ChevronUp } from 'lucide-react'
import { PlainButton } from '@/components/ui/PlainButton'
import { useTranslation } from '@/lib/language/translate'
import { Facts, QuestionFrame } from '../QuestionParts'
import type { ListedQuestion } from './localQuestions'

interface AudienceQuestionCardProps {
  entry: ListedQuestion
  hasVoted: boolean
  onUpvote: () => void
}

/** A question as attendees see it, with its vote button. */
export function AudienceQuestionCard({ entry, hasVoted, onUpvote }: AudienceQuestionCardProps) {
  const t = useTranslation()
  const { question, anonymous, localOnly, status } = entry
  const isAnswered = status === 'answered'
  // A question that is not shared yet cannot be voted on, and a vote cannot be repeated. Only an
  // unpressed disabled button is dimmed; a cast vote keeps its highlight.
  const votes = (
    <PlainButton
      type="button"
      aria-label={t('Upvote question: {question}', { question })}
      aria-pressed={hasVoted}
      disabled={localOnly || hasVoted}
      className="focus-ring flex h-12 min-w-11 shrink-0 flex-col items-center justify-center rounded-lg border text-sm font-semibold tabular-nums transition-colors enabled:hover:border-primary/60 enabled:hover:bg-accent not-aria-pressed:disabled:opacity-50 aria-pressed:border-primary/60 aria-pressed:bg-primary/15 aria-pressed:text-primary"
      onClick={onUpvote}
    >
      <ChevronUp aria-hidden className="size-4" />
      {entry.votes ?? 0}
    </PlainButton>
  )
  // Askers see their own name until the question is shared. An anonymous one by Ann first reads
  // 'by Ann • Anonymous to attendees • Submitted by you', and 'by Anonymous • Submitted by you'
  // once it is in the shared list and still open.
  return (
    <QuestionFrame
      votes={votes}
      question={question}
      isAnswered={isAnswered}
      answer={isAnswered ? entry.answer_text : ''}
    >
      <Facts>
        {t('by {name}', { name: anonymous && !localOnly ? t('Anonymous') : entry.asker_name })}
        {anonymous && localOnly && t('Anonymous to attendees')}
        {entry.on_stage === true && <span className="font-medium text-primary">{t('On screen')}</span>}
        {isAnswered && t('Answered')}
        {entry.isOwn ? t('Submitted by you') : status === 'pending' && t('Shared in this session')}
      </Facts>
    </QuestionFrame>
  )
}
