import type { ReactNode } from 'react'
import type { ContractElement } from '@/elements/records/contract'

/** Somebody whom a shared contract can be sent to. */
export interface EligibleRecipient {
  participantId: string
  name: string
}

/** Stores a changed contract. False or a rejection: it was not stored, and the person has been told. */
export type UpdateContract = (contract: ContractElement) => Promise<unknown>

/** Delivers a proposal; only `ok` true confirms it. A retry carries the same `requestId`. */
export type DeliverProposal = (proposal: {
  contractId: string
  message: string
  requestId: string
}) => Promise<{ ok?: unknown; error?: unknown } | undefined>

/** What the stage card and the full view of a contract element are both given. */
export interface ContractViewProps {
  contract: ContractElement
  onUpdate?: UpdateContract
  onClose?: () => void
  onCounterProposal?: DeliverProposal
  proposalContractId?: string
  /** Keeps the drafts of different rooms and people apart. */
  proposalScope?: string
  /** The server lets this attendee propose changes. */
  canSubmitProposal?: boolean
  /** The host's inbox of proposals. */
  proposalPanel?: ReactNode
  /** May send the contract and edit its text. */
  isHost?: boolean
  isHostSigner?: boolean
  /** Signs as the participant. By default, a viewer without the two flags above does. */
  isGuestSigner?: boolean
  /** For reading only. */
  isPreview?: boolean
  /** The host's private look at a shared template. */
  isPrivatePreview?: boolean
  /** Shows that it is signed, but neither by whom nor how: for recordings, and for others in an audience. */
  maskSignatures?: boolean
  currentUserName?: string
  currentUserId?: string | null
  currentParticipantId?: string | null
  currentUserEmail?: string
  hostEmail?: string
  participantEmail?: string
  eligibleRecipients?: readonly EligibleRecipient[]
}
