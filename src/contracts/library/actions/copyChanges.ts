/*
 * Wraps each change to a draft or sent copy in one routine that picks the idempotency key, sends
 * the request and decides whether the library is read again. A change is identified by its kind
 * and the values that define it, so repeating it after a lost answer reuses the key. Success
 * forgets the key and refreshes; a failure keeps the key and is thrown on to the dialog.
 */
import { isContractLinkOpen } from '@protocol/contracts/expiry'
import { createRequestKeys, type RequestKeys } from '@/lib/api/requestKeys'
import { serverNow } from '@/lib/time/serverNow'
import type { SentCopy } from '../../copies/sentCopy'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import type { KeyedOptions } from '../../core/client/contractRequest'
import { refuseUnless } from '../../core/client/errors'
import { describeContractFailure } from '../../core/messages/describeContractFailure'

/** What the library's actions need of it. */
export interface Refreshable {
  readonly api: ContractManagerApi
  readonly refresh: () => void
}

/**
 * The changes that the library's dialogs ask for. Each keeps its request key until it is confirmed, also when its
 * dialog is closed and opened again, and has the library read anew when that no longer matches the server.
 */
export function createCopyChanges({ api, refresh }: Refreshable) {
  // Lives as long as the returned object, not as long as a dialog, which is how a key outlasts
  // closing and reopening.
  const keysByKind = new Map<string, RequestKeys>()

  async function change<Receipt>(
    [kind, ...identity]: [kind: string, ...identity: unknown[]],
    signal: AbortSignal,
    send: (options: KeyedOptions) => Promise<Receipt>,
  ): Promise<Receipt> {
    const keys = keysByKind.get(kind) ?? createRequestKeys(kind)
    keysByKind.set(kind, keys)
    try {
      // Equal identities get the same key until it is forgotten. Where the revision is part of the
      // identity, a newer revision makes a new request.
      const receipt = await send({ signal, idempotencyKey: keys.keyFor(identity) })
      // Forgotten only after a confirmed answer; sooner, a retry would go out under a new key and
      // could be carried out twice.
      keys.forget(identity)
      refresh()
      return receipt
    } catch (error) {
      // Only failures that end the flow refresh, such as a changed revision. After a lost answer
      // the dialog can simply retry.
      if (describeContractFailure(error).endsFlow) refresh()
      throw error
    }
  }

  return {
    deleteDraft: (id: string, revision: number, signal: AbortSignal) =>
      change(['draft-delete', id, revision], signal, (options) => api.deleteTemplate(id, revision, options)),

    deleteCopy: ({ id, revision }: SentCopy, signal: AbortSignal) =>
      change(['delete', id, revision], signal, (options) => api.deleteCopy(id, revision, options)),

    resendCopy: ({ id, revision }: SentCopy, signal: AbortSignal) =>
      change(['resend', id, revision], signal, (options) => api.resendCopy(id, revision, options)),

    dismissProposal: ({ id, revision }: SentCopy, proposalId: string, signal: AbortSignal) =>
      change(['dismiss', id, revision, proposalId], signal, (options) =>
        api.dismissHostProposal(id, proposalId, revision, options),
      ),

    saveAmendment: (
      { id, revision }: SentCopy,
      wording: string,
      proposalIds: string[],
      signal: AbortSignal,
    ) =>
      change(['amend', id, revision, wording, proposalIds.toSorted()], signal, (options) =>
        api.amendHostCopy(id, revision, wording, proposalIds, options),
      ),

    saveSignerEmail: (
      { id, revision, expiresAt }: SentCopy,
      roleId: string,
      email: string,
      signal: AbortSignal,
    ) =>
      change(['contact', id, revision, roleId, email.trim().toLowerCase()], signal, (options) => {
        // Checked inside the callback so that a refusal passes through the catch in `change` and
        // refreshes the list. It is checked anew on each try, against the server's time.
        refuseUnless(isContractLinkOpen(expiresAt, serverNow()), 'copy_locked')
        return api.addRecipientEmail(id, { roleId, revision, email }, options)
      }),

    // The addresses are sorted in both the identity and the body, so b, a and a, b are one request
    // with one content. `toSorted` leaves the caller's array as it was.
    sendSignedCopy: ({ id }: SentCopy, emails: readonly string[], signal: AbortSignal) =>
      change(['signed-copy', id, emails.toSorted()], signal, (options) =>
        api.sendSignedCopy(id, { recipients: emails.toSorted() }, options),
      ),
  }
}

export type CopyChanges = ReturnType<typeof createCopyChanges>
