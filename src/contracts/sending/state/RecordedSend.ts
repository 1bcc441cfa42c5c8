import type { EmailDraft, SendResult, SendSetup } from '@protocol/contracts/sending'
import { fingerprintOf } from '@/lib/api/requestKeys'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import { createSignal, type LiveRecord } from '@/lib/live/Live'
import { contractErrorCode, contractsError } from '../../core/client/errors'
import { isRetryableContractError } from '../../core/client/retry'
import { announceTemplatesUpdated } from '../../core/operations/templateOperations'
import { saveFailureText, sendFailureText, templateBlockText } from './sendMessages'
import { type BatchSendApi, isChanged, locksOf, type BatchSendState } from './sendState'

const WATCH_EVERY_MS = 3000

/** A setup is saved as a draft, and the draft is sent: whatever answer gets lost, no draft and no copy is made twice. */
export class RecordedSend {
  /** Everybody has their copy. */
  readonly sent = createSignal<[SendResult]>()
  readonly #state: LiveRecord<BatchSendState>
  readonly #api: BatchSendApi
  /** A save whose answer has not come. */
  #pending: { setup: SendSetup; requestKey: string } | null = null
  #isWatching = false

  constructor(state: LiveRecord<BatchSendState>, api: BatchSendApi) {
    this.#state = state
    this.#api = api
  }

  async restore(draftId: string, signal: AbortSignal): Promise<void> {
    const draft = await this.#api.getEmailDraft({ draftId, signal })
    signal.throwIfAborted()
    this.#adopt(draft, signal)
  }

  /**
   * Returns the draft that holds the present setup; null when there is none, and the error line
   * says why.
   */
  async save(signal: AbortSignal): Promise<EmailDraft | null> {
    const state = this.#state.get()
    const obstacle = templateBlockText(state)
    if (obstacle) return this.#refuse(obstacle)
    if (state.draft && !isChanged(state) && !this.#pending) return state.draft
    this.#state.patch({ status: null, error: null })
    try {
      const pending = this.#pending
      // The lost save may have been stored. Only its answer names the draft, and the revision to go on from.
      if (pending && fingerprintOf(pending.setup) !== fingerprintOf(state.setup))
        await this.#store(pending.setup, signal)
      const draft = await this.#store(state.setup, signal)
      this.#state.patch({ status: text('Draft saved. Resume it from Contracts → Drafts.') })
      return draft
    } catch (error) {
      if (!isRetryableContractError(error)) this.#pending = null
      const code = contractErrorCode(error)
      // Without a draft, only the template can have changed.
      if (code === 'template_revision_changed' && !this.#state.get().draft)
        this.#state.patch({ block: 'changed' })
      return this.#refuse(templateBlockText(this.#state.get()) ?? saveFailureText(code))
    }
  }

  async send(signal: AbortSignal): Promise<void> {
    const state = this.#state.get()
    const { isFrozen } = locksOf(state)
    if (isFrozen && isChanged(state))
      return void this.#refuse(text('Reopen the saved draft before retrying its recorded send.'))
    const draft = state.draft?.attempt && !isChanged(state) ? state.draft : await this.save(signal)
    if (!draft) return
    this.#state.patch({ status: null, error: null })
    const { draftId, draftRevision } = draft
    try {
      const answer = await this.#api.sendEmailDraft({ draftId, draftRevision }, { signal })
      if (this.#adopt(answer, signal)) return
      this.#refuse(
        answer.uncertain
          ? text(
              'This earlier send still has an unknown outcome. Keep the saved details unchanged and retry. Existing invitations are preserved.',
            )
          : text(
              'Successful copies are kept. Correct an unsuccessful editable Signer or retry the same send.',
            ),
      )
    } catch (error) {
      const reread = await this.#api.getEmailDraft({ draftId, signal }).catch(() => null)
      if (!reread || !this.#adopt(reread, signal)) this.#refuse(sendFailureText(contractErrorCode(error)))
    }
  }

  async #store(setup: SendSetup, signal: AbortSignal): Promise<EmailDraft> {
    const known = this.#state.get().draft
    const revision = known && { draftId: known.draftId, draftRevision: known.draftRevision }
    this.#pending ??= { setup, requestKey: crypto.randomUUID() }
    const draft = await this.#api.saveEmailDraft({ ...this.#pending, ...revision }, { signal })
    // An answer that broke off half-way is none: the same request is asked again.
    if (!draft) throw contractsError('request_unconfirmed')
    this.#pending = null
    this.#state.patch({ draft, baseline: fingerprintOf(setup) })
    announceTemplatesUpdated()
    return draft
  }

  /** Makes the form what the server has. Returns whether everybody has their copy. */
  #adopt(draft: EmailDraft, signal: AbortSignal): boolean {
    if (signal.aborted) return false
    const { setup, template, result } = draft
    this.#state.patch({ draft, setup, template, baseline: fingerprintOf(setup), editing: null })
    if (draft.sending) void this.#watchRecordedSend(draft.draftId, signal)
    if (result?.failed !== 0) return false
    this.sent.emit(result)
    return true
  }

  /** Follows a send that runs elsewhere until it has ended. */
  async #watchRecordedSend(draftId: string, signal: AbortSignal): Promise<void> {
    if (this.#isWatching) return
    this.#isWatching = true
    while (this.#state.get().draft?.sending && (await wait(WATCH_EVERY_MS, signal))) {
      const draft = await this.#api.getEmailDraft({ draftId, signal }).catch(() => null)
      if (!draft || !this.#state.get().draft?.sending) continue
      this.#adopt(draft, signal)
      if (!draft.sending) this.#state.patch({ status: text('Recorded send restored.'), error: null })
    }
    this.#isWatching = false
  }

  #refuse(error: string): null {
    this.#state.patch({ error })
    return null
  }
}
