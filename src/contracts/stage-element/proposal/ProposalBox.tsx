/*
 * Renders the text field and the button with which a participant proposes a change. The text and
 * the busy state come from useContractProposalDraft, which also stores and delivers the draft, so
 * this component holds no state of its own. While a proposal is on its way the field is read-only
 * and the button disabled, in step with the hook, which ignores edits and further submits during
 * that time. Text of white space alone cannot be sent.
 */
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextAreaField } from '@/components/ui/TextAreaField'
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
      <TextAreaField
        label={t('Propose a change')}
        rows={2}
        maxLength={MAX_PROPOSAL_LENGTH}
        placeholder={t('What should be different?')}
        readOnly={isBusy}
        value={counterProposal}
        onChange={(value) => draft.setCounterProposal(value)}
      />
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
