/*
 * Lists the open proposals of a contract copy next to its current amendments, without changing
 * anything. `useProposals` does the reading; the error code it reports picks both the message and
 * whether a refresh is offered. Loading, failure and an empty list are told apart, so that an
 * empty list is not announced before an answer is there.
 */
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { ContractDialog } from '../../core/dialog/ContractDialog'
import { WaitingLine, Wording } from '../dialogParts'
import { MoreProposalsButton, ProposalList, type ProposalsSource, useProposals } from './useProposals'

/**
 * Keyed by the error code of the read. A code that is not listed, such as 'failed' for a lost
 * connection, falls back to `NOT_LOADED`.
 */
const MESSAGES = new Map([
  ['revision_changed', text('This contract changed. Close this view and refresh the contracts list.')],
  ['proposal_changed', text('The proposals changed. Refresh this view to read the current proposals.')],
  ['copy_not_found', text('That contract could not be found.')],
  ['copy_deleted', text('That contract is no longer available.')],
  ['not_authorized', text('You do not have permission to view these proposals.')],
])
const NOT_LOADED = text('Proposals could not be loaded. Refresh this view to try again.')
/**
 * Codes after which reading this revision again is not offered. The others, 'proposal_changed'
 * among them, keep the refresh button. The loose element type lets `includes` take a null code
 * too.
 */
const FINAL_CODES: unknown[] = ['revision_changed', 'copy_not_found', 'copy_deleted']

/** Shows what the signers of a copy ask to have changed. It only reads. */
export function ContractProposalsDialog(props: ProposalsSource & { onClose: () => void }) {
  const t = useTranslation()
  const read = useProposals(props)
  // Pages can outlast a failed read, so proposals and an error may show together. Amendments of
  // null and '' both leave out their section.
  const { proposals, amendments, isLoading, errorCode } = read
  const footer = (
    <>
      {!FINAL_CODES.includes(errorCode) && (
        <Button variant="outline" disabled={isLoading} onClick={read.reload}>
          {t('Refresh proposals')}
        </Button>
      )}
      <Button onClick={props.onClose}>{t('Close')}</Button>
    </>
  )
  return (
    <ContractDialog
      title={t('Proposed changes')}
      description={props.copy.title}
      footer={footer}
      onDismiss={props.onClose}
    >
      <div className="grid grid-cols-1 gap-4">
        <ProposalList proposals={proposals} />
        {isLoading && <WaitingLine>{t('Loading proposals...')}</WaitingLine>}
        {errorCode && <Alert>{t(MESSAGES.get(errorCode) ?? NOT_LOADED)}</Alert>}
        {!isLoading && !errorCode && proposals.length === 0 && (
          <p className="text-muted-foreground">{t('No open proposals for this copy.')}</p>
        )}
        <MoreProposalsButton read={read} />
        {amendments && <Wording heading={t('Current amendments')}>{amendments}</Wording>}
      </div>
    </ContractDialog>
  )
}
