/*
 * Replaces the amendments of a contract copy in two steps, writing and reviewing, inside a single
 * request dialog. `settledIds` decides the step: null means writing, while a list means that the
 * wording is under review and may be saved. Going to review freezes the ids of the proposals on
 * screen, and saving sends them along with the wording. The current amendments and proposals come
 * from `useProposals`, which can reread at any time, so typed text and frozen ids are kept apart
 * from what was read.
 */
import { useState } from 'react'
import { CONTRACT_AMENDMENTS_MAX_LENGTH } from '@protocol/contracts/formats'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { text, useTranslation } from '@/lib/language/translate'
import { useOpenQuestion } from '../../controls/useOpenQuestion'
import { DiscardQuestion } from '../../core/dialog/DiscardQuestion'
import type { ContractFailure, ContractFailureKind } from '../../core/messages/describeContractFailure'
import { signersWithoutEmail } from '../../library/rows/rowActions'
import { DoneLine, RequestDialog, WaitingLine, Wording } from '../dialogParts'
import type { CopyDialogProps } from '../sentCopy'
import { useDialogRequest } from '../useDialogRequest'
import { LoadFailure, MoreProposalsButton, ProposalList, type Proposals, useProposals } from './useProposals'

/**
 * Kinds without an entry keep the sentence that the failure already carries.
 */
const SENTENCES: Partial<Record<ContractFailureKind, string>> = {
  changed: text('This contract or proposal changed. Close this dialog and refresh the list.'),
  notAllowed: text('You cannot update amendments for this contract. Close this dialog and refresh the list.'),
}

/**
 * Swaps only the sentence. The kind and `endsFlow` pass through, so the dialog still treats the
 * failure as before.
 */
const reworded = (failure: ContractFailure | null) =>
  failure && { ...failure, sentence: SENTENCES[failure.kind] ?? failure.sentence }

/**
 * The writing step. It holds no state: the wording lives in the dialog, so it outlasts the switch
 * to review and back. The field also stays while there is typed text but no amendments, as happens
 * when a refused reread drops the pages.
 */
function WordingStep(props: { read: Proposals; wording: string; onChange: (wording: string) => void }) {
  const { read } = props
  const t = useTranslation()
  const help =
    read.proposals.length > 0
      ? t('Write the amendments you want included. Proposed changes above are suggestions.')
      : t('Write the amendments you want included. No proposals are awaiting review.')
  return (
    <>
      <ProposalList proposals={read.proposals} />
      <MoreProposalsButton read={read} />
      {read.isLoading && <WaitingLine>{t('Loading current amendments and proposals...')}</WaitingLine>}
      <LoadFailure read={read} />
      {(read.amendments !== null || props.wording !== '') && (
        <Field
          label={t('Amendment wording')}
          help={read.hasMore ? `${help} ${t('Load all proposals before reviewing the new wording.')}` : help}
        >
          {(attributes) => (
            <Textarea
              {...attributes}
              rows={8}
              className="min-h-44"
              maxLength={CONTRACT_AMENDMENTS_MAX_LENGTH}
              value={props.wording}
              onChange={({ target }) => props.onChange(target.value)}
            />
          )}
        </Field>
      )}
    </>
  )
}

/** Takes the host's new amendments, shows them once more, and saves them as a revision that everybody signs anew. */
export function ContractAmendmentsDialog(props: CopyDialogProps) {
  const { copy, changes, onClose } = props
  const t = useTranslation()
  const read = useProposals(props)
  const request = useDialogRequest<{ revision: number }>(
    text('The new revision could not be confirmed. Retry saving the same wording.'),
  )
  // Null until the user types, which differs from an emptied field. With 'No pets' on file, null
  // shows 'No pets', while '' shows an empty field and counts as a change that removes the
  // amendments.
  const [typed, setTyped] = useState<string | null>(null)
  /** The proposals that the host has read, while the new wording is reviewed. */
  const [settledIds, setSettledIds] = useState<string[] | null>(null)
  // Untouched wording follows each reread; typed wording wins over it.
  const wording = typed ?? read.amendments ?? ''
  const question = useOpenQuestion()
  // Typing the text on file again leaves nothing to lose, and neither does a finished save. During
  // a request or after a failure the text still counts as unsaved.
  const isUnsaved = request.state.at !== 'done' && typed !== null && typed !== read.amendments
  const leave = useUnsavedWork(isUnsaved, question.ask)
  // A save settles the proposals listed here, so each page must have been read without an error
  // first. Amendments of '' count as loaded; only null does not.
  const isComplete = read.amendments !== null && !read.isLoading && !read.hasMore && !read.errorCode
  const uninvited = signersWithoutEmail(copy)
  const proposalIds = read.proposals.map(({ id }) => id)
  // Undefined leaves the dialog without a review action, both while reading is incomplete and
  // while the wording equals that on file. The ids are those on screen at the click: if 'two'
  // arrives during a review begun with 'one', only 'one' is settled.
  const review = isComplete && wording !== read.amendments ? () => setSettledIds(proposalIds) : undefined
  // An empty list is truthy, so a contract without proposals can be saved as well. The wording
  // cannot shift during the review: it differed from the file when the review began, so it comes
  // from `typed`, and the field is not shown now.
  const save =
    settledIds && (() => request.send((signal) => changes.saveAmendment(copy, wording, settledIds, signal)))
  const editButton = (
    <Button
      type="button"
      variant="outline"
      // The revision may have been saved. Only a retry with the same text can tell.
      disabled={!request.canSend || request.failure?.kind === 'unconfirmed'}
      onClick={() => {
        // Drops the failure of the last attempt, which was about the old wording. `typed` is kept,
        // and the next review collects the proposal ids anew.
        request.clearFailure()
        setSettledIds(null)
      }}
    >
      {t('Edit wording')}
    </Button>
  )
  return (
    <>
      <RequestDialog
        title={t('Update amendments')}
        subject={t('{title}. Review the exact new wording before saving a new contract revision.', {
          title: copy.title,
        })}
        className="max-w-xl"
        request={{ ...request, failure: reworded(request.failure) }}
        submit={{
          busyLabel: t('Saving...'),
          ...(save
            ? { label: t('Save new revision'), run: save }
            : { label: t('Review new wording'), run: review }),
        }}
        buttons={save && editButton}
        done={
          <>
            <DoneLine>
              {t('Revision {revision} saved. Everyone must sign the new revision.', {
                revision: request.result?.revision,
              })}
            </DoneLine>
            {uninvited.length > 0 && (
              <Alert severity="warning">
                {t('No email on file for {names}. The invitation is sent once you add one.', {
                  names: uninvited.map(({ name }) => name).join(', '),
                })}
              </Alert>
            )}
          </>
        }
        onClose={() => void leave(onClose)}
      >
        {save ? (
          <>
            <Wording heading={t('New amendment wording')}>{wording || t('No amendments.')}</Wording>
            <Alert severity="info">
              {t(
                'Saving creates a new revision, invalidates existing signatures and queues new signing invitations. Everyone must sign the new revision.',
              )}
            </Alert>
          </>
        ) : (
          <WordingStep read={read} wording={wording} onChange={setTyped} />
        )}
      </RequestDialog>
      {question.isOpen && <DiscardQuestion answer={question.answer} />}
    </>
  )
}
