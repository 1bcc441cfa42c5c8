import type { ContractHostSignView } from '@protocol/contracts/records'
import type { SavedSignatureKind } from '@protocol/contracts/savedSignatures'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord } from '@/lib/live/Live'
import { contractErrorCode, refuseUnless } from '../core/client/errors'
import { kindsOf } from '../signing/dialog/signingForm'
import type { HostSignAttempt, HostSignCopy, HostSignForm, HostSignPlan } from './hostSignAttempt'
import { isFatalCode, type HostCopy, loadHostSigning, readOthers } from './loadHostSigning'
import { planSignature, termsOf } from './planSignature'
import { emptyHostForm, hostFieldsOf, rememberForm } from './prefill'
import { saveDefaults } from './saveDefaults'
import { type GroupProgress, type HostSignApi, signCopy, signGroup, type SigningRun } from './signCopies'

type HostSignPhase =
  | { at: 'loading' | 'ready' | 'signing' }
  | { at: 'failed'; code: string }
  | { at: 'signed'; lostDefaults: boolean }

interface HostSigningState {
  phase: HostSignPhase
  loaded: HostCopy | null
  /** The other copies that are still to be signed, as they are shown. */
  others: readonly ContractHostSignView[]
  /** On how many copies the signature goes. */
  copyCount: number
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
    others: [],
    copyCount: 1,
    form: emptyHostForm(''),
    kindsToKeep: [],
    progress: null,
  })
  readonly #work = createStillWanted()
  readonly #api: HostSignApi
  readonly #copy: HostSignCopy
  readonly #attempt: HostSignAttempt
  #others: readonly HostSignCopy[]

  /** The group may name the copy itself as well. */
  constructor(
    api: HostSignApi,
    copy: HostSignCopy,
    attempt: HostSignAttempt,
    group: readonly HostSignCopy[] = [],
  ) {
    this.#api = api
    this.#copy = copy
    this.#attempt = attempt
    this.#others = group.filter(({ id }) => id !== copy.id)
  }

  /** The first copy is signed, so the form no longer decides anything. */
  get hasSignedFirst(): boolean {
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
      const [opened, others] = await Promise.all([
        loadHostSigning(this.#api, this.#copy, this.#attempt, signal),
        this.#readUnsigned(signal),
      ])
      if (signal.aborted) return
      const sameOthers = this.#leaveOutAmended(opened.loaded.view, others)
      const copyCount = this.#others.length + 1
      this.state.patch({ ...opened, others: sameOthers, copyCount, phase: { at: 'ready' } })
    } catch (error) {
      if (!signal.aborted)
        this.state.patch({ phase: { at: 'failed', code: contractErrorCode(error) || 'load_failed' } })
    }
  }

  readonly close = (): void => this.#work.end()

  readonly change = (members: Partial<HostSignForm>): void =>
    this.state.patch({ form: { ...this.state.get().form, ...members } })

  /** Returns whether every copy is signed now. */
  async sign(): Promise<boolean> {
    const { loaded, others, form } = this.state.get()
    if (!loaded || !this.canSign) return false
    const signal = this.#work.begin()
    this.state.patch({ phase: { at: 'signing' } })
    try {
      this.#attempt.plan ??= await this.#signFirst(loaded, form, signal)
      const run = { api: this.#api, plan: this.#attempt.plan, others, signal }
      if (this.#others.length > 0)
        await signGroup(run, this.#others, this.#attempt, (progress) => this.state.patch({ progress }))
      rememberForm(loaded.owner, loaded.view, form)
      const lostDefaults = await this.#keepDefaults(run, loaded).then(
        () => false,
        () => true,
      )
      this.state.patch({ phase: { at: 'signed', lostDefaults } })
      return !signal.aborted
    } catch (error) {
      // Before a retry, the host is shown what others have written on the copies meanwhile.
      const unsigned = this.hasSignedFirst ? await this.#readUnsigned(signal) : others
      const phase = { at: 'failed', code: contractErrorCode(error) || 'sign_failed' } as const
      if (!signal.aborted) this.state.patch({ others: unsigned, phase })
      return false
    }
  }

  /** Copies with other terms, such as an amendment for one client, need a signature of their own. */
  #leaveOutAmended(view: ContractHostSignView, others: readonly ContractHostSignView[]) {
    const terms = termsOf(view)
    const amended = new Set(others.filter((one) => termsOf(one) !== terms).map(({ id }) => id))
    this.#others = this.#others.filter(({ id }) => !amended.has(id))
    return others.filter(({ id }) => !amended.has(id))
  }

  #readUnsigned(signal: AbortSignal) {
    const unsigned = this.#others.filter(({ id }) => !this.#attempt.group.get(id)?.done)
    return readOthers(this.#api, unsigned, signal, this.state.get().others)
  }

  async #signFirst({ view }: HostCopy, form: HostSignForm, signal: AbortSignal): Promise<HostSignPlan> {
    const attempt = this.#attempt
    const plan = await planSignature(form, view)
    const fingerprint = JSON.stringify([view.revision, plan.value])
    attempt.input = form
    // A repeated command skips this check. If only its answer was lost, the copy is already signed,
    // and the check would fail.
    if (!attempt.command || attempt.fingerprint !== fingerprint) {
      const { revision, canSign, reason } = await this.#api.getHostSignEligibility(view.id, { signal })
      refuseUnless(revision === view.revision, 'revision_changed')
      refuseUnless(canSign, reason || 'copy_locked')
      attempt.fingerprint = fingerprint
      attempt.command = undefined
    }
    await signCopy({ api: this.#api, plan, others: [], signal }, view.id, attempt, view)
    return plan
  }

  #keepDefaults(run: SigningRun, { view }: HostCopy): Promise<void> {
    const fields = hostFieldsOf(view)
    const kinds = kindsOf(fields).filter((kind) => this.state.get().kindsToKeep.includes(kind))
    return saveDefaults(
      run,
      kinds.flatMap((kind) => fields.find(({ type }) => type === kind) ?? []),
      this.#attempt,
    )
  }
}
