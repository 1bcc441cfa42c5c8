/*
 * Combines the attendees' list, the upvote buttons and the form for asking in one panel with two
 * tabs. The draft lives in a live store, the caller's or one made here, and feeds the form. Its
 * email also identifies the voter, so typing an address changes which questions count as upvoted.
 * After a successful submission the list is invalidated, the question is cleared and the list tab
 * returns.
 */
import { useQueryClient } from '@tanstack/react-query'
import { MessageCircleQuestion } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { EmptyState } from '@/components/ui/EmptyState'
import { statusOf } from '@/lib/api/ApiError'
import { translate, useTranslation } from '@/lib/language/translate'
import { createLive, type WritableLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { toast } from '@/lib/toasts/toast'
import { LoadFailure, Segments } from '../QuestionParts'
import { audienceQuestionsClient, questionsKeyOf } from '../questionsClient'
import { AskForm } from './AskForm'
import { AudienceQuestionCard } from './AudienceQuestionCard'
import { submitAudienceQuestion, type QuestionDraft } from './submitAudienceQuestion'
import { useAudienceQuestions } from './useAudienceQuestions'
import { useVoter } from './useVoter'

export interface AudienceQaPanelProps {
  folderId: string
  /**
   * False hides the whole panel, not just the form, and switches the list's query off.
   */
  showSubmitForm?: boolean
  /** Shows only the form, without a heading. */
  submitOnly?: boolean
  /**
   * Runs after the server has taken the question, when the box has been cleared and the tab set
   * back.
   */
  onSubmitted?: () => void
  userEmail?: string
  userName?: string
  /** Tells people apart who share a browser. Without it, their names do. */
  askerId?: string
  fillHeight?: boolean
  audiencePollingEnabled?: boolean
  /** The attendee has not started watching. */
  audienceWaiting?: boolean
  /**
   * Goes along with both the request for the list and the submitted question.
   */
  viewerAdmissionToken?: string
  /** Holds what was typed, for a page on which the panel comes and goes. */
  typed?: WritableLive<Partial<QuestionDraft>>
}

/**
 * Turns failures into toasts instead of rejecting, so the reload that the list chains to it
 * follows a failed vote as well.
 */
async function upvote(folderId: string, id: string, voterId: string): Promise<void> {
  try {
    await audienceQuestionsClient.upvote(folderId, id, voterId)
    toast.success(translate('Question upvoted'))
  } catch (error) {
    // Status 409 means that the vote is already counted, so this is a notice and not an error.
    if (statusOf(error) === 409) toast.info(translate('You already upvoted this question'))
    else toast.error(translate('Could not upvote the question. Please try again.'))
  }
}

interface QuestionListProps {
  folderId: string
  list: ReturnType<typeof useAudienceQuestions>
  email: string
  isWaiting: boolean
}

function QuestionList({
  folderId,
  list: { questions, isLoaded, isError, isFetching, refetch },
  email,
  isWaiting,
}: QuestionListProps) {
  const t = useTranslation()
  const { voterId, hasVotedFor } = useVoter(email)
  const failure = isError && <LoadFailure isFetching={isFetching} onRetry={refetch} />
  // False as soon as a list has loaded, so a later failed reload leaves the questions standing
  // without a notice. Before that, waiting takes precedence over a failure, and a failure over the
  // loading text.
  const status =
    !isLoaded &&
    (isWaiting ? t('Questions show up here once you start watching.') : failure || t('Loading questions…'))
  if (questions.length === 0)
    return (
      <EmptyState
        icon={MessageCircleQuestion}
        className="my-auto"
        title={<span role="status">{status || t('No questions shared yet. Ask yours!')}</span>}
      />
    )
  // The asker's own unshared questions can be here before the server's list is, so the status
  // stands above them instead of replacing them.
  return (
    <>
      {status && (
        <p role="status" className="pb-3 text-center text-sm text-muted-foreground">
          {status}
        </p>
      )}
      <ul className="flex flex-col gap-2">
        {questions.map((entry) => (
          <AudienceQuestionCard
            key={entry.id}
            entry={entry}
            hasVoted={hasVotedFor(entry)}
            onUpvote={() => void upvote(folderId, entry.id, voterId).then(() => refetch())}
          />
        ))}
      </ul>
    </>
  )
}

function useAsking(
  { folderId, userName = '', userEmail = '', askerId, viewerAdmissionToken, typed }: AudienceQaPanelProps,
  onAsked: () => void,
) {
  const queries = useQueryClient()
  // Created once per mount, and also when the caller brings a store, because hooks cannot be
  // called conditionally.
  const [ownStore] = useState(() => createLive<Partial<QuestionDraft>>({}))
  const store = typed ?? ownStore
  // The store holds only edited fields and lies over the defaults. With userName 'Ann' and an
  // empty store the name is 'Ann'; once the field has been cleared, the stored '' wins and 'Ann'
  // does not return.
  const draft = { name: userName, email: userEmail, question: '', isAnonymous: false, ...useLive(store) }
  const onChange = (changes: Partial<QuestionDraft>) => store.update((before) => ({ ...before, ...changes }))
  const submit = useAction(async () => {
    // Has to give the same id as the askerId passed to useAudienceQuestions below, or askers would
    // not recognise their own questions. It falls back to the page's userName, not to the name
    // typed in the form. An explicit askerId also keeps the local copy in the tab's storage.
    const asker = { askerId: askerId ?? userName, isOfTab: askerId !== undefined, viewerAdmissionToken }
    if (!(await submitAudienceQuestion(folderId, draft, asker))) return
    // The list's query key begins with this key, so it is invalidated too. The reload is not
    // awaited.
    void queries.invalidateQueries({ queryKey: questionsKeyOf(folderId) })
    // Name, email and the choice of anonymity stay for the next question.
    onChange({ question: '' })
    onAsked()
  })
  return { draft, onChange, isSubmitting: submit.isBusy, onSubmit: () => void submit.run() }
}

/** The questions panel of attendees: read, upvote, ask. */
export function AudienceQaPanel(props: AudienceQaPanelProps) {
  const {
    folderId,
    showSubmitForm = true,
    submitOnly,
    fillHeight,
    audiencePollingEnabled = true,
    audienceWaiting = false,
  } = props
  const t = useTranslation()
  // Opens on the form if the caller's store still holds an unsent question. This is read at mount
  // only.
  const [tab, setTab] = useState<'all' | 'ask'>(props.typed?.get().question ? 'ask' : 'all')
  const asking = useAsking(props, () => {
    setTab('all')
    props.onSubmitted?.()
  })
  const list = useAudienceQuestions(folderId, {
    isEnabled: audiencePollingEnabled && showSubmitForm && !submitOnly,
    isWaiting: audienceWaiting,
    askerId: props.askerId ?? props.userName ?? '',
    viewerAdmissionToken: props.viewerAdmissionToken,
  })
  // These returns stand below the hooks, which must run in the same order on every render.
  if (!showSubmitForm) return null
  if (submitOnly) return <AskForm {...asking} />
  return (
    <div className={cn('flex flex-col', fillHeight && 'min-h-0 flex-1')}>
      <div className="p-3">
        <Segments
          label={t('Q&A')}
          chosen={tab}
          onChoose={setTab}
          names={{
            all: t('Questions ({count})', { count: list.questions.length }),
            ask: t('Ask Question'),
          }}
        />
      </div>
      <div className={cn('flex flex-col overflow-y-auto px-3 pb-3', fillHeight ? 'min-h-0 flex-1' : 'h-100')}>
        {tab === 'all' ? (
          <QuestionList
            folderId={folderId}
            list={list}
            email={asking.draft.email}
            isWaiting={audienceWaiting}
          />
        ) : (
          <div className="p-1">
            <h3 className="text-base font-semibold">{t('Ask a Question')}</h3>
            <p className="mt-1 mb-5 text-sm text-muted-foreground">
              {t('Submit your questions during the session. Upvote questions you want answered.')}
            </p>
            <AskForm {...asking} />
          </div>
        )}
      </div>
    </div>
  )
}
