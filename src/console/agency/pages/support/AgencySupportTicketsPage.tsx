/*
 * Lists the agency's support tickets with a search field and four figures above. One query
 * delivers both the tickets and the counts. The search filters the loaded tickets in the browser
 * and sends no request, while the figures are shown as delivered and do not shrink with it.
 * Loading and failure are left to the notice at the top.
 */
import { CircleAlert, CircleCheck, Clock, Ticket } from 'lucide-react'
import { useState } from 'react'
import type { AgencySupportTicket } from '@protocol/partners/agency'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { SearchField } from '@/components/ui/SearchField'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { useAgencyQuery } from '../../agencyQueries'
import { formatAgencyDate, formatAgencyTime } from '../../records/agencyFormats'
import {
  AgencyMetricCard,
  AgencyMetrics,
  AgencyPageHeader,
  AgencySection,
  EmptyLine,
  QueryNotice,
  TwoLines,
} from '../../shell/pageParts'
import { TicketStatusBadge } from './TicketStatusBadge'

/**
 * A function of t rather than a constant, because the headings and some cells need the current
 * translation. The page calls it whenever it draws the table.
 */
const columnsOf = (t: Translate): DataTableColumn<AgencySupportTicket>[] => [
  {
    key: 'ticket',
    label: t('Ticket'),
    kind: 'primary',
    // The description is shown as the second line, but the search below does not look at it.
    render: ({ subject, description }) => <TwoLines first={subject} second={description} />,
  },
  {
    key: 'requester',
    label: t('Requester'),
    className: '@4xl:min-w-56',
    render: (ticket) => <TwoLines first={ticket.requesterName} second={ticket.requesterEmail} />,
  },
  { key: 'category', label: t('Category'), render: ({ categoryLabel }) => t(categoryLabel) },
  { key: 'status', label: t('Status'), render: (ticket) => <TicketStatusBadge ticket={ticket} /> },
  {
    key: 'priority',
    label: t('Priority'),
    // Only the value 'priority' gets a badge. Any other value reads as Normal, so a new level
    // would need its own case here.
    render: ({ priority }) =>
      priority === 'priority' ? <Badge variant="warning">{t('Priority')}</Badge> : t('Normal'),
  },
  {
    key: 'created',
    label: t('Created'),
    className: 'whitespace-nowrap',
    // Both lines come from the same moment, split into date and time.
    render: ({ createdAt }) => (
      <TwoLines first={formatAgencyDate(createdAt)} second={formatAgencyTime(createdAt)} />
    ),
  },
]

export default function AgencySupportTicketsPage() {
  const t = useTranslation()
  const query = useAgencyQuery('support')
  // Lives only in this component, so leaving the page clears the search.
  const [search, setSearch] = useState('')
  // Until data arrives there are no tickets and no counts. The figures then show a dash, and since
  // they use ?? and not ||, a count of 0 is still shown as 0.
  const { tickets = [], counts } = query.data ?? {}
  // The labels are compared as they come with the ticket, not as t() shows them. Whatever should
  // be searchable has to be listed in both the pattern and the call.
  const shown = tickets.filter(
    ({ subject, requesterName, requesterEmail, categoryLabel, statusLabel, priority }) =>
      matchesSearch(search, subject, requesterName, requesterEmail, categoryLabel, statusLabel, priority),
  )
  // The empty line needs query.data, so it does not claim that there are no tickets while they
  // load or after they failed to. It appears both for an agency without tickets and for a search
  // without a match.
  return (
    <>
      <AgencyPageHeader
        title={t('Support Tickets')}
        subtitle={t('What you and your members have asked, and how it stands')}
      />
      <QueryNotice
        query={query}
        loading={{
          title: t('Loading support tickets'),
          message: t('What your members have asked.'),
        }}
        failed={{ message: t('Support tickets could not be loaded.') }}
      />
      <AgencyMetrics>
        <AgencyMetricCard label={t('Total Tickets')} value={counts?.total ?? '—'} icon={Ticket} />
        <AgencyMetricCard
          label={t('Open{#many}')}
          value={counts?.open ?? '—'}
          tone="red"
          icon={CircleAlert}
        />
        <AgencyMetricCard
          label={t('In Progress')}
          value={counts?.inProgress ?? '—'}
          tone="purple"
          icon={Clock}
        />
        <AgencyMetricCard
          label={t('Resolved{#many}')}
          value={counts?.resolved ?? '—'}
          tone="green"
          icon={CircleCheck}
        />
      </AgencyMetrics>
      <AgencySection
        title={t('Recent Tickets')}
        aside={
          <SearchField
            className="w-full @xl:w-64"
            placeholder={t('Search tickets...')}
            value={search}
            onChange={setSearch}
          />
        }
      >
        {shown.length > 0 ? (
          <DataTable
            label={t('Recent Tickets')}
            columns={columnsOf(t)}
            rows={shown}
            rowKey={({ id }) => id}
          />
        ) : (
          query.data && <EmptyLine>{t('No support tickets found.')}</EmptyLine>
        )}
      </AgencySection>
    </>
  )
}
