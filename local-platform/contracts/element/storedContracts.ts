import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { toCamelCase } from '@protocol/recordKeys'
import type { StageElement } from '@protocol/room/records'
import {
  type ContractSignature,
  contractSignatureList,
  findNewSignature,
  haveBothSigned,
  readContract,
  signatureOfParty,
  takesSignatures,
  unsignedContract,
  withSignature,
} from '@/elements/records/contract'
import { text } from '@/lib/language/text'
import { findColleague } from '../../accounts/users/colleagues'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import type { User } from '../../accounts/users/users'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import type { StoredFile } from '../../services/files/fileStore'
import { type ElementRecord, ELEMENTS } from '../../workspace/elements/libraryRecords'
import { isSignedInReach, withoutPatients } from '../../workspace/elements/withoutPatients'
import type { EntityWrite } from '../../workspace/entities/entityWrites'
import { copyDocument, findShownFile, isPdf, isShownNow, keepShownFile } from '../shownFiles'
import { documentDigestOf, readContractData, nextContractStatus, withSettled } from './contractTerms'
import { mailSignature } from './mailSignature'
import { namesAnotherPatient } from './patientContracts'
import { readSignatureMark } from './readSignatureMark'

/** The library's record of a contract that is shown in this room; null when the room's owner has none. */
export const findStoredContract = ({ live, room }: RoomCaller, id: string) =>
  live.platform.records.of(ELEMENTS).find({ id, ownerId: room.ownerId, type: 'contract' })

/** Only the room's workspace changes and signs its contracts: a guest who helps to run the room is not of it. */
export const isOfWorkspace = ({ live, room, participant }: RoomCaller): boolean =>
  findColleague(live.platform, room.ownerId, participant.person.accountUserId ?? '') !== null

/** Data with changed fields. Other spellings of these, with the old values, are removed. */
export function withChanges(data: unknown, changes: AnyRecord): AnyRecord {
  const stale = Object.keys(changes).map(toCamelCase)
  const kept = Object.entries(recordOf(data)).filter(([key]) => !stale.includes(key))
  return { ...Object.fromEntries(kept), ...changes }
}

/** Another account's contract data, with a copy of the file that stays when theirs is deleted. */
export async function withOwnFile(platform: Platform, ownerId: string, data: AnyRecord): Promise<AnyRecord> {
  const { files } = platform
  const file = files.findByUrl(textOf(readContractData(data).file_url))
  if (!file || file.ownerId === ownerId) return data
  return withChanges(data, { file_url: files.urlOf(await copyDocument(platform, file, ownerId)) })
}

/** The address at which a signer was reached, which only an account can have proved; what a guest typed proves nothing. */
export const provedAddressOf = (user: Stored<User> | null) =>
  user && hasProvedAddress(user)
    ? { user_email: user.email, is_address_proved: true }
    : { is_address_proved: false }

/** The host's signature, when a write brings a new one. Who signs, when and from where is the platform's knowledge. */
function findHostSignature(
  { platform, caller, ip }: EntityWrite,
  written: AnyRecord,
  stored: AnyRecord,
): ContractSignature | null {
  const ofHost = contractSignatureList(written).filter(({ party }) => party === 'host')
  const fresh = findNewSignature({ signatures: ofHost }, stored)
  // A shared contract is signed in its room, and a complete one by nobody.
  if (!fresh || stored.sharedSourceElementId || haveBothSigned(stored)) return null
  const mark = readSignatureMark(fresh.signature_data, fresh.signature_type)
  if (!mark) throw badRequest(text('Please provide a signature'))
  return {
    party: 'host',
    user_id: caller.user.id,
    user_name: caller.user.name,
    ...provedAddressOf(caller.user),
    signature_data: mark.data,
    signature_type: mark.method,
    signed_at: new Date(platform.clock.now()).toISOString(),
    ip_address: ip,
  }
}

/** Mails the notice of a signature at the end of the transaction that stores it: the write may still be refused. */
const mailOnceStored = (platform: Platform, id: string, signature: ContractSignature) =>
  platform.records.beforeCommit(() => {
    const contract = platform.records.of(ELEMENTS).need(id)
    const ofHost = signatureOfParty(readContractData(contract.data), 'host')
    if (ofHost?.signed_at === signature.signed_at) mailSignature(platform, contract, signature)
  })

/** The PDF of an unsigned contract, if the current version has not prepared it. */
export function findRawPdf(platform: Platform, data: unknown): Stored<StoredFile> | null {
  const contract = readContractData(data)
  const isSigned = contractSignatureList(contract).length > 0
  const file = isSigned ? null : platform.files.findByUrl(textOf(contract.file_url))
  return file && isPdf(file) && !isShownNow(platform, file) ? file : null
}

/**
 * Before a contract is stored, prepares a PDF that is new or that the host signs, so that it looks
 * the same to everybody.
 */
export async function prepareContract({ platform, caller, content, stored }: EntityWrite): Promise<void> {
  const [written, before] = [content, stored].map((record) => readContractData(record?.data))
  const isNew = written?.file_url !== before?.file_url
  const file = isNew ? platform.files.findByUrl(textOf(written?.file_url)) : null
  const signed = signatureOfParty({ ...written }, 'host') ? findRawPdf(platform, before) : null
  if (file?.ownerId === caller.accountId && isPdf(file)) await keepShownFile(platform, file)
  else if (signed) await keepShownFile(platform, signed)
}

/** The same before a stored contract goes on stage; null when there is nothing to wait for. */
export function prepareForStage(caller: RoomCaller, { id, data }: StageElement): Promise<void> | null {
  const { platform } = caller.live
  const stored = findStoredContract(caller, id)
  const upload = stored && findRawPdf(platform, stored.data)
  if (!upload) return null
  const elements = platform.records.of(ELEMENTS)
  const replace = (shown: StoredFile) => {
    const now = elements.get(stored.id)
    // Meanwhile somebody may have signed it, or chosen another document.
    if (!now || findRawPdf(platform, now.data)?.id !== upload.id) return
    const file_url = platform.files.urlOf(shown)
    elements.update(now.id, { data: { ...readContractData(now.data), file_url } })
  }
  return keepShownFile(platform, upload).then(replace, (error: unknown) => {
    if (!(error instanceof Refusal)) throw error
    // Without signatures, the contract can still be shown.
    if (takesSignatures(readContract(data))) throw new Denied('invalid', error.message)
  })
}

/** What a colleague is not shown of a signed contract, such as its signer's address: nor can they take that away. */
function fieldsHiddenFrom({ platform, caller, stored }: EntityWrite): AnyRecord {
  const shown = readContractData(stored && withoutPatients(platform, caller, stored).data)
  const fields = Object.entries(readContractData(stored?.data))
  return Object.fromEntries(fields.filter(([name]) => !Object.hasOwn(shown, name)))
}

/**
 * A change to a contract by somebody who manages the library. It can't remove signatures or change
 * signed terms. It can only add the host's own signature: guests sign in the room.
 */
export function reviseContract(write: EntityWrite): AnyRecord {
  const { platform, stored, caller } = write
  const { settings: _, ...content } = write.content
  const before = readContractData(stored?.data)
  const written = 'data' in content ? readContractData(content.data) : before
  const signed = contractSignatureList(before).length > 0
  const sentFile = platform.files.findByUrl(textOf(written.file_url))
  const shownFile = sentFile && findShownFile(platform, sentFile)
  const isNewFile = written.file_url !== before.file_url
  const mayPrepare = isNewFile || !signed
  const after: AnyRecord = {
    ...withChanges(written, fieldsHiddenFrom(write)),
    file_url: mayPrepare && shownFile ? platform.files.urlOf(shownFile) : written.file_url,
    // Until somebody signs, this field holds the settings for signing.
    signatures: signed || Array.isArray(written.signatures) ? before.signatures : written.signatures,
    sharedSourceElementId: before.sharedSourceElementId,
  }
  const { name } = { ...stored, ...content }
  const isSame =
    documentDigestOf(platform, { name, data: after }) === documentDigestOf(platform, stored ?? {})
  if (signed && !isSame) throw new Refusal(409, text('The text cannot change once somebody has signed.'))
  // Another account's file would disappear with that account, even if people have signed it.
  if (isNewFile && textOf(written.file_url) && shownFile?.ownerId !== caller.accountId)
    throw badRequest(
      text(
        'Upload the document of this contract. At another address it could change after somebody has signed.',
      ),
    )
  if (!('data' in content)) return content

  const signature = findHostSignature(write, written, before)
  const added = signature
    ? withSignature(before, {
        ...signature,
        document_digest: documentDigestOf(platform, { name, data: after }),
      })
    : {}
  if (signature && stored) mailOnceStored(platform, stored.id, signature)
  const data = { ...after, ...added }
  return { ...content, data: { ...data, status: nextContractStatus(data, before) } }
}

export const isSignedByGuest = ({ data }: AnyRecord): boolean =>
  signatureOfParty(readContractData(data), 'participant') !== undefined

export function needNoGuestSignature(contract: AnyRecord): void {
  if (isSignedByGuest(contract))
    throw new Refusal(409, text('A guest has signed this contract, so it stays in your library.'))
}

/** Whether the caller may learn who has signed. On stage, everybody who runs the room sees that. */
function mayKnowSigner(
  { live: { platform }, room, state, participant }: RoomCaller,
  stored: Stored<ElementRecord>,
) {
  const signature = signatureOfParty(readContractData(stored.data), 'participant')
  if (!signature) return true
  const colleague = findColleague(platform, room.ownerId, participant.person.accountUserId ?? '')
  if (!colleague) return false
  return (
    signature.session_id === state.sessionId ||
    isSignedInReach(platform, platform.callers.describeUser(colleague), stored)
  )
}

/** A contract as it goes on stage. A page's copy may be old, so what people sign and have signed is the library's. */
export function renewContract(
  caller: RoomCaller,
  shown: StageElement | undefined,
  incoming: StageElement,
): StageElement {
  const { settings: _, ...sent } = incoming
  const stored = findStoredContract(caller, sent.id)
  if (stored && namesAnotherPatient(caller.live.platform, caller.room, stored.data))
    throw new Denied(
      'invalid',
      text('Another patient has signed this contract. Show a new one in this visit.'),
    )
  if (!shown && stored && !mayKnowSigner(caller, stored))
    throw new Denied(
      'not_allowed',
      text('Only colleagues with access to the meeting in which it was signed can show this contract again.'),
    )
  const source = stored ?? (shown?.type === 'contract' ? shown : null)
  const contractRunId = sent.data.contractRunId ?? shown?.data.contractRunId
  const readSent = () =>
    source ? withSettled(sent.data, source.data) : unsignedContract(readContractData(sent.data))
  const data = stored?.sharedSourceElementId ? { ...stored.data, contractRunId } : readSent()
  const element = { ...sent, name: source ? textOf(source.name) : sent.name, data }
  return { ...element, data: { ...data, _documentDigest: documentDigestOf(caller.live.platform, element) } }
}
