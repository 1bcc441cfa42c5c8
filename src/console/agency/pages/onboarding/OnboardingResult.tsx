/*
 * Shows what came back for the uploaded rows: summary tiles, then a table with one verdict per row
 * and the commit button beside its title. The same view serves the preview and the committed
 * result, and the step switches its titles, the first tile and the button. It changes nothing
 * itself; committing is left to the flow. With no rows the table and its button are left out and
 * the tiles remain.
 */
import { Check } from 'lucide-react'
import type { BulkOnboardVerdict } from '@protocol/partners/agency'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import type { OnboardingOutcome } from '../../agencyTabs'
import { AgencyButton, AgencyMetricCard, AgencyMetrics, AgencySection, TwoLines } from '../../shell/pageParts'
import type { Onboarding } from './useOnboarding'

/**
 * Needs an entry for each status a verdict can have, as the lookup has no fallback. The labels are
 * translated when drawn.
 */
const STATUSES = {
  valid: { label: text('Ready'), variant: 'success' },
  created: { label: text('Created'), variant: 'success' },
  skipped: { label: text('Skipped'), variant: 'warning' },
  invalid: { label: text('Invalid'), variant: 'destructive' },
} as const

/**
 * Puts the status on a badge and the reasons beneath it.
 */
function verdictOf(t: Translate, { status, errors, skippedReasons, warning }: BulkOnboardVerdict) {
  // Joins three sources into one list and drops empty entries, such as a missing warning. Two
  // errors and no warning give "first; second".
  const issues = [...errors, ...skippedReasons, warning].flatMap((issue) => (issue ? [t(issue)] : []))
  return (
    <TwoLines
      first={<Badge variant={STATUSES[status].variant}>{t(STATUSES[status].label)}</Badge>}
      second={issues.join('; ')}
    />
  )
}

/**
 * Built from the translator on each render, so the headings follow the current language.
 */
const columnsOf = (t: Translate): DataTableColumn<BulkOnboardVerdict>[] => [
  { key: 'row', label: t('Row'), className: 'tabular-nums', render: ({ rowNumber }) => rowNumber },
  {
    key: 'member',
    label: t('Member'),
    kind: 'primary',
    // Prefers the normalized values. A row without them shows its raw email, or a dash, and says
    // whether it came from the CSV or was typed by hand.
    render: ({ normalized, email, source }) => (
      <TwoLines
        first={normalized?.email || email || '-'}
        second={normalized?.name || (source === 'csv' ? 'CSV' : t('Manual row'))}
      />
    ),
  },
  { key: 'notes', label: t('Notes'), render: ({ normalized }) => normalized?.notes || '-' },
  { key: 'status', label: t('Status'), render: (row) => verdictOf(t, row) },
]

/** It appears under the form, on a low window out of sight. */
const bringIntoView = (result: HTMLElement | null) => result?.scrollIntoView({ block: 'nearest' })

/** What the server made of each row, before the commit and after it. */
export function OnboardingResult({
  step,
  result: { rows, summary },
  flow,
}: OnboardingOutcome & { flow: Onboarding }) {
  const t = useTranslation()
  const isCommitted = step === 'committed'
  // Counted from the rows, not taken from the summary, and used for the button: 3 valid and 2
  // skipped rows give "Commit 3 Rows".
  const count = rows.filter(({ status }) => status === 'valid').length
  const title = isCommitted ? t('Commit Result') : t('Validation Preview')
  // The finished state is tested first, so it wins over a running request and over the count.
  function commitLabel() {
    if (isCommitted) return t('Committed')
    if (flow.running === 'commit') return t('Committing...')
    return count === 1 ? t('Commit 1 Row') : t('Commit {count} Rows', { count })
  }
  // Locked once committed, so the same result can't be committed twice from here, and also when no
  // row is valid or any request of the flow is running.
  const commit = (
    <AgencyButton
      variant="default"
      icon={Check}
      disabled={isCommitted || count === 0 || Boolean(flow.running)}
      onClick={flow.commit}
    >
      {commitLabel()}
    </AgencyButton>
  )
  // The first tile changes its meaning with the step: rows ready before the commit, rows created
  // after it. The table's wrapper scrolls into view when it mounts; the ref function keeps one
  // identity, so later renders don't scroll again.
  return (
    <>
      <AgencyMetrics>
        <AgencyMetricCard
          tone="green"
          label={isCommitted ? t('Created') : t('Ready')}
          value={isCommitted ? summary.createdRows : summary.validRows}
        />
        <AgencyMetricCard tone="purple" label={t('Skipped')} value={summary.skippedRows} />
        <AgencyMetricCard tone="red" label={t('Invalid')} value={summary.invalidRows} />
        <AgencyMetricCard label={t('Total Rows')} value={summary.totalRows} />
      </AgencyMetrics>
      {rows.length > 0 && (
        <div ref={bringIntoView}>
          <AgencySection title={title} aside={commit}>
            <DataTable label={title} columns={columnsOf(t)} rows={rows} rowKey={(_, index) => index} />
          </AgencySection>
        </div>
      )}
    </>
  )
}
