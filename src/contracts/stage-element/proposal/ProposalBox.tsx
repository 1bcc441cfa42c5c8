import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { MAX_PROPOSAL_LENGTH } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import type { ContractViewProps } from '../ContractViewProps'
import { useContractProposalDraft } from './useContractProposalDraft'

/** Where a participant asks the host for a change. */
export function ProposalBox({ view }: { view: ContractViewProps }) {
  const t = useTranslation()
  const { proposalContractId: contractId, proposalScope, onCounterProposal } = view
  const draft = useContractProposalDraft({ contractId, proposalScope, onCounterProposal })
  const { counterProposal, isSubmittingProposal: isBusy } = draft
  return (
    <div className="flex flex-col gap-2 border-t pt-4">
      <Field label={t('Propose a change')}>
        {(field) => (
          <Textarea
            {...field}
            rows={2}
            maxLength={MAX_PROPOSAL_LENGTH}
            placeholder={t('What should be different?')}
            readOnly={isBusy}
            value={counterProposal}
            onChange={({ target }) => draft.setCounterProposal(target.value)}
          />
        )}
      </Field>
      <Button
        variant="outline"
        disabled={isBusy || !counterProposal.trim()}
        aria-busy={isBusy}
        onClick={() => void draft.submitProposal()}
      >
        {isBusy && <Spinner />}
        {t('Send proposal')}
      </Button>
    </div>
  )
}
