import { CONTRACT_PROPOSAL_MAX_LENGTH } from '@protocol/contracts/formats'
import type {
  ContractCommand,
  ContractPageSize,
  ContractRecipientView,
  ContractSignCommand,
} from '@protocol/contracts/records'
import { recordOf, trimmedTextOf } from '@protocol/fields'
import type { CallOptions } from '../../core/client/contractRequest'
import { contractErrorCode } from '../../core/client/errors'
import { retryContractRequest, tryInTime } from '../../core/client/retry'
import type { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import {
  checkCommandReceipt,
  checkSourceDocument,
  readUploadReceipt,
  validateRecipientView,
} from './checkAnswers'
import { readSigningDetails, type SigningDetails } from './readSigningDetails'
import { RequestLedger, type Uploads } from './RequestLedger'
import { type Run, SessionRequests } from './SessionRequests'
import { insist, type SigningApi } from './signingApi'
import {
  areProposalsOpen,
  canRecipientSign,
  drawnDigestsOf,
  isFinalReady,
  isSameIdentity,
  isSameRecord,
  signatureOf,
} from './viewRules'

type View = ContractRecipientView

/**
 * Failures after which a completed copy is shown without its signed PDF. A failed inspection of the
 * PDF has an empty code.
 */
const FINAL_PDF_MISSING = [
  '',
  'final_artifact_not_ready',
  'final_artifact_unavailable',
  'final_artifact_read_timeout',
  'document_artifact_unavailable',
  'request_unconfirmed',
]

const DONE = Object.freeze({ ok: true })

/** Drawn signatures by their SHA-256. */
export type SignatureImages = Record<string, Blob>

/** A copy with its verified document. */
export interface LoadedCopy {
  view: View
  bytes: Uint8Array<ArrayBuffer> | null
  pages: ContractPageSize[]
  /** The signed PDF is shown, with all entries in it. `bytes` are null until it can be read. */
  final: boolean
  images: SignatureImages
}

/** A newer view of the same document with the missing images, or `reload` for a full load. */
export type SyncResult = { reload: true } | { view: View; images: SignatureImages } | null

export interface SessionSetup {
  copyId: string
  /** The link's secret. A participant of a live meeting has none. */
  token?: string
  api: SigningApi
  inspectDocument: typeof inspectContractPdf
  enabled?: boolean | (() => boolean)
}

/**
 * One signer at one copy. It holds the credentials in memory only, lets the signer sign nothing but the verified
 * document on the screen, and repeats an uncertain request unchanged, so that a retry never signs twice.
 */
export class ContractSigningSession {
  readonly #copyId: string
  readonly #api: SigningApi
  readonly #inspect: SessionSetup['inspectDocument']
  readonly #isLive: boolean
  readonly #enabled: SessionSetup['enabled']
  readonly #requests = new SessionRequests(() => this.#ensureAvailable())
  readonly #ledger = new RequestLedger()
  /** Null once the session is disposed. */
  #credentials: { token?: string; session?: string } | null
  #view: View | null = null
  #display: 'waiting' | 'shown' | 'failed' = 'waiting'
  #hasSigned = false

  constructor({ copyId, token, api, inspectDocument, enabled }: SessionSetup) {
    this.#copyId = copyId
    this.#api = api
    this.#inspect = inspectDocument
    this.#isLive = !token
    this.#enabled = enabled
    this.#credentials = { token }
  }

  /** Reads the view and its document, and proves that they belong together. */
  load({ signal }: CallOptions = {}): Promise<LoadedCopy> {
    return this.#requests.exclusive(signal, async (run) => {
      this.#display = 'waiting'
      const view = await this.#readView(run)
      const final = isFinalReady(view) ? await this.#loadFinalPdf(view, run) : null
      // Until the signed PDF is there, a meeting goes on showing the source with the signatures laid over it.
      const needsSource = view.status !== 'completed' || (this.#isLive && !final)
      const pdf = needsSource ? await this.#loadSourcePdf(view, run) : final
      this.#accept(view)
      const images = needsSource ? await this.#readImages(drawnDigestsOf(view), run) : {}
      const { bytes = null, pages = [] } = pdf ?? {}
      return { view: structuredClone(view), bytes, pages, final: !needsSource, images }
    })
  }

  /** Whether the server's view differs from the current one. */
  async hasChanged({ signal }: CallOptions = {}): Promise<boolean> {
    const answer = await this.#requests.beside(signal, async (run, isStale) => {
      const status = await this.#readStatus(run)
      return status !== null && !isStale() && !isSameRecord(status, this.#view)
    })
    return answer ?? false
  }

  /** Takes a newer view over without reading the document again; null when there is nothing new. */
  sync({
    signal,
    knownImages = [],
  }: CallOptions & { knownImages?: readonly string[] } = {}): Promise<SyncResult> {
    return this.#requests.beside<SyncResult>(signal, async (run, isStale) => {
      const before = this.#view
      const status = await this.#readStatus(run)
      if (!before || !status || isStale()) return null
      if (!isSameIdentity(status, before)) return { reload: true }
      const missing = drawnDigestsOf(status).filter((digest) => !knownImages.includes(digest))
      const images = await this.#readImages(missing, run)
      const hasNews = !isSameRecord(status, before) || Object.keys(images).length > 0
      if (!hasNews || isStale() || this.#view !== before) return null
      this.#accept(status)
      return { view: structuredClone(status), images }
    })
  }

  /** Who sent what, as far as a link tells before the email code. */
  async intro({ signal }: CallOptions = {}) {
    this.#ensureAvailable()
    if (this.#isLive || !this.#api.getSignerIntro) return null
    const intro = await this.#api.getSignerIntro(this.#copyId, { token: this.#credentials?.token, signal })
    this.#ensureAvailable()
    return intro
  }

  requestCode({ signal }: CallOptions = {}) {
    return this.#requests.exclusive(signal, async (run) => {
      insist(!this.#isLive && this.#api.requestCode, 'contracts_unavailable')
      const { to, resendAfterSeconds, expiresInSeconds } = await this.#api.requestCode(
        this.#copyId,
        this.#context(run),
      )
      return { to, resendAfterSeconds, expiresInSeconds }
    })
  }

  /** Every later request carries the session that the code has won. */
  verifyCode(code: string, { signal }: CallOptions = {}) {
    return this.#requests.exclusive(signal, async (run) => {
      insist(!this.#isLive && this.#api.verifyCode, 'contracts_unavailable')
      const { session, expiresAt } = await this.#api.verifyCode(this.#copyId, code, this.#context(run))
      run.check()
      this.#credentials = { ...this.#credentials, session }
      return { expiresAt }
    })
  }

  /** The page reports that this document is on the screen. Signing requires that. */
  markDisplayed({ revision, sha256 }: { revision: number; sha256: string }): void {
    this.#ensureAvailable()
    const isCurrent = this.#view?.revision === revision && this.#view.document.sha256 === sha256
    insist(isCurrent && this.#display !== 'failed', 'stale_document')
    this.#display = 'shown'
  }

  /** Stops all requests, and signing until the next load. */
  markDisplayFailed(): void {
    this.#display = 'failed'
    this.#requests.abortAll()
  }

  /** Uploads the drawings, then signs. Called again with the same key and details, it goes on where it stopped. */
  sign(
    details: SigningDetails,
    { signal, readSignatures }: CallOptions & Pick<ContractSignCommand, 'readSignatures'> = {},
  ) {
    return this.#requests.exclusive(signal, async (run) => {
      const view = this.#view
      const { requestKey } = details
      insist(!this.#hasSigned || this.#ledger.knows(requestKey), 'already_signed')
      insist(view && this.#display === 'shown' && canRecipientSign(view), 'invalid_signing_details')
      const { signer, values, drawings } = await readSigningDetails(details, view)
      run.check()
      const { revision } = view
      const uploads = this.#ledger.claim(requestKey, { revision, signer, values: [...values] })
      for (const [sha256, blob] of drawings)
        if (!uploads.has(sha256)) await this.#upload(sha256, blob, uploads, run)

      const sent = Array.from(values, ([id, value]) => {
        const ready =
          typeof value === 'object' && value.method === 'drawn' ? uploads.get(value.sha256) : value
        return [id, structuredClone(ready)]
      })
      const value = { ...signer, values: Object.fromEntries(sent) }
      await this.#submit({ type: 'sign', requestKey, revision, value, readSignatures }, run)
      this.#hasSigned = true
      return DONE
    })
  }

  /** Asks the sender for a change, in place of signing. */
  propose({ text, requestKey }: { text: string; requestKey: string }, { signal }: CallOptions = {}) {
    return this.#requests.exclusive(signal, async (run) => {
      const view = this.#view
      const isProposal = trimmedTextOf(text) && text.length <= CONTRACT_PROPOSAL_MAX_LENGTH
      insist(view && areProposalsOpen(view) && isProposal, 'proposal_unavailable')
      const command: ContractCommand = {
        type: 'propose',
        requestKey,
        revision: view.revision,
        value: { text },
      }
      this.#ledger.claim(requestKey, command)
      await this.#submit(command, run)
      return DONE
    })
  }

  /** The signed PDF, of the revision that the signer is looking at. */
  downloadFinal({ signal }: CallOptions = {}): Promise<Blob> {
    return this.#requests.exclusive(signal, async (run) => {
      const view = await this.#readView(run)
      insist(this.#view && isSameIdentity(view, this.#view) && isFinalReady(view), 'final_pdf_unavailable')
      const pdf = await this.#readFinalPdf(view, run)
      await this.#confirmArtifact(view, run)
      return pdf
    })
  }

  /** Ends all requests and forgets the credentials. Nothing works afterwards. */
  dispose(): void {
    this.#credentials = null
    this.#view = null
    this.#ledger.clear()
    this.#requests.abortAll()
  }

  #ensureAvailable(): void {
    const enabled: unknown = typeof this.#enabled === 'function' ? this.#enabled() : this.#enabled
    insist(this.#credentials && enabled === true, 'contracts_unavailable')
  }

  /** What every request carries. Nothing is sent for a run that has ended. */
  #context(run: Run) {
    run.check()
    return { ...this.#credentials, signal: run.signal }
  }

  #accept(view: View): void {
    if (this.#view && !isSameIdentity(view, this.#view)) {
      this.#ledger.clear()
      this.#hasSigned = false
    }
    this.#view = view
    this.#hasSigned ||= Boolean(signatureOf(view))
  }

  async #readView(run: Run): Promise<View> {
    const read = (signal = run.signal) =>
      this.#api.getRecipientView(this.#copyId, { ...this.#context(run), signal })
    const answer = await tryInTime(read, run)
    run.check()
    return validateRecipientView(answer, this.#copyId)
  }

  async #readStatus(run: Run): Promise<View | null> {
    if (!this.#view || !this.#api.getRecipientStatus || run.signal.aborted) return null
    const read = async (signal = run.signal) =>
      this.#api.getRecipientStatus?.(this.#copyId, { ...this.#context(run), signal })
    return validateRecipientView(await tryInTime(read, run), this.#copyId)
  }

  async #loadSourcePdf(view: View, run: Run) {
    const { sha256 } = view.document
    const file = await this.#api.readDocumentPdf(this.#copyId, { ...this.#context(run), sha256 })
    const pdf = await this.#inspect(file, run.signal)
    run.check()
    checkSourceDocument(pdf, view)
    return pdf
  }

  async #loadFinalPdf(view: View, run: Run) {
    try {
      const pdf = await this.#inspect(await this.#readFinalPdf(view, run), run.signal, {
        finalArtifact: true,
      })
      insist(pdf.bytes && pdf.sha256 === view.artifact?.sha256, 'checksum_mismatch')
      await this.#confirmArtifact(view, run)
      return pdf
    } catch (error) {
      run.check()
      if (recordOf(error).name !== 'AbortError' && FINAL_PDF_MISSING.includes(contractErrorCode(error)))
        return null
      throw error
    }
  }

  #readFinalPdf({ revision, artifact }: View, run: Run): Promise<Blob> {
    return this.#api.readFinalPdf(this.#copyId, { ...this.#context(run), revision, artifact })
  }

  /** The copy must not have changed while its signed PDF was on the way. */
  async #confirmArtifact(view: View, run: Run): Promise<void> {
    const after = await this.#readView(run)
    insist(isSameIdentity(after, view) && isSameRecord(after.artifact, view.artifact), 'stale_artifact')
  }

  /** An image that cannot be read is left out: its field says so, and the next poll asks again. */
  async #readImages(digests: string[], run: Run): Promise<SignatureImages> {
    const images: SignatureImages = {}
    const readOne = async (digest: string) => {
      const image = await this.#api.readSignatureImage?.(this.#copyId, digest, this.#context(run))
      if (image) images[digest] = image
    }
    await Promise.allSettled(digests.map(readOne))
    return images
  }

  async #upload(sha256: string, blob: Blob, uploads: Uploads, run: Run): Promise<void> {
    const send = (signal = run.signal) =>
      this.#api.uploadSignatureImage(this.#copyId, {
        ...this.#context(run),
        signal,
        requestKey: `sig_${sha256}`,
        blob,
      })
    uploads.set(sha256, readUploadReceipt(await retryContractRequest(send, run), sha256))
  }

  async #submit(command: ContractCommand, run: Run): Promise<void> {
    const send = (signal = run.signal) =>
      this.#api.submitCommand(this.#copyId, structuredClone(command), { ...this.#context(run), signal })
    checkCommandReceipt(await retryContractRequest(send, run), command)
  }
}
