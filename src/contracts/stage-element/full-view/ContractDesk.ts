/*
 * Carries out the changes that the full view makes to a contract: editing its text, signing it,
 * sending it out and syncing a signed document. Typed text waits in `state` and is stored after a
 * pause, through a queue that runs one save at a time. The other actions first call `saveText` and
 * stop if it returns null, so they work on the text that the user sees. Sending and syncing also
 * run inside `#while`, which blocks a second run of the same action. The owner has to call
 * `follow` with new inputs, since each action reads the current view.
 */
import { isEmailAddress } from '@protocol/emailAddress'
import { recordOf } from '@protocol/fields'
import {
  type ContractElement,
  type ContractParty,
  contractSignatureList,
  firstNonEmptyText,
  isSharedContractElement,
  providerNameOf,
  signatureNotice,
} from '@/elements/records/contract'
import { translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { toast } from '@/lib/toasts/toast'
import {
  inviteByMail,
  NO_RECIPIENT,
  nowAsText,
  sentContract,
  type SignatureMark,
  signedContract,
  storeContract,
  tellSigned,
} from '../contractChanges'
import type { ContractViewProps, EligibleRecipient } from '../ContractViewProps'
import { eSignClient, type ESignOptions, type ESignRecipient } from '../e-sign/eSignClient'
import { addressesOf } from '../viewerRights'

const TYPING_PAUSE_MS = 700

/** The platform mails the notice of a signature. `isMailed`: it has said so. */
function tellHostSigned(view: ContractViewProps, record: ContractElement, isMailed: boolean): void {
  // Decides between "fully executed" and "saved" in the toasts below. `tellSigned` takes over when
  // the platform has not mailed but a receiver has a real address; with no such address, the toast
  // asks for one.
  const isComplete = record.status === 'completed'
  const { receivers } = signatureNotice(record, 'host', addressesOf(view))
  if (isMailed)
    toast.success(
      isComplete
        ? translate('Contract fully executed. Email notifications sent.')
        : translate('Signature saved. Email notification sent.'),
    )
  else if (receivers.some(isEmailAddress)) tellSigned(record)
  else
    toast.success(
      isComplete
        ? translate('Contract fully executed. Add signer emails to send notifications.')
        : translate('Signature saved. Add a signer email to send notifications.'),
    )
}

/** All that the full view does to a contract. Text edits queue up; every other change waits for them and is saved by itself. */
export class ContractDesk {
  /** `typed` is the text on the screen for as long as it is not stored. */
  readonly state = createLiveRecord({ typed: null as string | null, isSending: false, isSyncing: false })
  /**
   * Replaced by `follow`, possibly while an action awaits something. Code that reads it after an
   * await sees the newest inputs, not those the action began with.
   */
  #view: ContractViewProps
  #pause?: ReturnType<typeof setTimeout>
  /**
   * The running round of text saves, shared by its callers; null when idle.
   */
  #saving: Promise<boolean> | null = null
  #waiting: ContractElement | null = null

  constructor(view: ContractViewProps) {
    this.#view = view
  }

  /** Takes the newest inputs of the view. */
  follow(view: ContractViewProps): void {
    this.#view = view
  }

  /**
   * Each keystroke restarts the timer, so a save begins 700 ms after the last one.
   */
  readonly editText = (typed: string): void => {
    this.state.patch({ typed })
    clearTimeout(this.#pause)
    this.#pause = setTimeout(() => void this.saveText(), TYPING_PAUSE_MS)
  }

  /** Stores what was typed. Returns the inputs with that text, or null when it could not be stored. */
  readonly saveText = async (): Promise<ContractViewProps | null> => {
    // Drops the planned save, since this call does its work now.
    clearTimeout(this.#pause)
    const { typed } = this.state.get()
    const { contract } = this.#view
    const isSigned = contractSignatureList(contract).length > 0
    if (isSigned && typed !== null && typed !== contract.content) {
      // Otherwise the host would believe that the guest has signed the last words, too.
      toast.error(translate('The text cannot change once somebody has signed.'))
      this.state.patch({ typed: null })
      return null
    }
    // Either nothing is unsaved, or the contract is signed and the typed text equals the stored
    // one. Neither needs a save.
    if (typed === null || isSigned) return this.#view
    const flag = isSharedContractElement(this.#view.contract) && { _termsSave: true }
    if (!(await this.queueContractSave({ ...this.#view.contract, content: typed, ...flag }))) return null
    // The user may have typed on during the save. If "A" was stored and the screen now shows "AB",
    // `typed` must stay, or the newer text would vanish before its own save.
    if (this.state.get().typed === typed) this.state.patch({ typed: null })
    // The text is set explicitly because `follow` may not have delivered the stored record yet.
    return { ...this.#view, contract: { ...this.#view.contract, content: typed } }
  }

  /** While one save runs, only the newest record waits. All callers get the last save's answer. */
  queueContractSave(record: ContractElement): Promise<boolean> {
    this.#waiting = record
    // Starts a round if none is running, else joins the current one, which picks up the record set
    // above. Clearing the field at the end lets the next call start anew.
    return (this.#saving ??= this.#saveWaiting().finally(() => (this.#saving = null)))
  }

  readonly signContract = async (party: ContractParty, mark: SignatureMark): Promise<boolean> => {
    // A signature has to cover stored text, so a failed save ends the signing.
    const view = await this.saveText()
    if (!view) return false
    const record = signedContract(view, party, mark, {
      signature_source: 'in_room_local',
      user_id: view.currentUserId ?? undefined,
      user_name: firstNonEmptyText(view.currentUserName, party === 'host' ? 'Host' : 'Participant'),
      user_email: firstNonEmptyText(addressesOf(view)[party], view.currentUserEmail) || undefined,
    })
    // Calls `onUpdate` directly because its answer is needed for `isMailed`. A rejection becomes
    // false, while a missing handler gives undefined and counts as saved.
    const answer = await this.#view.onUpdate?.(record).catch(() => false)
    if (answer === false) return false
    if (party === 'participant' || isSharedContractElement(record)) tellSigned(record)
    else tellHostSigned(view, record, recordOf(answer).isMailed === true)
    return true
  }

  readonly sendContractForSignature = async (recipient?: EligibleRecipient): Promise<void> => {
    const isShared = isSharedContractElement(this.#view.contract)
    // Needed for unshared contracts, which invite by mail. Shared ones need a chosen recipient
    // instead, so the two checks below exclude each other.
    const address = addressesOf(this.#view).participant
    if (isShared && !recipient) return void toast.error(translate(NO_RECIPIENT))
    if (!isShared && !isEmailAddress(address))
      return void toast.error(
        translate('Add a real participant email before sending this contract for signature.'),
      )
    await this.#while('isSending', async (view) => {
      if (!(await this.#store(sentContract(view, recipient)))) return
      if (isShared) toast.success(translate('Contract sent for signature!'))
      else await inviteByMail(address, view.contract)
    })
  }

  readonly sendToESignProvider = async (
    recipients: ESignRecipient[],
    options: ESignOptions,
  ): Promise<void> => {
    const key = this.#view.contract.integration.provider
    const provider = providerNameOf(key)
    // No provider is chosen, so the call ends without a toast.
    if (key === 'none') return
    if (!isBuildFeatureEnabled('CONTRACT_ESIGN'))
      return void toast.error(
        translate('{provider} backend e-signature provider is not connected yet.', { provider }),
      )
    await this.#while('isSending', async ({ contract }) => {
      // The provider is asked only after the contract is stored; a failed store ends the sending
      // here.
      if (!(await this.#store(contract))) return
      const { content: _, ...withoutContent } = contract
      const answer = await eSignClient.sendForSignature(key, withoutContent, recipients, options)
      // The contract keeps its earlier status, because "pending" is written further down, after a
      // success.
      if (!answer.success)
        return void toast.error(
          translate('Failed to send to {provider}: {error}', {
            provider,
            error: translate(answer.error ?? ''),
          }),
        )
      // The id may come under either name. With just `document_id: 'd1'` in the answer, 'd1' is
      // kept as `envelope_id`, which the later sync relies on.
      const envelope = {
        envelope_id: answer.envelope_id ?? answer.document_id,
        sent_at: nowAsText(),
        last_sync: nowAsText(),
      }
      if (
        await this.#store({
          ...contract,
          status: 'pending',
          integration: { ...contract.integration, ...envelope },
        })
      )
        toast.success(translate('Contract sent to {provider} successfully!', { provider }))
    })
  }

  readonly syncProviderSignedDocument = (): Promise<void> =>
    this.#while('isSyncing', async ({ contract }) => {
      const { provider, envelope_id } = contract.integration
      // Without an envelope there is nothing to fetch, so the call ends quietly.
      if (!envelope_id || !(await this.#store(contract))) return
      const { success, file_url } = await eSignClient.downloadSignedDocument(provider, envelope_id)
      if (!success || !file_url) return void toast.error(translate('Failed to sync signed document'))
      await eSignClient.syncSignedDocument(provider, contract.id ?? '', file_url)
      const integration = { ...contract.integration, last_sync: nowAsText() }
      if (await this.#store({ ...contract, file_url, status: 'completed', integration }))
        toast.success(translate('Signed document synced successfully!'))
    })

  #store(record: ContractElement): Promise<boolean> {
    return storeContract(this.#view.onUpdate, record)
  }

  /**
   * Saves until the waiting text matches the last one saved. If "AB" and then "ABC" arrive while
   * "A" is being stored, the round stores "A" and "ABC" and skips "AB". The comparison looks at
   * `content` alone, so a waiting record that differs in other fields does not cause another pass.
   * A failed store ends the round with false for all who wait on it.
   */
  async #saveWaiting(): Promise<boolean> {
    let saved: string | undefined
    while (this.#waiting && this.#waiting.content !== saved) {
      const record = this.#waiting
      if (!(await this.#store(record))) return false
      saved = record.content
    }
    return true
  }

  async #while(
    flag: 'isSending' | 'isSyncing',
    work: (view: ContractViewProps) => Promise<void>,
  ): Promise<void> {
    // A second click during the same action does nothing. The two flags are independent, so
    // sending does not block syncing.
    if (this.state.get()[flag]) return
    this.state.patch({ [flag]: true })
    try {
      const view = await this.saveText()
      if (view) await work(view)
    } finally {
      // Runs after an early return or an error too; otherwise the action would stay blocked for
      // good.
      this.state.patch({ [flag]: false })
    }
  }
}
