import { textOf } from '@protocol/fields'
import { QUESTION_ENTITY, QUESTIONS } from '../../live/questions/questions'
import type { Platform } from '../../platform'
import { sessionsIn } from '../eventRecords'
import { findRegistration, registrationsIn } from '../registrations/registration'

/** Files a question under the session that its room holds, and notes that its asker asked: follow-ups need both. */
export function followQuestions(platform: Platform) {
  platform.events.on(['record.created'], ({ ownerId, data }) => {
    if (data.kind !== QUESTION_ENTITY) return
    const questions = platform.records.of(QUESTIONS)
    const question = questions.get(textOf(data.id))
    const session = question && sessionsIn(platform).find({ ownerId, heldInRoomId: question.roomId })
    if (!session) return
    questions.update(question.id, { folderId: session.id })
    const asker = question.askerEmail ? findRegistration(platform, session.id, question.askerEmail) : null
    if (asker) registrationsIn(platform).update(asker.id, { askedQuestion: true })
  })
}
