/*
 * Shows the registrants of one webinar with a toolbar, notices, a sortable paged table and
 * dialogs. The rows come from useRegistrants, while changes under way, their outcome and the
 * selection live in the record behind createPanelActions. The component gathers both into one
 * `panel` object, which the toolbar, notices, columns and bulk bar read. Loading and failure
 * return early, so the hooks have to run before those returns.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Users } from 'lucide-react'
import { useId, useMemo } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { DataTable } from '@/components/tables/DataTable'
import { Pager } from '@/components/tables/listPages'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { emailKeyOf, groupOfStatus } from './model/registrant'
import { useRegistrants } from './model/registrantList'
import { settledStatusOf } from './model/registrantRunner'
import { BulkBar } from './panel/BulkBar'
import { OutcomeNotice } from './panel/OutcomeNotice'
import type { Panel } from './panel/panel'
import { createPanelActions } from './panel/panelActions'
import { PanelDialogs } from './panel/PanelDialogs'
import { AddButtons, PanelToolbar } from './panel/PanelToolbar'
import { registrantColumns } from './panel/registrantColumns'
import { type ListView, useListView } from './panel/useListView'

/** The host's list of the people who registered for one webinar. */
export function RegistrantsPanel({ webinarId, readOnly = false }: { webinarId: string; readOnly?: boolean }) {
  const t = useTranslation()
  const client = useQueryClient()
  // Marks this panel's root element, so that the search for a focus target stays inside it.
  const rootId = useId()
  // The runner's state and the selection hang on this object. Building it anew in each render
  // would drop them, so it changes only with the client or the webinar.
  const actions = useMemo(() => createPanelActions(client, webinarId), [client, webinarId])
  const { state } = actions.runner
  const { registrants, questions, approvalMode, isOver, seats, loaded, error, refetch } =
    useRegistrants(webinarId)
  const { isBusy, pending, outcome, report } = useLive(state)
  const list = useListView(registrants)
  // Hooks are called inside this literal. useIsReadOnly stands left of the `||` so that it runs in
  // each render; behind a true `readOnly` it would be skipped and break the order of hooks. An
  // approval mode other than 'auto' counts as manual, and unknown seats count as not full.
  const panel: Panel = {
    actions,
    registrants,
    questions,
    isBusy,
    pending,
    selection: useLive(actions.view, ({ selection }) => selection),
    isManual: approvalMode !== 'auto',
    isFull: seats?.full === true,
    readOnly: useIsReadOnly() || readOnly,
    onConfirmClose(event) {
      // Keeps the default focus from taking over, then focuses the marked element. If none is
      // marked, the focus is not moved here.
      event.preventDefault()
      document.getElementById(rootId)?.querySelector<HTMLElement>('[data-awaits-focus]')?.focus()
    },
  }

  // An error ends the loader, even though nothing has loaded.
  if (!loaded && !error) return <LoaderScene variant="panel" label={t('Loading registrants...')} />
  // Only a first load that failed replaces the panel. Once a list is loaded, a later error leaves
  // it on screen.
  if (!loaded) {
    return (
      <NoticePanel
        severity="error"
        title={t('Could not load registrants')}
        message={describeFailure(t, error)}
      >
        <Button variant="outline" onClick={() => void refetch()}>
          {t('Try again')}
        </Button>
      </NoticePanel>
    )
  }
  // `report` and `outcome` are separate fields of the state, so dismissing one notice leaves the
  // other. The dialogs are rendered outside the choice between table and empty state, so that
  // adding people also works from an empty list.
  return (
    <div id={rootId} className="grid grid-cols-1 gap-3">
      {registrants.length > 0 && <PanelToolbar panel={panel} list={list} />}
      {report && (
        <OutcomeNotice notice={report} panel={panel} onDismiss={() => state.patch({ report: null })} />
      )}
      {outcome && (
        <OutcomeNotice notice={outcome} panel={panel} onDismiss={() => state.patch({ outcome: null })} />
      )}
      {registrants.length > 0 ? (
        <RegistrantsTable panel={panel} list={list} />
      ) : (
        <EmptyState
          icon={Users}
          title={isOver ? t('Nobody registered') : t('No registrations yet')}
          message={
            isOver
              ? t('This event has ended.')
              : t('Share the attendee link, or add people yourself. Everybody who registers shows up here.')
          }
          className="rounded-xl border border-dashed"
        >
          {!panel.readOnly && !isOver && <AddButtons panel={panel} />}
        </EmptyState>
      )}
      <PanelDialogs actions={actions} isOver={isOver} />
    </div>
  )
}

function RegistrantsTable({ panel, list: { page, matching, sort } }: { panel: Panel; list: ListView }) {
  const t = useTranslation()
  // Selection is kept as email keys and matched against the whole list, not just the page. A key
  // whose person has left the list therefore selects nobody.
  const selected = panel.registrants.filter((one) => panel.selection.has(emailKeyOf(one)))
  // The status is judged together with the pending changes, so the notice about seats need not
  // wait for the list to be loaded again.
  const waits = panel.registrants.some(
    (one) => groupOfStatus(settledStatusOf(one, panel.pending)) === 'waiting',
  )
  // The notice needs a full event, somebody waiting and a host who may act on it. Rows are keyed
  // by id, else by email key, and by index only if both are lacking.
  return (
    <>
      {panel.isFull && waits && !panel.readOnly && (
        <Alert role="status" severity="info">
          {t('No free seat. Cancel or remove a registration to make room.')}
        </Alert>
      )}
      <DataTable
        label={t('Registrants')}
        columns={registrantColumns(t, panel, page.rows)}
        rows={page.rows}
        rowKey={(one, index) => one.id ?? (emailKeyOf(one) || index)}
        sort={sort}
        isRowSelected={(one) => panel.selection.has(emailKeyOf(one))}
        selection={
          selected.length > 0 && (
            <BulkBar panel={panel} selected={selected} shown={page.rows} matching={matching} />
          )
        }
      />
      <Pager {...page} className="justify-center sm:justify-end" />
    </>
  )
}
