import { textOf } from '@protocol/fields'
import { formerRegistrationOf } from '../../live/doors/formerRegistration'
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

/** Whoever has come by their personal link, whether they typed an address or not. */
function findSeated(platform: Platform, session: EventRecord, { roomId, askerParticipantId }: Question) {
  const room = liveOf(platform).rooms.byId(roomId)
  const id = room && askerParticipantId && formerRegistrationOf(room, askerParticipantId)
  const seated = id ? registrationsIn(platform).get(id) : null
  return seated?.webinarId === session.id ? seated : null
}

/** Files a question under the session that its room holds, and notes that its asker asked: follow-ups need both. */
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
    // Nobody gets a follow-up with what somebody else has asked under their address; an address need not be typed.
    const askerEmail =
      question.askerEmail && (!typed || isTheirs) ? question.askerEmail : (asker?.email ?? '')
    questions.update(question.id, { folderId: session.id, askerEmail })
    if (asker) registrationsIn(platform).update(asker.id, { askedQuestion: true })
  })
}
