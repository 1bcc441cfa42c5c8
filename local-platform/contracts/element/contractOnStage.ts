import { publicFields } from '@protocol/elementViews'
import { type AnyRecord, choiceOf, idText, recordOf, textOf } from '@protocol/fields'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import type { StageElement } from '@protocol/room/records'
import {
  canSignStageContract,
  CONTRACT_PARTIES,
  type ContractElement,
  type ContractParty,
  type ContractSignature,
  isSharedContractElement,
  labelOfParty,
  readContract,
  signatureOfOther,
  signatureOfParty,
  takesSignatures,
  withSignature,
} from '@/elements/records/contract'
import { text } from '@/lib/language/text'
import { isShutOut } from '../../accounts/invites/mailLimits'
import { USERS } from '../../accounts/users/users'
import { attendanceOf, personAt } from '../../live/people/recognise'
import { runsRoom, runsRoomByAccount } from '../../live/rooms/roles'
import { type Stage, stageOf } from '../../live/rooms/roomState'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import { changeElementData } from '../../live/stage/elementHandlers'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { isGuestSigner, knownEmailOf } from '../inRooms'
import { documentDigestOf, readContractData } from './contractTerms'
import { mailSignature } from './mailSignature'
import { readSignatureMark } from './readSignatureMark'
import {
  findRawPdf,
  findStoredContract,
  isOfWorkspace,
  provedAddressOf,
  withChanges,
} from './storedContracts'

/** A contract element with the stage that shows it. */
interface ShownContract {
  scope: string
  stage: Stage
  element: StageElement
  contract: ContractElement
}

export const contractChanged = (
  message: string = text('The contract has changed. Review it and try again.'),
) => new Denied('contract_changed', message)

const mayNotSign = (message: string = text('This contract is not yours to sign.')) =>
  new Denied('not_allowed', message)

/** The contract on one of a room's stages. */
export function findShownContract({ state }: RoomCaller, scope: string): ShownContract | null {
  const stage = stageOf(state, scope)
  const element = stage.elements.find(({ type }) => type === 'contract')
  if (!element) return null
  return { scope, stage, element, contract: readContract({ ...element.data, name: element.name }) }
}

/** The contract that a request names, as long as that showing of it lasts. */
export function needShownContract(
  caller: RoomCaller,
  scope: string,
  named: { contractId?: unknown; contractRunId?: unknown },
) {
  const shown = findShownContract(caller, scope)
  const isSameRun = idText(shown?.contract.contractRunId) === idText(named.contractRunId)
  if (!shown || shown.element.id !== idText(named.contractId) || !isSameRun) throw contractChanged()
  return shown
}

/** A contract's data as this person may see it. */
export const contractFor = ({ state, participant }: RoomCaller, { element }: ShownContract): AnyRecord => {
  const data = { ...element.data, name: element.name }
  return runsRoomByAccount(state, participant) ? data : publicFields(element, data)
}

function needStored(caller: RoomCaller, { element }: ShownContract) {
  const stored = findStoredContract(caller, element.id)
  if (!stored) throw contractChanged(text('This contract is no longer in the library.'))
  return stored
}

/** Stores a change in the library first, and then shows it to the room. */
export function changeContract(caller: RoomCaller, shown: ShownContract, changes: AnyRecord): void {
  const { records, events } = caller.live.platform
  const stored = needStored(caller, shown)
  const changed = records.of(ELEMENTS).update(stored.id, { data: withChanges(stored.data, changes) })
  const _documentDigest = documentDigestOf(caller.live.platform, changed)
  changeElementData(caller.room, shown, shown.element, { ...changes, _documentDigest })
  events.announce('record.updated', caller.room.ownerId, { kind: 'element', id: stored.id })
}

/** By what somebody is known. Of attendees who only watch, the room notes no stay. */
const attendanceIn = ({ id, participant, state }: RoomCaller) =>
  attendanceOf(state, id) ?? { personKeys: state.personKeys[id] ?? [], names: [participant.person.name] }

/**
 * Who the caller is for a contract. If it was sent to somebody else, the caller's participant id is
 * left out: in a later meeting, or at a shared computer, another person can have the receiver's id.
 */
export function signerOf(caller: RoomCaller, contract: ContractElement) {
  const { id, participant } = caller
  const { sent_to_device: device, sent_to_name: name = '' } = contract
  const { personKeys, names } = attendanceIn(caller)
  const isOnDevice = personKeys.some((key) => key === device)
  const isReceiver = !device || (isOnDevice && names.some((one) => mayBeNamesOfOne(one, name)))
  return { participantId: isReceiver ? id : null, userId: participant.person.accountUserId }
}

const signerIdOf = ({ id, participant }: RoomCaller) => participant.person.accountUserId ?? id

/**
 * Whether the caller gave this signature. Without an account, the participant id proves that only
 * in the same meeting, and until another guest uses the same computer.
 */
function isOwnSignature(
  caller: RoomCaller,
  { user_id, user_name, session_id = '' }: ContractSignature,
): boolean {
  if (user_id !== signerIdOf(caller)) return false
  const { state, id, participant } = caller
  if (participant.person.accountUserId) return true
  if (session_id !== state.sessionId) return false
  // Of attendees who only watch, the room knows no more than the name.
  return personAt(state, id) !== '' || mayBeNamesOfOne(participant.person.name, user_name)
}

/** Whether somebody else has signed as the participant. */
export function isSignedByAnother(caller: RoomCaller, contract: ContractElement): boolean {
  const earlier = signatureOfParty(contract, 'participant')
  return !!earlier && !isOwnSignature(caller, earlier)
}

function needParty(caller: RoomCaller, contract: ContractElement, party: ContractParty): void {
  if (party === 'host') {
    const isForThem = !isSharedContractElement(contract) || caller.participant.standing === 'owner'
    const isManager = runsRoom(caller.state, caller.participant)
    if (!isManager || !isOfWorkspace(caller) || !isForThem) throw mayNotSign()
    return
  }
  if (
    !isGuestSigner(caller, caller.participant) ||
    !canSignStageContract({ ...contract, canSign: undefined }, signerOf(caller, contract))
  )
    throw mayNotSign()
  if (isSignedByAnother(caller, contract))
    throw mayNotSign(text('Somebody else has already signed this contract.'))
}

/** The digest of what somebody signs: the library, the stage and the page on which they read it must agree on that. */
function needSameDocument(
  caller: RoomCaller,
  shown: ShownContract,
  { document_digest: read }: AnyRecord,
): string {
  const { platform } = caller.live
  const stored = needStored(caller, shown)
  const digest = documentDigestOf(platform, stored)
  // An element that went on stage before the room named digests has none.
  if (read !== shown.element.data._documentDigest) throw contractChanged()
  // The console has changed the contract since. Only the host can renew the one on stage.
  if (digest !== documentDigestOf(platform, shown.element) || findRawPdf(platform, stored.data))
    throw contractChanged(text('The host has to put this contract on stage again before it can be signed.'))
  const file = textOf(readContractData(stored.data).file_url)
  if (file && !platform.files.findByUrl(file))
    throw contractChanged(
      text('The document of this contract is not kept here. The host has to upload it again.'),
    )
  return digest
}

/**
 * Adds the caller's signature. The server sets name, time and address. A repeated request signs once.
 * Returns whether somebody was mailed about it.
 */
export function signShownContract(
  caller: RoomCaller,
  shown: ShownContract,
  signature: unknown,
  ip: string,
): boolean {
  const { contract } = shown
  const sent = recordOf(signature)
  const party = choiceOf(sent.party, CONTRACT_PARTIES, null)
  const mark = readSignatureMark(sent.signature_data, sent.signature_type)
  if (!party || !mark) throw new Denied('invalid', 'Please provide a signature')
  const earlier = signatureOfParty(contract, party)
  if (earlier && isOwnSignature(caller, earlier) && earlier.signature_data === mark.data) return false
  needParty(caller, contract, party)
  const { platform } = caller.live
  // Staff disable an account that does harm: nobody signs with it, not even in a room that its team still runs.
  if (!takesSignatures(contract) || isShutOut(platform, caller.room.ownerId))
    throw contractChanged(text('This contract takes no more signatures.'))
  const isShared = isSharedContractElement(contract)
  if (isShared && sent.reviewedContent !== contract.content) throw contractChanged()
  const document_digest = needSameDocument(caller, shown, sent)
  const label = labelOfParty(contract, party)
  // The host may have changed the words over a signature since its page lost the room.
  if (typeof sent.label === 'string' && sent.label !== (label ?? '')) throw contractChanged()
  const seen_signature = typeof sent.seen_signature === 'string' ? sent.seen_signature : undefined

  const { person } = caller.participant
  const entry: ContractSignature = {
    party,
    user_id: signerIdOf(caller),
    user_name: person.name ?? '',
    signature_data: mark.data,
    signature_type: mark.method,
    label,
    signed_at: new Date(platform.clock.now()).toISOString(),
    ip_address: ip,
    session_id: caller.state.sessionId,
    document_digest,
    seen_signature,
    ...provedAddressOf(platform.records.of(USERS).get(person.accountUserId ?? '')),
    ...(sent.signature_source === 'in_room_local' && { signature_source: sent.signature_source }),
    ...(isShared && { reviewedContent: contract.content }),
  }
  // The same contract may stand on another stage too, and have been signed there.
  const stored = findStoredContract(caller, shown.element.id)?.data ?? {}
  needParty(caller, { ...contract, signatures: readContract(stored).signatures }, party)
  if (seen_signature && seen_signature !== signatureOfOther(stored, party)?.signed_at) throw contractChanged()
  const signed = withSignature(stored, entry)
  // Guests hear of the host's signature, too, if the room knows their address.
  const participant_email =
    readContract(stored).participant_email || knownEmailOf(platform, caller.state, caller.participant)
  const isReachable = party === 'participant' && participant_email
  platform.files.keepForGood(contract.file_url, caller.room.ownerId)
  changeContract(caller, shown, { ...signed, ...(isReachable && { participant_email }) })
  // From the library, because a guest who helps to run the room can change it on stage.
  return !isShared && mailSignature(platform, needStored(caller, shown), entry)
}
