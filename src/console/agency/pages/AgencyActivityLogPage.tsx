/*
 * Shows the agency's recent activity as figures and a searchable table, below the history of
 * handoffs, and exports it as CSV. One query supplies the entries and the counts. Searching and
 * cutting to the chosen number of rows happen here in the browser, on the entries already loaded.
 * The export takes all entries that match the search, not just the rows on screen. An address that
 * names a member opens the page with that member's name as the search.
 */
import { Cog, CreditCard, Download, Users } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import type { AgencyActivityEntry } from '@protocol/partners/agency'
import { HandoffHistorySection } from '@/clinic/history/HandoffHistorySection'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Alert } from '@/components/ui/Alert'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { SearchField } from '@/components/ui/SearchField'
import { toCsv } from '@/lib/csv/toCsv'
import { saveCsv } from '@/lib/csv/writeCsv'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { normalizeTimezoneName } from '@/lib/time/zonePreference'
import { useAgencyQuery } from '../agencyQueries'
import type { AgencyPageProps } from '../agencyTabs'
import { formatAgencyDateTime } from '../records/agencyFormats'
import {
  AgencyAvatar,
  AgencyButton,
  AgencyMetricCard,
  AgencyMetrics,
  AgencyPageHeader,
  AgencySection,
  EmptyLine,
  QueryNotice,
  TwoLines,
} from '../shell/pageParts'

/**
 * Strings, because the select works with string values. The page turns the chosen one into a
 * number when it cuts the list.
 */
const ROW_COUNTS = ['10', '25', '50']
/**
 * The keys are in lower case and are looked up by a lowered label, so 'Member' finds 'member'. A
 * category without an entry, such as 'System', gets the outline badge.
 */
const CATEGORY_TONES: Record<string, BadgeProps['variant']> = {
  member: 'secondary',
  communication: 'default',
  support: 'warning',
  billing: 'success',
  security: 'destructive',
}

/**
 * Shared by the search and the export. The order has to match the CSV header after 'Created', so a
 * text added or moved here needs the same change there.
 */
const searchedTextsOf = (entry: AgencyActivityEntry) => [
  entry.typeLabel,
  entry.actionLabel,
  entry.actorName,
  entry.targetName,
  entry.summary,
]

function exportActivity(entries: readonly AgencyActivityEntry[]) {
  // The date is always written in the en-US format, so the file's dates don't change with the
  // language of the portal.
  const rows = entries.map((entry) => [
    formatAgencyDateTime(entry.createdAt, 'en-US'),
    ...searchedTextsOf(entry),
  ])
  const csv = toCsv([['Created', 'Type', 'Action', 'Actor', 'Target', 'Summary'], ...rows])
  // The added line break ends the last row.
  return saveCsv(`${csv}\r\n`, 'agency-activity-log.csv')
}

/**
 * A function of t, because the labels have to be translated anew when the language changes.
 */
const columnsOf = (t: Translate): DataTableColumn<AgencyActivityEntry>[] => [
  { key: 'time', label: t('Time'), render: ({ createdAt }) => formatAgencyDateTime(createdAt) },
  {
    key: 'action',
    label: t('Action'),
    kind: 'primary',
    // In a narrow table, each row is a card that begins with the action. The time comes next.
    className: 'order-first',
    render: ({ actionLabel }) => <TwoLines first={t(actionLabel)} />,
  },
  {
    key: 'actor',
    label: t('Performed By'),
    render: ({ actorName }) => (
      <span className="inline-flex items-center gap-2">
        <AgencyAvatar name={actorName} className="size-6 text-[10px]" />
        {actorName}
      </span>
    ),
  },
  {
    key: 'category',
    label: t('Category'),
    // An empty category label counts as missing, and the type label takes its place. An entry with
    // only the type label 'Member' therefore gets a secondary badge that reads 'Member'.
    render({ categoryLabel, typeLabel }) {
      const category = categoryLabel || typeLabel
      return <Badge variant={CATEGORY_TONES[category.toLowerCase()] ?? 'outline'}>{t(category)}</Badge>
    },
  },
  {
    key: 'details',
    label: t('Details'),
    className: 'text-muted-foreground',
    // The details come first where an entry has them; otherwise its summary fills the column.
    render: (entry) => entry.detailsText || entry.summary,
  },
]

function RowCountChoice({ value, onChange }: { value: string; onChange: (count: string) => void }) {
  const t = useTranslation()
  return (
    <span className="flex items-center gap-2 text-sm text-muted-foreground">
      {t('Show')}
      <ChoiceSelect
        aria-label={t('Rows per page')}
        className="w-20 text-foreground"
        value={value}
        choices={ROW_COUNTS.map((count) => [count, count])}
        onChange={onChange}
      />
      {t('entries')}
    </span>
  )
}

export default function AgencyActivityLogPage({ overview: { account, members } }: AgencyPageProps) {
  const t = useTranslation()
  const query = useAgencyQuery('activity-log')
  const [address] = useSearchParams()
  // Undefined when the address names no member or one who is not in the overview. The page then
  // starts with an empty search.
  const member = members?.find(({ id }) => id === address.get('member'))
  // Undefined means that nobody has touched the search yet, which is different from an emptied
  // one. With member m1, Yuki, the field starts as 'Yuki'; once cleared it holds '', which ??
  // keeps, so the full list appears.
  const [typed, setSearch] = useState<string>()
  const search = typed ?? member?.name ?? ''
  const [rowCount, setRowCount] = useState('25')
  // While the query has no data, the list is empty and the counts are undefined, so the cards show
  // a dash. A count of 0 is still shown as 0. The note about the newest entries appears when the
  // total exceeds the loaded entries, as with a total of 3 and 2 loaded, whatever the search
  // hides.
  const { activity = [], counts } = query.data ?? {}
  // Kept whole beside the shortened list because the export and the line under the table need it.
  // With 40 matches and a row count of 25, the table shows 25 rows, the line says 1 to 25 of 40,
  // and the file gets 40.
  const matching = activity.filter((entry) => matchesSearch(search, ...searchedTextsOf(entry)))
  // A row count beyond the end is harmless: slice returns the entries there are.
  const shown = matching.slice(0, Number(rowCount))
  return (
    <>
      <AgencyPageHeader
        eyebrow={t('Activity Log')}
        title={t('Activity Log')}
        subtitle={t(
          'Specialist handoffs and recent portal activity. CSV export includes the portal activity below.',
        )}
        actions={
          <AgencyButton
            icon={Download}
            disabled={matching.length === 0}
            onClick={() => void exportActivity(matching)}
          >
            {t('Export CSV')}
          </AgencyButton>
        }
      />
      <HandoffHistorySection
        agency
        timezone={normalizeTimezoneName(account?.timezone, account?.timezoneExplicit)}
      />
      <QueryNotice
        query={query}
        loading={{
          title: t('Loading activity'),
          message: t('Collecting member, communication, support, and system activity.'),
        }}
        failed={{ message: t('Activity log could not be loaded.') }}
      />
      <AgencyMetrics>
        <AgencyMetricCard label={t('All Activity')} value={counts?.total ?? '—'} tone="purple" />
        <AgencyMetricCard label={t('Member Actions')} value={counts?.member ?? '—'} icon={Users} />
        <AgencyMetricCard
          label={t('Billing Events')}
          value={counts?.billing ?? '—'}
          tone="green"
          icon={CreditCard}
        />
        <AgencyMetricCard label={t('System Events')} value={counts?.system ?? '—'} icon={Cog} />
      </AgencyMetrics>
      <AgencySection
        title={t('Recent Activity')}
        aside={
          <div className="flex w-full flex-wrap gap-x-4 gap-y-3 @xl:w-auto">
            <RowCountChoice value={rowCount} onChange={setRowCount} />
            <SearchField
              className="w-full @xl:w-64"
              placeholder={t('Search activity...')}
              value={search}
              onChange={setSearch}
            />
          </div>
        }
      >
        {counts && counts.total > activity.length && (
          <Alert severity="info" role="note">
            {t('These are the newest {count} entries.', {
              count: activity.length.toLocaleString(getIntlLocale()),
            })}
          </Alert>
        )}
        {shown.length > 0 ? (
          <>
            <DataTable
              label={t('Recent Activity')}
              columns={columnsOf(t)}
              rows={shown}
              rowKey={({ id }) => id}
            />
            <p className="text-xs text-muted-foreground">
              {t('Showing 1 to {count} of {count2} entries', {
                count: shown.length,
                count2: matching.length,
              })}
            </p>
          </>
        ) : (
          query.data && <EmptyLine>{t('No recent agency activity found.')}</EmptyLine>
        )}
      </AgencySection>
    </>
  )
}
