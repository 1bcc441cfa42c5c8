/*
 * Carries a signer's requests about one contract copy. They all go through `openLink`, which
 * checks the credentials and adds them as headers. The link group works on the token alone:
 * `requestCode` has a code sent, and `verifyCode` trades that code for a session. The caller keeps
 * the session and passes it in the options of the signing group, since nothing is remembered here.
 * Answers pass a reader or a digest check, except that of the status poll.
 */
import {
  CONTRACT_COMMAND_MAX_BYTES,
  CONTRACT_FINAL_PDF_MAX_BYTES,
  CONTRACT_SIGNATURE_PNG_MAX_BYTES,
  isCommandKey,
  isContractId,
  isDigest,
  isRevision,
  isSignerToken,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type {
  ContractArtifact,
  ContractCommand,
  ContractCommandReceipt,
  ContractCopyStatus,
  ContractRecipientView,
  LinkRecovery,
  SignerIntro,
} from '@protocol/contracts/records'
import { isRecord } from '@protocol/fields'
import { verifyDigest } from '../client/bytes'
import {
  type CallOptions,
  type ContractRequest,
  type ContractRequestInit,
  jsonPost,
  PRIVATE_REQUEST,
  REQUEST_KEY_HEADER,
  SIGNATURE_PNG,
} from '../client/contractRequest'
import { contractsError, readReceipt, refuseUnless } from '../client/errors'
import { recipientView, signatureImageReceipt } from '../receipts/views'

/** A signer's only credentials: the link's token, and the session that the email code has won. */
export interface SignerOptions extends CallOptions {
  token?: string | null
  session?: string | null
}

/** The description of a signature's upload; the image must be a PNG of at most 1 MiB. */
export function signatureUpload(blob: Blob, requestKey: string, headers: Record<string, string> = {}) {
  // The `instanceof` test comes first so that `type` and `size` are read from a real Blob. The
  // type is only the Blob's label; the bytes are not looked at here.
  const isPng = blob instanceof Blob && blob.type === 'image/png'
  refuseUnless(
    isPng && blob.size > 0 && blob.size <= CONTRACT_SIGNATURE_PNG_MAX_BYTES,
    'invalid_signature_png',
  )
  return {
    method: 'POST',
    headers: { 'Content-Type': 'image/png', [REQUEST_KEY_HEADER]: requestKey, ...headers },
    body: blob,
  }
}

function requireSignerToken(token: unknown): string {
  refuseUnless(isSignerToken(token), 'invalid_signer_token')
  return token
}

/** Checks the credentials, and returns the requests that they allow on one copy. */
function openLink(request: ContractRequest, copyId: string, { token, session, signal }: SignerOptions) {
  // Runs before the argument checks, so whatever it raises comes ahead of a complaint about the
  // identifier or the credentials.
  request.ensureReady({ signal })
  refuseUnless(isContractId(copyId), 'invalid_identifier')
  const signerToken = requireSignerToken(token)
  refuseUnless(session === null || session === undefined || isDigest(session), 'invalid_signer_session')
  // The order of the spreads matters. The private settings come after `init`, and the credentials
  // after its headers, so an operation's init cannot replace either. Without a session its header
  // is left out altogether.
  const signed = ({ headers, ...init }: ContractRequestInit = {}) => ({
    ...init,
    ...PRIVATE_REQUEST,
    headers: {
      ...headers,
      'X-Contract-Signer-Token': signerToken,
      ...(session && { 'X-Contract-Signer-Session': session }),
    },
  })
  return {
    // Only the signal is passed on as options; the credentials reach `request` as headers and in
    // no other way.
    json: (path: string, init?: ContractRequestInit) =>
      request.json(`/sign/${copyId}${path}`, { signal }, signed(init)),
    file: (path: string, kind?: Parameters<ContractRequest['file']>[2]) =>
      request.file(`/sign/${copyId}${path}`, { signal }, kind, signed()),
  }
}

/** What a signer can do once the link is verified. */
const signingOperations = (request: ContractRequest) => ({
  async getRecipientView(copyId: string, options: SignerOptions): Promise<ContractRecipientView> {
    const answer = await openLink(request, copyId, options).json('')
    return readReceipt(recipientView(copyId), answer, 'invalid_view_receipt')
  },

  /** The poll. Its answer is unchecked: the signing session checks it as a view. */
  async getRecipientStatus(copyId: string, options: SignerOptions): Promise<ContractRecipientView> {
    // `openLink` makes this test too, but only after `ensureReady`. Here a bad identifier is
    // reported first.
    if (!isContractId(copyId)) throw contractsError('invalid_identifier')
    return (await openLink(request, copyId, options).json('/status')) as ContractRecipientView
  },

  async readSignatureImage(copyId: string, sha256: string, options: SignerOptions): Promise<Blob> {
    const link = openLink(request, copyId, options)
    refuseUnless(isDigest(sha256), 'invalid_identifier')
    return verifyDigest(await link.file(`/signature-image/${sha256}`, SIGNATURE_PNG), sha256, options.signal)
  },

  async readDocumentPdf(copyId: string, options: SignerOptions & { sha256: string }) {
    const link = openLink(request, copyId, options)
    refuseUnless(isDigest(options.sha256), 'invalid_checksum')
    return verifyDigest(await link.file('/document-pdf'), options.sha256, options.signal)
  },

  async readFinalPdf(
    copyId: string,
    options: SignerOptions & { revision: number; artifact: ContractArtifact | undefined },
  ) {
    const link = openLink(request, copyId, options)
    const { revision, artifact, signal } = options
    // The artifact must be finished and belong to the revision asked for: at revision 3, a ready
    // artifact of revision 2 is refused. With no artifact the comparison with 'ready' fails, so
    // `artifact.revision` is not read.
    const isReady = isRevision(revision) && artifact?.status === 'ready' && artifact.revision === revision
    if (!isReady || !isDigest(artifact.sha256)) throw contractsError('invalid_artifact_receipt')
    const pdf = await link.file('/final-pdf', { cap: CONTRACT_FINAL_PDF_MAX_BYTES })
    return verifyDigest(pdf, artifact.sha256, signal)
  },

  async uploadSignatureImage(copyId: string, options: SignerOptions & { requestKey: string; blob: Blob }) {
    const link = openLink(request, copyId, options)
    refuseUnless(isCommandKey(options.requestKey), 'invalid_request_key')
    const answer = await link.json('/signature-image', signatureUpload(options.blob, options.requestKey))
    return readReceipt(signatureImageReceipt, answer, 'invalid_signature_receipt')
  },

  async submitCommand(
    copyId: string,
    command: ContractCommand,
    options: SignerOptions,
  ): Promise<ContractCommandReceipt> {
    const link = openLink(request, copyId, options)
    const { type, requestKey, revision, value } = command
    refuseUnless(type === 'sign' || type === 'propose', 'invalid_command')
    refuseUnless(isCommandKey(requestKey), 'invalid_request_key')
    // Zero is a valid revision here; a negative, fractional or NaN one is not.
    refuseUnless(Number.isSafeInteger(revision) && revision >= 0, 'invalid_command')
    refuseUnless(value === undefined || isRecord(value), 'invalid_command')
    // Only a signing has `readSignatures`. For a proposal it stays undefined, and JSON drops
    // undefined fields, so the key is not sent.
    const readSignatures = type === 'sign' ? command.readSignatures : undefined
    const sent = { type, requestKey, revision, value, readSignatures }
    const post = jsonPost(sent, { cap: CONTRACT_COMMAND_MAX_BYTES })
    // The key and the type must be those of the command, but the revision may differ from the one
    // sent. The status is only cast: any filled text passes, so callers must expect values outside
    // the type.
    const receipt = read.shape({
      id: read.filledText(100),
      requestKey: read.exactly(requestKey),
      type: read.exactly(type),
      revision: read.wholeNumber(),
      status: read.filledText() as read.Reader<ContractCopyStatus>,
      at: read.filledText(),
    })
    return readReceipt(receipt, await link.json('/commands', post), 'invalid_command_receipt')
  },
})

/**
 * Six hex digits in either case: '#1A2b3c' passes, '#abc' and 'red' fail, and with them the whole
 * answer.
 */
const brandColor = read.suchThat(read.anyText(), (color) => /^#[0-9a-f]{6}$/i.test(color))

const INTRO: read.Reader<SignerIntro> = read.shape({
  contractName: read.anyText(200),
  senderName: read.anyText(120),
  senderCompany: read.anyText(120),
  brandColor,
  maskedEmail: read.anyText(320),
  sentCode: read.optional(
    read.shape({ expiresInSeconds: read.finiteNumber, resendAfterSeconds: read.finiteNumber }),
  ),
})

const RECOVERY: read.Reader<LinkRecovery> = read.shape({
  contractName: read.anyText(),
  senderName: read.anyText(),
  senderCompany: read.passedOn<string | undefined>(),
  brandColor,
  expiresAt: read.expiry,
  canRequest: read.flag,
  requestedAt: read.orNull(read.time),
})

const NEW_LINK = read.shape({ requestedAt: read.time, alreadyRequested: read.flag })

const CODE_SENT = read.shape({
  sent: read.exactly(true),
  to: read.anyText(320),
  expiresInSeconds: read.finiteNumber,
  resendAfterSeconds: read.finiteNumber,
})

/**
 * The session is read as a digest, the same form that `openLink` demands when the caller passes it
 * back.
 */
const SIGNER_SESSION = read.shape({ session: read.digest, expiresAt: read.suchThat(read.time, read.expiry) })

/** What the link can do by itself. These never carry the session. */
function linkOperations(request: ContractRequest) {
  // The options are rebuilt with the token and the signal only. A session that the caller includes
  // is neither sent nor checked, so a malformed one cannot keep a signer from asking for a new
  // code.
  const ask = (copyId: string, { token, signal }: SignerOptions, path: string, init?: ContractRequestInit) =>
    openLink(request, copyId, { token, signal }).json(path, init)
  return {
    async getSignerIntro(copyId: string, options: SignerOptions) {
      return readReceipt(INTRO, await ask(copyId, options, '/intro'), 'invalid_intro_receipt')
    },

    async getLinkRecovery(copyId: string, options: SignerOptions) {
      return readReceipt(RECOVERY, await ask(copyId, options, '/recovery'), 'invalid_intro_receipt')
    },

    async requestNewLink(copyId: string, options: SignerOptions) {
      const answer = await ask(copyId, options, '/request-new-link', jsonPost({}))
      return readReceipt(NEW_LINK, answer, 'invalid_intro_receipt')
    },

    async requestCode(copyId: string, options: SignerOptions) {
      const sent = readReceipt(
        CODE_SENT,
        await ask(copyId, options, '/code', jsonPost({})),
        'invalid_code_receipt',
      )
      // `sent` has done its work once the receipt is read, as only true passes, so the result
      // leaves it out.
      return read.pickFields(sent, ['to', 'expiresInSeconds', 'resendAfterSeconds'])
    },

    async verifyCode(copyId: string, code: string, options: SignerOptions) {
      request.ensureReady(options)
      refuseUnless(isContractId(copyId), 'invalid_identifier')
      // The code stays a string because a leading zero counts: '012345' passes, while the number
      // 12345 or a code with a space in it fails. This also runs before `openLink` looks at the
      // token.
      refuseUnless(typeof code === 'string' && /^\d{6}$/.test(code), 'invalid_code_format')
      const answer = await ask(copyId, options, '/code/verify', jsonPost({ code }))
      return readReceipt(SIGNER_SESSION, answer, 'invalid_code_receipt')
    },
  }
}

/** The operations of a signer's link. */
export const recipientOperations = (request: ContractRequest) => ({
  ...signingOperations(request),
  ...linkOperations(request),
})

export type ContractRecipientOperations = ReturnType<typeof recipientOperations>
