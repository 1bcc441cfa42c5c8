import { isEmailAddress } from '@protocol/emailAddress'
import { type ContractParty, isSharedContractElement } from '@/elements/records/contract'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import {
  inviteByMail,
  NO_RECIPIENT,
  sentContract,
  type SignatureMark,
  signedContract,
  storeContract,
  tellSigned,
} from '../contractChanges'
import type { ContractViewProps, EligibleRecipient } from '../ContractViewProps'
import { addressesOf } from '../viewerRights'

/** Signs on the stage card. The platform mails the notice of a signature. */
export async function signContract(
  view: ContractViewProps,
  party: ContractParty,
  mark: SignatureMark,
): Promise<boolean> {
  const record = signedContract(view, party, mark)
  if (!(await storeContract(view.onUpdate, record))) return false
  tellSigned(record)
  return true
}

/** Sends from the stage card: a shared contract to a guest in the room, any other by mail. */
export async function sendContractForSignature(
  view: ContractViewProps,
  recipient?: EligibleRecipient,
): Promise<void> {
  const isShared = isSharedContractElement(view.contract)
  const address = addressesOf(view).participant
  if (isShared && !recipient) return void toast.error(translate(NO_RECIPIENT))
  if (!isShared && !isEmailAddress(address))
    return void toast.error(
      translate('No participant email configured - edit the contract settings to add one'),
    )
  if (!(await storeContract(view.onUpdate, sentContract(view, recipient)))) return
  if (isShared) toast.success(translate('Contract sent for signature!'))
  else await inviteByMail(address, view.contract)
}
