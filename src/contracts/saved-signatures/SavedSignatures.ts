/*
 * Keeps one user's signature profile in a live record and brings reads and changes to it through
 * the client, one request at a time. Both kinds of request end in `#ask`, which refuses to start
 * while another runs, then patches the state and resolves to whether the request succeeded. A
 * change needs a loaded profile, so `open` or `refresh` has to succeed first. It carries the
 * version and epoch of that profile and stays in `pending` until it succeeds, is finally refused
 * or is given up by a successful read.
 */
import type {
  ContractSignatureProfile,
  NewSavedSignature,
  SignatureProfileChange,
} from '@protocol/contracts/savedSignatures'
import { isFinalRefusal, statusOf } from '@/lib/api/ApiError'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLiveRecord } from '@/lib/live/Live'
import type {
  ContractSignatureProfileClient,
  SignatureProfileAction,
} from '../core/api/createContractSignatureProfileClient'
import { contractErrorCode, contractsError } from '../core/client/errors'
import { describeContractFailure } from '../core/messages/describeContractFailure'

type ChangeFields =
  | NewSavedSignature
  | { label?: string; makeDefault?: boolean; replacementDefaultId?: string }

interface Change {
  action: SignatureProfileAction
  entryId: string | null
  body: SignatureProfileChange
}

interface SavedSignaturesState {
  profile: ContractSignatureProfile | null
  isBusy: boolean
  /** The session may no longer see the profile. */
  isHidden: boolean
  error: string | null
  /** The change that runs, or that may have been stored and can only be repeated. */
  pending: Change | null
}

function describeChangeFailure(error: unknown): string {
  // An outcome that is not a final refusal leaves open whether the change was stored, so the user
  // is told to retry, which sends the same request key.
  if (!isFinalRefusal(error)) return text('We could not confirm that change. Retry it safely.')
  const { kind, sentence } = describeContractFailure(error)
  return kind === 'input'
    ? sentence
    : text('Your saved signatures have changed elsewhere. Refresh and try again.')
}

/** A user's saved signatures and initials, with one request at a time. */
export class SavedSignatures {
  readonly state = createLiveRecord<SavedSignaturesState>({
    profile: null,
    isBusy: false,
    isHidden: false,
    error: null,
    pending: null,
  })
  readonly #client: ContractSignatureProfileClient
  readonly #requests = createStillWanted()

  constructor(client: ContractSignatureProfileClient) {
    this.#client = client
  }

  /** Reads the profile. Returns the function that drops whatever still runs. */
  open(): () => void {
    void this.#read(text('We could not load your saved signatures. Try refreshing.'))
    return () => {
      this.#requests.end()
      // `#ask` leaves `isBusy` alone once its signal is aborted, so it has to be reset here or
      // later requests would be refused.
      this.state.patch({ isBusy: false })
    }
  }

  /** Returns whether the change is stored. */
  async change(
    action: SignatureProfileAction,
    entryId: string | null,
    fields: ChangeFields,
  ): Promise<boolean> {
    const { profile, pending } = this.state.get()
    if (!profile || pending) return false
    // The key is made once for each change. A resend after a conflict and a later retry copy it
    // from the body.
    const stamp = {
      expectedVersion: profile.version,
      operationEpoch: profile.operationEpoch,
      requestKey: crypto.randomUUID(),
    }
    // `stamp` is spread last, so nothing in `fields` can replace the version, epoch or key.
    return this.#send({ action, entryId, body: { ...fields, ...stamp } })
  }

  /** Repeats the pending change with its key. */
  async retry(): Promise<boolean> {
    const { pending } = this.state.get()
    return pending !== null && this.#send(pending)
  }

  /** Reads the profile again. It shows whether a pending change was stored, so that is given up. */
  refresh(): Promise<boolean> {
    return this.#read(text('We could not refresh your saved signatures. Try again.'))
  }

  #read(failure: string): Promise<boolean> {
    return this.#ask(
      (signal) => this.#client.get(signal),
      () => failure,
    )
  }

  #send(change: Change): Promise<boolean> {
    const mutate = (pending: Change, signal: AbortSignal) => {
      // Recorded before the request goes out, so a retry repeats the body sent last, including one
      // renewed after a conflict.
      this.state.patch({ pending })
      return this.#client.mutate(pending.action, pending.entryId, pending.body, signal)
    }
    const request = (signal: AbortSignal) =>
      mutate(change, signal).catch(async (error: unknown) => {
        if (contractErrorCode(error) !== 'profile_version_conflict') throw error
        // Fetches the newest version for the resend only. The profile in the state stays as it was
        // until the change succeeds.
        const { version, operationEpoch } = await this.#client.get(signal)
        if (operationEpoch !== change.body.operationEpoch)
          throw contractsError('operation_epoch_expired', 410)
        // A change made on version 3 that meets version 7 goes out again with `expectedVersion` 7
        // and the same key. This second send is outside the catch, so another conflict ends the
        // change.
        return mutate({ ...change, body: { ...change.body, expectedVersion: version } }, signal)
      })
    return this.#ask(request, describeChangeFailure)
  }

  async #ask(
    request: (signal: AbortSignal) => Promise<ContractSignatureProfile>,
    describe: (error: unknown) => string,
  ): Promise<boolean> {
    const { isBusy, isHidden } = this.state.get()
    // No await lies between this check and the patch that sets `isBusy`, so two calls in the same
    // tick cannot both get through.
    if (isBusy || isHidden) return false
    const signal = this.#requests.begin()
    this.state.patch({ isBusy: true, error: null })
    try {
      const profile = await request(signal)
      if (!signal.aborted) this.state.patch({ profile, pending: null, isBusy: false })
      return !signal.aborted
    } catch (error) {
      // An aborted request leaves the state untouched, even when it failed.
      if (signal.aborted) return false
      const isLost = [401, 403].includes(statusOf(error))
      // Spreading `false` adds nothing, so `pending` survives an unconfirmed failure. A 401 or 403
      // drops the profile and hides it instead of showing an error.
      this.state.patch({
        isBusy: false,
        ...(isFinalRefusal(error) && { pending: null }),
        ...(isLost ? { isHidden: true, profile: null } : { error: describe(error) }),
      })
      return false
    }
  }
}
