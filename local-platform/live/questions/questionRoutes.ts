/*
 * Serves a room's questions over HTTP: hosts list, change and delete them, and visitors read the
 * shared ones, ask and vote. Requests first pass through `needVisitor`, which turns an account or
 * a grant into one record of who is asking and what they may do. `needPresent` and `needManaging`
 * check that record and hand it on unchanged, so they can be wrapped around each other's input.
 * Writes are stored first and announced to the room afterwards. What goes back is shaped by
 * `hostView` or `attendeeView`, so that addresses and votes are shown according to the reader.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { cutText } from '@protocol/fields'
import { isSharedIn, LONGEST_QUESTION, publicationWindowOf, type QaQuestion } from '@protocol/room/questions'
import { bodyOf, normalizeEmail, queryOf, type IdRequest } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { forbidden, notFound, Refusal } from '../../ground/refusal'
import { isId } from '../../ground/storage/ids'
import { isKeptOutside, mayLookInto } from '../../workspace/rooms/pastMeetings'
import { participantByGrant } from '../audience/participantByGrant'
import { isBeforePatient } from '../clinic/currentVisit'
import { identifyAsker } from '../doors/identifyAsker'
import { grantIn, needGrant } from '../doors/tokenRoutes'
import type { LivePlatform } from '../live'
import { noteEngagement } from '../people/noteEngagement'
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

const PATH = `/entities/${QUESTION_ENTITY}`

/** Who asks about a room's questions: somebody in the room by their grant, or one of its own people by their account. */
function needVisitor(live: LivePlatform, request: FastifyRequest, roomName: string) {
  const found = live.rooms.find(roomName)
  if (!found) throw notFound()
  const { room } = found
  const asker = identifyAsker(live, found, live.platform.callers.find(request), grantIn(request))
  const { caller, standing, runsRoom: manages } = asker
  const isKeptOut = caller !== null && isKeptOutside(live.platform, caller, room)
  const isColleague = caller !== null && caller.accountId === room.ownerId && !isKeptOut
  const seesBefore = isColleague && mayLookInto(live.platform, caller, room.id)
  // An account with a standing needs no grant. With this header, however, the person is identified
  // by the grant, while `manages`, `isColleague` and `seesBefore` stay as worked out above.
  if (caller && standing && !request.headers['x-halvo-admission']) {
    if (isKeptOut) throw forbidden()
    const { id } = caller.user
    const personKeys = personKeysOf({ participantId: id, accountUserId: id })
    // A colleague has no participant id here, so a question they ask is stored without one, and
    // `needAsker` later refuses a private answer to it. `isPresent` is true without a look at the
    // room: their standing is enough to write.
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
  // A grant for another room gets the same answer as a room that does not exist.
  if (grant.roomId !== room.id) throw notFound()
  // The door knows people who watch a meeting by their viewer session, and the room by their seat.
  const participant = participantByGrant(live, room, grant)
  // The door lets them in, but they only read anything once everybody there sees them.
  if (standing && isKeptOut && !participant) throw forbidden()
  // The seat's id is preferred because the room's records of who was there go by it. The person
  // keys below still come from the grant.
  const id = participant?.person.participantId ?? participantId
  return {
    room,
    participantId: id,
    personKeys: personKeysOf(grant),
    manages,
    seesAddresses: standing !== null,
    isColleague,
    seesBefore,
    isPresent: participant !== null,
  }
}

type Visitor = ReturnType<typeof needVisitor>

/** Only people in the room may write: the hosts see them, and can put them out. */
function needPresent<Visitor extends { isPresent: boolean }>(visitor: Visitor): Visitor {
  if (!visitor.isPresent) throw forbidden('You are not in this room.')
  return visitor
}

/**
 * The visitor is checked against the room stored with the question, not against one that the
 * request names. A malformed id is answered like a missing question, without a lookup.
 */
function needQuestion(live: LivePlatform, request: IdRequest) {
  const { id } = request.params
  const question = isId(id) ? live.platform.records.of(QUESTIONS).get(id) : null
  if (!question) throw notFound('This question is no longer there.')
  return { question, ...needVisitor(live, request, question.roomId) }
}

/**
 * Generic, so that the `question` which `needQuestion` adds is still there in the type after the
 * check.
 */
function needManaging<Visitor extends { manages: boolean }>(visitor: Visitor): Visitor {
  if (!visitor.manages) throw forbidden()
  return visitor
}

const listAnswer = ({ state }: LiveRoom, questions: QaQuestion[]) => ({
  sessionStartedAt: state && new Date(state.meetingStartedAt).toISOString(),
  questions,
})

function ask(live: LivePlatform, request: FastifyRequest, limit: RateLimit): QaQuestion {
  const body = bodyOf(request)
  const visitor = needPresent(needVisitor(live, request, body.text('folderId')))
  const { room, participantId, personKeys, manages } = visitor
  const [identity] = personKeys
  if (room.state?.hostControls.questionsOff && !manages) throw forbidden('This session takes no questions.')
  // Counted after the checks above, so a refusal there costs no try. The fields are only read
  // below, so a request with an empty question does count.
  countTry(limit, identity, 'You are asking very quickly. Please wait a moment.', 'TOO_MANY_QUESTIONS')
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
  // Colleagues without a participant id are skipped here; only somebody found in the room is noted
  // as engaged.
  const participant = participantId && room.anyParticipantOf(participantId)
  if (participant) noteEngagement({ live, room, participant })
  announceQuestion(live, room, question.id, 'created')
  // The address may be included, since it is the one the asker has just sent.
  return hostView(question, true)
}

/** One vote for each person, whatever voter id they name. */
function upvote(live: LivePlatform, request: IdRequest): QaQuestion {
  const { question, room, personKeys, manages } = needPresent(needQuestion(live, request))
  // Attendees can vote only for what they can see. For a question that is not shared, they get a
  // 404, while those who run the room may vote for it anyway.
  if (!manages && !isSharedIn(publicationWindowOf(room.state), attendeeView(question))) throw notFound()
  const label = voterLabelOf(cutText(bodyOf(request).needText('voterId', 'The vote names nobody.'), 320))
  const { id, votes, voters, ballots = [] } = question
  // The label may be somebody else's address, whose vote must still count.
  if (personKeys.some((key) => voters.includes(key)))
    throw new Refusal(409, 'You already upvoted this question', { code: 'ALREADY_VOTED' })
  // All keys of the person are kept, so any one of them is enough to recognise a second vote. With
  // 4 votes and the keys `b` and `c`, `votes` becomes 5 but `voters` grows by two, so its length
  // is not the number of votes. `ballots` gets one entry for each vote.
  const changed = live.platform.records.of(QUESTIONS).update(id, {
    votes: votes + 1,
    voters: [...voters, ...personKeys],
    ballots: [...ballots, { label, keys: personKeys }],
  })
  announceQuestion(live, room, id, 'updated')
  return attendeeView(changed, personKeys)
}

function update(live: LivePlatform, request: IdRequest): QaQuestion {
  const { records, clock } = live.platform
  const { question, room, seesAddresses } = needManaging(needQuestion(live, request))
  const body = bodyOf(request)
  // `remove` is left out on purpose of this check: a question from before the current patient can
  // still be taken off the stage.
  const isForStage = ['prepare', 'publish'].includes(body.text('qaStageAction'))
  if (isForStage && isBeforePatient(room, Date.parse(question.createdAt)))
    throw new Refusal(409, 'This question belongs to an earlier session.')
  // Throws before the transaction begins, so a refused change leaves the question now on stage
  // where it is.
  const changes = changeQuestion({ question, body, state: room.state, now: clock.now() })
  // Clearing the stage and filling it belong in one transaction. Otherwise a failure between the
  // two could leave the stage empty or with two questions.
  const changed = records.transaction(() => {
    // The stage shows one question at a time.
    const shown = changes.stagePublicationId
      ? questionsOfSession(live, room).filter((one) => one.stagePublicationId)
      : []
    // The question itself is skipped because its own changes follow below. Others that were
    // `displayed` go back to `pending`, while answered ones stay answered.
    for (const other of shown)
      if (other.id !== question.id) records.of(QUESTIONS).update(other.id, offStage(other))
    return records.of(QUESTIONS).update(question.id, changes)
  })
  announceQuestion(live, room, question.id, 'updated')
  // The host's page passes the answer to a stage action on to everybody.
  return body.text('qaStageAction') ? attendeeView(changed) : hostView(changed, seesAddresses)
}

/** The questions of a room: hosts see all of the session, attendees those that a host has shown or shared. */
export function questionRoutes(api: FastifyInstance, live: LivePlatform) {
  const { clock, events, records } = live.platform
  // One limit for all rooms: 20 questions in 60 seconds for each identity, which is the first of
  // the person's keys.
  const limit = new RateLimit(clock.now, { allowed: 20, windowMs: 60_000 })
  events.on('platform.reset', () => limit.clear())

  /**
   * The questions of the running session. Patients get those of their own visit, and co-hosts from
   * outside the team none of earlier guests.
   */
  const listFor = ({ room, participantId, manages, isColleague }: Visitor) => {
    const questions = questionsOfSession(live, room)
    // Applies to everybody from outside the team who runs the room, and to all outsiders if the
    // room is for patients. Other attendees get the whole session from here, so the audience route
    // must still filter by what is shared.
    const isPatientOrCohost = !isColleague && (manages || room.isForPatients())
    if (!isPatientOrCohost) return questions
    return questions.filter(({ createdAt }) => wasThere(room, participantId, Date.parse(createdAt)))
  }

  api.get(`${PATH}/session`, (request) => {
    const visitor = needManaging(needVisitor(live, request, queryOf(request).text('folderId')))
    // Questions from before are added only for colleagues who may look into the room's past
    // meetings.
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
    // Everybody who comes to a webinar gets all questions that were shared in it.
    const isForThem = (sharedAt: number) =>
      room.state?.sessionType !== 'meeting' || wasThere(room, visitor.participantId, sharedAt)
    // In a meeting, what counts is whether the visitor was there when the question was shared,
    // whereas `listFor` goes by when it was asked. A patient has to pass both. `isSharedIn` comes
    // last because it works on the attendee's view.
    const shared = listFor(visitor)
      .filter(({ publishedAt }) => isForThem(publishedAt ?? 0))
      .map((question) => attendeeView(question, visitor.personKeys))
      .filter((question) => isSharedIn(window, question))
    // Most votes first. The sort is stable, so questions with equal votes keep their order from
    // `listFor`.
    return listAnswer(
      room,
      shared.toSorted((one, other) => (other.votes ?? 0) - (one.votes ?? 0)),
    )
  })

  api.post(PATH, OPEN_TO_VISITORS, (request, reply) => {
    void reply.code(201)
    return ask(live, request, limit)
  })
  api.post(`${PATH}/:id/upvote`, OPEN_TO_VISITORS, (request) => upvote(live, request as IdRequest))
  api.put(`${PATH}/:id`, (request: IdRequest) => update(live, request))

  api.delete(`${PATH}/:id`, (request: IdRequest) => {
    const { question, room } = needManaging(needQuestion(live, request))
    // The votes are fields of the record and go with it. The announcement needs only the id, so it
    // can follow the removal.
    records.of(QUESTIONS).remove(question.id)
    announceQuestion(live, room, question.id, 'deleted')
    return { success: true }
  })
}
