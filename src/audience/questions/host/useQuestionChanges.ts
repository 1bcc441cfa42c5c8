/*
 * Bundles what hosts can do to a question: share it, save an answer, delete it or turn it into a
 * poll. Sharing and saving go through one `update` action, so they have a common busy state and
 * the same messages. Changes on the server are followed by a reload of the room's cached
 * questions, which is how the cards and dialogs learn of them.
 */
import { useQueryClient } from '@tanstack/react-query'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { canShareIn, isSharedIn, type PublicationWindow, type QaQuestion } from '@protocol/room/questions'
import { useAction } from '@/components/actions/useAction'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { hostQuestionsClient, questionsKeyOf } from '../questionsClient'
import { OPEN_POLL_MODAL_EVENT } from './pollCreator'

/** What a host does to a question. Each says how it went, and returns whether it did. */
export function useQuestionChanges(folderId: string, publication: PublicationWindow) {
  const t = useTranslation()
  const isWebinar = useMeetingState(({ sessionType }) => isWebinarLikeSessionType(sessionType))
  const queries = useQueryClient()
  // The key is only the start of the cached keys, so every list of this room's questions is
  // refreshed.
  const reload = () => queries.invalidateQueries({ queryKey: questionsKeyOf(folderId) })
  // Sharing is expressed by the start times of the meeting and of the publication, not by a plain
  // flag, which ties it to that one publication.
  const shareFields = {
    qa_share_answer: publication.meetingStartMs,
    qa_share_publication_started_at: publication.publicationStartMs,
  }
  // The toast follows the question that the server returns, not the request: a new answer to a
  // question already shared is reported as shared. The reload comes first, so the list is up to
  // date when success is announced.
  const update = useAction(
    async ({ id }: QaQuestion, fields: object) => {
      const saved = await hostQuestionsClient.update(folderId, id, fields)
      await reload()
      const description = canShareIn(publication)
        ? t('Whoever asked sees it once you share it from the Answered tab.')
        : undefined
      if (isSharedIn(publication, saved)) toast.success(t('Question and answer shared with attendees'))
      else toast.success(t('Answer saved for hosts only'), { description })
    },
    { failed: t('Could not update the question') },
  )
  const remove = useAction(({ id }: QaQuestion) => hostQuestionsClient.remove(folderId, id).then(reload), {
    done: t('Question deleted'),
    failed: t('Could not delete the question'),
  })
  return {
    isUpdating: update.isBusy,
    remove: remove.run,
    share: (question: QaQuestion) => update.run(question, shareFields),
    // The first text that is not empty wins: the host's, then the one already stored, then a
    // standard sentence. Typing only spaces over a stored "Because." therefore keeps "Because.".
    saveQuestionAnswer(question: QaQuestion, text: string, shares: boolean) {
      const state = shares ? shareFields : { status: 'answered', answered_at: new Date().toISOString() }
      const spoken = isWebinar ? t('Answered during webinar') : t('Answered during the meeting')
      // A colleague may have written an answer while this dialog was open.
      return update.run(question, { ...state, answer_text: text.trim() || question.answer_text || spoken })
    },
    // Listeners run before `dispatchEvent` returns, so the toast comes after they have been told.
    // The cards offer this only while `hasPollCreator` is set.
    makePollFromQuestion({ id, question }: QaQuestion) {
      window.dispatchEvent(
        new CustomEvent(OPEN_POLL_MODAL_EVENT, { detail: { question, sourceQuestionId: id } }),
      )
      toast.info(t('Opening poll creator'))
    },
  }
}

export type QuestionChanges = ReturnType<typeof useQuestionChanges>
