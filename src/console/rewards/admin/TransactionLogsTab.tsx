/*
 * Shows the loaded transactions of all users as a table that can be filtered and saved as CSV.
 * Rows first get a user label from a second query, then pass through the filters, and that one
 * result feeds both the table and the export. Filtering happens in the browser, so it reaches no
 * further than the loaded rows.
 */
import { format } from 'date-fns'
import { Download } from 'lucide-react'
import { useState } from 'react'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Pager, usePage } from '@/components/tables/listPages'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { SearchField } from '@/components/ui/SearchField'
import { saveCsv } from '@/lib/csv/writeCsv'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { NoRows } from '../../referrals/controls'
import { accentOf } from '../activityLooks'
import { formatTokenAmount } from '../rewardAmounts'
import { MAX_TRANSACTIONS, useAllTransactions, useAllUsers } from './rewardsAdminApi'
import { RewardStatusBadge, tinted } from './RewardStatusBadge'
import {
  ALL_TRANSACTIONS,
  filterTransactions,
  type LoggedTransaction,
  transactionsCsv,
} from './transactionLog'

/**
 * Each name is also the key of its value in the filters, and the keys of choices are the values
 * stored there. The "as const" keeps the names as literal types, so that filters[name] can be
 * checked.
 */
const SELECTS = [
  {
    name: 'status',
    label: text('Status'),
    choices: {
      all: text('All Status'),
      pending: text('Pending'),
      confirmed: text('Confirmed'),
      rejected: text('Rejected'),
    },
  },
  {
    name: 'type',
    label: text('Type'),
    choices: {
      all: text('All Types'),
      host: text('Host'),
      invite: text('Invite'),
      attend: text('Attend'),
      bonus: text('Bonus'),
      withdrawal: text('Withdrawal'),
    },
  },
] as const

/**
 * Needs nothing from a render, so it is built once. The headings are marked for translation here
 * and not translated yet.
 */
const COLUMNS: Column<LoggedTransaction>[] = [
  { heading: text('Date'), cell: ({ createdAt }) => formatDayTime(createdAt) },
  { heading: text('User'), namesRow: true, cell: ({ userLabel }) => userLabel },
  {
    heading: text('Type'),
    // The action type picks the tint as well as the text.
    cell: ({ actionType }) => (
      <Badge variant="outline" className={tinted(accentOf(actionType))}>
        {actionType}
      </Badge>
    ),
  },
  {
    heading: text('Digital Rewards'),
    isFigure: true,
    // The plus is added here for amounts above 0. Everything else, zero included, takes the other
    // color and no plus.
    cell: ({ tokensAmount }) => (
      <b className={`font-semibold ${tokensAmount > 0 ? 'text-success' : 'text-destructive'}`}>
        {tokensAmount > 0 && '+'}
        {formatTokenAmount(tokensAmount)}
      </b>
    ),
  },
  { heading: text('Status'), isFigure: true, cell: ({ status }) => <RewardStatusBadge status={status} /> },
  {
    heading: text('Event'),
    isFigure: true,
    // The first eight characters are enough to tell events apart at a glance, and the full id
    // would widen the table. A transaction that has no event shows N/A.
    cell: ({ eventId }) => (
      <code className="font-mono text-xs text-muted-foreground">
        {eventId ? `${eventId.slice(0, 8)}...` : 'N/A'}
      </code>
    ),
  },
]

/**
 * The question is a text that stands for the current filters. As a string it compares by value, so
 * it stays the same across renders until a filter really changes.
 */
function FoundTransactions({ found, question }: { found: readonly LoggedTransaction[]; question: string }) {
  const t = useTranslation()
  // Called ahead of the early return, because React needs the same hooks in the same order on each
  // render, with or without rows.
  const { rows, ...pager } = usePage(found, question)
  if (found.length === 0) return <NoRows>{t('No transactions found')}</NoRows>
  return (
    <>
      <ScrollingTable label={t('Transaction Logs')} columns={COLUMNS} rows={rows} keyOf={({ id }) => id} />
      <Pager {...pager} />
    </>
  )
}

/** The newest transactions of all users, to search and to export. */
export function TransactionLogsTab() {
  const t = useTranslation()
  const query = useAllTransactions()
  // The labels are a nicety that the log doesn't wait for. While the users are loading, or if they
  // fail to load, the map is empty and the rows show user ids.
  const labels = new Map(useAllUsers().data?.map(({ id, label }) => [id, label]))
  // One object holds the search text and both choices. Each control copies it and replaces its own
  // key, so the others keep their values.
  const [filters, setFilters] = useState(ALL_TRANSACTIONS)
  if (!query.data)
    return (
      <QueryStatusNotice query={query} loading={t('Loading...')} error={t('Couldn’t load transactions.')} />
    )
  // The || also catches an empty label, so a row is never without a name if it has a user id. This
  // comes before the filter, which thereby receives the label along with the rest of the row.
  const labeled = query.data.map((row) => ({ ...row, userLabel: labels.get(row.userId) || row.userId }))
  const found = filterTransactions(labeled, filters)
  // Exports all rows that match the filters, not just the page in view. The file name carries the
  // current day in the browser's time zone.
  const exportRows = () =>
    saveCsv(transactionsCsv(found), `transactions-${format(new Date(), 'yyyy-MM-dd')}.csv`)
  // The note about the newest transactions appears once the loaded list reaches its limit, since
  // older ones may then be absent. It looks at the unfiltered list, so a narrow search doesn't
  // hide it.
  return (
    <ReferralsSectionCard>
      <div className="grid grid-cols-2 gap-2 md:grid-cols-[1fr_10rem_10rem_auto]">
        <SearchField
          className="max-md:col-span-2"
          placeholder={t('Search by user or transaction ID...')}
          value={filters.search}
          onChange={(search) => setFilters({ ...filters, search })}
        />
        {SELECTS.map(({ name, label, choices }) => (
          <ChoiceSelect
            key={name}
            aria-label={t(label)}
            value={filters[name]}
            choices={Object.entries(choices).map(([value, choice]) => [value, t(choice)])}
            onChange={(value) => setFilters({ ...filters, [name]: value })}
          />
        ))}
        <Button variant="outline" className="max-md:col-span-2" onClick={() => void exportRows()}>
          <Download aria-hidden />
          {t('Export CSV')}
        </Button>
      </div>
      {query.data.length >= MAX_TRANSACTIONS && (
        <Alert severity="info" role="note">
          {t('These are the newest {count} transactions.', {
            count: MAX_TRANSACTIONS.toLocaleString(getIntlLocale()),
          })}
        </Alert>
      )}
      <FoundTransactions found={found} question={JSON.stringify(filters)} />
    </ReferralsSectionCard>
  )
}
