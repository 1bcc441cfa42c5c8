/*
 * Builds a frozen set of requests around one fetch function that the caller may replace. A method
 * that takes an id checks it first, so a bad one rejects with status 400 before anything is sent.
 * One shared routine then sends the request and turns a failure into a coded error. Some answers
 * are read against a shape and refused whole, while drafts, past recipients and template lists are
 * only cast to their type. No state is kept between calls, and nothing here repeats a request.
 */
import { isContractLinkOpen } from '@protocol/contracts/expiry'
import { isAttachmentId, isContractId, isMailboxAddress, isRoomId } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { ContractPage, ContractTemplateRow, SavedContractTemplate } from '@protocol/contracts/records'
import {
  CONTRACT_ATTACHMENT_MAX_BYTES,
  CONTRACT_MAX_ATTACHMENTS,
  CONTRACT_MAX_OBSERVERS,
  type EmailDraft,
  type PastRecipients,
  type SendRequest,
  type SendSetup,
} from '@protocol/contracts/sending'
import { cutText, isRecord, recordOf, trimmedTextOf } from '@protocol/fields'
import {
  attachment,
  liveAttendees,
  readSendGroupReceipt,
  readServiceReceipt,
  roomsPage,
} from '../receipts/sending'
import { CONTRACTS_BASE_PATH } from './connectContracts'
import {
  type CallOptions,
  type ContractRequestInit,
  type ContractTransport,
  PRIVATE_REQUEST,
  withQuery,
} from './contractRequest'
import { contractErrorCode, contractsError, readArgument, readReceipt, refuseUnless } from './errors'

/** A setup to save. An existing draft is named by its id and the revision that was edited. */
export interface EmailDraftSave {
  setup: SendSetup
  /**
   * Travels inside the JSON body, because `saveEmailDraft` posts this object as it is; no header
   * carries it.
   */
  requestKey: string
  /**
   * Left out for a new draft: `JSON.stringify` drops undefined members, so the body then has no
   * such key.
   */
  draftId?: string
  draftRevision?: number
}

/** Reads leniently: an answer that is no JSON is null, and a server's code passes as it is. */
async function sendContractsRequest(fetchImpl: ContractTransport, path: string, init: ContractRequestInit) {
  // `PRIVATE_REQUEST` is spread last, so no caller can bring back cookies, caching or redirects
  // through `init`.
  const response = await fetchImpl(path, { ...init, ...PRIVATE_REQUEST }).catch((error: unknown) => {
    // An abort passes unchanged, so that callers can tell a cancelled request from a failed one.
    // Any other rejection gets status 503, which `isRetryableContractError` counts as unconfirmed.
    throw recordOf(error).name === 'AbortError' ? error : contractsError('transport_unavailable')
  })
  // An unreadable body must not hide the status: a 502 with an HTML page still ends as
  // `contracts_unavailable` with status 502.
  const answer: unknown = await response.json().catch(() => null)
  if (!response.ok)
    throw contractsError(contractErrorCode(answer) || 'contracts_unavailable', response.status)
  return answer
}

/**
 * Allows a name and an email and no further key: `{ name, email, role }` is refused. Trimming
 * serves the check alone, so the observer is sent with its spaces.
 */
function isObserver(observer: unknown): boolean {
  const { name, email, ...others } = recordOf(observer)
  const { length } = trimmedTextOf(name)
  return (
    length > 0 && length <= 200 && isMailboxAddress(trimmedTextOf(email)) && Object.keys(others).length === 0
  )
}

/**
 * Checks two optional members and changes neither. A key that is present with the value undefined
 * still goes through its check, so leave the key out to skip it.
 */
function validateSendRequest(request: SendRequest) {
  const observers = read.list(read.passing(isObserver), { most: CONTRACT_MAX_OBSERVERS })
  if (Object.hasOwn(request, 'observers')) readArgument(observers, request.observers, 'invalid_send_request')
  if (Object.hasOwn(request, 'expiresAt'))
    refuseUnless(isContractLinkOpen(request.expiresAt), 'invalid_expiry')
}

function attachmentUpload(file: Blob & { name?: string }, held: readonly string[]) {
  // A missing file compares as undefined and is refused here, like an empty one, before
  // `file.size` is read.
  refuseUnless(file?.size >= 1 && file.size <= CONTRACT_ATTACHMENT_MAX_BYTES, 'invalid_attachment')
  // Strictly less, because the new file needs a place too: with the maximum already held, another
  // upload is refused.
  refuseUnless(held.length < CONTRACT_MAX_ATTACHMENTS && held.every(isAttachmentId), 'invalid_attachment')
  // Header values can't carry every character, so the name is percent-encoded. It is cut before
  // that, so no escape is split, and the header may be longer than 100: "é" becomes the six
  // characters `%C3%A9`.
  const headers = {
    'Content-Type': 'application/octet-stream',
    'X-Contract-Attachment-Name': encodeURIComponent(cutText(file.name || 'attachment', 100)),
    ...(held.length > 0 && { 'X-Contract-Attachment-Selected': held.join(',') }),
  }
  return { method: 'POST', headers, body: file }
}

/**
 * Both flags must be true. An account that may not manage contracts therefore ends in the same
 * `contracts_unavailable` as a service that is off.
 */
const AVAILABLE = read.shape({
  available: read.exactly(true),
  canManage: read.exactly(true),
  accountId: read.recordId,
})
/**
 * A default that is no text becomes null instead of spoiling the answer. Of twelve senders the
 * first ten are kept.
 */
const SENDERS = read.shape({
  default: (address) => (typeof address === 'string' ? address : null),
  senders: (addresses) => read.list(read.anyText())(addresses).slice(0, 10),
})
const TEMPLATE = read.asReceived<SavedContractTemplate>(
  read.shape({
    recipients: read.list(read.passedOn()),
    templateRevision: read.finiteNumber,
    settings: read.passing(isRecord),
  }),
)

/** The requests of the batch send: drafts, the lists that signers are picked from, attachments, and sending itself. */
export function createContractSendClient({
  fetchImpl = globalThis.fetch,
}: { fetchImpl?: ContractTransport } = {}) {
  // Thrown while the client is built, not at the first request. The default `fetch` is also looked
  // up at that moment, so a later replacement of the global goes unnoticed.
  if (typeof fetchImpl !== 'function') throw contractsError('transport_unavailable')
  // Rooms and attendees lie outside the contracts path, so their methods pass `/api` as the root.
  const get = (path: string, signal: AbortSignal | undefined, root = CONTRACTS_BASE_PATH) =>
    sendContractsRequest(fetchImpl, root + path, { method: 'GET', signal })
  const post = (path: string, body: object, signal: AbortSignal | undefined) =>
    sendContractsRequest(fetchImpl, CONTRACTS_BASE_PATH + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal,
    })

  return Object.freeze({
    async getEmailDraft({ draftId, signal }: CallOptions & { draftId: string }) {
      // The id is written into the path unescaped, so this check has to come before the request.
      refuseUnless(isContractId(draftId), 'invalid_email_draft')
      return (await get(`/email-drafts/${draftId}`, signal)) as EmailDraft
    },

    async saveEmailDraft(draft: EmailDraftSave, { signal }: CallOptions = {}) {
      return (await post('/email-drafts', draft, signal)) as EmailDraft
    },

    /** However often it is asked, each signer gets one copy. */
    async sendEmailDraft(
      { draftId, draftRevision }: Pick<EmailDraft, 'draftId' | 'draftRevision'>,
      { signal }: CallOptions = {},
    ) {
      refuseUnless(isContractId(draftId), 'invalid_email_draft')
      return (await post(`/email-drafts/${draftId}/send`, { draftRevision }, signal)) as EmailDraft
    },

    // `accountId` isn't sent: it only goes to the reader of the answer, together with the page
    // that was asked for.
    async listRooms({ page = 1, accountId, signal }: CallOptions & { page?: number; accountId: string }) {
      refuseUnless(isContractId(accountId), 'invalid_account')
      readArgument(read.wholeNumber(1), page, 'invalid_room')
      const answer = await get(`/rooms?page=${page}&limit=100&includeCopyLinkTemplate=false`, signal, '/api')
      return readReceipt(roomsPage(accountId, page), answer, 'invalid_roster')
    },

    async getAttendees({ roomId, signal }: CallOptions & { roomId: string }) {
      refuseUnless(isRoomId(roomId), 'invalid_room')
      const answer = await get(`/agora/meeting-state/${roomId}`, signal, '/api')
      return readReceipt(liveAttendees(roomId), answer, 'invalid_roster')
    },

    async availability({ signal }: CallOptions = {}) {
      const { accountId } = readReceipt(
        AVAILABLE,
        await get('/availability', signal),
        'contracts_unavailable',
      )
      return { accountId }
    },

    async pastRecipients({ roomId, signal }: CallOptions & { roomId: string }) {
      refuseUnless(isRoomId(roomId), 'invalid_room')
      return (await get(withQuery('/recipients', { roomId }), signal)) as PastRecipients
    },

    async senders({ signal }: CallOptions = {}) {
      return readReceipt(SENDERS, await get('/senders', signal), 'invalid_senders')
    },

    async listTemplates({ cursor, signal }: CallOptions & { cursor?: string | null } = {}) {
      // An empty cursor counts as none, which `withQuery` leaves out, so the path is then plain
      // `/templates`.
      const path = withQuery('/templates', { cursor: cursor || null })
      return (await get(path, signal)) as ContractPage<ContractTemplateRow>
    },

    async getTemplate({ templateId, signal }: CallOptions & { templateId: string }) {
      refuseUnless(isContractId(templateId), 'invalid_template')
      return readReceipt(TEMPLATE, await get(`/templates/${templateId}`, signal), 'invalid_template')
    },

    /** `held` are the ids of the attachments that this send has already. */
    async uploadAttachment({
      file,
      held = [],
      signal,
    }: CallOptions & { file: File; held?: readonly string[] }) {
      // Goes around `post`, which would turn the file into JSON; the bytes are the body itself.
      const upload = { ...attachmentUpload(file, held), signal }
      const answer = await sendContractsRequest(fetchImpl, `${CONTRACTS_BASE_PATH}/attachments`, upload)
      return readReceipt(attachment, recordOf(answer).attachment, 'invalid_attachment_receipt')
    },

    /** One copy, which all of the request's people share. */
    async sendContract(request: SendRequest, { signal }: CallOptions = {}) {
      // Runs inside the async method, so a refusal arrives as a rejected promise, not as a throw
      // at the call.
      validateSendRequest(request)
      return readServiceReceipt(await post('/send', request, signal))
    },

    /** A copy for each of the request's people. */
    async sendContractGroup(request: SendRequest, { signal }: CallOptions = {}) {
      validateSendRequest(request)
      return readSendGroupReceipt(await post('/send-group', request, signal))
    },
  })
}
