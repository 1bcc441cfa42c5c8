/*
 * Reads the open proposals of a copy page by page and supplies the pieces that the proposal
 * dialogs share for showing them. `useProposals` joins the pages into one list and takes the
 * amendments from the first. Its whole result is handed on as `read`, so the button for more and
 * the failure notice act on the same paging state.
 */
import type { ContractProposal } from '@protocol/contracts/records'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import { fullDate } from '../../library/list/LibraryDate'
import { onePerId } from '../../library/state/readAllPages'
import type { CopyDialogProps, SentCopy } from '../sentCopy'
import { usePagedRead } from '../usePagedRead'

/**
 * Narrower than the full dialog props, so a view that only reads need not be given `changes`.
 */
export interface ProposalsSource extends Pick<CopyDialogProps, 'api'> {
  copy: Pick<SentCopy, 'id' | 'revision' | 'title'>
}

/** The open proposals of a copy, and its amendments; those are null until the first page is there. */
export function useProposals({ copy, api }: ProposalsSource) {
  // The revision is part of the query key, so a new revision is read afresh instead of showing the
  // pages of the old one. The first page is asked for without a cursor.
  const read = usePagedRead(
    ['contract-proposals', copy.id, copy.revision],
    (cursor: string | undefined, signal) =>
      api.getHostProposals(copy.id, copy.revision, { cursor }, { signal }),
  )
  // The ids must be unique here: they serve as React keys and are sent as the proposals to settle.
  // Only null is replaced for the amendments, so '' still says that the page was read and has
  // none.
  return {
    ...read,
    proposals: onePerId(read.pages.flatMap(({ proposals }) => proposals)),
    amendments: read.pages[0]?.amendments ?? null,
  }
}

export type Proposals = ReturnType<typeof useProposals>

/** Who asks for what, and since when. */
export function ProposalText({ proposal: { name, text: wish, createdAt } }: { proposal: ContractProposal }) {
  return (
    <span className="grid min-w-0 flex-1 gap-1 wrap-anywhere">
      <span className="flex flex-wrap items-baseline justify-between gap-x-3">
        <span className="font-medium">{name}</span>
        <span className="text-xs text-muted-foreground">{fullDate(createdAt)}</span>
      </span>
      <span className="whitespace-pre-wrap">{wish}</span>
    </span>
  )
}

/**
 * Without proposals the list is still rendered, but `empty:hidden` takes it out of the layout and
 * leaves no gap.
 */
export function ProposalList({ proposals }: Pick<Proposals, 'proposals'>) {
  return (
    <ul className="grid gap-2 empty:hidden">
      {proposals.map((proposal) => (
        <li key={proposal.id} className="flex rounded-xl border border-warning/30 bg-warning/5 px-3.5 py-3">
          <ProposalText proposal={proposal} />
        </li>
      ))}
    </ul>
  )
}

/** Shows only while there are more; it keeps the focus while they load. */
export function MoreProposalsButton({ read }: { read: Proposals }) {
  const t = useTranslation()
  // The button below is only marked with `aria-disabled`, which does not stop clicks, so
  // `loadMore` can also be called during a load.
  if (!read.hasMore) return null
  return (
    <Button type="button" variant="outline" aria-disabled={read.isLoading} onClick={read.loadMore}>
      {t('Load more proposals')}
    </Button>
  )
}

/** Why the proposals are missing, with a retry where one can help. */
export function LoadFailure({ read }: { read: Proposals }) {
  const t = useTranslation()
  if (!read.errorCode) return null
  // The second argument is the wording for a failure that has no better description.
  const { sentence, endsFlow } = describeContractFailure(
    read.errorCode,
    text('Current amendments and proposals could not be loaded. Try loading again.'),
  )
  // Retrying is the same call as loading more. After a lost connection it asks for the page that
  // failed; after a refusal, which empties the pages, it begins with the first.
  const retry = (
    <Button type="button" variant="outline" size="sm" onClick={read.loadMore}>
      {t('Retry loading')}
    </Button>
  )
  // A failure that ends the flow gets no button.
  return <Alert action={!endsFlow && retry}>{t(sentence)}</Alert>
}
