import type { SavedSignatureKind } from '@protocol/contracts/savedSignatures'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord } from '@/lib/live/Live'
import { contractErrorCode, refuseUnless } from '../core/client/errors'
import { kindsOf } from '../signing/dialog/signingForm'
import type { HostSignAttempt, HostSignCopy, HostSignForm, HostSignPlan } from './hostSignAttempt'
import { isFatalCode, type LoadedCopy, loadHostSigning } from './loadHostSigning'
import { planSignature } from './planSignature'
import { emptyHostForm, hostFieldsOf, rememberForm } from './prefill'
import { saveDefaults } from './saveDefaults'
import { type GroupProgress, type HostSignApi, signCopy, signGroup, type SigningRun } from './signCopies'

type HostSignPhase =
  | { at: 'loading' | 'ready' | 'signing' }
  | { at: 'failed'; code: string }
  | { at: 'signed'; lostDefaults: boolean }

interface HostSigningState {
  phase: HostSignPhase
  loaded: LoadedCopy | null
  form: HostSignForm
  /** The kinds of mark that become the user's defaults afterwards. */
  kindsToKeep: readonly SavedSignatureKind[]
  progress: GroupProgress | null
}

/** The host's signature on one copy, and on the other copies of its launch. */
export class HostSigning {
  readonly state = createLiveRecord<HostSigningState>({
    phase: { at: 'loading' },
    loaded: null,
    form: emptyHostForm(''),
    kindsToKeep: [],
    progress: null,
  })
  readonly #work = createStillWanted()
  readonly #api: HostSignApi
  readonly #copy: HostSignCopy
  readonly #attempt: HostSignAttempt

  constructor(api: HostSignApi, copy: HostSignCopy, attempt: HostSignAttempt) {
    this.#api = api
    this.#copy = copy
    this.#attempt = attempt
  }

  /** The first copy is signed, so the form no longer decides anything. */
  get isPlanned(): boolean {
    return this.#attempt.plan !== undefined
  }

  get canSign(): boolean {
    const { phase, loaded } = this.state.get()
    return loaded !== null && (phase.at === 'ready' || (phase.at === 'failed' && !isFatalCode(phase.code)))
  }

  async load(): Promise<void> {
    const signal = this.#work.begin()
    this.state.patch({ phase: { at: 'loading' } })
    try {
      const opened = await loadHostSigning(this.#api, this.#copy, this.#attempt, signal)
      if (!signal.aborted) this.state.patch({ ...opened, phase: { at: 'ready' } })
    } catch (error) {
      if (!signal.aborted)
        this.state.patch({ phase: { at: 'failed', code: contractErrorCode(error) || 'load_failed' } })
    }
  }

  readonly close = (): void => this.#work.end()

  readonly change = (members: Partial<HostSignForm>): void =>
    this.state.patch({ form: { ...this.state.get().form, ...members } })

  /** Answers whether every copy is signed now. */
  async sign(group: readonly HostSignCopy[] = []): Promise<boolean> {
    const { loaded, form } = this.state.get()
    if (!loaded || !this.canSign) return false
    const signal = this.#work.begin()
    this.state.patch({ phase: { at: 'signing' } })
    try {
      this.#attempt.plan ??= await this.#signFirst(loaded, form, signal)
      const run = { api: this.#api, plan: this.#attempt.plan, signal }
      const others = group.filter(({ id }) => id !== this.#copy.id)
      if (others.length > 0)
        await signGroup(run, others, this.#attempt, (progress) => this.state.patch({ progress }))
      rememberForm(loaded.owner, loaded.view, form)
      const lostDefaults = await this.#keepDefaults(run, loaded).then(
        () => false,
        () => true,
      )
      this.state.patch({ phase: { at: 'signed', lostDefaults } })
      return !signal.aborted
    } catch (error) {
      if (!signal.aborted)
        this.state.patch({ phase: { at: 'failed', code: contractErrorCode(error) || 'sign_failed' } })
      return false
    }
  }

  async #signFirst({ view }: LoadedCopy, form: HostSignForm, signal: AbortSignal): Promise<HostSignPlan> {
    const attempt = this.#attempt
    const plan = await planSignature(form, view)
    const fingerprint = JSON.stringify([view.revision, plan.value])
    attempt.input = form
    // A command that was sent is repeated without asking: after a lost answer the copy would look taken.
    if (!attempt.command || attempt.fingerprint !== fingerprint) {
      const { revision, canSign, reason } = await this.#api.getHostSignEligibility(view.id, { signal })
      refuseUnless(revision === view.revision, 'revision_changed')
      refuseUnless(canSign, reason || 'copy_locked')
      attempt.fingerprint = fingerprint
      attempt.command = undefined
    }
    await signCopy({ api: this.#api, plan, signal }, view.id, attempt, view)
    return plan
  }

  #keepDefaults(run: SigningRun, { view }: LoadedCopy): Promise<void> {
    const fields = hostFieldsOf(view)
    const kinds = kindsOf(fields).filter((kind) => this.state.get().kindsToKeep.includes(kind))
    return saveDefaults(
      run,
      kinds.flatMap((kind) => fields.find(({ type }) => type === kind) ?? []),
      this.#attempt,
    )
  }
}
