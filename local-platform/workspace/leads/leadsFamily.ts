/*
 * Stores what people enter in a room's forms and gives a workspace its list of leads. A sign-up
 * first finds its signer, either somebody present in the room or somebody who can prove they were
 * there when the session ended. It then counts the try and hands the answers to storeLead. The
 * host's routes start from what the caller may reach: the same condition selects the list and
 * guards reading, resending and deleting a single lead. The list joins form leads with
 * registrations, both as functions that read one piece when called.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type AnyRecord, textOf } from '@protocol/fields'
import { type Caller, ownRecordsOf } from '../../accounts/users/callers'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { inPieces } from '../../ground/inPieces'
import { cleanPersonName } from '../../ground/personName'
import { notFound, Refusal } from '../../ground/refusal'
import { type Match, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { readAdmissionToken, viewerIdOf } from '../../live/audience/admissionTokens'
import { needViewer } from '../../live/audience/seats'
import { readGrant } from '../../live/doors/admissionGrants'
import { grantIn, needGrant } from '../../live/doors/tokenRoutes'
import { liveOf } from '../../live/live'
import { noteEngagement } from '../../live/people/noteEngagement'
import { personKeysOf } from '../../live/people/personKey'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Family, Platform } from '../../platform'
import { deliverLead, describeLeadDeliveries } from '../../services/connections/crm/leadDelivery'
import { mayLookInto, pastMeetingsInReach } from '../rooms/pastMeetings'
import { ROOMS } from '../rooms/roomRecord'
import { LEADS, postLeads, rememberForms, storeLead, type Lead } from './leads'
import { scoreFormLeads } from './leadScore'
import { findRegistrationLeads } from './registrationLeads'
import { seedLeads } from './seedLeads'

/**
 * Both the default and the ceiling for `limit` when leads are listed.
 */
const LONGEST_LIST = 5_000
/** Far more than leads normally need. Somebody could send huge answers to block the list. */
const MAX_PIECES = 200

type NamedRequest = FastifyRequest<{ Params: { name: string } }>

/**
 * Takes four internal fields out and passes on all others. A new field on a stored lead therefore
 * reaches the browser unless it is also taken out here.
 */
const showLead = (stored: Stored<Lead>) => {
  const { signer: _signer, offer: _offer, isLate: _isLate, ownerId: _owner, ...lead } = stored
  return lead
}

/**
 * A colleague with some rooms gets the leads of those, and a co-host only those of rooms that they have
 * made themselves, as with registrations.
 */
function leadsInReach(platform: Platform, caller: Caller): Match<Stored<Lead>> {
  const ownerId = caller.accountId
  if (caller.role !== 'cohost') return { ownerId, ...pastMeetingsInReach(platform, caller) }
  // Two conditions must hold for a co-host: the room matches ownRecordsOf, and mayLookInto agrees
  // to it. The leads are then chosen by these rooms' ids.
  const rooms = platform.records.of(ROOMS).list({ ownerId, ...ownRecordsOf(caller) })
  return {
    ownerId,
    roomId: oneOf(rooms.map(({ id }) => id).filter((id) => mayLookInto(platform, caller, id))),
  }
}

interface ShownLead {
  createdAt: string
  formData: AnyRecord
}

/** The caller's latest leads, from forms and from registrations, in pieces that are read in a moment. */
function findLeads(platform: Platform, caller: Caller, limit: number): (() => ShownLead[])[] {
  const deliveryOf = describeLeadDeliveries(platform, caller.accountId)
  const leads = platform.records.of(LEADS)
  // Both sources get the full limit, because the newest leads may all come from one of them. With
  // a limit of 5, up to 10 leads are read, and newestOf keeps 5. The pieces run from new to old,
  // so cutting them at MAX_PIECES drops the oldest form leads. Registrations are not cut by it.
  const pieces = leads.listPieces(leadsInReach(platform, caller), { descending: true, limit })
  const show = (lead: Stored<Lead>) => ({ ...showLead(lead), ...deliveryOf(lead) })
  return [
    ...pieces.slice(0, MAX_PIECES).map((ids) => () => leads.getAll(ids).map(show)),
    ...findRegistrationLeads(platform, caller, limit),
  ]
}

/**
 * Sorts a copy by time, newest first, and then cuts it. It has to run after both sources are
 * joined, because each is only in order by itself.
 */
const newestOf = (leads: readonly ShownLead[], limit: number) =>
  leads.toSorted((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt)).slice(0, limit)

/** The caller's few latest leads. */
export const listLatestLeads = (platform: Platform, caller: Caller, limit: number) =>
  newestOf(
    findLeads(platform, caller, limit).flatMap((read) => read()),
    limit,
  )

/** Who fills in a form, and where. `key` counts their tries. */
interface Signer {
  room: LiveRoom
  person: { id: string; name?: string }
  key: string
  isLate?: boolean
}

/** How people in a room sign up: in the Studio by their grant, in the Viewer by their seat. */
function signUpRoutes(api: FastifyInstance, platform: Platform) {
  const live = liveOf(platform)
  // One limit serves both sign-up routes: ten tries a minute for each person in each room. It is
  // kept in memory and emptied when the platform is reset.
  const limit = new RateLimit(() => platform.clock.now(), { allowed: 10, windowMs: 60_000 })
  platform.events.on('platform.reset', () => limit.clear())

  // A room without state counts as over, just like one whose session has an end time.
  const isOver = ({ state }: LiveRoom) => state === null || state.webinarEndedAt !== null

  /** The room no longer knows their name, so their page tells it. */
  const latePerson = (request: FastifyRequest, id: string) => ({
    id,
    name: cleanPersonName(bodyOf(request).text('participantName')),
  })

  /** Somebody who was in the room when its session ended. */
  function findLateGuest(request: FastifyRequest): Signer | null {
    const grant = readGrant(platform, grantIn(request, bodyOf(request)))
    const room = grant && live.rooms.find(grant.roomId)?.room
    // A grant from an earlier sitting is late even while a new session runs in the same room. A
    // grant for the current sitting is late only once that session is over. So a grant for sitting
    // A passes when the room is at sitting B, but gives null while A is still live.
    if (!room || (grant.sittingId === room.sittingId && !isOver(room))) return null
    return {
      room,
      person: latePerson(request, grant.participantId),
      key: personKeysOf(grant)[0],
      isLate: true,
    }
  }

  function findLateViewer(request: NamedRequest): Signer | null {
    const room = live.rooms.find(request.params.name)?.room
    const { viewerSessionId, viewerAdmissionToken } = bodyOf(request).all
    const id = viewerIdOf(platform, textOf(viewerSessionId))
    // Here the room itself must be over, and the admission token must fit this room and viewer.
    // There is no comparison of sittings as for guests, so a viewer no longer passes as late once
    // another session is live in the room.
    if (!room || !isOver(room) || !readAdmissionToken(platform, room, id, viewerAdmissionToken)) return null
    return { room, person: latePerson(request, id), key: id, isLate: true }
  }

  /** Takes those who are in the room, else those who were there until the end. */
  function needSigner(findPresent: () => Signer, findLate: () => Signer | null): Signer {
    try {
      return findPresent()
    } catch (refusal) {
      // Runs only after the check for present people has thrown. If this finds nobody either, the
      // first refusal is thrown again, so the page gets the reason from the usual check.
      const late = findLate()
      if (late) return late
      throw refusal
    }
  }

  function signUp(request: FastifyRequest, { room, person, key, isLate }: Signer) {
    // The room is part of the key, so tries in one room don't use up those in another.
    const sender = `${room.id} ${key}`
    // Counts before anything is stored, so a sign-up that storeLead refuses still uses up a try.
    countTry(limit, sender, 'Too many sign-ups. Please wait a moment.', 'TOO_MANY_LEADS')
    const body = bodyOf(request)
    // The form's id comes from `leadCaptureId`, or from `elementId` if that is empty. Answers come
    // from `formData`, then `fields`, and otherwise consist of the email alone. An empty
    // `formData` object still counts as given, because only null and undefined fall through.
    const { lead, reward } = storeLead(platform, room, {
      elementId: body.text('leadCaptureId') || body.text('elementId'),
      person,
      answers: body.all.formData ?? body.all.fields ?? { email: body.text('email') },
      consentGiven: body.flag('consentGiven'),
      consentText: typeof body.all.consentText === 'string' ? body.all.consentText : undefined,
      isLate,
    })
    // Late people are no longer part of the session, so their sign-up is stored without noting
    // engagement.
    const participant = isLate ? null : room.anyParticipantOf(person.id)
    if (participant) noteEngagement({ live, room, participant })
    // The lead itself isn't returned. Otherwise people could type a stranger's address to get that
    // person's answers.
    return { success: true, id: lead.id, ...reward }
  }

  api.post('/leads/submit', OPEN_TO_VISITORS, (request) => {
    const findPresent = () => {
      const { room, grant } = needGrant(live, request, bodyOf(request))
      const id = grant.participantId
      // The name comes from the room and not from the request. Only late people give their own, in
      // latePerson.
      const person = { id, name: room.anyParticipantOf(id)?.person.name }
      return { room, person, key: personKeysOf(grant)[0] }
    }
    return signUp(
      request,
      needSigner(findPresent, () => findLateGuest(request)),
    )
  })
  api.post('/agora/meeting-state/:name/lead-submit', OPEN_TO_VISITORS, (request) => {
    const findPresent = () => {
      const { name } = (request as NamedRequest).params
      // Present viewers are counted by their person key, late ones by their viewer id.
      const { room, id, participant } = needViewer(live, name, bodyOf(request))
      return { room, person: { id, name: participant.person.name }, key: participant.personKey }
    }
    return signUp(
      request,
      needSigner(findPresent, () => findLateViewer(request as NamedRequest)),
    )
  })
}

/** Leads: what people leave in the forms on stage, and the host's list of them. */
export const leadsFamily: Family = {
  routes(api, platform) {
    postLeads(platform)
    liveOf(platform).rooms.followChanges((room) => rememberForms(platform, room))
    const leads = platform.records.of(LEADS)
    // Searches with the caller's reach and the id together. A lead outside that reach gives the
    // same answer as one that doesn't exist, so the caller can't tell them apart.
    const needOwn = (request: NamedRequest) => {
      const lead = leads.find({
        ...leadsInReach(platform, platform.callers.need(request)),
        id: request.params.name,
      })
      if (!lead) throw notFound()
      return lead
    }

    signUpRoutes(api, platform)
    scoreFormLeads(platform)
    api.get('/leads', async (request) => {
      const caller = platform.callers.need(request)
      // Rounds down and keeps the number from 1 to 5,000: 0 becomes 1, 2.9 becomes 2, and 9,000
      // becomes 5,000.
      const limit = Math.min(
        LONGEST_LIST,
        Math.max(1, Math.floor(queryOf(request).number('limit') ?? LONGEST_LIST)),
      )
      const pieces = findLeads(platform, caller, limit)
      // Reads one piece per step, whereas listLatestLeads reads all of its pieces in one go and
      // suits small limits only.
      return newestOf(await inPieces(pieces, 1, ([read]) => read?.() ?? []), limit)
    })
    api.get('/leads/:name', (request: NamedRequest) => showLead(needOwn(request)))
    api.post('/leads/:name/retry-delivery', (request: NamedRequest) => {
      const lead = needOwn(request)
      // Asks for the delivery state at the moment of the request, so a lead that can't be retried
      // gives a 409 before deliverLead is called. The answer doesn't wait for the delivery and
      // only confirms the request.
      if (!describeLeadDeliveries(platform, lead.ownerId ?? '')(lead).canRetryGhlDelivery)
        throw new Refusal(409, 'This lead cannot be sent again now.')
      deliverLead(platform, lead)
      return { success: true, message: 'Delivery requested.' }
    })
    api.delete('/leads/:name', (request: NamedRequest) => {
      leads.remove(needOwn(request).id)
      return { success: true }
    })
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedLeads(platform, hostId)
  },
}
