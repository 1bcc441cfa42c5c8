import type { FastifyInstance } from 'fastify'
import { listOf, textOf, trimmedTextOf } from '@protocol/fields'
import { canProposeChanges, isDesignatedSigner, MAX_PROPOSAL_LENGTH } from '@/elements/records/contract'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { bodyOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { Refusal } from '../../ground/refusal'
import { oneOf, within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import { needViewer } from '../../live/audience/seats'
import { liveOf } from '../../live/live'
import { Denied, notAllowed } from '../../live/socket/denied'
import { type Handlers, needManager, type RoomCaller, shortText } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import { mayLookInto } from '../../workspace/rooms/pastMeetings'
import { findShownContract, signerOf } from '../element/contractOnStage'
import { isOfWorkspace } from '../element/storedContracts'
import { isGuestSigner } from '../inRooms'
import { paramOf } from '../requests'
import { scopeOf } from './launches'

const PAGE = 20
const MAX_PER_PERSON = 20

/** A change that somebody has proposed to a contract element. It stays with the room, also after the session. */
interface Proposal {
  roomId: string
  contractId: string
  contractName: string
  participantId: string
  participantName: string
  requestId: string
  message: string
  unread: boolean
}

const PROPOSALS = recordKind<Proposal>('contract-element-proposal', [['roomId', 'contractId']])

const proposalsOf = ({ live }: RoomCaller) => live.platform.records.of(PROPOSALS)

/**
 * Which proposals a colleague may read. People who may not look into past meetings, such as a
 * clinic's receptionist, read only the ones of this meeting.
 */
function scopeIn({ live, room, state, participant }: RoomCaller, contractId: unknown) {
  const { platform } = live
  const { ownerId } = room
  const userId = participant.person.accountUserId
  const member = platform.records.of(TEAM_MEMBERS).find({ ownerId, userId, status: 'active' })
  const seesBefore = mayLookInto(platform, { accountId: ownerId ?? '', member }, room.id)
  const from = new Date(state.meetingStartedAt).toISOString()
  const id = shortText(contractId, 128)
  return {
    roomId: room.id,
    ...(id && { contractId: id }),
    ...(!seesBefore && { createdAt: within({ from }) }),
  }
}

/**
 * The version grows with each proposal and with each one that is read. The hosts' pages then read
 * the latest proposals, which counts as told: a crowd's proposals must not fill their connections.
 */
function tellManagers(caller: RoomCaller) {
  const { room } = caller
  room.tellInSteps('contract proposals', () => {
    const all = { roomId: room.id }
    const version = proposalsOf(caller).count(all) + proposalsOf(caller).count({ ...all, unread: false })
    room.tell('meeting-state:contract-proposals-changed', { version }, { to: 'managers' })
    room.countTold(proposalsOf(caller).list(all, { descending: true, limit: PAGE }))
  })
}

/** Keeps a proposal, once for each request id. */
function propose(caller: RoomCaller, sent: { contractId?: unknown; message?: unknown; requestId?: unknown }) {
  const { room, state, participant } = caller
  const message = trimmedTextOf(sent.message)
  const requestId = shortText(sent.requestId, 128)
  if (!message || message.length > MAX_PROPOSAL_LENGTH || !requestId)
    throw new Denied('invalid', 'Describe your proposed change in up to 4,000 characters.')
  const own = { roomId: room.id, contractId: shortText(sent.contractId, 128), participantId: caller.id }
  if (proposalsOf(caller).find({ ...own, requestId })) return { ok: true }

  const shown = findShownContract(caller, scopeOf(state, participant))
  const isOpen = shown?.element.id === own.contractId && canProposeChanges(shown.contract)
  if (
    !isOpen ||
    !isGuestSigner(caller, participant) ||
    !isDesignatedSigner({ ...shown.contract, canSign: undefined }, signerOf(caller, shown.contract))
  )
    throw new Denied('not_allowed', 'This contract takes no proposals from you.')
  if (proposalsOf(caller).count(own) >= MAX_PER_PERSON)
    throw new Denied('not_allowed', 'You have sent as many proposals as this contract takes.')
  const names = { contractName: shown.contract.name, participantName: participant.person.name ?? '' }
  proposalsOf(caller).create({ ...own, ...names, ownerId: room.ownerId, requestId, message, unread: true })
  tellManagers(caller)
  return { ok: true }
}

/**
 * Guests propose changes to the contract element on stage. The workspace's people who run the room
 * read them, also those of earlier sessions. A guest who helps to run it does not.
 */
export const contractProposalHandlers: Handlers = {
  'meeting-state:contract-proposal': (sent, caller) => propose(caller, sent),

  'meeting-state:contract-proposals': ({ contractId, cursor }, caller) => {
    needManager(caller)
    if (!isOfWorkspace(caller)) return { proposals: [], unreadCount: 0, nextCursor: null }
    const scope = scopeIn(caller, contractId)
    const before = shortText(cursor, 24)
    const found = proposalsOf(caller).list(
      { ...scope, ...(before && { id: within({ before }) }) },
      { descending: true, limit: PAGE + 1 },
    )
    const proposals = found
      .slice(0, PAGE)
      .map(({ id, contractName, participantName, unread, createdAt, message }) => ({
        id,
        contractName,
        participantName,
        unread,
        createdAt,
        message,
      }))
    const unreadCount = proposalsOf(caller).count({ ...scope, unread: true })
    return { proposals, unreadCount, nextCursor: found.length > PAGE ? proposals.at(-1)?.id : null }
  },

  'meeting-state:contract-proposals-read': ({ contractId, ids }, caller) => {
    needManager(caller)
    if (!isOfWorkspace(caller)) throw notAllowed()
    const id = oneOf(
      listOf(ids)
        .slice(0, PAGE)
        .map((one) => textOf(one)),
    )
    for (const proposal of proposalsOf(caller).list({ ...scopeIn(caller, contractId), id }))
      proposalsOf(caller).update(proposal.id, { unread: false })
    tellManagers(caller)
    return { ok: true }
  },
}

/** The route by which attendees propose changes. */
export function viewerProposalRoute(api: FastifyInstance, platform: Platform) {
  api.post('/agora/meeting-state/:name/contract-proposal', OPEN_TO_VISITORS, (request) => {
    const body = bodyOf(request)
    const caller = needViewer(liveOf(platform), paramOf(request, 'name'), body)
    try {
      return propose(caller, body.all)
    } catch (error) {
      if (!(error instanceof Denied)) throw error
      throw new Refusal(error.reason === 'invalid' ? 400 : 403, error.message, { error: error.message })
    }
  })
}
