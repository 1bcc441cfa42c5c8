/*
 * Turns the live room, the person and the element into the props that card and full view share.
 * The roles worked out here decide whether recipients are polled, whether the proposals popover
 * appears and whether a change may reach the library. Updates go through a ref refreshed after
 * each commit, so saveStageContract compares a change with the contract now on the stage, even
 * when an earlier render made the handler.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ElementRendererProps, isForGuest } from '@/elements/layer/ElementStage'
import {
  type ContractElement,
  contractSignatureList,
  isSharedContractElement,
  signatureOfParty,
} from '@/elements/records/contract'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { ContractProposalsPopover } from '../../live/proposals/ContractProposalsPopover'
import type { ContractViewProps } from '../ContractViewProps'
import { saveStageContract, type StageContract } from './saveStageContract'

const RECIPIENTS_EVERY_MS = 4000

/** Whom a shared contract can be sent to; asked again at once when somebody comes or goes. */
function useEligibleRecipients(isWanted: boolean) {
  // If one person leaves just as another joins, headCount can stay equal and the query key with
  // it; the next poll then brings the new list.
  const { list, stageScope, headCount } = useMeetingState((room) => ({
    list: room.listDemoContractRecipients,
    stageScope: room.stageScope,
    headCount: Object.keys(room.snapshot?.participants ?? {}).length,
  }))
  const { data } = useQuery({
    queryKey: ['contractRecipients', stageScope, headCount],
    // A query must not resolve to undefined, so a missing answer becomes an error and a list
    // already fetched under this key stays. An empty list is an answer and passes through.
    queryFn: async () => (await list()) ?? Promise.reject(new Error('The room did not answer.')),
    enabled: isWanted,
    refetchInterval: RECIPIENTS_EVERY_MS,
    // Going from 2 to 3 participants makes a new key without data. The earlier list fills in until
    // the answer comes, so the choice of signer does not vanish in between.
    placeholderData: (before) => before,
    gcTime: 0,
  })
  // A disabled query can still hand out a kept or placeholder list, so the flag is applied to the
  // result as well.
  return isWanted ? data : undefined
}

/** The inputs of card and full view for the person in a live room. */
export function useRoomContract(
  { element, isStaged, stage }: ElementRendererProps,
  contract: ContractElement,
): ContractViewProps {
  const room = useMeetingState(({ emitContractSignature, emitDemoContractUpdate, emitContractProposal }) => ({
    emitContractSignature,
    emitDemoContractUpdate,
    emitContractProposal,
  }))
  const { person, actions } = stage
  const { present } = actions
  // Sharing also changes who signs as host: a shared contract needs the person who owns the room,
  // another contract just somebody with a userId.
  const isShared = isSharedContractElement(contract)
  const isPrivatePreview = isShared && isStaged
  const isGuest = isForGuest(stage)
  // `present` is handed on only under this flag. Without it, saveStageContract lets through
  // nothing but a new signature on a contract that is not staged.
  const isHost = stage.view === 'host' && !isGuest && !contract.readOnlyTemplate
  // Being the popover's key, it mounts a new one when the room or the person changes;
  // participantId steps in where there is no userId.
  const proposalScope = `${stage.room?.key}:${person?.userId ?? person?.participantId}`

  // Null until the room has offered both emitters; up to then onUpdate answers false and sends
  // nothing.
  const now = useRef<StageContract>(null)
  useLayoutEffect(() => {
    const show = isHost && present ? { present: present.bind(null, element) } : {}
    if (room.emitContractSignature && room.emitDemoContractUpdate)
      now.current = {
        id: element.id,
        latest: contract,
        isStaged,
        room: room as StageContract['room'],
        ...show,
      }
  })
  // The library's card shows the status, and the library's copy is what an editor or a preview starts from.
  const reloadLibrary = useEffectEvent(() => actions.reloadLibrary?.())
  // Runs on mount too. The effect event reads the current actions without being a dependency, so a
  // new actions object alone causes no reload.
  useEffect(() => reloadLibrary(), [contract.status, contract.content])

  return {
    contract,
    isHost,
    isHostSigner: isHost && (isShared ? person?.ownsRoom === true : !!person?.userId),
    isGuestSigner: isGuest,
    isPreview: contract.readOnlyTemplate,
    // In a webinar, the server leaves out who else has signed.
    maskSignatures: contractSignatureList(contract).some((signature) => !signature.user_name),
    isPrivatePreview,
    currentUserName: person?.name || 'Guest',
    currentUserId: person?.userId,
    currentParticipantId: person?.participantId,
    currentUserEmail: person?.email,
    hostEmail: isHost ? person?.email : undefined,
    eligibleRecipients: useEligibleRecipients(
      isHost && isShared && !isStaged && !signatureOfParty(contract, 'participant'),
    ),
    proposalContractId: element.id,
    proposalScope,
    proposalPanel: isHost && !isStaged && (
      <ContractProposalsPopover key={proposalScope} contractId={element.id} />
    ),
    onCounterProposal: async ({ contractId, message, requestId }) =>
      room.emitContractProposal?.(contractId, message, requestId),
    onUpdate: async (updated) => !!now.current && saveStageContract(now.current, updated),
  }
}
