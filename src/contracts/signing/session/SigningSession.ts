import { contractPdfFileName } from '@protocol/contracts/contractPdfFileName'
import type { ContractRecipientView } from '@protocol/contracts/records'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/text'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { contractErrorCode } from '../../core/client/errors'
import { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import type { SigningForm } from '../dialog/signingForm'
import { EmailCodeGate } from '../email-code/EmailCodeGate'
import { SigningLink } from '../email-code/SigningLink'
import { LINK_FAILURE_CODES, localizedRecipientText } from '../messages'
import { ChangeWatch } from './ChangeWatch'
import type { ContractSigningSession, SignatureImages } from './ContractSigningSession'
import { createContractSigningSession, type LiveSessionSetup } from './createSigningSession'
import { LiveSigner } from './LiveSigner'
import type { SigningDetails } from './readSigningDetails'
import { insist, type LiveSigningApi, type SigningApi } from './signingApi'
import { alertFor, canSignNow, loadedCopyOf, FIRST_STATE, isAtRest, type SigningState } from './signingState'
import { canRecipientSign, isSameIdentity, signatureOf } from './viewRules'

/** After one of these, the newest view says why there is nothing to sign. */
const CLOSED_CODES = ['already_signed', 'copy_locked', 'signer_has_left']

/** How a signer reaches a copy: by the link of an invitation, or as a participant of a live meeting. */
export type SigningSetup = { copyId: string; inspectDocument?: typeof inspectContractPdf } & (
  | { api: SigningApi; token: string }
  | { api: LiveSigningApi; createSession: (setup: LiveSessionSetup) => ContractSigningSession }
)

/** Runs one action of the signer, unless another one or a load is running. Its failure becomes the page's alert. */
export type RunAction = (action: (session: ContractSigningSession) => Promise<unknown>) => Promise<void>

function openSession(setup: SigningSetup): ContractSigningSession | null {
  const common = {
    copyId: setup.copyId,
    inspectDocument: setup.inspectDocument ?? inspectContractPdf,
    enabled: true,
  }
  try {
    return 'createSession' in setup
      ? setup.createSession({ ...common, api: setup.api })
      : createContractSigningSession({ ...common, api: setup.api, token: setup.token })
  } catch {
    return null
  }
}

/** A signer's stay at one copy, from `start` to `end`: what their page shows, and all that they can do there. */
export class SigningSession {
  readonly #state = createLiveRecord(FIRST_STATE)
  readonly state: Live<SigningState> = this.#state
  /** `gate` and `link` are for signers who came by link, `liveSigner` for those in a meeting. */
  readonly gate?: EmailCodeGate
  readonly link?: SigningLink
  readonly liveSigner?: LiveSigner
  readonly #life = new AbortController()
  readonly #session: ContractSigningSession | null
  readonly #watch: ChangeWatch
  #lastView: ContractRecipientView | null = null
  /** How many signatures the signer could read before the dialog covered them. */
  #readSignatures = 0
  /** What was entered in the signing dialog, which closes when the copy changes. */
  entered: SigningForm | null = null
  #proposalRequest: { text: string; requestKey: string } | null = null

  constructor(setup: SigningSetup) {
    this.#session = openSession(setup)
    this.#watch = new ChangeWatch(this, setup.copyId)
    if ('createSession' in setup) {
      this.liveSigner = new LiveSigner(setup.api)
      return
    }
    const page = { state: this.state, patch: this.#patch, run: this.#run, load: () => this.load() }
    this.gate = new EmailCodeGate(`${setup.copyId}:${setup.token}`, page)
    this.link = new SigningLink(setup, page)
  }

  start(): void {
    const session = this.#session
    if (!session)
      return this.#patch({ content: { at: 'failed' }, notice: { message: text('Signing is unavailable.') } })
    void this.load()
    session.intro({ signal: this.#life.signal }).then(
      (intro) => {
        if (intro && !this.#life.signal.aborted) this.gate?.goOn(intro)
        this.#patch({ intro })
      },
      () => undefined,
    )
    if (this.link) window.addEventListener('pagehide', this.#closeOnceSigned, { signal: this.#life.signal })
    return this.#watch.start(session, this.#life.signal)
  }

  /**
   * Browsers show a page that was left as it was when somebody presses "Back". After a signature, that may be the
   * next person at a shared computer.
   */
  readonly #closeOnceSigned = (): void => {
    if (this.#state.get().isSigned) this.close()
  }

  /** Aborts all requests. Whatever answers later changes nothing. */
  end(): void {
    this.#life.abort()
    this.#session?.dispose()
  }

  /** "Close page". */
  close(): void {
    this.gate?.forget()
    this.#patch({ content: { at: 'closed' }, isBusy: false, dialogKey: null })
    this.end()
  }

  /** Reads and verifies the copy anew. Returns whether it shows now. */
  async load(): Promise<boolean> {
    if (!this.#session) return false
    // A sent proposal changes and reloads the copy. The notice that it was sent has to stay.
    const { isRecorded } = this.#state.get().proposal
    const notice = isRecorded ? this.#state.get().notice : null
    this.#patch({ content: { at: 'loading' }, isDisplayed: false, notice, dialogKey: null })
    try {
      const copy = await this.#session.load()
      const isSameCopy = this.#lastView && isSameIdentity(this.#lastView, copy.view)
      this.#lastView = copy.view
      if (!isSameCopy) this.#proposalRequest = null
      const { proposal, focus, hasSignedHere } = this.#state.get()
      const keepsProposal = isSameCopy && !proposal.isRecorded
      // The page is built anew when the signed PDF arrives, and a keyboard would lose its place.
      const usualFocus = hasSignedHere && this.link ? 'result' : null
      this.#patch({
        content: { at: 'loaded', copy },
        isSigned: Boolean(signatureOf(copy.view)),
        proposal: keepsProposal ? proposal : FIRST_STATE.proposal,
        focus: focus ?? usualFocus,
      })
      return true
    } catch (error) {
      await this.#showLoadFailure(contractErrorCode(error))
      return false
    }
  }

  /** Loads a copy that the sender has changed meanwhile. */
  async loadChangedCopy(): Promise<void> {
    if (await this.load())
      this.#patch({ notice: { message: text('Review the updated contract before signing.') } })
  }

  /** "Refresh status". */
  refresh(): void {
    if (!isAtRest(this.#state.get())) return
    this.#watch.renewPatience()
    void this.load()
    this.#patch({ focus: 'result' })
  }

  /** Tells the signer that the page no longer updates itself. */
  tellStale(): void {
    this.#patch({ notice: { message: text('Refresh the status to see who has signed since.') } })
  }

  /** Asks for a newer view, and for the images that the page lacks. */
  async sync() {
    const knownImages = Object.keys(loadedCopyOf(this.#state.get())?.images ?? {})
    return (await this.#session?.sync({ knownImages })) ?? null
  }

  /** Shows a newer view over the document that is there. */
  showView({ view, images = {} }: { view: ContractRecipientView; images?: SignatureImages }): void {
    const state = this.#state.get()
    const copy = loadedCopyOf(state)
    if (!copy) return
    const allImages = Object.keys(images).length > 0 ? { ...copy.images, ...images } : copy.images
    this.#patch({
      content: { at: 'loaded', copy: { ...copy, view, images: allImages } },
      isSigned: state.isSigned || Boolean(signatureOf(view)),
      dialogKey: canRecipientSign(view) ? state.dialogKey : null,
    })
  }

  /** The viewer has drawn a page. */
  notePainted(): void {
    const copy = loadedCopyOf(this.#state.get())
    if (!copy) return
    const { revision, document } = copy.view
    try {
      if (!copy.final) this.#session?.markDisplayed({ revision, sha256: document.sha256 })
      this.#patch({ isDisplayed: true })
    } catch {
      this.#patch({ isDisplayed: false })
    }
  }

  /** The viewer could not draw: nobody signs what they could not read. */
  noteDisplayFailed(): void {
    this.#session?.markDisplayFailed()
    const message = loadedCopyOf(this.#state.get())?.final
      ? text('The document could not be displayed. Refresh to try again.')
      : text('The document could not be displayed. Refresh before signing.')
    this.#patch({ isDisplayed: false, dialogKey: null, notice: { message, isAlert: true } })
  }

  openDialog(): void {
    const state = this.#state.get()
    if (!canSignNow(state)) return
    this.#readSignatures = loadedCopyOf(state)?.view.signatures.length ?? 0
    this.#patch({ dialogKey: crypto.randomUUID() })
  }

  /** On stage the copy may have moved on while its signer watched, so the dialog opens only on the newest view. */
  syncAndOpenDialog(): Promise<void> {
    return this.#run(async () => {
      const news = await this.sync()
      if (news && 'reload' in news) return this.loadChangedCopy()
      if (news) this.showView(news)
      return this.openDialog()
    })
  }

  readonly keepEntered = (form: SigningForm): void => {
    this.entered = form
    this.#patch({ hasEntered: true })
  }

  closeDialog(): void {
    const { dialogKey, isSigned, isBusy } = this.#state.get()
    if (!dialogKey) return
    this.#patch({ dialogKey: null, focus: 'sign' })
    if (isSigned && !isBusy) void this.load()
  }

  /** A failure goes back to the dialog, which words it. */
  async sign(details: SigningDetails, { signal }: { signal: AbortSignal }): Promise<void> {
    const view = loadedCopyOf(this.#state.get())?.view
    insist(this.#session && view, 'contracts_unavailable')
    this.#patch({ isBusy: true })
    try {
      if (this.liveSigner?.lacksEmail(view))
        this.showView({ view: await this.liveSigner.saveEmail(view, details.signerEmail, signal) })
      await this.#session.sign(details, { signal, readSignatures: this.#readSignatures })
      this.liveSigner?.remember(details.legalName, details.signerEmail)
      this.#patch({ isSigned: true, hasSignedHere: true, focus: 'result' })
      if (await this.#showOwnSignature())
        this.#patch({ notice: { message: text('Your signature was recorded.') } })
    } catch (error) {
      const code = contractErrorCode(error)
      if (code === 'revision_changed') await this.loadChangedCopy()
      else if (CLOSED_CODES.includes(code) || LINK_FAILURE_CODES.has(code)) await this.load()
      if (code === 'code_verification_required') this.#enterGate()
      throw error
    } finally {
      this.#patch({ isBusy: false })
    }
  }

  editProposal(change: { text?: string; isOpen?: boolean }): void {
    this.#patch({ proposal: { ...this.#state.get().proposal, ...change } })
  }

  sendProposal(): Promise<void> {
    return this.#run(async (session) => {
      const { proposal } = this.#state.get()
      if (this.#proposalRequest?.text !== proposal.text)
        this.#proposalRequest = { text: proposal.text, requestKey: crypto.randomUUID() }
      await session.propose(this.#proposalRequest)
      const message = text('Your change proposal was recorded. Refresh to view the latest status.')
      this.#patch({ proposal: { ...proposal, isRecorded: true }, notice: { message }, focus: 'notice' })
    })
  }

  /** "Download signed PDF". */
  downloadFinal(): Promise<void> {
    return this.#run(async (session) => {
      downloadBlob(await session.downloadFinal(), contractPdfFileName(this.#lastView?.name, 'SIGNED'))
      this.#patch({
        notice: { message: text('The signed PDF was downloaded.') },
        focus: 'notice',
      })
    })
  }

  /** Saves the very bytes that are on the screen. */
  downloadDocument(): void {
    const state = this.#state.get()
    const copy = loadedCopyOf(state)
    if (!copy?.bytes || !state.isDisplayed) return
    const fileName = contractPdfFileName(copy.view.name, copy.final ? 'SIGNED' : '')
    downloadBlob(new Blob([copy.bytes], { type: 'application/pdf' }), fileName)
  }

  /** Gives a participant's copy the address to which the signed PDF goes. */
  saveEmail(address: string): Promise<void> {
    return this.#run(async () => {
      const view = loadedCopyOf(this.#state.get())?.view
      if (!view || !this.liveSigner) return
      try {
        await this.liveSigner.saveEmail(view, address.trim(), this.#life.signal)
        await this.load()
      } catch {
        this.#patch({
          notice: { message: localizedRecipientText('email_save_failed', getUiLocale()), isAlert: true },
        })
      }
    })
  }

  /** The page has moved the focus. */
  noteFocused(): void {
    this.#patch({ focus: null })
  }

  readonly #patch = (members: Partial<SigningState>): void => {
    if (!this.#life.signal.aborted) this.#state.patch(members)
  }

  readonly #run: RunAction = async (action) => {
    if (!this.#session || !isAtRest(this.#state.get())) return
    this.#patch({ isBusy: true, notice: null })
    try {
      await action(this.#session)
    } catch (error) {
      const code = contractErrorCode(error)
      if (code === 'code_verification_required') this.#enterGate()
      else this.#patch({ notice: alertFor(code), focus: 'notice' })
    } finally {
      this.#patch({ isBusy: false })
    }
  }

  /** In a meeting the document stays as it is, and only the signature is added. */
  async #showOwnSignature(): Promise<boolean> {
    const news = this.liveSigner && (await this.sync().catch(() => null))
    if (!news || 'reload' in news) return this.load()
    this.showView(news)
    this.#patch({ dialogKey: null })
    return true
  }

  #enterGate(): void {
    if (!this.gate)
      return this.#patch({ content: { at: 'failed' }, notice: alertFor('code_verification_required') })
    return this.#patch({
      content: { at: 'gate' },
      isDisplayed: false,
      dialogKey: null,
      notice: this.gate.enter(),
    })
  }

  async #showLoadFailure(code: string): Promise<void> {
    if (code === 'code_verification_required') return this.#enterGate()
    const isLinkDead = LINK_FAILURE_CODES.has(code)
    const isSigned = this.#state.get().isSigned && !isLinkDead
    const recovery = isLinkDead ? await this.link?.readRecovery() : null
    const message = text(
      'Your signature was recorded. The latest status could not be loaded. Refresh to try again.',
    )
    const notice = isSigned ? { message, isAlert: true } : alertFor(code)
    return this.#patch({ content: recovery ?? { at: 'failed' }, isSigned, notice })
  }
}
