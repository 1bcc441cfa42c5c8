import {
  canProposeChanges,
  canSignStageContract,
  type ContractElement,
  type ContractParty,
  contractSignatureList,
  firstNonEmptyText,
  haveBothSigned,
  isDesignatedSigner,
  isSharedContractElement,
  signatureOfParty,
  type Signer,
  takesSignatures,
} from '@/elements/records/contract'
import type { ContractViewProps } from './ContractViewProps'

/** The server's word counts where it gives one: an attendee's page does not know the id that it signs under. */
function maySignAsGuest(contract: ContractElement, viewer: Signer): boolean {
  const earlier = signatureOfParty(contract, 'participant')
  // At a clinic's tablet, the page has the account of the front desk, and the patient signs without one.
  const isOwn = [viewer.userId, viewer.participantId].some((id) => !!id && id === earlier?.user_id)
  return (contract.canSign ?? (!earlier || isOwn)) && canSignStageContract(contract, viewer)
}

/** What the person in front of a contract can do with it now. */
export function viewerRights(view: ContractViewProps) {
  const { contract, isHost = false, isHostSigner = false, isGuestSigner = !isHost && !isHostSigner } = view
  const canAct = !!view.onUpdate && !view.isPreview && !view.isPrivatePreview
  const viewer = { participantId: view.currentParticipantId, userId: view.currentUserId }
  const ofGuest = signatureOfParty(contract, 'participant')
  const asGuest = isGuestSigner && maySignAsGuest(contract, viewer) ? 'participant' : null
  const party: ContractParty | null = isHostSigner ? 'host' : asGuest
  const mayPropose = view.canSubmitProposal ?? isDesignatedSigner(contract, viewer)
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
    canPropose: canAct && isGuestSigner && mayPropose && canProposeChanges(contract),
  }
}

/** Where the notices of each party go; either may be empty. */
export const addressesOf = ({ contract, hostEmail, participantEmail }: ContractViewProps) => ({
  host: firstNonEmptyText(hostEmail, contract.host_email),
  participant: firstNonEmptyText(participantEmail, contract.participant_email),
})
