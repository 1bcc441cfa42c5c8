/*
 * Shows the log of specialist requests as a table, for one doctor or a whole agency. The chosen
 * filters, extended with the room's name, the zone and the locale, form one object that drives
 * both the paged query and the CSV export. Each answer may bring facets, which are kept in state
 * and flow back into the filter fields. Opening a row stores only its id, and the dialog gets the
 * matching request from the rows loaded at that moment.
 */
import { ArrowRightLeft, Download } from 'lucide-react'
import { Suspense, useState } from 'react'
import type { HandoffFacets, HandoffHistoryRequest } from '@protocol/clinic'
import { useAction } from '@/components/actions/useAction'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { HandoffLogFilters, NO_FILTERS } from './HandoffLogFilters'
import { formatHandoffLogTime } from './handoffWords'
import {
  loadHistoryApi,
  LoadOlderButton,
  LoadState,
  Outcome,
  RefreshHistoryButton,
  useHandoffHistory,
} from './historyPieces'

/**
 * Fetched when a dialog is first rendered. The `Suspense` around it has no fallback, so the page
 * stays as it is until the code arrives.
 */
const FullHistoryDialog = lazyPage(() => import('./FullHistoryDialog'))

/**
 * Going back to a filter combination that was loaded less than 30 seconds ago shows the cached
 * rows without a new request.
 */
const FRESH_MS = 30_000

interface HandoffLogsPageProps {
  agency?: boolean
  /**
   * Used for the table and the dialog, and also sent along with the filters.
   */
  timezone?: string
  /** The reader's role may open the console's sessions. */
  canOpenSessions?: boolean
}

/**
 * `onOpen` receives the id of the row's request, not the request itself.
 */
function useColumns({ agency, timezone }: HandoffLogsPageProps, onOpen: (id: string) => void) {
  const t = useTranslation()
  const columns: DataTableColumn<HandoffHistoryRequest>[] = [
    { key: 'doctor', label: t('Doctor'), render: ({ doctorName }) => doctorName },
    { key: 'room', label: t('Clinic Room'), kind: 'primary', render: ({ roomName }) => roomName },
    {
      key: 'time',
      label: t('Date & Time'),
      render: ({ requestedAt }) => formatHandoffLogTime(requestedAt, timezone),
    },
    { key: 'patient', label: t('Patient'), render: ({ patientName }) => patientName || '—' },
    { key: 'specialist', label: t('Specialist'), render: ({ specialistName }) => specialistName || '—' },
    { key: 'status', label: t('Status'), render: (request) => <Outcome request={request} /> },
    {
      key: 'open',
      label: t('Actions'),
      kind: 'actions',
      render: ({ id }) => (
        <Button variant="ghost" size="sm" onClick={() => onOpen(id)}>
          {t('View full history')}
        </Button>
      ),
    },
  ]
  // Drops the doctor column for a single doctor. This works by position, so that column must stay
  // first in the array.
  return agency ? columns : columns.slice(1)
}

/** All requests for a specialist that the user may read, with filters and an export. */
export function HandoffLogsPage(props: HandoffLogsPageProps) {
  const t = useTranslation()
  const { agency = false, timezone } = props
  // Holds just what the reader picked. The values added for the server are derived on each render
  // and never stored here.
  const [chosen, setChosen] = useState(NO_FILTERS)
  // An empty string means that no dialog is open.
  const [openId, setOpenId] = useState('')
  // Kept when a load fails: the filters need these lists, or the choice couldn't be changed.
  const [facets, setFacets] = useState<HandoffFacets>()
  // Empty when no room is chosen or the kept facets don't list it.
  const roomName = facets?.rooms.find(({ id }) => id === chosen.room)?.name ?? ''
  // This object is part of the query's key, so any changed value starts a query of its own.
  // Building it anew on each render is harmless, because the query library compares keys by
  // content and not by identity.
  const filters = { ...chosen, roomName, filters: '1', timezone, locale: navigator.language || 'en-US' }
  const history = useHandoffHistory({ agency, filters, staleTime: FRESH_MS })
  const { query, requests, firstPage } = history
  // Setting state while rendering makes React render again at once, before the children see old
  // lists. The identity check is what ends this: on the next pass both sides are the same object.
  // Without it the component would render endlessly.
  if (firstPage?.facets && firstPage.facets !== facets) setFacets(firstPage.facets)
  const columns = useColumns(props, setOpenId)
  // Looked up on every render, so an open dialog shows refreshed data. It closes if a refresh or
  // another filter removes the request from the loaded rows.
  const opened = requests.find(({ id }) => id === openId)
  // Sends the same filters as the list but no page cursor. A failure appears as an alert on this
  // page, and the button stays disabled while the list is loading, failed or empty.
  const exporting = useAction(
    async () => downloadBlob(await (await loadHistoryApi(agency)).exportCsv(filters), 'handoff-history.csv'),
    { showsErrorInPlace: true },
  )
  const exportLabel = agency ? t('Export handoffs') : t('Export CSV')
  // Shown only if the reader has set a filter. That test looks at `chosen`, because `filters` has
  // non-empty entries even when nothing is picked.
  const noMatch = agency
    ? t('No specialist requests match these filters.')
    : t('No handoffs match these filters.')
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-4">
      <PageHeader
        icon={ArrowRightLeft}
        title={agency ? t('Handoff history') : t('Handoff Logs')}
        subtitle={
          agency
            ? t('Every specialist request across your agency and doctor accounts.')
            : t('Handoff history from your Clinic Rooms')
        }
        actions={
          <>
            <Button
              variant="outline"
              disabled={query.isFetching || query.isError || exporting.isBusy || requests.length === 0}
              onClick={() => void exporting.run()}
            >
              <Download aria-hidden />
              {exporting.isBusy ? t('Exporting...') : exportLabel}
            </Button>
            <RefreshHistoryButton history={history} />
          </>
        }
      />
      <HandoffLogFilters agency={agency} facets={facets} filters={chosen} onChange={setChosen} />
      {exporting.error && <Alert>{t('Export could not be completed. Please try again.')}</Alert>}
      <LoadState
        history={history}
        failure={t('Some handoff history could not be loaded. Please try Refresh.')}
      />
      {query.isSuccess && requests.length === 0 && (
        <Card>
          <EmptyState
            icon={ArrowRightLeft}
            title={Object.values(chosen).some(Boolean) ? noMatch : t('No specialist requests yet.')}
          />
        </Card>
      )}
      {requests.length > 0 && (
        <DataTable label={t('Handoff history')} columns={columns} rows={requests} rowKey={({ id }) => id} />
      )}
      <LoadOlderButton history={history} />
      <Suspense>
        {opened && (
          <FullHistoryDialog
            request={opened}
            timezone={timezone}
            canOpenSessions={props.canOpenSessions}
            onClose={() => setOpenId('')}
          />
        )}
      </Suspense>
    </div>
  )
}
