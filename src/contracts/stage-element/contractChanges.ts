/*
 * Builds the changed records for signing and sending a contract element, stores them and tells the
 * person how it went. `signedContract` and `sentContract` only return a record; it is kept once
 * the caller has passed it to `storeContract`, and a success message belongs after a true answer
 * from there. An `onUpdate` that resolves to undefined counts as having stored. `inviteByMail`
 * comes last, for contracts that are sent by mail.
 */
import { recordOf, textOf } from '@protocol/fields'
import {
  type ContractElement,
  type ContractParty,
  type ContractSignature,
  isSharedContractElement,
  labelOfParty,
  type DrawnOrTyped,
  signatureOfParty,
  withSignature,
} from '@/elements/records/contract'
import { apiClient } from '@/lib/api/apiClient'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import type { ContractViewProps, EligibleRecipient, UpdateContract } from './ContractViewProps'
import { addressesOf } from './viewerRights'

/**
 * The sender translates this sentence when showing it.
 */
export const NO_RECIPIENT = text(
  'Wait for a guest to join this room before sending the contract for signature.',
)

/** What a signer drew or typed. */
export interface SignatureMark {
  method: DrawnOrTyped
  data: string
  /** The time of the other party's signature, as they have read it; empty for none. */
  seen?: string
}

/**
 * Taken from the server's clock, so a wrong clock on the signer's device does not shift the time
 * of a signature.
 */
export const nowAsText = (): string => new Date(getServerNow()).toISOString()

/** Returns whether the record was stored; never rejects. */
export const storeContract = async (
  onUpdate: UpdateContract | undefined,
  record: ContractElement,
): Promise<boolean> => (await onUpdate?.(record).catch(() => false)) !== false

/** The contract with the viewer's signature for a party. */
export function signedContract(
  { contract, currentUserId, currentUserName = '' }: ContractViewProps,
  party: ContractParty,
  { method, data, seen }: SignatureMark,
  more: Partial<ContractSignature> = {},
): ContractElement {
  // Without an account the name serves as the id: a null `currentUserId` and the name "Hana" give
  // the `user_id` "Hana". A shared contract also records the text that was signed. `more` is
  // spread last and overrides any field above it.
  const signature: ContractSignature = {
    party,
    user_id: currentUserId ?? currentUserName,
    user_name: currentUserName,
    signature_data: data,
    signature_type: method,
    signed_at: nowAsText(),
    document_digest: contract._documentDigest,
    label: labelOfParty(contract, party) ?? '',
    seen_signature: seen,
    ...(isSharedContractElement(contract) && { reviewedContent: contract.content }),
    ...more,
  }
  // What `withSignature` returns lies over the old fields, and `tellSigned` later reads the status
  // from this record.
  return { ...contract, ...withSignature(contract, signature) }
}

/** The contract as it is sent for signature. A shared one that the host has signed stays "signed". */
export function sentContract(view: ContractViewProps, recipient?: EligibleRecipient): ContractElement {
  const { contract } = view
  const { host, participant } = addressesOf(view)
  const isShared = isSharedContractElement(contract)
  // Sending again keeps the time of the first sending. An address that is empty is left out, so it
  // cannot wipe one already stored. The marks of a sending within the room need both a shared
  // contract and a recipient.
  return {
    ...contract,
    status: isShared && signatureOfParty(contract, 'host') ? 'signed' : 'pending',
    sent_for_signature_at: contract.sent_for_signature_at || nowAsText(),
    ...(isShared &&
      recipient && {
        _sendForSignature: true,
        sent_to_participant_id: recipient.participantId,
        sent_to_name: recipient.name,
      }),
    ...(host && { host_email: host }),
    ...(participant && { participant_email: participant }),
  }
}

/**
 * Goes by the status in the record just built, so call it only after that record has been stored.
 */
export const tellSigned = ({ status }: ContractElement): void =>
  void toast.success(
    status === 'completed' ? translate('Contract fully executed!') : translate('Signature saved!'),
  )

/** Asks the participant by mail to sign, and says how that went. */
export async function inviteByMail(to: string, { name }: ContractElement) {
  // Errors end here as a message to the person. A failed mail does not undo the sending that
  // `sendContractForSignature` has stored before.
  try {
    await apiClient.integrations.Core.SendEmail({
      to,
      subject: `Contract Ready for Review: ${name}`,
      body: `A contract "${name}" is ready for your review and signature. Please join the event to review and sign.`,
    })
    toast.success(translate('Contract sent to {email}.', { email: to }))
  } catch (error) {
    const { code, message } = recordOf(error)
    // This code is told as information, in the error's own words, and is not logged as a failure.
    if (code === 'STUDIO_MAIL_CAPTURED') return void toast.info(translate(textOf(message)))
    logger.error('Failed to send contract:', error)
    toast.error(translate('Failed to send contract'))
  }
}
