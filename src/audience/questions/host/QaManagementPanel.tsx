/*
 * Shows hosts the questions of a session, filtered and sorted by votes, and opens the dialogs for
 * answering one or writing to its asker. The query supplies the questions, `useQuestionChanges`
 * gives cards and the answer dialog one shared set of actions, and a reload after a change brings
 * the new state back down. `useQuestionDialog` remembers which question is open and where the
 * focus belongs afterwards. The dialogs are rendered beside the list, so they survive when their
 * question drops out of the chosen filter.
 */
import { MessageCircleQuestion, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import type { PublicationWindow, QaQuestion } from '@protocol/room/questions'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { AudienceQaPanel } from '../audience/AudienceQaPanel'
import { LoadFailure, Segments } from '../QuestionParts'
import { toStageQuestion, type StageQuestion } from '../stage/stageQuestion'
import { useWebinarQuestionsQuery } from '../useWebinarQuestionsQuery'
import { HostQuestionCard } from './HostQuestionCard'
import { QaAnswerDialog } from './QaAnswerDialog'
import { QaPrivateMessageDialog } from './QaPrivateMessageDialog'
import { useQuestionChanges } from './useQuestionChanges'

/**
 * The keys are also the values of the chosen filter and the keys of its labels, so a new filter
 * needs a label in `names` too. A dismissed question matches only `all`, which is why the first
 * two counts need not add up to the total.
 */
const FILTERS = {
  // A question on display still awaits its answer and stays among the pending ones.
  pending: ({ status }: QaQuestion) => status === 'pending' || status === 'displayed',
  answered: ({ status }: QaQuestion) => status === 'answered',
  all: () => true,
}

function AskButton({ folderId }: { folderId: string }) {
  const t = useTranslation()
  // The open state is held here so that a submitted question can close the dialog from within.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger asChild>
        <Button variant="ghost" size="sm">
          <Plus aria-hidden />
          {t('Ask')}
        </Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('Ask a Question')}</DialogTitle>
          <DialogDescription>{t('Submit your questions during the session.')}</DialogDescription>
        </DialogHeader>
        <AudienceQaPanel submitOnly folderId={folderId} onSubmitted={() => setIsOpen(false)} />
      </DialogContent>
    </Dialog>
  )
}

/** The dialog about one question. Afterwards the focus goes back to its button, or to the filter when that has left the list. */
function useQuestionDialog(questions: readonly QaQuestion[]) {
  const filters = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<{
    kind: 'answer' | 'message'
    question: QaQuestion
    opener: Element | null
  } | null>(null)
  // `opened` is still the value from the render that made this function, so the opener can be read
  // after the state has been cleared.
  function close() {
    setOpened(null)
    // Waits a frame so that the list can render first: only then does `isConnected` tell whether
    // the button has gone. An answered question, for instance, leaves the "Pending" list together
    // with its buttons.
    requestAnimationFrame(() => {
      const target = opened?.opener?.isConnected
        ? opened.opener
        : filters.current?.querySelector('[aria-pressed=true]')
      // There may be neither an opener nor a pressed filter, and an `Element` need not be
      // focusable.
      if (target instanceof HTMLElement) target.focus()
    })
  }
  // `shown` looks the question up afresh by its id, so a colleague's answer reaches a dialog that
  // is already open. If the question has been deleted meanwhile, the copy from the moment of
  // opening keeps the dialog, and the text typed in it, alive.
  return {
    filters,
    close,
    // Has to run during the press itself, while the pressed button still has the focus.
    open: (kind: 'answer' | 'message', question: QaQuestion) =>
      setOpened({ kind, question, opener: document.activeElement }),
    shown: opened && {
      kind: opened.kind,
      question: questions.find(({ id }) => id === opened.question.id) ?? opened.question,
    },
  }
}

interface QaManagementPanelProps {
  folderId: string
  publication: PublicationWindow
  onDisplayQuestion: (question: StageQuestion) => void
  onAnswered: (question: QaQuestion) => void
}

/** The questions of the session for those who run it, the most wanted first. */
export function QaManagementPanel({
  folderId,
  publication,
  onDisplayQuestion,
  onAnswered,
}: QaManagementPanelProps) {
  const t = useTranslation()
  const { data, isError, isFetching, refetch } = useWebinarQuestionsQuery(folderId)
  const questions = data ?? []
  const changes = useQuestionChanges(folderId, publication)
  const { filters, open, close, shown } = useQuestionDialog(questions)
  const [filter, setFilter] = useState<keyof typeof FILTERS>('pending')
  // Missing votes count as 0, so votes of 1, none and 5 are listed as 5, 1, none. The sort is
  // stable: questions with equal votes keep the order in which they arrived.
  const listed = questions
    .filter(FILTERS[filter])
    .toSorted((one, other) => (other.votes ?? 0) - (one.votes ?? 0))
  // Counted over all questions and not over `listed`, so the labels stay the same whichever filter
  // is chosen.
  const names = {
    pending: t('Pending ({pending})', { pending: questions.filter(FILTERS.pending).length }),
    answered: t('Answered ({answered})', { answered: questions.filter(FILTERS.answered).length }),
    all: t('All ({total})', { total: questions.length }),
  }
  // Loading and failure are mentioned only as long as there is no data at all. When a later
  // refresh fails, the questions fetched before stay in place.
  const emptyText = isFetching && !data ? t('Loading questions…') : t('No questions in this category')
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div ref={filters} className="flex flex-col gap-1.5 px-3 pt-1.5 pb-3">
        <div className="flex items-center justify-between pl-1">
          <h3 className="text-sm font-semibold">{t('Q&A Management')}</h3>
          <AskButton folderId={folderId} />
        </div>
        <Segments label={t('Filter questions')} names={names} chosen={filter} onChoose={setFilter} />
      </div>
      {listed.length === 0 ? (
        <EmptyState
          icon={MessageCircleQuestion}
          title={isError && !data ? <LoadFailure isFetching={isFetching} onRetry={refetch} /> : emptyText}
          className="my-auto min-h-0 overflow-hidden"
        />
      ) : (
        <ul className="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto px-3 pb-3">
          {listed.map((question, index) => (
            <HostQuestionCard
              key={question.id}
              {...{ question, index, publication, changes }}
              onPreview={() => onDisplayQuestion(toStageQuestion(question))}
              onOpen={(kind) => open(kind, question)}
            />
          ))}
        </ul>
      )}
      {shown?.kind === 'answer' && (
        <QaAnswerDialog
          question={shown.question}
          publication={publication}
          changes={changes}
          onAnswered={onAnswered}
          onClose={close}
        />
      )}
      {shown?.kind === 'message' && <QaPrivateMessageDialog question={shown.question} onClose={close} />}
    </div>
  )
}
