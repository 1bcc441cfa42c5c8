/*
 * Registers the HTTP routes for contracts in a live session: launching one, joining and signing as
 * a participant, and reading copies as someone who runs the room. The launch goes by a manager's
 * account and takes the room and session from the body, while the other routes go by an admission
 * grant and session named in headers. Those pass through needParticipant first, and needSigner and
 * needCohost then narrow what it returns to one party's copy or to the copies a co-host may read.
 * Both ways end in findSession, so requests work only against the session a room is holding now.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isMailboxAddress } from '@protocol/contracts/formats'
import type { OwnLiveCopy } from '@protocol/contracts/live'
import * as read from '@protocol/contracts/readers'
import { isRecord, recordOf } from '@protocol/fields'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import { within } from '../../ground/storage/conditions'
import { visitStartOf } from '../../live/clinic/currentVisit'
import { readGrant } from '../../live/doors/admissionGrants'
import { isGrantGood } from '../../live/doors/isGrantGood'
import { liveOf } from '../../live/live'
import { wasThere } from '../../live/people/stays'
import { isHostSince } from '../../live/people/talks'
import { runsRoom } from '../../live/rooms/roles'
import type { Platform } from '../../platform'
import { changeCopy } from '../copies/changeCopy'
import { COPIES, type StoredCopy } from '../copies/copyRecord'
import { showTeamCopy, showView } from '../copies/showCopy'
import { sendDocumentPdf } from '../copies/signedPdfs'
import { listSessionCopies } from '../inRooms'
import { prepareTemplate } from '../library/documents'
import { readSent, refuseUnless } from '../refusals'
import { headerOf, keyedByManager, needContractManager, once, pageOf, paramOf } from '../requests'
import { recipientRoutes, sendSignatureImage, type Signer } from '../signing/signingRoutes'
import { findOwnParty, joinLaunch, launchContract, mayBeOf, type Session } from './launches'

const OWN_COPIES_PAGE = 50
const MAX_COHOST_COPIES = 60

/**
 * Reads a map from role id to member id and checks keys as well as values. A null member is
 * accepted, so a role can be sent without anybody assigned: { r1: 'u1', r2: null } keeps both
 * entries.
 */
function teamAssignments(value: unknown) {
  read.demand(isRecord(value))
  const member = read.orNull(read.recordId)
  return Object.fromEntries(
    Object.entries(value).map(([roleId, userId]) => [read.roleId(roleId), member(userId)]),
  )
}

const LAUNCH = read.shape({
  templateId: read.recordId,
  templateRevision: read.revisionNumber,
  roleId: read.roleId,
  expiresAt: read.expiry,
  sendOptions: read.shape({ notifyHost: read.flag }),
  teamAssignments: read.optional(teamAssignments),
  roomId: read.filledText(128),
  sessionId: read.filledText(128),
})

const ADDRESS = read.shape({ revision: read.revisionNumber, email: read.passing(isMailboxAddress) })

function findSession(platform: Platform, roomId: string, sessionId: string): Session | null {
  const room = liveOf(platform).rooms.find(roomId)?.room
  // A session id that the room held earlier gives null, as does a room without state, because
  // undefined never equals the string asked for.
  return room?.state?.sessionId === sessionId ? { room, state: room.state } : null
}

/** The participant with a valid grant for the session that the request names. */
function needParticipant(platform: Platform, request: FastifyRequest) {
  const header = (name: string) => headerOf(request, name)
  const session = findSession(platform, header('x-contract-room'), header('x-contract-live-session'))
  const grant = readGrant(platform, header('x-halvo-admission'))
  refuseUnless(session && grant, 'recipient_not_authorized')
  const { participantId } = grant
  const participant = session.room.participantOf(participantId)
  // The participant can still be missing here, and the grant is then judged with a null standing.
  // Callers therefore have to handle a null participant even after this function succeeds.
  const isGood = isGrantGood(liveOf(platform), session.room, grant, participant?.standing ?? null)
  refuseUnless(isGood, 'recipient_not_authorized')
  return { ...session, participantId, participant }
}

function needSessionCopy({ records }: Platform, { room, state }: Session, copyId: string): StoredCopy {
  const copy = records.of(COPIES).get(copyId)
  // An unknown id and a copy of another session get the same refusal, so the answer doesn't tell
  // whether the copy exists. Both room and session must match.
  refuseUnless(copy?.roomId === room.key && copy.sessionId === state.sessionId, 'recipient_not_authorized')
  return copy
}

/**
 * Picks the fields a participant's page receives. A field added to StoredCopy stays out of the
 * answer until it is listed here.
 */
const showOwnCopy = ({ id, groupId, revision, title, settings }: StoredCopy): OwnLiveCopy => ({
  copyId: id,
  groupId,
  revision,
  name: title,
  displaySize: settings.displaySize,
})

function launchRoute(api: FastifyInstance, platform: Platform) {
  api.post('/live/launch', async (request) => {
    const { templateId } = recordOf(request.body)
    await prepareTemplate(platform, needContractManager(platform, request).accountId, templateId)
    // The manager is looked up again because access may have changed during the await above. What
    // follows uses this caller, not the earlier one.
    const caller = needContractManager(platform, request)
    return once(platform, keyedByManager(request, caller), () => {
      // The room and session ids only serve to find the session. The remaining fields go on to
      // launchContract as wishes.
      const { roomId, sessionId, ...wishes } = readSent(LAUNCH, request.body, 'invalid_send_request')
      const session = findSession(platform, roomId, sessionId)
      refuseUnless(session, 'recipient_resolution_failed')
      // This request carries an account and no admission grant, so the caller is matched to the
      // room's participants by account. One matching participant who runs the room is enough.
      const isRunningIt = [...session.room.participants.values()].some(
        (participant) =>
          participant.person.accountUserId === caller.user.id && runsRoom(session.state, participant),
      )
      // A guest who helps to run a room can't launch contracts of their own workspace there.
      refuseUnless(isRunningIt && session.room.ownerId === caller.accountId, 'not_authorized')
      const stage = headerOf(request, 'x-contract-stage')
      return launchContract(platform, caller, session, { ...wishes, scope: stage === 'main' ? '' : stage })
    })
  })
}

function participantRoutes(api: FastifyInstance, platform: Platform) {
  // Finds the copy and the party the participant signs for. The deleted check comes last, so only
  // a party of the copy learns that it was deleted. The account's email is passed on only if its
  // address has been proved.
  function needSigner(request: FastifyRequest): Signer {
    const asker = needParticipant(platform, request)
    const copy = needSessionCopy(platform, asker, paramOf(request, 'id'))
    const party = findOwnParty(copy, asker.state, asker.participantId)
    refuseUnless(party, 'recipient_not_authorized')
    refuseUnless(!copy.isDeleted, 'copy_deleted')
    const account = platform.records.of(USERS).get(asker.participant?.person.accountUserId ?? '')
    return {
      copy,
      party,
      road: 'room',
      accountEmail: account && hasProvedAddress(account) ? account.email : undefined,
    }
  }

  api.post('/live/join', (request) => {
    const { participant, ...session } = needParticipant(platform, request)
    const groupId = headerOf(request, 'x-contract-group')
    // A page has its grant shortly before it is a participant of the room.
    return { joined: participant !== null && joinLaunch(platform, session, participant, groupId) }
  })

  api.get('/live/copies', (request) => {
    const { room, state, participantId } = needParticipant(platform, request)
    const cursor = readSent(read.optional(read.recordId), recordOf(request.query).cursor)
    const session = { sessionId: state.sessionId, roomId: room.key, isDeleted: false }
    // Asks for one row more than a page holds, to learn whether another page follows. Ids run
    // downwards, so the cursor asks for those before the last one shown.
    const found = platform.records.of(COPIES).list(
      {
        ...session,
        ...mayBeOf(state, participantId),
        ...(cursor && { id: within({ before: cursor }) }),
      },
      { descending: true, limit: OWN_COPIES_PAGE + 1 },
    )
    const shown = found.slice(0, OWN_COPIES_PAGE)
    // The query narrows by mayBeOf, and findOwnParty then decides for each copy. A page can thus
    // hold fewer than 50 copies, or none, while more follow.
    const copies = shown.filter((copy) => findOwnParty(copy, state, participantId)).map(showOwnCopy)
    // The cursor comes from the unfiltered rows, so filtered-out copies don't stop the paging.
    // With 51 rows found, 50 are shown and the 50th gives the cursor; with 50 found, it is null.
    return { copies, nextCursor: found.length > shown.length ? shown.at(-1)?.id : null }
  })

  // needSigner reads the copy's id from the path, so the parameter must keep the name id.
  recipientRoutes(api, platform, '/live/sign/:id', needSigner)

  api.post('/live/sign/:id/recipient-email', (request) => {
    const { copy, party } = needSigner(request)
    const address = readSent(ADDRESS, request.body, 'invalid_contact_request')
    const key = headerOf(request, 'x-contract-request-key')
    // The scope joins copy and role, so the same request key sent for another party of this copy
    // falls under a different scope.
    const keyed = { ownerId: copy.ownerId, scope: `${copy.id} ${party.roleId}`, key, asked: address }
    return once(platform, keyed, () => {
      changeCopy(platform, copy.id, { type: 'addEmail', isOwn: true, roleId: party.roleId, ...address })
      return address
    })
  })
}

function cohostRoutes(api: FastifyInstance, platform: Platform) {
  /**
   * People who run the room by their account read all contracts of the session, an event's co-host
   * those since the event began. A guest who was made co-host, or a specialist whom a doctor has
   * called, reads those that were launched while they were there.
   */
  function needCohost(request: FastifyRequest) {
    const { participant, participantId, ...session } = needParticipant(platform, request)
    refuseUnless(participant && runsRoom(session.state, participant), 'not_authorized')
    const { room, state } = session
    // Both conditions must hold: the copy dates from the current visit or later, and the
    // participant was there at that moment.
    const isOfVisit = (at: number) => at >= visitStartOf(room) && wasThere(room, participantId, at)
    const isReadable = ({ createdAt }: StoredCopy) => {
      const at = Date.parse(createdAt)
      return isHostSince(state, participant, at) || isOfVisit(at)
    }
    return { ...session, isReadable }
  }

  // Used by the single-copy, PDF and signature-image routes, so each of them applies the same time
  // rule as the list. Readability is checked before deletion, which keeps a deleted copy hidden
  // from those who couldn't read it.
  function needCopy(request: FastifyRequest): StoredCopy {
    const session = needCohost(request)
    const copy = needSessionCopy(platform, session, paramOf(request, 'id'))
    refuseUnless(session.isReadable(copy), 'recipient_not_authorized')
    refuseUnless(!copy.isDeleted, 'copy_deleted')
    return copy
  }

  api.get('/live/cohost/copies', (request) => {
    const { room, state, isReadable } = needCohost(request)
    const ofSession = listSessionCopies(platform, { roomId: room.key, sessionId: state.sessionId })
    // Filtering comes before the cut to 60, so copies this person may not read don't use up places
    // in the list.
    const copies = ofSession.filter(isReadable)
    // Read once, so that all copies in the answer are shown as of the same moment.
    const now = platform.clock.now()
    return { items: pageOf(copies, MAX_COHOST_COPIES, (copy) => showTeamCopy(copy, now)).items }
  })
  api.get('/live/cohost/copies/:id', (request) => showView(needCopy(request), '', platform.clock.now()))
  api.get('/live/cohost/copies/:id/document-pdf', (request, reply) =>
    sendDocumentPdf(platform, reply, needCopy(request)),
  )
  api.get('/live/cohost/copies/:id/signature-image/:sha256', (request, reply) =>
    sendSignatureImage(platform, reply, needCopy(request), paramOf(request, 'sha256')),
  )
}

/** Contracts in a live session. Only the launch needs an account: all else goes by the room's admission. */
export function liveRoutes(api: FastifyInstance, platform: Platform) {
  launchRoute(api, platform)
  participantRoutes(api, platform)
  cohostRoutes(api, platform)
}
