import { textOf } from '@protocol/fields'
import { formerRegistrationOf } from '../../live/doors/formerRegistration'
import { liveOf } from '../../live/live'
import { type Question, QUESTION_ENTITY, QUESTIONS } from '../../live/questions/questions'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { needsRegistration } from '../eventSettings'
import { findRegistration, registrationsIn, type StoredRegistration } from '../registrations/registration'

/**
 * Whether this registrant may have asked the question. A typed address proves nothing, so the
 * personal link decides. Without one, it is believed only where no registration is needed.
 */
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

/** The registration of somebody who came by their personal link, even if they typed no address. */
function findSeated(platform: Platform, session: EventRecord, { roomId, askerParticipantId }: Question) {
  const room = liveOf(platform).rooms.byId(roomId)
  const id = room && askerParticipantId && formerRegistrationOf(room, askerParticipantId)
  const seated = id ? registrationsIn(platform).get(id) : null
  return seated?.webinarId === session.id ? seated : null
}

/**
 * Stores questions with the running session and marks the registrant who asked. Follow-up campaigns
 * need both.
 */
export function followQuestions(platform: Platform) {
  platform.events.on(['record.created'], ({ ownerId, data }) => {
    if (data.kind !== QUESTION_ENTITY) return
    const questions = platform.records.of(QUESTIONS)
    const question = questions.get(textOf(data.id))
    const session = question && sessionsIn(platform).find({ ownerId, heldInRoomId: question.roomId })
    if (!session) return
    const typed = question.askerEmail ? findRegistration(platform, session.id, question.askerEmail) : null
    const isTheirs = typed !== null && mayBeAskedBy(platform, session, typed, question)
    const asker = isTheirs ? typed : findSeated(platform, session, question)
    // If somebody else's address was typed, it is dropped. Otherwise that person would get a
    // follow-up about this question.
    const typedEmail = typed && !isTheirs ? '' : question.askerEmail
    const askerEmail = typedEmail || (asker?.email ?? '')
    questions.update(question.id, { folderId: session.id, askerEmail })
    if (asker) registrationsIn(platform).update(asker.id, { askedQuestion: true })
  })
}
