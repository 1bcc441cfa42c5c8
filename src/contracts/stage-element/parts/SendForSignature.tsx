/*
 * Lets the host send a contract for signature. A shared contract offers a list of people in the
 * room, and the chosen one goes to onSend; without a list, onSend gets undefined and the address
 * below the button tells where the contract goes. The button is blocked by this component's own
 * running send as well as by the one the caller reports.
 */
import { Send } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { SelectField } from '@/elements/editors/shared/controls'
import { isSharedContractElement } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import type { ContractViewProps, EligibleRecipient } from '../ContractViewProps'
import { addressesOf } from '../viewerRights'

interface SendForSignatureProps {
  view: ContractViewProps
  /** Another send is running. */
  disabled?: boolean
  onSend: (recipient: EligibleRecipient | undefined) => Promise<void>
}

/** The host's send button; for a shared contract with the choice of who signs. */
export function SendForSignature({ view, disabled, onSend }: SendForSignatureProps) {
  const t = useTranslation()
  // A missing list, as before the first answer, is treated like an empty one: no choice is shown.
  const { contract, eligibleRecipients: recipients = [] } = view
  // The contract gives only the starting choice; later changes to it do not move the selection.
  // With 'p2' chosen and just 'p1' and 'p3' in the list, recipient is undefined and the field
  // shows no value. With nothing chosen, 'p1' is taken.
  const [chosenId, setChosenId] = useState(contract.sent_to_participant_id)
  // Nobody takes the place of a chosen guest who has left.
  const recipient = chosenId
    ? recipients.find(({ participantId }) => participantId === chosenId)
    : recipients[0]
  const sending = useAction(() => onSend(recipient))
  // Left empty for a shared contract, whose signer is picked by participant and not by address.
  const address = isSharedContractElement(contract) ? '' : addressesOf(view).participant
  return (
    <div className="flex flex-col gap-2 border-t pt-4">
      {recipients.length > 0 && (
        <SelectField
          label={t('Who signs')}
          value={recipient?.participantId ?? ''}
          options={recipients.map(({ participantId, name }) => ({ value: participantId, label: name }))}
          onChange={setChosenId}
        />
      )}
      <Button
        variant="outline"
        disabled={disabled || sending.isBusy}
        aria-busy={sending.isBusy}
        onClick={() => void sending.run()}
      >
        {sending.isBusy ? <Spinner /> : <Send aria-hidden />}
        {contract.sent_for_signature_at ? t('Send again') : t('Send for signature')}
      </Button>
      {address && <p className="truncate text-center text-xs text-muted-foreground">{address}</p>}
    </div>
  )
}
