/*
 * Works out which fields of a question a host's request changes and returns just those, so the
 * caller has to store them. A request with a stage action is handled by `changeStage` alone; any
 * other can set an answer and share the question in one go. Both ways of showing a question to
 * attendees pass through `publish`, which refuses questions of another session.
 */
import { cutText } from '@protocol/fields'
import { canShareIn, isSharedIn, LONGEST_ANSWER, publicationWindowOf } from '@protocol/room/questions'
import type { Fields } from '../../ground/http/fields'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { RoomState } from '../rooms/roomState'
import { attendeeView, type Question } from './questions'

interface Change {
  question: Stored<Question>
  body: Fields
  state: RoomState | null
  now: number
}

const conflict = (message: string) => new Refusal(409, message)

/** The changes that take a question off the stage. */
export const offStage = ({ status }: Question): Partial<Question> => ({
  stagePublicationId: null,
  status: status === 'displayed' ? 'pending' : status,
})

function publish({ question, state, now }: Change): Partial<Question> {
  const window = publicationWindowOf(state)
  if (question.sessionStartedAt !== window.meetingStartMs)
    throw conflict('This question belongs to an earlier session.')
  if (!canShareIn(window)) throw conflict('Start the webinar first to show questions to attendees.')
  // A question that is already shared keeps its first `publishedAt`. Otherwise the time is never
  // before the window opens: with `now` at 1000 and a start of 1500, it becomes 1500.
  return isSharedIn(window, attendeeView(question))
    ? {}
    : { publishedAt: Math.max(now, window.publicationStartMs) }
}

/**
 * Going on stage takes two steps with one id. If a withdrawal overtakes the second one, that step
 * fails.
 */
function changeStage(change: Change): Partial<Question> {
  const { question, body } = change
  const id = cutText(body.needText('qaPublicationId', 'The publication has no id.'), 128)
  switch (body.text('qaStageAction')) {
    case 'prepare':
      // A second `prepare` replaces the id, so a `publish` that still carries the first one fails.
      return { preparedPublicationId: id }
    case 'publish':
      if (question.preparedPublicationId !== id)
        throw conflict('This question was taken off the stage meanwhile.')
      // The prepared id stays, so the same `publish` can be repeated. An answered question goes on
      // stage without losing its status.
      return {
        ...publish(change),
        stagePublicationId: id,
        ...(question.status === 'pending' && { status: 'displayed' }),
      }
    case 'remove':
      // Each id is compared by itself, so a late removal with an old id leaves a newer publication
      // alone.
      return {
        ...(question.preparedPublicationId === id && { preparedPublicationId: null }),
        ...(question.stagePublicationId === id && offStage(question)),
      }
    default:
      throw badRequest('There is no such action.')
  }
}

/** What a host's request changes of a question: its place on the stage, its answer, or who sees it. */
export function changeQuestion(change: Change): Partial<Question> {
  const { body, state, now } = change
  if (body.text('qaStageAction')) return changeStage(change)
  const answerText = cutText(body.text('answerText').trim(), LONGEST_ANSWER)
  // The status alone is enough: `answered` without a text stores an empty answer.
  const isAnswered = answerText !== '' || body.text('status') === 'answered'
  const answer = isAnswered
    ? ({ status: 'answered', answerText, answeredAt: new Date(now).toISOString() } as const)
    : {}
  if (body.number('qaShareAnswer') === null) return answer
  // The host's page must name both times as it last saw them. A mismatch throws before anything is
  // returned, so the answer in the same request is not stored either.
  const { meetingStartMs, publicationStartMs } = publicationWindowOf(state)
  if (
    body.number('qaShareAnswer') !== meetingStartMs ||
    body.number('qaSharePublicationStartedAt') !== publicationStartMs
  )
    throw conflict('The session has changed. Check the question and share it again.')
  return { ...answer, ...publish(change) }
}
