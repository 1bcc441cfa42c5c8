/*
 * Lets a host read, prepare and sign contract copies through the one `request` that the factory is
 * given. Arguments are checked first, so a refused call sends nothing. JSON answers then pass a
 * reader, and files a digest check, before the caller gets them. Several readers are built from
 * the arguments, so that an answer about another copy, revision or request key fails. Nothing is
 * kept between calls: the caller carries revisions and digests from one to the next.
 */
import {
  CONTRACT_COMMAND_MAX_BYTES,
  isBase64,
  isCommandKey,
  isContractId,
  isDigest,
  isRevision,
  isRoomId,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  type ContractCommandReceipt,
  type ContractPage,
  type ContractSignCommand,
  type ContractTeamCopy,
  type HostSignEligibility,
  SIGNATURE_FONTS,
} from '@protocol/contracts/records'
import {
  type HostSigningDefaults,
  MAX_SAVED_SIGNATURES,
  SAVED_SIGNATURE_KINDS,
} from '@protocol/contracts/savedSignatures'
import { isRecord, recordOf } from '@protocol/fields'
import { verifyDigest } from '../client/bytes'
import {
  type CallOptions,
  type ContractRequest,
  jsonPost,
  SIGNATURE_PNG,
  withQuery,
} from '../client/contractRequest'
import { readArgument, readReceipt, refuseUnless } from '../client/errors'
import { hostSignView, signatureImageReceipt } from '../receipts/views'
import { COPY_IDS } from './copyReadOperations'
import { signatureUpload } from './recipientOperations'

const BAD_REQUEST = 'invalid_host_sign_request'
const BAD_RECEIPT = 'invalid_host_sign_receipt'

const TEAM_COPY = read.asReceived<ContractTeamCopy>(
  read.shape({
    id: read.recordId,
    groupId: read.anyText(),
    revision: read.wholeNumber(),
    title: read.anyText(),
    status: read.anyText(),
    recipients: read.list(read.passedOn()),
  }),
)

/**
 * The reader is built per call: `copyId` has to be one of the copies that were asked about, so an
 * answer for some other copy fails the whole receipt.
 */
const eligibility = (copyIds: readonly string[]): read.Reader<HostSignEligibility> =>
  read.shape({
    copyId: read.choice(copyIds),
    revision: read.revisionNumber,
    canSign: read.flag,
    reason: read.orNull(read.anyText()),
  })

const ENTRY = { id: read.recordId, kind: read.choice(SAVED_SIGNATURE_KINDS) }
const TYPED_ENTRY = read.shape({ ...ENTRY, text: read.anyText(200), font: read.choice(SIGNATURE_FONTS) })
/**
 * The limit counts base64 characters, four for every three bytes: 100,000 of them hold at most
 * 75,000 bytes of PNG.
 */
const IMAGE_ENTRY = read.shape({
  ...ENTRY,
  method: read.choice(['drawn', 'uploaded']),
  mimeType: read.exactly('image/png'),
  image: read.suchThat(read.anyText(100_000), isBase64),
})
/**
 * The shape is chosen from the raw entry, before anything in it is checked. An unknown or missing
 * `method` falls to the image shape, which accepts only 'drawn' and 'uploaded' and so refuses it.
 * A new method needs a branch here.
 */
const savedEntry = (entry: unknown) => (recordOf(entry).method === 'typed' ? TYPED_ENTRY : IMAGE_ENTRY)(entry)
const detail = read.passedOn<string | undefined>()

const DEFAULTS: read.Reader<HostSigningDefaults> = read.shape({
  user: read.shape({ name: detail, email: detail, timezone: detail, phone: detail, companyName: detail }),
  profile: read.asReceived<HostSigningDefaults['profile']>(
    read.shape({ entries: read.list(savedEntry, { most: MAX_SAVED_SIGNATURES }) }),
  ),
  // Only the outer record is established here. The cast checks nothing inside it, so code that
  // uses an entry has to test its shape.
  fieldMetadata: (value) => recordOf(value) as HostSigningDefaults['fieldMetadata'],
})

/** The host's side of a contract is signed in the application, with the session instead of a link. */
export const hostSignOperations = (request: ContractRequest) => ({
  /** The copies of a live session that this team member signs. */
  async listTeamCopies(
    { roomId, sessionId }: { roomId: string; sessionId: string },
    options: CallOptions = {},
  ): Promise<ContractPage<ContractTeamCopy>> {
    refuseUnless(isRoomId(roomId) && isRoomId(sessionId), 'invalid_library_query')
    const answer = await request.json(withQuery('/host-sign/team-copies', { roomId, sessionId }), options)
    const page = read.shape({ items: read.list(TEAM_COPY, { most: 60 }) })
    // `ContractPage` needs a cursor, but this list is a single page of up to 60 copies; the null
    // is set here and not read from the answer.
    return { ...readReceipt(page, answer, 'invalid_library_receipt'), nextCursor: null }
  },

  /** Copies that the server leaves out are missing from the answer. */
  async getHostSignEligibilities(copyIds: readonly string[], options: CallOptions = {}) {
    // What `readArgument` returns is both sent and used to build the reader, so the answer is held
    // against the very list that went out.
    const asked = readArgument(COPY_IDS, copyIds, BAD_REQUEST)
    // A reason goes with a refusal and with nothing else: `canSign` true with null passes, and so
    // does false with a text; true with a text or false with null fails.
    const item = read.suchThat(eligibility(asked), ({ canSign, reason }) => canSign === (reason === null))
    const answer = await request.json(
      '/host-sign/eligibility',
      options,
      jsonPost({ copyIds: asked }, { cap: 4096 }),
    )
    return readReceipt(read.shape({ items: read.list(item, { unique: 'copyId' }) }), answer, BAD_RECEIPT)
      .items
  },

  async getHostSignEligibility(copyId: string, options: CallOptions = {}) {
    refuseUnless(isContractId(copyId), 'invalid_identifier')
    const answer = await request.json(`/copies/${copyId}/host-sign/eligibility`, options)
    return readReceipt(eligibility([copyId]), answer, BAD_RECEIPT)
  },

  async getHostSignView(copyId: string, options: CallOptions = {}) {
    refuseUnless(isContractId(copyId), 'invalid_identifier')
    return readReceipt(
      hostSignView(copyId),
      await request.json(`/copies/${copyId}/host-sign`, options),
      BAD_RECEIPT,
    )
  },

  async getHostSigningDefaults(copyId: string, revision: number, options: CallOptions = {}) {
    refuseUnless(isContractId(copyId) && isRevision(revision), BAD_REQUEST)
    const answer = await request.json(
      withQuery(`/copies/${copyId}/host-sign/defaults`, { revision }),
      options,
    )
    return readReceipt(DEFAULTS, answer, 'invalid_host_defaults')
  },

  async readHostSignDocument(copyId: string, revision: number, options: CallOptions & { sha256: string }) {
    refuseUnless(isContractId(copyId) && isRevision(revision) && isDigest(options.sha256), BAD_REQUEST)
    const pdf = await request.file(
      withQuery(`/copies/${copyId}/host-sign/document-pdf`, { revision }),
      options,
    )
    return verifyDigest(pdf, options.sha256, options.signal)
  },

  // The digest does two jobs: it names the image in the path, and the bytes that come back must
  // match it.
  async readHostSignatureImage(copyId: string, sha256: string, options: CallOptions = {}): Promise<Blob> {
    refuseUnless(isContractId(copyId) && isDigest(sha256), BAD_REQUEST)
    const png = await request.file(
      `/copies/${copyId}/host-sign/signature-image/${sha256}`,
      options,
      SIGNATURE_PNG,
    )
    return verifyDigest(png, sha256, options.signal)
  },

  async uploadHostSignatureImage(
    copyId: string,
    revision: number,
    options: CallOptions & { requestKey: string; blob: Blob },
  ) {
    refuseUnless(
      isContractId(copyId) && isRevision(revision) && isCommandKey(options.requestKey),
      BAD_REQUEST,
    )
    // The body is the bare PNG, which leaves no room for a revision, so that travels as a header.
    // `signatureUpload` refuses an unfit image here, before the request.
    const upload = signatureUpload(options.blob, options.requestKey, {
      'X-Contract-Revision': String(revision),
    })
    const answer = await request.json(`/copies/${copyId}/host-sign/signature-image`, options, upload)
    return readReceipt(signatureImageReceipt, answer, 'invalid_signature_receipt')
  },

  async signHostCopy(
    copyId: string,
    { requestKey, revision, value, readSignatures }: ContractSignCommand,
    options: CallOptions = {},
  ): Promise<ContractCommandReceipt> {
    const isCommand = isRevision(revision) && isCommandKey(requestKey) && isRecord(value)
    refuseUnless(isContractId(copyId) && isCommand, BAD_REQUEST)
    // Only these five fields of `value` are sent, whatever else it carries. `pickFields` reads
    // from it, hence the `isRecord` test above.
    const signed = read.pickFields(value, ['legalName', 'signerEmail', 'timeZone', 'consent', 'values'])
    const sent = { requestKey, revision, value: signed, readSignatures }
    const post = jsonPost(sent, { cap: CONTRACT_COMMAND_MAX_BYTES })
    // The receipt must repeat this command: signing revision 4 has to come back with the same key,
    // type 'sign' and revision 4, so a receipt for revision 5 fails.
    const receipt = read.shape({
      id: read.filledText(),
      requestKey: read.exactly(requestKey),
      type: read.exactly('sign'),
      revision: read.exactly(revision),
      status: read.choice(['partially_signed', 'changes_requested', 'completed']),
      at: read.time,
    })
    const answer = await request.json(`/copies/${copyId}/host-sign/commands`, options, post)
    return readReceipt(receipt, answer, 'invalid_command_receipt')
  },
})
