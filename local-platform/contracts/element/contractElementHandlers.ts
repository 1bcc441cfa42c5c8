import { type AnyRecord, idText } from '@protocol/fields'
import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import {
  type ContractElement,
  contractSignatureList,
  isSharedContractElement,
  signatureOfParty,
} from '@/elements/records/contract'
import { text } from '@/lib/language/text'
import { breakoutOf } from '../../live/breakouts/breakoutPlaces'
import type { Place } from '../../live/rooms/place'
import { runsRoom, seesAddresses } from '../../live/rooms/roles'
import { Denied, notAllowed } from '../../live/socket/denied'
import { type Handlers, needManager, type Seat } from '../../live/socket/seat'
import {
  changeContract,
  contractChanged,
  contractFor,
  needShownContract,
  signShownContract,
} from './contractOnStage'
import { isOfWorkspace } from './storedContracts'

const scopeOf = ({ state }: Seat, place: Place) => breakoutOf(state, place)?.roomId ?? ''

/** The guests and attendees who are at the asker's stage right now. */
function listRecipients(seat: Seat) {
  const { room, state } = seat
  const scope = scopeOf(seat, seat.place)
  const guests = [...room.places.values()].filter(
    (place) => place.socket && !runsRoom(state, place) && scopeOf(seat, place) === scope,
  )
  const attendees = scope ? [] : room.audience.present().map(({ place }) => place)
  return [...guests, ...attendees]
}

/** Guests choose their names: whoever takes another's must not get what that one is to sign. */
function tellApart(seat: Seat, recipients: readonly Place[]) {
  const nameOf = ({ person }: Place) => normalizeSpokenName(person.name)
  return recipients.map((place, index) => {
    const { participantId, name } = place.person
    const isShared = recipients.some((other) => other !== place && nameOf(other) === nameOf(place))
    const email = seesAddresses(seat.state, seat.place) && place.email
    return { participantId, name: isShared ? `${name} (${email || index + 1})` : name }
  })
}

function changeOfTerms(contract: ContractElement, content: unknown): AnyRecord {
  if (typeof content !== 'string' || content === contract.content) return {}
  if (contractSignatureList(contract).length > 0)
    throw contractChanged(text('The text cannot change once somebody has signed.'))
  return { content }
}

function changeOfSending(seat: Seat, contract: ContractElement, recipientId: unknown): AnyRecord {
  if (signatureOfParty(contract, 'participant'))
    throw contractChanged(text('Somebody else has already signed this contract.'))
  const recipient = listRecipients(seat).find(
    ({ person }) => person.participantId === idText(recipientId),
  )?.person
  if (!recipient)
    throw new Denied(
      'not_found',
      'Wait for a guest to join this room before sending the contract for signature.',
    )
  return {
    status: signatureOfParty(contract, 'host') ? 'signed' : 'pending',
    sent_for_signature_at:
      contract.sent_for_signature_at ?? new Date(seat.live.platform.clock.now()).toISOString(),
    sent_to_participant_id: recipient.participantId,
    sent_to_user_id: recipient.accountUserId,
    sent_to_device: seat.state.personKeys[recipient.participantId]?.find((key) => key.startsWith('device:')),
    sent_to_name: recipient.name,
  }
}

/** The contract element on a stage: its signatures, and the text and the recipient of a shared one. */
export const contractElementHandlers: Handlers = {
  'meeting-state:contract-signature': async (request, seat) => {
    const shown = needShownContract(seat, scopeOf(seat, seat.place), request)
    signShownContract(seat, shown, request.signature, seat.place.socket?.handshake.address ?? '')
    await seat.live.platform.records.flush()
    return { ok: true, contract: contractFor(seat, shown) }
  },

  'meeting-state:contract-update': (request, seat) => {
    needManager(seat)
    const shown = needShownContract(seat, scopeOf(seat, seat.place), request)
    const { contract } = shown
    if (!isSharedContractElement(contract) || !isOfWorkspace(seat)) throw notAllowed()
    changeContract(seat, shown, {
      ...changeOfTerms(contract, request.content),
      ...(request.send === true && changeOfSending(seat, contract, request.recipientParticipantId)),
    })
    return { ok: true, contract: contractFor(seat, shown) }
  },

  'meeting-state:contract-recipients': (_, seat) => {
    needManager(seat)
    return tellApart(seat, listRecipients(seat))
  },
}
