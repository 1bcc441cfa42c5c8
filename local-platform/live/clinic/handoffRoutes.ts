/*
 * Serves a doctor's call for a specialist over HTTP: reading the current request and the patients
 * to choose from, creating or cancelling a request, and claiming one. The doctor's own actions
 * pass needDoctor or needDoctorInCall first, while a claim rests on the token in its path and then
 * on a secret that the claim hands out. A request is created as pending, and the later changes
 * made here go through takeStep. The patient list that a page has read comes back with its post
 * and must still match the room.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { HandoffPatient } from '@protocol/clinic'
import { listOf } from '@protocol/fields'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { bodyOf, type Fields } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { Refusal } from '../../ground/refusal'
import { handoffEmailOf } from '../../workspace/account/handoffEmail'
import { stillHolds } from '../doors/describeEntrant'
import { standingIn } from '../doors/identifyAsker'
import { needGrant } from '../doors/tokenRoutes'
import type { LivePlatform } from '../live'
import { deviceMarkOf, isSamePerson, personKeysOf } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import { visitRequestsSince } from './currentVisit'
import { STATUS_LIMITS_MS } from './handoffLife'
import {
  currentHandoffOf,
  findClaimedHandoff,
  findHandoffByToken,
  HANDOFFS,
  isActive,
  listPatients,
  showHandoff,
} from './handoffs'
import { notifySpecialists, reviewWhenDue, takeStep } from './runHandoff'

/**
 * One type covers all paths, though none but the cancel path has both parameters. A handler may
 * read just those that its own path names.
 */
export type VisitRequest = FastifyRequest<{ Params: { name: string; id: string } }>

const PATH = '/telehealth/visits/:name/warm-handoff'
/**
 * The id here is the whole token, which findHandoffByToken checks, whereas the cancel path takes
 * the record's bare id.
 */
const CLAIM_PATH = '/telehealth/warm-handoff-claims/:id'

/** Pages have a text for each code. */
export const refuse = (status: number, code: string) => new Refusal(status, code, { code })

/**
 * The visit room that an HTTP request names, and the doctor who asks. A doctor whom a host has put
 * out of the visit is refused.
 */
export function needDoctor(live: LivePlatform, request: VisitRequest) {
  const caller = live.platform.callers.need(request)
  const found = live.rooms.find(request.params.name)
  if (!found) throw refuse(404, 'room_not_found')
  if (!standingIn(live, found, caller)) throw refuse(403, 'telehealth_join_denied')
  return { ...found, doctor: caller.user }
}

/**
 * Narrows needDoctor to a doctor who takes part in a running visit. The state is returned apart
 * from the room so that callers have it without null, and the name is the one used in the call,
 * not the account's.
 */
function needDoctorInCall(live: LivePlatform, request: VisitRequest) {
  const { room, record, doctor } = needDoctor(live, request)
  if (record.kind !== 'visit') throw refuse(400, 'not_a_visit_room')
  if (!room.state) throw refuse(409, 'room_not_live')
  const participant = [...room.participants.values()].find(({ person }) => person.accountUserId === doctor.id)
  if (!participant) throw refuse(409, 'doctor_not_present')
  return { room, record, state: room.state, doctorId: doctor.id, doctorName: participant.person.name }
}

function showPatients({ platform }: LivePlatform, room: LiveRoom): HandoffPatient[] {
  const guests = listPatients(platform, room)
  return guests.map(({ person: { participantId, name }, socket }) => {
    // The filter counts the guest too, so a twin means more than one match: "Ann" and "ann" count
    // 2 for each, and both are marked.
    const hasTwin = guests.filter(({ person }) => person.name.toLowerCase() === name.toLowerCase()).length > 1
    const reasonIfThere = hasTwin ? 'same_name' : undefined
    // A missing socket outweighs a shared name. Either reason makes the guest ambiguous, and
    // needConfirmedPatient then refuses them.
    const ambiguousReason = socket ? reasonIfThere : 'reconnecting'
    return { participantId, name, ambiguous: ambiguousReason !== undefined, ambiguousReason }
  })
}

/**
 * The patient whom the doctor has chosen. Refuses the choice if other people are there by now, or
 * if several have that name.
 */
function needConfirmedPatient(
  patients: readonly HandoffPatient[],
  sessionId: string,
  body: Fields,
): HandoffPatient {
  if (!body.text('patientParticipantId')) throw refuse(400, 'patient_confirmation_required')
  const seenIds = listOf(body.all.patientChoiceIds)
  // Equal lengths and every present id among the seen ones make the same set, in any order. If the
  // page saw a and b, a newcomer c fails on length, 2 against 3; if c has replaced b, the lengths
  // agree but c was not seen.
  const isSame =
    seenIds.length === patients.length &&
    patients.every(({ participantId }) => seenIds.includes(participantId))
  const patient = patients.find(({ participantId }) => participantId === body.text('patientParticipantId'))
  if (!patient || !isSame || body.text('patientSessionId') !== sessionId)
    throw refuse(409, 'patient_selection_changed')
  if (patient.ambiguous) throw refuse(409, 'patient_name_ambiguous')
  return patient
}

/**
 * Creates a request, or returns the one that already answers this post. Repeats are looked for
 * before the patient is confirmed, so a post that is sent again gets its first request even if the
 * people in the room have changed or that request has ended.
 */
function requestSpecialist(live: LivePlatform, request: VisitRequest) {
  const { records, clock } = live.platform
  const { room, record, state, doctorId, doctorName } = needDoctorInCall(live, request)
  const { sittingId, sessionId } = state
  const body = bodyOf(request)
  // Cut before both the search and the storing, so that a long id is found again in its cut form.
  // An empty id is no repeat of anything and skips the search.
  const requestId = body.text('requestId').slice(0, 100)
  const repeated = requestId && records.of(HANDOFFS).find({ sittingId, requestId })
  if (repeated) return repeated
  const running = currentHandoffOf(live.platform, room)
  // currentHandoffOf sees the newest request of a sitting only. A second one beside an active one
  // would hide the first, so the same patient gets the running request and another patient is
  // refused.
  if (running && isActive(running)) {
    if (running.patientId === body.text('patientParticipantId')) return running
    throw refuse(409, 'patient_already_confirmed')
  }
  const patient = needConfirmedPatient(showPatients(live, room), sessionId, body)
  // Tested before anything is stored, so that a clinic without an address for these mails is not
  // left with a pending request.
  if (!handoffEmailOf(live.platform, room.ownerId).email) throw refuse(409, 'handoff_email_not_configured')
  const at = clock.isoNow()
  // The request starts open to everybody, with a null claim, and falls due 60,000 ms from now. The
  // fallback to 0 is there for the type, as STATUS_LIMITS_MS need not have every status.
  const handoff = records.of(HANDOFFS).create({
    ownerId: room.ownerId,
    roomId: room.id,
    roomName: record.name,
    sittingId,
    sessionId,
    requestId,
    doctorId,
    doctorName,
    patientId: patient.participantId,
    patientName: patient.name,
    specialistName: '',
    claim: null,
    status: 'pending',
    outcome: 'In progress',
    dueAt: clock.now() + (STATUS_LIMITS_MS.pending ?? 0),
    reopenCount: 0,
    patientRequested: false,
    wasDoctorPresent: true,
    events: [
      { type: 'requested', at, actorName: doctorName },
      { type: 'patient_identified', at, actorName: patient.name },
    ],
  })
  reviewWhenDue(live, handoff)
  return notifySpecialists(live, handoff)
}

function claimRoutes(api: FastifyInstance, live: LivePlatform) {
  const { platform } = live

  api.get(CLAIM_PATH, (request: VisitRequest) => {
    const handoff = findHandoffByToken(platform, request.params.id)
    // A token that does not fit and a request that is over get the same view. The doctor and the
    // room are named only while the request is pending.
    if (!handoff || !isActive(handoff)) return { view: 'ended' }
    const { status, doctorName, roomName } = handoff
    return status === 'pending' ? { view: 'open', doctorName, roomName } : { view: 'claimed' }
  })

  api.post(`${CLAIM_PATH}/claim`, OPEN_TO_VISITORS, (request, reply) => {
    const handoffId = (request as VisitRequest).params.id
    const body = bodyOf(request)
    const handoff = findHandoffByToken(platform, handoffId)
    const room = handoff && live.rooms.find(handoff.roomId)?.room
    if (!handoff || !room || !isActive(handoff)) throw refuse(410, 'session_ended')
    // The answer may carry the claim's secret, which no cache may keep.
    void reply.header('Cache-Control', 'no-store')
    const answer = { success: true, handoffId, roomId: room.key }
    const accountUserId = platform.callers.find(request)?.user.id
    const device = deviceMarkOf(platform, body.text('registrationDevice'))
    // Without an account or a device there are no keys. A claim stored like that is recognised by
    // its secret alone, as findClaimedHandoff skips the comparison of keys when the claim has
    // none.
    const personKeys =
      accountUserId || device ? personKeysOf({ participantId: '', accountUserId, device }) : []
    // This must come before the test for pending: the request has left that status by the claim
    // itself, so a specialist who reloads the page would otherwise be told that it is already
    // claimed.
    if (findClaimedHandoff(platform, { handoffId, claimSecret: body.text('claimSecret') }, personKeys))
      return { ...answer, claimantName: handoff.specialistName, resume: true }
    // The room's door would turn them away, and meanwhile nobody else could come to the patient.
    const isPutOut = room.state?.removals.some(
      (removal) => stillHolds(removal, platform.clock.now()) && isSamePerson(removal.personKeys, personKeys),
    )
    if (isPutOut) throw refuse(410, 'session_ended')
    if (handoff.status !== 'pending') throw refuse(409, 'already_claimed')
    const specialistName = cleanDisplayName(body.text('name'))
    // The name is tested after cleaning, which may leave nothing of it. The request is still
    // pending then, and can be claimed with another name.
    if (!specialistName) throw refuse(400, 'name_required')
    // Only the digest is stored, so the secret can be given out in this answer and not again. A
    // resumed claim gets none back, since its page has just sent it.
    const claimSecret = newSecret()
    takeStep(live, handoff, ['waiting', 'claimed'], {
      changes: { specialistName, claim: { secretDigest: digestOf(claimSecret), personKeys } },
    })
    return { ...answer, claimantName: specialistName, claimSecret, resume: false }
  })
}

/** A doctor asks for a specialist and can take that back; a specialist claims the request. */
export function handoffRoutes(api: FastifyInstance, live: LivePlatform) {
  const { platform } = live
  claimRoutes(api, live)

  api.get(PATH, (request: VisitRequest) => {
    // The header's presence picks the check: needGrant with it, needDoctor without it. Both yield
    // the room.
    const { room } = request.headers['x-halvo-admission']
      ? needGrant(live, request)
      : needDoctor(live, request)
    const handoff = currentHandoffOf(platform, room)
    // The next patient must not read how the request for the one before has ended.
    const isOfVisit = Date.parse(handoff?.createdAt ?? '') >= visitRequestsSince(platform, room)
    // Without a request the date parses to NaN, which is not at or after any time, so the answer
    // is null.
    return { success: true, handoff: handoff && isOfVisit ? showHandoff(handoff) : null }
  })

  api.get(`${PATH}/patients`, (request: VisitRequest) => {
    const { room, state } = needDoctorInCall(live, request)
    // The page sends the session id back as patientSessionId and the ids it has seen as
    // patientChoiceIds, against which needConfirmedPatient compares the room.
    return { success: true, patients: showPatients(live, room), sessionId: state.sessionId }
  })

  api.post(PATH, (request: VisitRequest) => ({
    success: true,
    handoff: showHandoff(requestSpecialist(live, request)),
  }))

  api.post(`${PATH}/:id/cancel`, (request: VisitRequest) => {
    // Being in the call is not required here, so a doctor who has left it can still cancel.
    const { room, doctor } = needDoctor(live, request)
    const handoff = currentHandoffOf(platform, room)
    // Only the newest request of the running visit can be cancelled. An older id, or one that is
    // no longer active, gives 404.
    if (handoff?.id !== request.params.id || !isActive(handoff)) throw refuse(404, 'handoff_not_found')
    const details = { actorName: doctor.name, reason: 'doctor_cancelled' }
    return {
      success: true,
      handoff: showHandoff(takeStep(live, handoff, ['cancelled', 'cancelled'], { details })),
    }
  })
}
