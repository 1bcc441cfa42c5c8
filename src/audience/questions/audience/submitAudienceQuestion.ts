/*
 * Checks a typed question, sends it, keeps a local copy for its asker and reports the outcome in a
 * toast. The returned boolean tells the caller whether to clear the form.
 */
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { audienceQuestionsClient } from '../questionsClient'
import { keepLocalQuestion, type LocalQaQuestion } from './localQuestions'

/** The fields of the form as they were typed. */
export interface QuestionDraft {
  name: string
  email: string
  question: string
  isAnonymous: boolean
}

function sayNotAnonymous(): void {
  toast.warning(translate('Question submitted with your name'), {
    description: translate(
      'Anonymity was not saved by the server. The host can see your name and may share it with attendees.',
    ),
    duration: 10_000,
  })
}

/** Asks a question and says how that went. Returns whether the server has it. */
export async function submitAudienceQuestion(
  folderId: string,
  draft: QuestionDraft,
  {
    askerId,
    isOfTab,
    viewerAdmissionToken,
  }: Pick<LocalQaQuestion, 'isOfTab'> & { askerId: string; viewerAdmissionToken?: string },
): Promise<boolean> {
  // Trimmed before the check, so a field of spaces counts as empty. The email may stay empty.
  const asked = { question: draft.question.trim(), asker_name: draft.name.trim() }
  if (!asked.question || !asked.asker_name) {
    toast.error(translate('Please fill in all fields'))
    return false
  }
  try {
    const fields = {
      ...asked,
      asker_email: draft.email.trim(),
      anonymous: draft.isAnonymous,
      viewerAdmissionToken,
    }
    // The server's answer on anonymity goes into the copy, not the asker's wish. If it sends no
    // createdAt, this browser's clock fills in.
    const {
      id,
      anonymous,
      awaiting_session,
      createdAt = new Date().toISOString(),
    } = await audienceQuestionsClient.ask(folderId, fields)
    // Without an id the copy could not be matched with the shared question later, so none is kept;
    // the submission still counts as successful.
    if (id)
      keepLocalQuestion(folderId, {
        ...asked,
        id,
        askedAs: askerId,
        isOfTab,
        createdAt,
        anonymous: anonymous === true,
        ...(awaiting_session && { awaiting: true }),
      })
    // Anything but a plain true means that the wish for anonymity was not confirmed.
    if (draft.isAnonymous && anonymous !== true) sayNotAnonymous()
    else toast.success(translate('Question submitted!'))
    return true
  } catch (error) {
    logger.error('Failed to submit question:', error)
    toast.error(translate('Failed to submit question'))
    return false
  }
}
