/*
 * Joins earlier contracts, records and copies into one list of rows, narrows it by status and
 * search, and shows it a page at a time. Row actions from the table, the details drawer and the
 * send picker all go through one runner. While the list is loading or an action is pending, the
 * shared run function is withdrawn, which blocks all three together. The drawer and the picker are
 * mounted only while their state asks for them.
 */
import { FileSignature, Plus, SearchX, Send } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { Pager, usePage } from '@/components/tables/listPages'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { text, useTranslation } from '@/lib/language/translate'
import { WaitingLine } from '../../copies/dialogParts'
import type { SendHandlers, ContractWorkspace } from '../actions/ContractWorkspace'
import { SignerDetailsDrawer } from '../drawer/SignerDetailsDrawer'
import { filterRows, type StatusFilter } from '../rows/filterRows'
import {
  buildLibraryRecords,
  type LibraryRow,
  type ListedRow,
  normalizeLibraryRows,
} from '../rows/libraryRows'
import { getRowActions, type RowAction } from '../rows/rowActions'
import type { LibraryLists } from '../state/useLibraryLists'
import { LibraryTable } from './LibraryTable'
import { bringIntoView, LibraryNotices, StatusFilters } from './listControls'
import { SendPicker } from './SendPicker'
import { useRowRunner } from './useRowRunner'

/**
 * Returns null when nothing is going on, and the component reads that as leave to act. Loading
 * comes first, so a pending action is not named until the read is over. The words are translated
 * where they are shown.
 */
function waitingWords(isLoading: boolean, isKnown: boolean, pending: RowAction | null): string | null {
  if (isLoading) return isKnown ? text('Refreshing contracts…') : text('Loading contracts…')
  if (!pending) return null
  return pending === 'onDownload' ? text('Preparing PDF…') : text('Action in progress…')
}

/**
 * Tells an empty library from a filter or search without a match, since the advice differs.
 */
function NoRows({ hasRows }: { hasRows: boolean }) {
  const t = useTranslation()
  return (
    <Card>
      {hasRows ? (
        <EmptyState
          icon={SearchX}
          title={t('No matching contracts')}
          message={t('Try another search or status.')}
        />
      ) : (
        <EmptyState
          icon={FileSignature}
          title={t('No contracts yet')}
          message={t('Your saved and sent contracts will appear here.')}
        />
      )}
    </Card>
  )
}

/**
 * Looks through the copies inside groups too: a group with two copies gives three candidates. A
 * null key is how the closed drawer is expressed, and it finds no row.
 */
const findRow = (rows: readonly ListedRow[], uiKey: string | null): LibraryRow | undefined =>
  rows.flatMap((row) => [row, ...row.nested]).find((row) => row.uiKey === uiKey)

interface ContractsLibraryProps extends SendHandlers {
  workspace: ContractWorkspace
  lists: LibraryLists
  legacyContracts: readonly unknown[]
  /** Off where a dialog around the list has its own. */
  hasHeading: boolean
}

/** Everything that the account has in contracts, to be filtered, searched and acted on. */
export function ContractsLibrary({
  workspace,
  lists,
  legacyContracts,
  hasHeading,
  ...handlers
}: ContractsLibraryProps) {
  const t = useTranslation()
  const { read, isKnown, records, copies, hostSignEligibility } = lists
  // Building the rows depends on the sources alone, so typing in the search or changing the filter
  // reuses them.
  const rows = useMemo(
    () => normalizeLibraryRows(buildLibraryRecords(legacyContracts, records, copies)),
    [legacyContracts, records, copies],
  )
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<StatusFilter>('all')
  // Keeps the key and not the row, so that after a refresh the drawer shows the new state of the
  // same row, and goes away if the row no longer exists.
  const [detailsKey, setDetailsKey] = useState<string | null>(null)
  const [isPicking, setPicking] = useState(false)
  const { running, runRowAction } = useRowRunner(workspace, lists, handlers)

  // The search field follows each keystroke at once, while the filtering may lag behind a little
  // and so does not hold up typing.
  const searched = useDeferredValue(search)
  const shown = filterRows(rows, searched, filter)
  // The second argument joins filter and search, so a change to either alters it: "all lease"
  // becomes "sent lease". It uses the deferred search, to change together with the rows.
  const page = usePage(shown, `${filter} ${searched}`)
  // Searched in all rows, not in those shown, so that a new filter does not close an open drawer.
  const details = findRow(rows, detailsKey)
  const hasRows = rows.length > 0
  const waiting = waitingWords(read === 'loading', isKnown, running.at === 'pending' ? running.action : null)
  // The single gate for row actions. Children take a missing run as busy, so a new way to act on
  // rows should receive run and not runRowAction.
  const run = waiting ? undefined : runRowAction
  const actionsOf = (row: LibraryRow) => getRowActions(row, hostSignEligibility)
  // Serves the header button as well as the picker, and closing a picker that is not open changes
  // nothing.
  const startNew = () => {
    setPicking(false)
    workspace.editor.newDraft()
  }
  // Calls the runner directly, but the picker receives this function only while run exists.
  const sendTemplate = (template: LibraryRow) => {
    setPicking(false)
    runRowAction('onSend', template)
  }

  // An empty result has three cases. With a known list, NoRows explains it; during a first load, a
  // skeleton stands in; after a failed first load, only the notice appears, so that a library
  // which could not be read is not called empty. "Send contract" also waits for a known list, as
  // the picker chooses from it.
  return (
    <div className="flex flex-col gap-4">
      <header className="flex flex-wrap items-center gap-x-4 gap-y-3">
        {hasHeading && (
          <div>
            <p className="text-xs font-medium text-muted-foreground">{t('Grow / Monetize')}</p>
            <h2 className="text-2xl font-semibold">{t('Contracts')}</h2>
          </div>
        )}
        <div className="min-w-0 flex-1 truncate">{waiting && <WaitingLine>{t(waiting)}</WaitingLine>}</div>
        <div className="flex gap-2 max-sm:w-full max-sm:*:flex-1">
          <Button variant="outline" disabled={!run} onClick={startNew}>
            <Plus aria-hidden />
            {t('New contract')}
          </Button>
          <Button disabled={!run || !isKnown} onClick={() => setPicking(true)}>
            <Send aria-hidden />
            {t('Send contract')}
          </Button>
        </div>
      </header>
      <div className="flex flex-wrap items-center justify-between gap-3">
        <StatusFilters rows={rows} isKnown={isKnown} value={filter} onChange={setFilter} />
        <SearchField
          className="max-w-full flex-1 basis-56 sm:max-w-72"
          label={t('Search contracts')}
          placeholder={t('Search by contract or signer')}
          value={search}
          onChange={setSearch}
        />
      </div>
      <LibraryNotices {...{ workspace, read, isKnown }} />
      {running.at === 'unconfirmed' && (
        <Alert ref={bringIntoView}>{t('Action not confirmed. Try again when you’re ready.')}</Alert>
      )}
      {shown.length > 0 && (
        <LibraryTable
          rows={page.rows}
          actionsOf={actionsOf}
          run={run}
          onOpenDetails={({ uiKey }) => setDetailsKey(uiKey)}
        />
      )}
      <Pager {...page} />
      {shown.length === 0 && isKnown && <NoRows hasRows={hasRows} />}
      {shown.length === 0 && !isKnown && read === 'loading' && <Skeleton className="h-72 rounded-xl" />}
      {details && (
        <SignerDetailsDrawer
          workspace={workspace}
          read={read}
          row={details}
          actions={actionsOf(details)}
          run={run}
          onClose={() => setDetailsKey(null)}
        />
      )}
      {isPicking && (
        <SendPicker
          rows={rows}
          onChoose={run && sendTemplate}
          onNew={startNew}
          onClose={() => setPicking(false)}
        />
      )}
    </div>
  )
}
