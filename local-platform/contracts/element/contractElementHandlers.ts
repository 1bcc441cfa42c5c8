/*
 * Socket handlers through which people in a live room sign, rewrite or send the contract on the
 * stage they are at: their breakout's, or the main one, whose scope is the empty string. Signing
 * and updating look the contract up anew and refuse when the request names another showing of it.
 * An update collects its changed fields first and stores them with one call. The list of
 * recipients serves twice, as the manager's choice and as the check on whom a contract is sent to.
 */
import { type AnyRecord, idText } from '@protocol/fields'
import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import {
  type ContractElement,
  contractSignatureList,
  isSharedContractElement,
  signatureOfParty,
} from '@/elements/records/contract'
import { text } from '@/lib/language/text'
import { breakoutOf } from '../../live/breakouts/breakoutAssignments'
import type { Participant } from '../../live/rooms/participant'
import { runsRoomByAccount } from '../../live/rooms/roles'
import { Denied, notAllowed } from '../../live/socket/denied'
import { type Handlers, needManager, type RoomCaller } from '../../live/socket/roomCaller'
import { isGuestSigner } from '../inRooms'
import {
  changeContract,
  contractChanged,
  contractFor,
  needShownContract,
  signShownContract,
} from './contractOnStage'
import { isOfWorkspace } from './storedContracts'

const scopeOf = ({ state }: RoomCaller, participant: Participant) =>
  breakoutOf(state, participant)?.roomId ?? ''

/** The guests and attendees who are at the asker's stage right now. */
function listRecipients(caller: RoomCaller) {
  const { room } = caller
  const scope = scopeOf(caller, caller.participant)
  // Somebody in the room's list may have no socket at the moment, and is no recipient until there
  // is one again.
  const guests = [...room.participants.values()].filter(
    (participant) =>
      participant.socket && isGuestSigner(caller, participant) && scopeOf(caller, participant) === scope,
  )
  // Attendees count for the main stage only, so a breakout offers just its own guests.
  const attendees = scope ? [] : room.audience.present().map(({ participant }) => participant)
  return [...guests, ...attendees]
}

/**
 * Guests choose their names. Equal ones get an address or a number, so that the host can send the
 * contract to the right guest.
 */
function tellApart(caller: RoomCaller, recipients: readonly Participant[]) {
  const nameOf = ({ person }: Participant) => normalizeSpokenName(person.name)
  // The number is the place in the whole list, which keeps it unique: if the first and third of
  // three recipients are both "Sam", they become "Sam (1)" and "Sam (3)". An address replaces the
  // number only for a caller who runs the room by account.
  return recipients.map((participant, index) => {
    const { participantId, name } = participant.person
    const isShared = recipients.some(
      (other) => other !== participant && nameOf(other) === nameOf(participant),
    )
    const email = runsRoomByAccount(caller.state, caller.participant) && participant.email
    return { participantId, name: isShared ? `${name} (${email || index + 1})` : name }
  })
}

function changeOfTerms(contract: ContractElement, content: unknown): AnyRecord {
  // Unchanged text counts as no change, so a contract that already has a signature can still be
  // sent with its text in the request.
  if (typeof content !== 'string' || content === contract.content) return {}
  if (contractSignatureList(contract).length > 0)
    throw contractChanged(text('The text cannot change once somebody has signed.'))
  return { content }
}

function changeOfSending(caller: RoomCaller, contract: ContractElement, recipientId: unknown): AnyRecord {
  if (signatureOfParty(contract, 'participant'))
    throw contractChanged(text('Somebody else has already signed this contract.'))
  // The id is looked up among those present now, so a guest who has left or moved to another
  // breakout since the page got its list is refused.
  const recipient = listRecipients(caller).find(
    ({ person }) => person.participantId === idText(recipientId),
  )?.person
  if (!recipient)
    throw new Denied(
      'not_found',
      'Wait for a guest to join this room before sending the contract for signature.',
    )
  // If the host signed first, the status is 'signed', otherwise 'pending'. `signerOf` later
  // compares the device and name noted here with the caller's.
  return {
    status: signatureOfParty(contract, 'host') ? 'signed' : 'pending',
    // The only part that an audience sees change when another receiver takes the place of the first.
    sent_for_signature_at: new Date(caller.live.platform.clock.now()).toISOString(),
    sent_to_participant_id: recipient.participantId,
    sent_to_user_id: recipient.accountUserId,
    sent_to_device: caller.state.personKeys[recipient.participantId]?.find((key) =>
      key.startsWith('device:'),
    ),
    sent_to_name: recipient.name,
  }
}

/** The contract element on a stage: its signatures, and the text and the recipient of a shared one. */
export const contractElementHandlers: Handlers = {
  'meeting-state:contract-signature': async (request, caller) => {
    const shown = needShownContract(caller, scopeOf(caller, caller.participant), request)
    const address = caller.participant.socket?.handshake.address ?? ''
    const isMailed = signShownContract(caller, shown, request.signature, address)
    // The signer hears of success only after the records are flushed.
    await caller.live.platform.records.flush()
    return { ok: true, contract: contractFor(caller, shown), isMailed }
  },

  'meeting-state:contract-update': (request, caller) => {
    needManager(caller)
    const shown = needShownContract(caller, scopeOf(caller, caller.participant), request)
    const { contract } = shown
    // Running the room is not enough here: a contract that isn't shared cannot be changed this way
    // by anybody.
    if (!isSharedContractElement(contract) || !isOfWorkspace(caller)) throw notAllowed()
    // Both parts are worked out before `changeContract` runs, so a refused recipient also leaves
    // the text as it was.
    changeContract(caller, shown, {
      ...changeOfTerms(contract, request.content),
      ...(request.send === true && changeOfSending(caller, contract, request.recipientParticipantId)),
    })
    return { ok: true, contract: contractFor(caller, shown) }
  },

  'meeting-state:contract-recipients': (_, caller) => {
    needManager(caller)
    return tellApart(caller, listRecipients(caller))
  },
}
