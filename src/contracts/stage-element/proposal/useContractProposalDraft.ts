/*
 * Keeps a participant's proposal in session storage and in a live record, and delivers it to the
 * host. The hook makes one draft for each storage key; write stores every accepted edit, and
 * submit stores the draft again before it calls deliverOnce, which clears it once the answer
 * confirms delivery. Message and request id are stored together, so a delivery that failed or was
 * cut off can be repeated under the same id. While isSubmitting is set, edits and further submits
 * are ignored.
 */
import { useEffect, useMemo } from 'react'
import { textOf } from '@protocol/fields'
import { MAX_PROPOSAL_LENGTH } from '@/elements/records/contract'
import { text, translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { readStoredRecord, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { toast } from '@/lib/toasts/toast'
import type { DeliverProposal } from '../ContractViewProps'
import { describeDeliveryError } from './describeDeliveryError'

const EMPTY = { message: '', requestId: '' }
const NOT_CONFIRMED = text('Proposal delivery was not confirmed. Please retry.')

function readProposalDraft(key: string): typeof EMPTY {
  const { message, requestId } = readStoredRecord('sessionStorage', key)
  // A wrong type or an overlong message discards both fields, so an id is never kept without the
  // message it belongs to.
  const isSound =
    typeof message === 'string' && message.length <= MAX_PROPOSAL_LENGTH && typeof requestId === 'string'
  return isSound ? { message, requestId } : EMPTY
}

/** One proposal that outlives a reload. Its request id changes with its words, so a retry is delivered once. */
function createProposalDraft(key: string, contractId: string) {
  const state = createLiveRecord({ ...readProposalDraft(key), isSubmitting: false })
  let isShown = false

  function keep(draft: typeof EMPTY) {
    writeStorageItem('sessionStorage', key, JSON.stringify(draft))
    state.patch(draft)
  }

  async function deliverOnce(deliver: DeliverProposal, message: string, requestId: string) {
    const answer = await deliver({ contractId, message, requestId })
    // Only an explicit ok counts as delivered. A missing answer throws too, and the draft stays
    // stored for a retry.
    if (answer?.ok !== true) throw new Error(textOf(answer?.error) || NOT_CONFIRMED)
    // Another instance with the same key, for example after a remount, may have stored a newer
    // draft meanwhile. Its different id keeps it from being removed.
    if (readProposalDraft(key).requestId === requestId) removeStorageItem('sessionStorage', key)
    state.patch(EMPTY)
    if (isShown) toast.success(translate('Proposal delivered to the host.'))
    return isShown
  }

  return {
    state,
    /** An answer that comes after the draft has left the screen says nothing. */
    show: () => {
      isShown = true
      return () => void (isShown = false)
    },
    write: (message: string) => {
      const held = state.get()
      if (held.isSubmitting) return
      // The message is sent trimmed, so a change of outer white space keeps the id: "Net 30" and
      // "Net 30 " are one proposal, "Net 45" is a new one.
      keep({
        message,
        requestId: message.trim() === held.message.trim() ? held.requestId : crypto.randomUUID(),
      })
    },
    async submit(deliver: DeliverProposal | undefined): Promise<boolean> {
      const held = state.get()
      const message = held.message.trim()
      if (held.isSubmitting || !message || message.length > MAX_PROPOSAL_LENGTH) return false
      if (!deliver) {
        toast.error(translate('Proposal delivery is unavailable. Reconnect and try again.'))
        return false
      }
      const requestId = held.requestId || crypto.randomUUID()
      // Stored before the call, so that a reload during delivery finds the id that was sent.
      keep({ message: held.message, requestId })
      state.patch({ isSubmitting: true })
      try {
        return await deliverOnce(deliver, message, requestId)
      } catch (error) {
        if (isShown)
          toast.error(describeDeliveryError(error, translate('Delivery was not confirmed. Please retry.')))
        return false
      } finally {
        // Runs after success and failure alike; otherwise the draft would stay locked.
        state.patch({ isSubmitting: false })
      }
    },
  }
}

/** A participant's proposal for one contract, while it is written and sent. */
export function useContractProposalDraft(on: {
  contractId?: string
  proposalScope?: string
  onCounterProposal?: DeliverProposal
}) {
  const { contractId = '' } = on
  const key = `halvo-contract-proposal:${on.proposalScope || 'preview'}:${contractId}`
  const draft = useMemo(() => createProposalDraft(key, contractId), [key, contractId])
  useEffect(() => draft.show(), [draft])
  const { message, isSubmitting } = useLive(draft.state)
  return {
    counterProposal: message,
    setCounterProposal: draft.write,
    isSubmittingProposal: isSubmitting,
    // Reads the callback of the current render, so a new callback does not need a new draft.
    submitProposal: () => draft.submit(on.onCounterProposal),
  }
}
