import { type ContractParty, isSharedContractElement, signatureNotice } from '@/elements/records/contract'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import {
  mailNotice,
  NO_RECIPIENT,
  sentContract,
  type SignatureMark,
  signedContract,
  storeContract,
  tellSigned,
} from '../contractChanges'
import type { ContractViewProps, EligibleRecipient } from '../ContractViewProps'
import { addressesOf } from '../viewerRights'

/** Signs on the stage card. The notice of a participant's signature is the platform's to send. */
export async function signContract(
  view: ContractViewProps,
  party: ContractParty,
  mark: SignatureMark,
): Promise<boolean> {
  const record = signedContract(view, party, mark)
  if (!(await storeContract(view.onUpdate, record))) return false
  tellSigned(record)
  if (party === 'host' && !isSharedContractElement(record))
    mailNotice(signatureNotice(record, party, addressesOf(view))).catch(() => {})
  return true
}

/** Sends from the stage card, which mails nothing. */
export async function sendContractForSignature(
  view: ContractViewProps,
  recipient?: EligibleRecipient,
): Promise<void> {
  const isShared = isSharedContractElement(view.contract)
  if (isShared && !recipient) return void toast.error(translate(NO_RECIPIENT))
  if (!isShared && !addressesOf(view).participant)
    return void toast.error(
      translate('No participant email configured - edit the contract settings to add one'),
    )
  try {
    const answer = await view.onUpdate?.(sentContract(view, recipient))
    if (answer !== false) toast.success(translate('Contract sent for signature!'))
  } catch {
    toast.error(translate('Failed to send contract'))
  }
}
