/*
 * Lets the host pick one open proposal of a copy and dismiss it. The proposals come from
 * `useProposals`, the choice is kept as an id, and `useDialogRequest` runs the change and reports
 * how it ended. There is no action to submit until a proposal is chosen and loading has stopped.
 */
import { useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { DoneLine, RequestDialog, WaitingLine } from '../dialogParts'
import type { CopyDialogProps } from '../sentCopy'
import { useDialogRequest } from '../useDialogRequest'
import { LoadFailure, MoreProposalsButton, ProposalText, useProposals } from './useProposals'

/** Turns one proposal down; the contract stays as it is. */
export function DismissProposalDialog(props: CopyDialogProps) {
  const { copy, changes, onClose } = props
  const t = useTranslation()
  const read = useProposals(props)
  const request = useDialogRequest()
  // Keeps the id rather than the proposal, since a reread may bring new objects for the same
  // proposals.
  const [chosenId, setChosenId] = useState<string>()
  const { proposals } = read
  // A lone proposal is chosen without a click. With 'a' and 'b' listed, nothing is chosen until a
  // radio button sets the id, and an id that has left the list gives undefined again. The result
  // comes from the array that is rendered, so the radio buttons can compare by identity.
  const chosen = proposals.length === 1 ? proposals[0] : proposals.find(({ id }) => id === chosenId)
  // Undefined without a choice, which withholds the action. The signal comes from
  // `useDialogRequest`, which aborts it when the dialog goes away.
  const run = chosen && (() => request.send((signal) => changes.dismissProposal(copy, chosen.id, signal)))
  return (
    <RequestDialog
      title={t('Dismiss proposal')}
      subject={copy.title}
      request={request}
      submit={{
        label: t('Dismiss proposal'),
        busyLabel: t('Working…'),
        run: read.isLoading ? undefined : run,
      }}
      done={<DoneLine>{t('Proposal dismissed. The contract is unchanged.')}</DoneLine>}
      onClose={onClose}
    >
      <p>{t('Choose the proposal to dismiss. The wording and all signatures stay as they are.')}</p>
      {proposals.map((proposal) => (
        <label
          key={proposal.id}
          className="flex cursor-pointer gap-3 rounded-xl border px-3.5 py-3 has-checked:border-primary has-checked:bg-primary/8"
        >
          <input
            type="radio"
            name="proposal"
            className="mt-0.5 size-4 shrink-0 accent-primary"
            checked={proposal === chosen}
            onChange={() => setChosenId(proposal.id)}
          />
          <ProposalText proposal={proposal} />
        </label>
      ))}
      {read.isLoading && <WaitingLine>{t('Loading proposals...')}</WaitingLine>}
      {read.pages.length > 0 && proposals.length === 0 && (
        <p className="text-muted-foreground">{t('No open proposals for this copy.')}</p>
      )}
      <LoadFailure read={read} />
      <MoreProposalsButton read={read} />
    </RequestDialog>
  )
}
