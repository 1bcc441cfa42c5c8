/*
 * Draws one question in the hosts' list, with its votes, text, answer, facts about the asker and a
 * row of buttons. The card keeps no copy of the question: the buttons call `changes` or the
 * callbacks of the list, and a changed question comes back through the props. Its status and the
 * publication window decide which buttons and badges appear. Sharing and deleting pass through a
 * guard against presses that land on a card which has just changed its place, so the index in the
 * list has to be handed down as well.
 */
import { ChartColumn, Check, ChevronUp, Eye, Lock, MessageSquare, Share2, Trash2, Users } from 'lucide-react'
import { canShareIn, isSharedIn, type PublicationWindow, type QaQuestion } from '@protocol/room/questions'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatNumericDay } from '@/lib/time/formats'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { CardAction } from '../../chat/messages/CardAction'
import { Facts, QuestionFrame } from '../QuestionParts'
import { hasPollCreator } from './pollCreator'
import type { QuestionChanges } from './useQuestionChanges'

interface HostQuestionCardProps {
  question: QaQuestion
  /** In the list, whose order changes with every vote. */
  index: number
  /**
   * Read through `canShareIn` and `isSharedIn`: the first decides whether sharing is on offer at
   * all, the second whether this question already has it.
   */
  publication: PublicationWindow
  changes: QuestionChanges
  onPreview: () => void
  onOpen: (dialog: 'answer' | 'message') => void
}

function Actions({ question, index, publication, changes, onPreview, onOpen }: HostQuestionCardProps) {
  const t = useTranslation()
  const canMakePoll = useLive(hasPollCreator)
  // Follows the index, not the question: when another question gains votes and pushes this card
  // from place 0 to place 1, its guarded buttons ignore presses for a moment.
  const hasJustMoved = useHasJustMoved(index)
  // A press just after the card has moved was meant for another. Disabling would lose the focus.
  const ifMeant = (act: (question: QaQuestion) => unknown) => () => {
    // Only sharing and deleting need this, because they take effect with a single press. Preview,
    // the dialogs and the poll creator are called directly.
    if (!hasJustMoved) void act(question)
  }
  // Any status but 'answered' counts as open, so a dismissed question, which the list shows under
  // "All", still offers Preview and Mark Answered.
  const isOpen = question.status !== 'answered'
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      {isOpen && (
        <>
          <Button variant="outline" size="sm" className="px-2.5" onClick={onPreview}>
            <Eye aria-hidden />
            {t('Preview')}
          </Button>
          <Button variant="outline" size="sm" className="px-2.5" onClick={() => onOpen('answer')}>
            <Check aria-hidden />
            {t('Mark Answered')}
          </Button>
        </>
      )}
      {!isOpen && canShareIn(publication) && !isSharedIn(publication, question) && (
        <Button variant="outline" size="sm" disabled={changes.isUpdating} onClick={ifMeant(changes.share)}>
          <Share2 aria-hidden />
          {t('Share with attendees')}
        </Button>
      )}
      <div className="ml-auto flex pointer-coarse:-mr-2.5 pointer-coarse:*:w-9">
        {isOpen && canMakePoll && (
          <CardAction
            icon={ChartColumn}
            label={t('Make Poll')}
            onClick={() => changes.makePollFromQuestion(question)}
          />
        )}
        <CardAction icon={MessageSquare} label={t('Message')} onClick={() => onOpen('message')} />
        <CardAction
          icon={Trash2}
          label={t('Delete question: {question}', { question: question.question })}
          className="hover:text-destructive"
          onClick={ifMeant(changes.remove)}
        />
      </div>
    </div>
  )
}

/** A question as those who run the room see it, with what they can do with it. */
export function HostQuestionCard(props: HostQuestionCardProps) {
  const t = useTranslation()
  const { question, publication } = props
  const { status, answered_at, answer_text, asker_name, asker_email, anonymous } = question
  const isShared = isSharedIn(publication, question)
  // A question without a vote count shows 0, which is also the value the list sorts it by.
  const votes = (
    <span className="flex h-12 min-w-11 shrink-0 flex-col items-center justify-center rounded-lg bg-muted text-sm font-semibold tabular-nums">
      <ChevronUp aria-hidden className="size-4 text-muted-foreground" />
      {question.votes ?? 0}
    </span>
  )
  // The day of the answer needs both the status and `answered_at`; an answered question without
  // that time shows no day. The badge about who can read the question depends on `canShareIn`
  // alone, so an open question has it too, and it is left out entirely while nothing can be
  // shared.
  return (
    <QuestionFrame
      votes={votes}
      question={question.question}
      answer={answer_text}
      isAnswered={status === 'answered'}
      actions={<Actions {...props} />}
    >
      <Facts>
        {t('by {name}', { name: asker_name })}
        {anonymous && t('Anonymous to attendees')}
        {asker_email}
        {status === 'displayed' && (
          <span className="font-medium whitespace-nowrap text-primary">
            <Eye aria-hidden className="mr-1 inline size-3.5 align-[-2px]" />
            {t('Displayed')}
          </span>
        )}
        {status === 'answered' &&
          answered_at &&
          t('Answered {value}', { value: formatNumericDay(answered_at) })}
      </Facts>
      {canShareIn(publication) && (
        <Badge variant={isShared ? 'success' : 'outline'}>
          {isShared ? <Users aria-hidden /> : <Lock aria-hidden />}
          {isShared ? t('Shared with attendees') : t('Private · hosts and admins only')}
        </Badge>
      )}
    </QuestionFrame>
  )
}
