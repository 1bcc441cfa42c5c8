import {
  canProposeChanges,
  canSignStageContract,
  type ContractParty,
  contractSignatureList,
  firstNonEmptyText,
  haveBothSigned,
  isSharedContractElement,
  signatureOfParty,
  takesSignatures,
} from '@/elements/records/contract'
import type { ContractViewProps } from './ContractViewProps'

/** What the person in front of a contract can do with it now. */
export function viewerRights(view: ContractViewProps) {
  const { contract, isHost = false, isHostSigner = false, isGuestSigner = !isHost && !isHostSigner } = view
  const canAct = !!view.onUpdate && !view.isPreview && !view.isPrivatePreview
  const viewer = { participantId: view.currentParticipantId, userId: view.currentUserId }
  const ofGuest = signatureOfParty(contract, 'participant')
  const isTaken = !!ofGuest && ofGuest.user_id !== (viewer.userId ?? viewer.participantId)
  const asGuest = isGuestSigner && !isTaken && canSignStageContract(contract, viewer) ? 'participant' : null
  const party: ContractParty | null = isHostSigner ? 'host' : asGuest
  const isOpen = contract.status !== 'completed' && !haveBothSigned(contract)
  return {
    signsAs: canAct && takesSignatures(contract) ? party : null,
    canSend: canAct && isHost && takesSignatures(contract) && !ofGuest,
    canUseProvider: canAct && isHost && isOpen && !isSharedContractElement(contract),
    canEditText:
      canAct &&
      isHost &&
      isOpen &&
      contract.mode === 'interactive' &&
      contractSignatureList(contract).length === 0,
    canPropose: canAct && isGuestSigner && view.canSubmitProposal !== false && canProposeChanges(contract),
  }
}

/** Where the notices of each party go; either may be empty. */
export const addressesOf = ({ contract, hostEmail, participantEmail }: ContractViewProps) => ({
  host: firstNonEmptyText(hostEmail, contract.host_email),
  participant: firstNonEmptyText(participantEmail, contract.participant_email),
})
