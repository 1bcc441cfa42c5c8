/*
 * Keeps the state of a form that emails a contract template to signers, and steers what the user
 * may do with it. `open` starts an opening, whose signal goes into the asynchronous work, and
 * loads either a draft or a template; until a template is there, `facts` is null and most actions
 * do nothing. Edits to the setup go through `change`, while loading, uploading, saving and sending
 * go through `#run`, which drops a call that arrives during another activity. `RecordedSend`
 * writes to the same live record, so the outcome of a save is read back from the state and not
 * from a return value.
 */
import type { SavedContractTemplate } from '@protocol/contracts/records'
import {
  CONTRACT_ATTACHMENT_MAX_BYTES,
  CONTRACT_MAX_ATTACHMENTS,
  CONTRACT_MAX_OBSERVERS,
  type SendSetup,
} from '@protocol/contracts/sending'
import { fingerprintOf } from '@/lib/api/requestKeys'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLiveRecord, type LiveRecord } from '@/lib/live/Live'
import { isRetryableContractError } from '../../core/client/retry'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import { expiryOfNewCopy } from '../../pickers/expiryTimes'
import { RecordedSend } from './RecordedSend'
import * as rules from './sendRules'
import {
  type BatchSendApi,
  isChanged,
  newSendState,
  SEND_STEP,
  type SendingHost,
  type BatchSendState,
} from './sendState'

/** The form that sends a template by email. One thing runs at a time; saving and sending are `RecordedSend`'s. */
export class BatchSend {
  readonly state: LiveRecord<BatchSendState>
  readonly api: BatchSendApi
  readonly host: SendingHost
  readonly recorded: RecordedSend
  readonly #openings = createStillWanted()
  /**
   * Starts out aborted, so nothing counts as running in a live opening until `open` has put its
   * own signal here.
   */
  #life = AbortSignal.abort()

  constructor(api: BatchSendApi, host: SendingHost) {
    this.api = api
    this.host = host
    this.state = createLiveRecord(newSendState(host))
    this.recorded = new RecordedSend(this.state, api)
  }

  /** Null until a template is loaded. */
  get facts(): rules.SendFacts | null {
    const { setup, template } = this.state.get()
    // Only a leading `user:` is cut off: `user:host` becomes `host`, the form in which a role's
    // `memberUserId` can be compared with it.
    return template && { setup, template, hostUserId: this.host.identityKey.replace(/^user:/, '') }
  }

  /** An unchanged recorded send can always be repeated: the server answers for it. */
  get canSend(): boolean {
    const { facts } = this
    const state = this.state.get()
    if (!facts || state.editing) return false
    const isReady = !state.block && rules.isReadyToSend(facts)
    // A repeat ignores `block` and the readiness rules, but a single edit since the recorded
    // attempt ends it, and the setup must then pass as a new send.
    const isRepeat = Boolean(state.draft?.attempt) && !isChanged(state)
    return isReady || isRepeat
  }

  /**
   * A draft wins when both ids are given, because it names its own template. With neither, only
   * the activity is reset.
   */
  async open(templateId: string | null, draftId: string | null): Promise<void> {
    this.#life = this.#openings.begin()
    // A run of an earlier opening no longer clears its activity once its signal is aborted.
    // Without this reset, `#run` would then refuse the restoring below.
    this.state.patch({ activity: null })
    if (draftId) await this.#run('restoring', (signal) => this.#restoreBatchDraft(draftId, signal))
    else if (templateId) await this.#run('restoring', (signal) => this.#start(templateId, signal))
  }

  readonly close = (): void => this.#openings.end()

  /**
   * Merges top-level members only, so a list such as `people` has to be passed whole. It also
   * wipes the error and status lines, so a message meant to stay must be patched after this call.
   */
  readonly change = (members: Partial<SendSetup>): void =>
    this.state.patch({ setup: { ...this.state.get().setup, ...members }, error: null, status: null })

  /** Takes a template, or the newest revision of the one that is chosen. */
  chooseTemplate(templateId: string): Promise<void> {
    // A failed load leaves the former template and setup in place; only the step has moved back.
    // After a success `#take` lifts the block, which is how a form with a changed template becomes
    // sendable again.
    return this.#run('loading', async (signal) => {
      this.change({ step: SEND_STEP.template })
      try {
        this.#take(await this.api.getTemplate({ templateId, signal }))
      } catch {
        this.state.patch({ error: text('Could not load this template. Go back and try again.') })
      }
    })
  }

  /** Goes to the next step, or says what keeps the form here. */
  continue(): void {
    const { facts } = this
    if (!facts) return
    const error = this.#obstacle(facts)
    // The step is capped at the review, so continuing from there stays there. The error is patched
    // afterwards because `change` clears it.
    if (!error) this.change({ step: Math.min(SEND_STEP.review, facts.setup.step + 1) })
    this.state.patch({ error, wasValidated: error !== null })
  }

  addPeople(candidates: readonly rules.Candidate[]): void {
    if (this.facts) this.change({ people: rules.withPeople(this.facts, candidates) })
  }

  /** Adds the signer of the input row. Returns whether that worked. */
  addTypedSigner(): boolean {
    const { people, newPerson } = this.state.get().setup
    this.addPeople([newPerson])
    // `withPeople` may leave a candidate out, such as one whose address is already listed, so a
    // longer list is the sign of success.
    const wasAdded = this.state.get().setup.people.length > people.length
    // Only the contact is emptied; the other members of the input row stay for the next signer.
    if (wasAdded) this.change({ newPerson: { ...newPerson, ...rules.NO_CONTACT } })
    this.state.patch({ wasValidated: !wasAdded })
    return wasAdded
  }

  saveSignerEdit(): void {
    const { editing, setup } = this.state.get()
    if (!editing) return
    // The edited person is left out of the comparison, or keeping the same address would count as
    // a duplicate of itself.
    const others = setup.people.filter(({ id }) => id !== editing.id)
    if (!rules.isValidPerson(editing) || rules.isAmong(others, editing))
      return this.state.patch({ error: text('Enter a full name and a valid, different email address.') })
    const contact = { name: editing.name.trim(), email: editing.email.trim() }
    // Someone who had a binding gets one that matches the corrected contact. Someone without a
    // binding stays without.
    const binding = { source: 'external', name: contact.name, email: rules.mailboxOf(contact) } as const
    const people = setup.people.map((person) =>
      person.id === editing.id ? { ...person, ...contact, ...(person.binding && { binding }) } : person,
    )
    this.change({ people })
    return this.state.patch({ editing: null })
  }

  /** Adds the further recipient of the input row. Returns whether that worked. */
  addObserver(): boolean {
    const { observers, observerDraft: typed } = this.state.get().setup
    // Covers two refusals with one message: the list is at its limit, or the address is in it
    // already. An invalid entry is reported first, whatever this says.
    const isFull = observers.length >= CONTRACT_MAX_OBSERVERS || rules.isAmong(observers, typed)
    const error = rules.isValidPerson(typed)
      ? isFull && text('This recipient is already added, or the list is full.')
      : text('Enter a full name and valid email address.')
    const observer = { name: typed.name.trim(), email: rules.mailboxOf(typed) }
    if (error) this.state.patch({ error })
    else this.change({ observers: [...observers, observer], observerDraft: rules.NO_CONTACT })
    return !error
  }

  /** Uploads files one after another; those before a failure stay. */
  attach(chosen: readonly File[]): Promise<void> {
    return this.#run('uploading', async (signal) => {
      try {
        for (const file of chosen) {
          // Read afresh for each file, since the one before it has just been added. The sum starts
          // from the new file's size, so the limit applies to the total including it; a file that
          // lands exactly on the limit still passes.
          const { files } = this.state.get().setup
          const bytes = files.reduce((sum, { size }) => sum + size, file.size)
          if (files.length >= CONTRACT_MAX_ATTACHMENTS || bytes > CONTRACT_ATTACHMENT_MAX_BYTES)
            return this.state.patch({ error: text('Use up to 5 attachments, 10 MB total.') })
          const added = await this.api.uploadAttachment({ file, held: files.map(({ id }) => id), signal })
          // The setup is read again because it may have been edited during the upload. A file that
          // comes back with an id already held replaces that entry instead of appearing twice.
          this.change({ files: [...this.state.get().setup.files.filter(({ id }) => id !== added.id), added] })
        }
      } catch (error) {
        this.state.patch({ error: describeContractFailure(error, text('Could not attach file.')).sentence })
      }
    })
  }

  /** Returns whether the present setup is saved. */
  async saveBatchDraft(): Promise<boolean> {
    const { editing, template } = this.state.get()
    if (editing || !template) return false
    await this.#run('saving', (signal) => this.recorded.save(signal))
    // `#run` may have dropped the call, and edits may have been made while the save ran. Only a
    // draft that matches the present setup counts as saved.
    return this.state.get().draft !== null && !isChanged(this.state.get())
  }

  async sendBatchDraft(): Promise<void> {
    if (this.canSend) await this.#run('sending', (signal) => this.recorded.send(signal))
  }

  /**
   * Returns the first reason to stay on this step, or null. An open signer edit blocks every step.
   * A half-filled input row is reported before the step's own check, since moving on would leave
   * that entry out.
   */
  #obstacle(facts: rules.SendFacts): string | null {
    const { step, newPerson, observerDraft } = facts.setup
    if (this.state.get().editing) return text('Save or cancel this Signer edit before continuing.')
    if (step === SEND_STEP.signers && rules.isBegun(newPerson))
      return text('Add the Signer before continuing.')
    if (step === SEND_STEP.signers && !rules.areSignersReady(facts))
      return text(
        'Check the Signers: use a different person for each role, choose each Template role, and complete every name and email.',
      )
    if (step === SEND_STEP.email && rules.isBegun(observerDraft))
      return text('Add the recipient before continuing.')
    if (step === SEND_STEP.email && !rules.isEmailReady(facts.setup))
      return text('Complete all Signer details and email settings before sending.')
    return null
  }

  async #start(templateId: string, signal: AbortSignal): Promise<void> {
    const template = await this.api.getTemplate({ templateId, signal }).catch(() => null)
    if (signal.aborted) return
    if (template) this.#take(template)
    else this.state.patch({ fatal: text('Could not load this template. Go back and try again.') })
  }

  async #restoreBatchDraft(draftId: string, signal: AbortSignal): Promise<void> {
    const isRestored = await this.recorded.restore(draftId, signal).then(
      () => true,
      () => false,
    )
    // Asked before the failure is shown: an opening that has ended makes `restore` fail too, and
    // that must not put a fatal message into the form.
    if (signal.aborted) return
    if (!isRestored)
      return this.state.patch({
        fatal: text('Could not restore this email draft. Return to Drafts and try again.'),
      })
    // Comes before the final patch, because taking over the sender uses `change`, which would wipe
    // the status "Draft restored."
    await this.#takeOverSender(signal)
    const { templateId, templateRevision } = this.state.get().setup
    // The newest template is only compared, not taken: the form goes on with the one the draft
    // brought. A draft saved with revision 1 while the newest is 2 gets the block `changed`, and
    // the user has to choose the template again.
    const block = await this.api.getTemplate({ templateId, signal }).then(
      (newest) => (newest.templateRevision === templateRevision ? null : ('changed' as const)),
      // When this cannot be asked now, the server still checks the template as the draft is sent.
      (error) => (isRetryableContractError(error) ? null : ('unavailable' as const)),
    )
    if (!signal.aborted) this.state.patch({ block, status: text('Draft restored.') })
  }

  /** A draft that a colleague has prepared goes out in the name of whoever sends it, if they may not use its address. */
  async #takeOverSender(signal: AbortSignal): Promise<void> {
    const { draft, setup } = this.state.get()
    const { name: fromName, email: fromEmail } = this.host
    // A recorded send whose sender is still there keeps its name, since a changed setup would no
    // longer be a repeat. A draft without an attempt passes this check and goes on to the address
    // list.
    if (draft?.attempt?.hasSenderLeft === false || setup.fromEmail === fromEmail) return
    const allowed = await this.api.senders({ signal }).catch(() => null)
    // If the list cannot be fetched, the saved sender stays. A takeover makes the setup differ
    // from the baseline, so the draft is saved again before it is sent.
    if (allowed && !allowed.senders.includes(setup.fromEmail)) this.change({ fromName, fromEmail })
  }

  #take(template: SavedContractTemplate): void {
    const { setup: before, template: previous } = this.state.get()
    const isAnother = template.templateId !== before.templateId
    const setup = {
      ...rules.fittedTo(before, template),
      ...(isAnother && {
        sequential: template.settings.sequential,
        // A date of the template applies until it has passed.
        expiry: expiryOfNewCopy(template, null, this.host.timeZone),
      }),
    }
    this.state.patch({ template, setup, block: null })
    // Only the first template sets the baseline, so merely opening a form is no change. A later
    // one leaves it alone; a restored draft that takes a new revision therefore counts as changed
    // and is saved before sending.
    if (!previous) this.state.patch({ baseline: fingerprintOf(setup), status: text('Nothing sent yet.') })
  }

  /**
   * The activity is set before the first await, so of two calls made at once the second returns
   * without doing anything. `work` has to deal with its own failures, as a rejection would skip
   * the reset below.
   */
  async #run(
    activity: BatchSendState['activity'],
    work: (signal: AbortSignal) => Promise<unknown>,
  ): Promise<void> {
    const life = this.#life
    if (this.state.get().activity) return
    this.state.patch({ activity })
    await work(life)
    // After the opening has ended, the activity may belong to a run of the next one and is left
    // alone.
    if (!life.aborted) this.state.patch({ activity: null })
  }
}
