/*
 * Lists customers' support tickets for staff, with filters, search and paging, and sends status
 * changes and internal notes to the server. Status, category and the settled search text form the
 * query key, so changing one of them loads another list. Rows keep no drafts or open state of
 * their own: this page holds both and passes them down. A change made in a row comes back through
 * changeTicket, which runs the update, waits for the lists to be reread and then clears the saved
 * draft.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Ticket } from 'lucide-react'
import { useState } from 'react'
import type { TicketFilter } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { SearchField } from '@/components/ui/SearchField'
import { TICKET_CATEGORY_LABELS } from '@/console/support/ticketForm'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { platformAdminApi } from '../client'
import type { StaffTabProps } from '../frame/tabs'
import { AdminChoices, type AdminOption, AdminSelect } from '../kit/controls'
import { AdminPanelHeader } from '../kit/headers'
import { AdminList, AdminPager } from '../kit/lists'
import { usePagedList, useSettledSearch } from '../kit/paging'
import { SupportTicketRow, type TicketChange } from './SupportTicketRow'
import { STAFF_TICKET_STATUSES } from './ticketWords'

/**
 * Prefix of every ticket list key. Invalidating it reaches all combinations of filters and search,
 * which matters because one status change can move a ticket between several lists.
 */
const TICKETS_KEY = ['platform', 'support-tickets']
/**
 * Also decides whether the pager shows: 25 tickets fit on one page and show none, 26 bring it up.
 */
const PAGE_SIZE = 25
const POLL_MS = 30_000

/**
 * The ticket statuses framed by two wider filters, 'active' and 'all', which are not statuses a
 * ticket can be set to here. The plural wording is used because each choice names a group of
 * tickets.
 */
const STATUS_FILTERS: readonly AdminOption<TicketFilter>[] = [
  ['active', text('Active{#many}')],
  ...STAFF_TICKET_STATUSES.map(({ id, plural }) => [id, plural] as const),
  ['all', text('All')],
]
/**
 * Everything after the first choice comes from the label table that the rows also use, so a
 * category added there appears in this filter as well.
 */
const CATEGORY_FILTERS: readonly AdminOption[] = [
  ['', text('All categories')],
  ...Object.entries(TICKET_CATEGORY_LABELS),
]

/**
 * Wraps the server call in an action that reports success itself and leaves the failure text to
 * useAction.
 */
function useTicketUpdate() {
  const t = useTranslation()
  const cache = useQueryClient()
  async function update(ticketId: string, change: TicketChange) {
    try {
      await platformAdminApi.updateSupportTicket(ticketId, change)
      // TicketChange holds either a note or a status, so the presence of the note key tells which
      // message fits.
      toast.success('note' in change ? t('Internal note saved.') : t('Ticket status updated.'))
    } finally {
      // Runs after a failure too, so a ticket that changed elsewhere is shown as it now stands.
      // Awaiting it keeps the action busy until the visible list has been refetched; an error from
      // the update still travels on to useAction.
      await cache.invalidateQueries({ queryKey: TICKETS_KEY })
    }
  }
  return useAction(update, { failed: t('Couldn’t update support ticket.') })
}

/** The queue of all customers' tickets. */
export default function PlatformSupportTickets({ canWrite, onSelectUser }: StaffTabProps) {
  const t = useTranslation()
  const [status, setStatus] = useState<TicketFilter>('active')
  const [category, setCategory] = useState('')
  const [typed, setTyped] = useState('')
  // A single id, so opening one ticket closes the one that was open.
  const [expandedId, setExpandedId] = useState<string | null>(null)
  // Drafts by ticket id. They live here so that they outlast a row that is closed, filtered out or
  // on another page.
  const [notes, setNotes] = useState<Record<string, string>>({})
  // Counts drafts of tickets that are no longer listed too. Drafts of nothing but spaces don't
  // count.
  useUnsavedWork(Object.values(notes).some((note) => note.trim() !== ''))
  // The query uses this value and not the typed one, while the search field shows what is typed at
  // once.
  const search = useSettledSearch(typed)
  // Both filters hold tickets that still need work. This turns on polling and also selects the
  // friendlier empty message.
  const isWaitingList = status === 'active' || status === 'open'
  const list = usePagedList({
    key: [...TICKETS_KEY, status, category, search],
    size: PAGE_SIZE,
    load: (page) => platformAdminApi.supportTickets({ status, category, search, ...page }),
    refetchInterval: isWaitingList && POLL_MS,
  })
  // One action serves all rows. While it is busy every row gets no onChange, so a second change
  // can't start from another ticket.
  const update = useTicketUpdate()
  // Clears a draft only if it still matches what was sent. A draft of "call back " is sent as
  // "call back" and is emptied on success; if it has become "call back today" meanwhile, it stays.
  // After a failure nothing is cleared, so the note can be sent again.
  async function changeTicket(id: string, change: TicketChange) {
    const isDone = await update.run(id, change)
    // What was typed on while the note was being saved stays.
    if (isDone && 'note' in change)
      setNotes((before) => (before[id]?.trim() === change.note ? { ...before, [id]: '' } : before))
  }
  const tickets = list.query.data?.items ?? []
  // "No open support tickets" would mislead when a search or category has narrowed the list, so
  // that wording needs both to be unset.
  const words = {
    loading: t('Loading support tickets...'),
    failed: t('Couldn’t load support tickets.'),
    retry: t('Try again'),
    empty:
      isWaitingList && !search && !category
        ? t('No open support tickets right now.')
        : t('No support tickets match these filters.'),
  }
  return (
    <>
      <AdminPanelHeader
        query={list.query}
        title={t('Support tickets')}
        subtitle={
          canWrite
            ? t(
                'Signed-in customer tickets saved in Halvo Studio. Read details, reply by email, or update status directly.',
              )
            : t('Your role can only view this.')
        }
      />
      <AdminChoices
        label={t('Filter by status')}
        value={status}
        onChange={setStatus}
        options={STATUS_FILTERS.map(([id, label]) => [id, t(label)])}
        counts={list.query.data?.counts}
      />
      <div className="grid grid-cols-1 gap-2 @xl:grid-cols-[minmax(0,1fr)_13rem]">
        <SearchField
          label={t('Search support tickets')}
          placeholder={t('Search by email, name, subject, or ticket ID...')}
          value={typed}
          onChange={setTyped}
        />
        <AdminSelect
          aria-label={t('Filter by category')}
          value={category}
          onChange={setCategory}
          options={CATEGORY_FILTERS.map(([id, label]) => [id, t(label)])}
        />
      </div>
      <AdminList query={list.query} isEmpty={tickets.length === 0} emptyIcon={Ticket} words={words}>
        <ul className="flex flex-col gap-2">
          {tickets.map((ticket) => (
            <SupportTicketRow
              key={ticket.id}
              ticket={ticket}
              isExpanded={ticket.id === expandedId}
              onToggle={() => setExpandedId(ticket.id === expandedId ? null : ticket.id)}
              onChange={canWrite && !update.isBusy ? (change) => changeTicket(ticket.id, change) : undefined}
              onSelectUser={onSelectUser}
              note={notes[ticket.id] ?? ''}
              onType={(note) => setNotes((before) => ({ ...before, [ticket.id]: note }))}
            />
          ))}
        </ul>
      </AdminList>
      {list.total > PAGE_SIZE && <AdminPager list={list} />}
    </>
  )
}
