/*
 * Turns the contract actions of a live session into requests, and checks ids before they enter a
 * path. Cohost and signing operations are built over one shared request object and merged with
 * listing, launching and joining into a single frozen client. Lists and the join answer are
 * checked against shapes; signature images and final PDFs that a signer reads are also compared
 * with their digest before they are returned.
 */
import { isDigest, isRevision } from '@protocol/contracts/formats'
import {
  type CohostContractView,
  isLiveContractGroupId,
  type LiveLaunchReceipt,
  type LiveLaunchRequest,
  type OwnLiveCopy,
} from '@protocol/contracts/live'
import * as read from '@protocol/contracts/readers'
import type {
  ContractArtifact,
  ContractCommand,
  ContractCommandReceipt,
  ContractRecipientView,
  ContractTeamCopy,
  SignatureImageReceipt,
} from '@protocol/contracts/records'
import { sha256Hex } from '../../core/client/bytes'
import type { CallOptions } from '../../core/client/contractRequest'
import { readReceipt } from '../../core/client/errors'
import { retryContractRequest } from '../../core/client/retry'
import { insist } from '../../signing/session/signingApi'
import { createLiveRequest, type LiveClientOptions } from './liveRequest'

type LiveRequest = ReturnType<typeof createLiveRequest>
type KeyedOptions = CallOptions & { requestKey?: string }

/**
 * Exactly 24 characters from 0-9 and a-f; an upper-case letter or a 25th character fails.
 */
const isCopyId = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-f0-9]{24}$/.test(value)

/** All paths are made of fixed words and checked ids, so no argument can lead elsewhere. */
function checked(copyId: string): string {
  insist(isCopyId(copyId), 'invalid_identifier')
  return copyId
}

function imagePath(base: string, copyId: string, sha256: string): string {
  // The digest becomes a part of the path too, so it is checked like the id.
  insist(isDigest(sha256), 'invalid_signature_hash')
  return `${base}/${checked(copyId)}/signature-image/${sha256}`
}

const copyId = read.passing(isCopyId)
const OWN_COPY = read.shape({
  copyId,
  groupId: read.passing(isLiveContractGroupId),
  revision: read.revisionNumber,
  name: read.anyText(),
  displaySize: read.optional(read.choice(['modal', 'fullscreen'])),
})
/**
 * The cursor is itself a copy id or null, which is why listOwnCopies can put it through the same
 * check as an id.
 */
const OWN_COPIES = read.shape({
  copies: read.list(read.asReceived<OwnLiveCopy>(OWN_COPY), { most: 50 }),
  nextCursor: read.orNull(copyId),
})
/**
 * Of the recipients only the list itself is described here; its entries are passed on.
 */
const COHOST_COPY = read.shape({
  id: copyId,
  groupId: read.anyText(),
  recipients: read.list(read.passedOn()),
})
const COHOST_COPIES = read.shape({
  items: read.list(read.asReceived<ContractTeamCopy>(COHOST_COPY), { most: 60 }),
})

const cohostOperations = ({ json, file }: LiveRequest) => ({
  async cohostCopies({ signal }: CallOptions = {}) {
    const answer = await json('/cohost/copies', { signal })
    // The answer has no cursor of its own. The added null gives it the form of a page and tells a
    // reader of pages that this is the last.
    return { ...readReceipt(COHOST_COPIES, answer, 'invalid_response'), nextCursor: null }
  },
  // Being async turns a refused id into a rejected promise instead of an error thrown at the call.
  cohostView: async (id: string, { signal }: CallOptions = {}) =>
    json<CohostContractView>(`/cohost/copies/${checked(id)}`, { signal }),
  cohostDocument: async (id: string, options: CallOptions = {}) =>
    file(`/cohost/copies/${checked(id)}/document-pdf`, 'pdf', options),
  cohostImage: async (id: string, sha256: string, options: CallOptions = {}) =>
    file(imagePath('/cohost/copies', id, sha256), 'png', options),
})

/** Named as the operations of a signer's link, so that one signing session runs over both. It checks their answers. */
function signingOperations({ json, file, isWanted }: LiveRequest) {
  // The id is checked inside the async function, so the callers below that are not async
  // themselves also reject rather than throw.
  const post = async <Answer>(
    id: string,
    action: string,
    body: object,
    { signal, requestKey }: KeyedOptions,
  ) => json<Answer>(`/sign/${checked(id)}/${action}`, { method: 'POST', body, requestKey, signal })

  // Hashing takes time, so isWanted is asked after it: a matching blob still counts as false if
  // the answer is no longer wanted by then.
  const hasDigest = async (blob: Blob, sha256: string, signal?: AbortSignal) =>
    (await sha256Hex(await blob.arrayBuffer())) === sha256 && isWanted(signal)

  return {
    // The key is a required argument here and is written after the options, so it wins over one
    // hidden in them.
    saveRecipientEmail: (
      id: string,
      revision: number,
      email: string,
      requestKey: string,
      options: CallOptions = {},
    ) => post<{ email: string }>(id, 'recipient-email', { revision, email }, { ...options, requestKey }),
    getRecipientView: async (id: string, { signal }: CallOptions = {}) =>
      json<ContractRecipientView>(`/sign/${checked(id)}`, { signal }),
    getRecipientStatus: async (id: string, { signal }: CallOptions = {}) =>
      json<ContractRecipientView>(`/sign/${checked(id)}/status`, { signal }),
    async readSignatureImage(id: string, sha256: string, options: CallOptions = {}) {
      const png = await file(imagePath('/sign', id, sha256), 'png', options)
      // The digest that named the image in the path must also be the digest of the bytes that
      // came.
      insist(await hasDigest(png, sha256, options.signal), 'invalid_signature_hash')
      return png
    },
    readDocumentPdf: async (id: string, options: CallOptions = {}) =>
      file(`/sign/${checked(id)}/document-pdf`, 'pdf', options),
    async readFinalPdf(id: string, options: CallOptions & { revision: number; artifact?: ContractArtifact }) {
      const path = `/sign/${checked(id)}/final-pdf`
      const { revision, artifact, signal } = options
      // The artifact must be ready and belong to the very revision asked for: with revision 3, an
      // artifact of revision 2 is refused.
      const isReady = isRevision(revision) && artifact?.status === 'ready' && artifact.revision === revision
      // Stands before the download, so an artifact that cannot match costs no request, and the
      // later comparison has a valid digest to rely on.
      insist(isReady && isDigest(artifact.sha256), 'invalid_artifact_receipt')
      const pdf = await file(path, 'pdf', options)
      insist(await hasDigest(pdf, artifact.sha256, signal), 'checksum_mismatch')
      return pdf
    },
    // Sends no request key of its own, unlike the e-mail and image calls, which can carry one.
    submitCommand: (id: string, command: ContractCommand, { signal }: CallOptions = {}) =>
      post<ContractCommandReceipt>(id, 'commands', command, { signal }),
    uploadSignatureImage: (id: string, png: Blob, options: KeyedOptions = {}) =>
      post<SignatureImageReceipt>(id, 'signature-image', png, options),
  }
}

/** The contracts of one live session. Only the launch needs an account: all else goes by the room's admission. */
export function createLiveContractsClient(options: LiveClientOptions = {}) {
  const request = createLiveRequest(options)
  const { roomId, sessionId, stageScope } = options
  // Freezing keeps the merged methods from being replaced on a client that several callers may
  // share.
  return Object.freeze({
    ...cohostOperations(request),
    ...signingOperations(request),

    async listOwnCopies({ signal, cursor }: CallOptions & { cursor?: string | null } = {}) {
      // Without a cursor the first page is read; an id from nextCursor asks for the one after it.
      const answer = await request.json(cursor ? `/copies?cursor=${checked(cursor)}` : '/copies', { signal })
      return readReceipt(OWN_COPIES, answer, 'invalid_response')
    },

    /**
     * A repeat with the same key gets the first launch's receipt, and makes no copies. Without an answer it is
     * repeated at once: a host who then chose something else would hand out a second contract.
     */
    async launch(launch: LiveLaunchRequest, { signal, requestKey }: CallOptions & { requestKey: string }) {
      // Read once per launch, outside send, so every repeat names the same stage even if the scope
      // changes meanwhile.
      const scope = stageScope?.()
      // A scope that is not a string sends no header; an empty one is sent as "main".
      const headers: Record<string, string> =
        typeof scope === 'string' ? { 'X-Contract-Stage': scope || 'main' } : {}
      // The client's room and session come last, so the launch data cannot name others.
      const body = { ...launch, roomId, sessionId }
      // Only the signal differs between attempts. Body, headers and key stay the same, which lets
      // a repeat be recognised as the same launch.
      const send = (limited?: AbortSignal) =>
        request.json<LiveLaunchReceipt>('/launch', {
          method: 'POST',
          asUser: true,
          body,
          headers,
          requestKey,
          signal: limited,
        })
      return retryContractRequest(send, { signal })
    },

    /** Asks for a copy of the shared launch; `joined` is false while there is none yet. */
    async joinShared({ signal, groupId }: CallOptions & { groupId?: string } = {}) {
      // A group id of the wrong form is left out, and the request then goes without the header
      // instead of failing.
      const headers = isLiveContractGroupId(groupId) ? { 'X-Contract-Group': groupId } : undefined
      const answer = await request.json('/join', { method: 'POST', headers, signal })
      return readReceipt(read.shape({ joined: read.flag }), answer, 'invalid_response')
    },
  })
}

export type LiveContractsClient = ReturnType<typeof createLiveContractsClient>
