/*
 * HTTP routes for contracts: one makes copies of shared ones, two let an attendee who watches read
 * and sign the contract on the main stage, and one refuses outside e-signature providers. Reading
 * and signing first turn the request into a room caller and then use the same stage functions as
 * the room's socket, with the empty scope. Signing ends by describing the contract again, so that
 * the page gets its state after the signature.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { withoutSigners } from '@protocol/elementViews'
import {
  canProposeChanges,
  canSignStageContract,
  isDesignatedSigner,
  takesSignatures,
} from '@/elements/records/contract'
import { KB } from '../../ground/http/bodyLimits'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { Refusal } from '../../ground/refusal'
import { needViewer, needWatching } from '../../live/audience/seats'
import { liveOf } from '../../live/live'
import { runsRoomByAccount } from '../../live/rooms/roles'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import {
  contractFor,
  findShownContract,
  isSignedByAnother,
  needShownContract,
  signerOf,
  signShownContract,
} from './contractOnStage'
import { copySharedContract } from './sharedContractCopy'

type RoomRequest = FastifyRequest<{ Params: { name: string } }>

const STATE_PATH = '/agora/meeting-state/:name'
/**
 * A drawn signature alone may have 250,000 characters, and the text that the signer reviewed can
 * come in the same body.
 */
const SIGNED_BY_ATTENDEES = {
  bodyLimit: 300 * KB,
  config: { isLargeForGuests: true, isOpenToVisitors: true },
}
/**
 * Any other reason, such as 'invalid' for an unusable signature, becomes 400.
 */
const STATUS_OF_REASON: Record<string, number> = { not_allowed: 403, contract_changed: 409 }

/** The contract on the main stage, when it is meant for this attendee. */
function describeForAttendee(caller: RoomCaller) {
  const shown = findShownContract(caller, '')
  // An attendee for whom the contract isn't meant gets the same null as when there is no contract
  // on stage.
  if (!shown || !isDesignatedSigner(shown.contract, signerOf(caller, shown.contract))) return null
  const { contract, element } = shown
  // After somebody else has signed, a designated attendee still gets the contract, but `canSign`
  // is false and the signers are left out, unless the attendee runs the room by account.
  const isTaken = isSignedByAnother(caller, contract)
  const isSigner = canSignStageContract(contract, signerOf(caller, contract)) && !isTaken
  const data = contractFor(caller, shown)
  return {
    id: element.id,
    data: isTaken && !runsRoomByAccount(caller.state, caller.participant) ? withoutSigners(data) : data,
    canSign: isSigner && takesSignatures(contract),
    canPropose: canProposeChanges(contract),
  }
}

function signAsAttendee(caller: RoomCaller, request: FastifyRequest) {
  const { sent } = bodyOf(request)
  try {
    signShownContract(caller, needShownContract(caller, '', sent), sent.signatureData, request.ip)
  } catch (error) {
    // Only a `Denied` is turned into an HTTP answer; other errors pass on unchanged.
    if (!(error instanceof Denied)) throw error
    throw new Refusal(STATUS_OF_REASON[error.reason] ?? 400, error.message, { error: error.message })
  }
}

/** The contract element outside the room's socket: its shared copies and the Viewer's way to it. */
export function contractElementRoutes(api: FastifyInstance, platform: Platform) {
  const live = liveOf(platform)

  api.post('/element/shared-contract-copy', (request) => copySharedContract(platform, request))

  api.get(`${STATE_PATH}/contracts`, (request: RoomRequest) => ({
    contract: describeForAttendee(needWatching(live, request.params.name, queryOf(request))),
  }))

  api.post(`${STATE_PATH}/contract-signature`, SIGNED_BY_ATTENDEES, (request) => {
    const caller = needViewer(live, (request as RoomRequest).params.name, bodyOf(request))
    signAsAttendee(caller, request)
    return { success: true, contract: describeForAttendee(caller) }
  })

  // Whatever the provider or the rest of the path, the answer is 501 with a code that a page can
  // recognise.
  api.route({
    method: ['GET', 'POST'],
    url: '/contract/e-sign/:provider/*',
    handler() {
      const code = 'ESIGN_PROVIDER_NOT_CONFIGURED'
      throw new Refusal(501, 'No e-signature provider is connected to this installation.', { code })
    },
  })
}
