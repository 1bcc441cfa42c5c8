/*
 * Shows an attendee the contract on stage and sends back their signature or counter-proposal. The
 * hook fetches the server's view of the contract with React Query, and the component passes it to
 * the shared renderer. A signature comes back through `onUpdate` into `sign`, which posts it,
 * patches the cached contract and reads it again. Closing is kept in local state by run key, so a
 * contract with another key shows itself even after an earlier one was closed.
 */
import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { listOf, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { ContractStageRenderer } from '@/contracts/stage-element/card/ContractStageRenderer'
import { OpenContractButton } from '@/contracts/stage-element/card/OpenContractButton'
import {
  type ContractElement,
  contractSignatureList,
  findNewSignature,
  firstNonEmptyText,
  getContractRunKey,
  readContract,
} from '@/elements/records/contract'
import { statusOf } from '@/lib/api/ApiError'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { Attendee } from '../../join/ViewerSession'
import { useViewerSession } from '../useViewerSession'
import {
  fetchViewerContract,
  sendViewerContractProposal,
  sentenceIn,
  submitViewerContractSignature,
  type ViewerContract,
} from './viewerContracts'

const RETRY_MS = 5000
const WORDED_STATUSES = [403, 409, 503]

/**
 * One key decides three things: whether a signature still belongs to the cached contract, when the
 * renderer is mounted afresh, and which run was closed.
 */
const runKeyOf = ({ id, data }: ViewerContract) => getContractRunKey(id, data)

/** Contract records have many names for the parties' email addresses. */
function addressesOf({ data }: ViewerContract, ownAddress: string) {
  // For 'host' this tries `host_email`, `hostEmail` and `host.email`, in that order, before it
  // moves on to the next party name.
  const named = (...parties: string[]) =>
    parties.flatMap((party) => [data[`${party}_email`], data[`${party}Email`], recordOf(data[party]).email])
  // Signature requirements are read by position, the host first and the participant second, and
  // count only when no named field holds an address.
  const [ofHost, ofParticipant] = listOf(data.signatureRequirements).map((party) => recordOf(party).email)
  return {
    hostEmail: firstNonEmptyText(...named('host', 'owner'), ofHost),
    participantEmail: firstNonEmptyText(
      ...named('participant', 'signer', 'recipient', 'customer'),
      ofParticipant,
      ownAddress,
    ),
  }
}

/** The attendee's view of the contract, read again whenever the element on stage changes. */
function useViewerContract(attendee: Attendee, element: StageElement) {
  const cache = useQueryClient()
  // React Query compares keys by content, so a changed field in the element causes a new read,
  // while an equal copy of it does not.
  const queryKey = ['viewer-contract', attendee, element]
  const { data: contract, refetch } = useQuery({
    ...ASKED_ONCE,
    queryKey,
    // The previous contract stays as a placeholder while a new key loads, so the stage does not go
    // blank. A failed read is repeated every five seconds until one succeeds.
    queryFn: ({ signal }) => fetchViewerContract(attendee, signal),
    placeholderData: keepPreviousData,
    retry: true,
    retryDelay: RETRY_MS,
  })

  async function sign(signed: ViewerContract, updated: ContractElement): Promise<boolean> {
    // The renderer reports an updated contract, not a signature. An update that adds no new
    // signature ends here, without a request.
    const signature = findNewSignature(updated, signed.data)
    if (!signature) return false
    try {
      const data = await submitViewerContractSignature(attendee, signed, signature)
      // Another run may have been read while the signature was on its way. Merging only on an
      // equal run key keeps a signature for the old run out of the new one.
      cache.setQueryData<ViewerContract | null>(queryKey, (now) =>
        now && runKeyOf(now) === runKeyOf(signed) ? { ...now, data: { ...now.data, ...data } } : now,
      )
      // The patch changes only `data`; the fresh read also brings the current `canSign` and
      // `canPropose`. Nobody waits for it, because the signature is already accepted.
      void refetch()
      return true
    } catch (error) {
      const status = statusOf(error)
      // The server's sentence is shown for these statuses only. A 409 that says why is quoted,
      // while a 500 gets the general text even if it carries a sentence.
      const sentence = WORDED_STATUSES.includes(status) ? sentenceIn(error) : ''
      toast.error(sentence ? translate(sentence) : translate('Could not save signature - please try again.'))
      logger.warn('[Viewer] contract signature submit failed', error)
      // A conflict means the contract shown no longer matches the server's, so it is read again
      // before another attempt.
      if (status === 409) void refetch()
      return false
    }
  }
  // The placeholder can belong to the element shown before. Without the id check, contract A would
  // stay on stage, open to signing, while B is loading.
  return { contract: contract?.id === element.id ? contract : null, sign }
}

/** The contract element for an attendee, who can sign it, propose a change, or close it for themselves. */
export default function ViewerContractStage({ element }: { element: StageElement }) {
  const { attendee } = useViewerSession()
  const { roomId, viewerSessionId, name, email } = attendee
  const { contract, sign } = useViewerContract(attendee, element)
  const [dismissedRun, setDismissedRun] = useState('')
  if (!contract) return null
  // After closing, the way back is offered only to somebody who can still sign or propose; for
  // others nothing remains on stage.
  if (runKeyOf(contract) === dismissedRun)
    return contract.canSign || contract.canPropose ? (
      <OpenContractButton className="left-3 z-47" onClick={() => setDismissedRun('')} />
    ) : null
  return (
    <div className="pointer-events-none absolute inset-0 z-47">
      <ContractStageRenderer
        key={runKeyOf(contract)}
        contract={{ ...readContract(contract.data), canSign: contract.canSign }}
        proposalContractId={contract.id}
        proposalScope={`${roomId}:${viewerSessionId}`}
        canSubmitProposal={contract.canPropose}
        isHost={false}
        // The server leaves out the signatures of others, so they are masked here.
        maskSignatures={contractSignatureList(contract.data).some((signature) => !signature.signature_data)}
        currentUserName={name || email || translate('Participant')}
        currentUserId={email || name || null}
        currentParticipantId={viewerSessionId}
        currentUserEmail={email}
        {...addressesOf(contract, email)}
        onClose={() => setDismissedRun(runKeyOf(contract))}
        onUpdate={(updated) => sign(contract, updated)}
        onCounterProposal={(proposal) => sendViewerContractProposal(attendee, proposal)}
      />
    </div>
  )
}
