import { cutText } from '@protocol/fields'
import { isSharedIn, LONGEST_QUESTION, publicationWindowOf, type QaQuestion } from '@protocol/room/questions'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { bodyOf, normalizeEmail, queryOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { TryLimit } from '../../ground/http/tryLimit'
import { forbidden, notFound, Refusal, tooManyTries } from '../../ground/refusal'
import { isId } from '../../ground/storage/ids'
import { mayLookInto } from '../../workspace/rooms/pastMeetings'
import { identifyAsker } from '../doors/identifyAsker'
import { grantIn, needGrant } from '../doors/tokenRoutes'
import type { Live } from '../live'
import { personKeysOf } from '../people/personKey'
import { wasThere } from '../people/stays'
import type { LiveRoom } from '../rooms/liveRoom'
import { changeQuestion, offStage } from './changeQuestion'
import {
  announceQuestion,
  attendeeView,
  fitIntoList,
  hostView,
  openFromBefore,
  QUESTION_ENTITY,
  QUESTIONS,
  questionsOfSession,
  untouchedQuestion,
  voterLabelOf,
} from './questions'
import { placeByGrant } from '../audience/placeByGrant'

const PATH = `/entities/${QUESTION_ENTITY}`

type QuestionRequest = FastifyRequest<{ Params: { id: string } }>

/** Who asks about a room's questions: somebody in the room by their grant, or one of its own people by their account. */
function needVisitor(live: Live, request: FastifyRequest, roomName: string) {
  const found = live.rooms.find(roomName)
  if (!found) throw notFound()
  const { room } = found
  const asker = identifyAsker(live, found, live.platform.callers.find(request), grantIn(request))
  const { caller, standing, runsRoom: manages } = asker
  const isColleague = caller !== null && caller.accountId === room.ownerId
  const seesBefore = isColleague && mayLookInto(live.platform, caller, room.id)
  if (caller && standing && !request.headers['x-halvo-admission']) {
    const { id } = caller.user
    const personKeys = personKeysOf({ participantId: id, accountUserId: id })
    return {
      room,
      participantId: isColleague ? null : id,
      personKeys,
      manages,
      seesAddresses: true,
      isColleague,
      seesBefore,
      isPresent: true,
    }
  }
  const { grant } = needGrant(live, request)
  const { participantId } = grant
  if (grant.roomId !== room.id) throw notFound()
  // Whoever watches a meeting is known at its door by their viewer session, and inside by their seat.
  const place = placeByGrant(live, room, grant)
  const id = place?.person.participantId ?? participantId
  return {
    room,
    participantId: id,
    personKeys: personKeysOf(grant),
    manages,
    seesAddresses: standing !== null,
    isColleague,
    seesBefore,
    isPresent: place !== null,
  }
}

type Visitor = ReturnType<typeof needVisitor>

/** Whoever writes is somebody whom the hosts see in the room, and can put out. */
function needPresent<Visitor extends { isPresent: boolean }>(visitor: Visitor): Visitor {
  if (!visitor.isPresent) throw forbidden('You are not in this room.')
  return visitor
}

function needQuestion(live: Live, request: QuestionRequest) {
  const { id } = request.params
  const question = isId(id) ? live.platform.records.of(QUESTIONS).get(id) : null
  if (!question) throw notFound('This question is no longer there.')
  return { question, ...needVisitor(live, request, question.roomId) }
}

function needManaging<Visitor extends { manages: boolean }>(visitor: Visitor): Visitor {
  if (!visitor.manages) throw forbidden()
  return visitor
}

const listAnswer = ({ state }: LiveRoom, questions: QaQuestion[]) => ({
  sessionStartedAt: state && new Date(state.meetingStartedAt).toISOString(),
  questions,
})

function ask(live: Live, request: FastifyRequest, limit: TryLimit): QaQuestion {
  const body = bodyOf(request)
  const visitor = needPresent(needVisitor(live, request, body.text('folderId')))
  const { room, participantId, personKeys, manages } = visitor
  const [identity] = personKeys
  if (room.state?.hostControls.questionsOff && !manages) throw forbidden('This session takes no questions.')
  const wait = limit.waitSeconds(identity)
  if (wait > 0)
    throw tooManyTries(wait, 'You are asking very quickly. Please wait a moment.', 'TOO_MANY_QUESTIONS')
  limit.failed(identity)
  const question = live.platform.records.of(QUESTIONS).create({
    ownerId: room.ownerId,
    roomId: room.id,
    folderId: room.key,
    sessionStartedAt: room.state?.meetingStartedAt ?? 0,
    question: cutText(body.needText('question', 'Please fill in all fields'), LONGEST_QUESTION),
    askerName: cutText(body.needText('askerName', 'Please fill in all fields'), 100),
    askerEmail: cutText(normalizeEmail(body.text('askerEmail')), 320),
    askerParticipantId: participantId,
    anonymous: body.flag('anonymous'),
    ...untouchedQuestion(),
  })
  announceQuestion(live, room, question.id, 'created')
  return hostView(question, true)
}

/** One vote for each person, whatever voter id they name. */
function upvote(live: Live, request: QuestionRequest): QaQuestion {
  const { question, room, personKeys, manages } = needPresent(needQuestion(live, request))
  if (!manages && !isSharedIn(publicationWindowOf(room.state), attendeeView(question))) throw notFound()
  const label = voterLabelOf(cutText(bodyOf(request).needText('voterId', 'The vote names nobody.'), 320))
  const { id, votes, voters, upvotedBy, ballots = [] } = question
  if (personKeys.some((key) => voters.includes(key)) || upvotedBy.includes(label))
    throw new Refusal(409, 'You already upvoted this question', { code: 'ALREADY_VOTED' })
  const changed = live.platform.records.of(QUESTIONS).update(id, {
    votes: votes + 1,
    voters: [...voters, ...personKeys],
    upvotedBy: [...upvotedBy, label],
    ballots: [...ballots, { label, keys: personKeys }],
  })
  announceQuestion(live, room, id, 'updated')
  return attendeeView(changed, personKeys)
}

function update(live: Live, request: QuestionRequest): QaQuestion {
  const { records, clock } = live.platform
  const { question, room, seesAddresses } = needManaging(needQuestion(live, request))
  const body = bodyOf(request)
  const changes = changeQuestion({ question, body, state: room.state, now: clock.now() })
  const changed = records.together(() => {
    // The stage shows one question at a time.
    const shown = changes.stagePublicationId
      ? questionsOfSession(live, room).filter((one) => one.stagePublicationId)
      : []
    for (const other of shown)
      if (other.id !== question.id) records.of(QUESTIONS).update(other.id, offStage(other))
    return records.of(QUESTIONS).update(question.id, changes)
  })
  announceQuestion(live, room, question.id, 'updated')
  // What is answered to a step on the stage goes on to everybody.
  return body.text('qaStageAction') ? attendeeView(changed) : hostView(changed, seesAddresses)
}

/** The questions of a room: hosts see all of the session, attendees those that a host has shown or shared. */
export function questionRoutes(api: FastifyInstance, live: Live) {
  const { clock, events, records } = live.platform
  const limit = new TryLimit(clock.now, { allowed: 20, windowMs: 60_000 })
  events.on('platform.reset', () => limit.clear())

  /** Of the running session, and for a patient of their own visit. Who only helps the team gets none of earlier guests. */
  const listFor = ({ room, participantId, manages, isColleague }: Visitor) => {
    const isForThem = (askedAt: number) =>
      isColleague || (!manages && !room.state?.currentVisit) || wasThere(room, participantId, askedAt)
    return questionsOfSession(live, room).filter(({ createdAt }) => isForThem(Date.parse(createdAt)))
  }

  api.get(`${PATH}/session`, (request) => {
    const visitor = needManaging(needVisitor(live, request, queryOf(request).text('folderId')))
    const before = visitor.seesBefore ? openFromBefore(live, visitor.room) : []
    return listAnswer(
      visitor.room,
      fitIntoList([...before, ...listFor(visitor)]).map((question) =>
        hostView(question, visitor.seesAddresses),
      ),
    )
  })

  api.get(`${PATH}/audience`, OPEN_TO_VISITORS, (request) => {
    const visitor = needVisitor(live, request, queryOf(request).text('folderId'))
    const { room } = visitor
    const window = publicationWindowOf(room.state)
    // Whoever comes to a webinar gets all that was shared in it.
    const isForThem = (sharedAt: number) =>
      room.state?.sessionType !== 'meeting' || wasThere(room, visitor.participantId, sharedAt)
    const shared = listFor(visitor)
      .filter(({ publishedAt }) => isForThem(publishedAt ?? 0))
      .map((question) => attendeeView(question, visitor.personKeys))
      .filter((question) => isSharedIn(window, question))
    return listAnswer(
      room,
      shared.toSorted((one, other) => (other.votes ?? 0) - (one.votes ?? 0)),
    )
  })

  api.post(PATH, OPEN_TO_VISITORS, (request, reply) => reply.code(201).send(ask(live, request, limit)))
  api.post(`${PATH}/:id/upvote`, OPEN_TO_VISITORS, (request) => upvote(live, request as QuestionRequest))
  api.put(`${PATH}/:id`, (request: QuestionRequest) => update(live, request))

  api.delete(`${PATH}/:id`, (request: QuestionRequest) => {
    const { question, room } = needManaging(needQuestion(live, request))
    records.of(QUESTIONS).remove(question.id)
    announceQuestion(live, room, question.id, 'deleted')
    return { success: true }
  })
}
