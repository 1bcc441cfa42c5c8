import type { ContractTemplate } from '@protocol/contracts/records'
import { createRequestKeys, fingerprintOf } from '@/lib/api/requestKeys'
import type { KeyedOptions } from '../../core/client/contractRequest'
import { isRetryableContractError } from '../../core/client/retry'
import { confirmsSave } from './editorFailures'
import type { CopyReceipt, SavedContract, TemplateReceipt } from './editorInputs'

type Send = (template: ContractTemplate, options: KeyedOptions) => Promise<TemplateReceipt | CopyReceipt>

/** Sends a draft to be saved, each state of it under one key. */
export class SaveRequests {
  readonly #isCopy: boolean
  #keys = createRequestKeys('save')
  /** Sent without an answer: it may have made a template, or a revision, that the draft does not know of. */
  #lost: ContractTemplate | null = null

  constructor(isCopy: boolean) {
    this.#isCopy = isCopy
  }

  /** Whether a save may have been stored without its answer. */
  get hasLost(): boolean {
    return this.#lost !== null
  }

  /** Returns what was saved, or null when the answer does not confirm it. */
  async deliver(template: ContractTemplate, send: Send, signal: AbortSignal): Promise<SavedContract | null> {
    this.#lost = template
    const options = { signal, idempotencyKey: this.#keys.keyFor(template) }
    const receipt = await send(template, options).catch((failure: unknown) => {
      if (!isRetryableContractError(failure)) this.#lost = null
      throw failure
    })
    signal.throwIfAborted()
    if (!confirmsSave(receipt, this.#isCopy)) return null
    this.forget()
    return { ...receipt, template }
  }

  /**
   * Repeats a save whose answer was lost, before a changed draft is sent. Otherwise the changed
   * draft could become a second template. Undefined when there is nothing to repeat, or when the
   * server refuses the repeat.
   */
  async repeatLost(next: ContractTemplate, send: Send, signal: AbortSignal) {
    const lost = this.#lost
    if (!lost || this.#isCopy || fingerprintOf(lost) === fingerprintOf(next)) return undefined
    return this.deliver(lost, send, signal).catch((failure: unknown) => {
      if (this.#lost) throw failure
      return undefined
    })
  }

  /** The next save is a new request, whatever it holds. */
  forget(): void {
    this.#lost = null
    this.#keys = createRequestKeys('save')
  }
}
