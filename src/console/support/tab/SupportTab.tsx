/*
 * Lays out the support section and keeps the ticket list in step with the form. The list reads its
 * tickets through a query; when the form reports a new ticket, the section writes it straight into
 * that query's cache, so it appears without another request. The two parts share nothing but the
 * query key. Which ticket is open is the list's own state.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Inbox, LifeBuoy } from 'lucide-react'
import { useState } from 'react'
import type { SupportTicket } from '@protocol/support'
import { Card, CardHeader, CardTitle } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { listSupportTickets } from '../supportApi'
import { HelpArticles } from './HelpArticles'
import { NewTicketCard } from './NewTicketCard'
import { SupportCards } from './SupportCards'
import { SupportTicketRow } from './SupportTicketRow'

/**
 * Used for reading the list and for adding to it. If the two differed, a new ticket would land in
 * a cache entry that nobody displays.
 */
const TICKETS_KEY = ['supportTickets']

function TicketList() {
  const t = useTranslation()
  // Holds a single id, so opening one ticket closes the one before. An empty string means that
  // none is open.
  const [expandedId, setExpandedId] = useState('')
  // The stale time must follow the shared rules to override them. At 0 the list is read again
  // whenever it is mounted, even if tickets are cached.
  const { data, isPending, isError, refetch } = useQuery({
    ...CONSOLE_QUERY_RULES,
    staleTime: 0,
    queryKey: TICKETS_KEY,
    queryFn: listSupportTickets,
  })
  // The parts do not exclude each other: if a later read fails, the failure appears above the
  // tickets already loaded. The list hides itself while it has no rows, so that its border does
  // not stand alone.
  return (
    <Card className="overflow-hidden">
      <CardHeader className="gap-3">
        <CardTitle>{t('Your tickets')}</CardTitle>
        {isPending && <Skeleton className="h-28" />}
        {isError && <ReadFailure message={t('Could not load your tickets.')} onRetry={refetch} />}
      </CardHeader>
      {data?.length === 0 && (
        <EmptyState
          className="pt-2"
          icon={Inbox}
          title={t('No tickets yet')}
          message={t('What you send us appears here, with its status.')}
        />
      )}
      <ul className="divide-y border-t empty:hidden">
        {data?.map((ticket) => (
          <SupportTicketRow
            key={ticket.id}
            ticket={ticket}
            isExpanded={ticket.id === expandedId}
            onToggle={() => setExpandedId(ticket.id === expandedId ? '' : ticket.id)}
          />
        ))}
      </ul>
    </Card>
  )
}

/** The console's support section: a new ticket, one's own tickets, and help for oneself. */
export default function SupportTab() {
  const t = useTranslation()
  const cache = useQueryClient()
  // Puts the ticket first, as the list runs from newest to oldest. One with the same id is dropped
  // beforehand, since a retry may return a ticket that is already listed: with 8 and 7 present, 9
  // gives 9, 8, 7, and 8 again gives 8, 7. If nothing has loaded yet, the list starts out empty.
  const showCreated = (ticket: SupportTicket) =>
    void cache.setQueryData<SupportTicket[]>(TICKETS_KEY, (tickets = []) => [
      ticket,
      ...tickets.filter(({ id }) => id !== ticket.id),
    ])
  // On narrow screens the columns stack, with the form and the tickets above the cards and
  // articles.
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-6">
      <PageHeader
        icon={LifeBuoy}
        title={t('How can we help?')}
        subtitle={t('Find an answer, or ask our support team.')}
      />
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-[minmax(0,1fr)_22rem]">
        <div className="flex flex-col gap-6">
          <NewTicketCard onCreated={showCreated} />
          <TicketList />
        </div>
        <div className="flex flex-col gap-6">
          <SupportCards />
          <HelpArticles />
        </div>
      </div>
    </div>
  )
}
