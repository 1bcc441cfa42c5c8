import { textOf } from '@protocol/fields'
import { liveOf } from '../../live/live'
import { type Question, QUESTION_ENTITY, QUESTIONS } from '../../live/questions/questions'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { needsRegistration } from '../eventSettings'
import { findRegistration, registrationsIn, type StoredRegistration } from '../registrations/registration'

/** An address is only typed. Whoever has come by their personal link is known by it, and so is everybody where it takes one. */
function mayBeAskedBy(
  platform: Platform,
  session: EventRecord,
  { id }: StoredRegistration,
  { roomId, askerParticipantId }: Question,
): boolean {
  const seat = liveOf(platform).rooms.byId(roomId)?.state?.seats[id]
  if (!seat) return !needsRegistration(platform, session)
  return askerParticipantId !== null && seat.heldBy?.includes(askerParticipantId) === true
}

/** Files a question under the session that its room holds, and notes that its asker asked: follow-ups need both. */
export function followQuestions(platform: Platform) {
  platform.events.on(['record.created'], ({ ownerId, data }) => {
    if (data.kind !== QUESTION_ENTITY) return
    const questions = platform.records.of(QUESTIONS)
    const question = questions.get(textOf(data.id))
    const session = question && sessionsIn(platform).find({ ownerId, heldInRoomId: question.roomId })
    if (!session) return
    const asker = question.askerEmail ? findRegistration(platform, session.id, question.askerEmail) : null
    const isTheirs = asker !== null && mayBeAskedBy(platform, session, asker, question)
    // Nobody gets a follow-up with what somebody else has asked under their address.
    questions.update(question.id, { folderId: session.id, ...(asker && !isTheirs && { askerEmail: '' }) })
    if (isTheirs) registrationsIn(platform).update(asker.id, { askedQuestion: true })
  })
}
