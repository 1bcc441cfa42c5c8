/*
 * Lets staff search all support tickets and change one at a time. Reading builds one condition
 * from the search, category and status filter, and uses it for the page as well as the counts. A
 * change is first worked out by readChange, which writes nothing; the route then stores it and
 * takes the audit text from the same result.
 */
import { choiceOf } from '@protocol/fields'
import type { StaffTicket, SupportTicketPage, TicketFilter } from '@protocol/staff'
import { TICKET_CATEGORIES, TICKET_STATUSES } from '@protocol/support'
import type { Fields } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import { containing, type Match, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { showTicket, type StoredTicket, SUPPORT_TICKETS } from '../../workspace/support/tickets'
import { pageWanted, type StaffCall, type StaffRoutes } from '../guard/staffRoutes'
import { needNote } from '../users/userRoutes'

type Ticket = Stored<StoredTicket>

/**
 * The keys are also the accepted values of the status parameter. The groups overlap: an open
 * ticket counts under active, open and all, so the counts must not be added up.
 */
const FILTERS = {
  active: ['open', 'in_progress'],
  open: ['open'],
  in_progress: ['in_progress'],
  resolved: ['resolved'],
  closed: ['closed'],
  all: TICKET_STATUSES,
} satisfies Record<TicketFilter, readonly string[]>
const FILTER_IDS = Object.keys(FILTERS) as TicketFilter[]
const SEARCHED = ['requesterEmail', 'requesterName', 'subject', 'reference', 'zendeskTicketId', 'id']

const showToStaff = (ticket: Ticket): StaffTicket => ({
  ...showTicket(ticket),
  updatedAt: ticket.updatedAt,
  adminNotes: ticket.adminNotes,
})

function findTickets({ records }: Platform, query: Fields): SupportTicketPage {
  const tickets = records.of(SUPPORT_TICKETS)
  // One leading # is dropped, so "#42" searches for "42".
  const words = query.text('search').trim().replace(/^#/, '')
  const category = choiceOf(query.text('category'), TICKET_CATEGORIES, null)
  // An empty search or a missing category adds no condition, since spreading '' or null adds no
  // keys. The words may occur in any one of the searched fields.
  const under = (filter: TicketFilter): Match<Ticket> => ({
    status: oneOf(FILTERS[filter]),
    ...(category && { category }),
    ...(words && { anyOf: SEARCHED.map((field) => ({ [field]: containing(words) })) }),
  })
  // Every filter is counted with the current search and category, whichever filter is selected.
  // The total is then taken from these counts without another query.
  const counts = Object.fromEntries(FILTER_IDS.map((filter) => [filter, tickets.count(under(filter))]))
  const filter = choiceOf(query.text('status'), FILTER_IDS, 'all')
  const items = tickets.list(under(filter), { ...pageWanted(query, 25), descending: true }).map(showToStaff)
  return { items, total: counts[filter] ?? 0, counts }
}

/**
 * The mere presence of a note field decides the case: a status in the same request is then
 * ignored, and an empty note still goes to needNote.
 */
function readChange({ clock, records }: Platform, { body, staff }: StaffCall, ticket: Ticket) {
  if ('note' in body.all) {
    const note = {
      id: records.nextId(),
      note: needNote(body),
      authorName: staff.user.name,
      createdAt: clock.isoNow(),
    }
    return { changes: { adminNotes: [...ticket.adminNotes, note] }, summary: 'Added an internal note' }
  }
  const status = choiceOf(body.text('status'), TICKET_STATUSES, null)
  if (!status) throw badRequest('There is no such ticket status.')
  // Moving from open to resolved sets the present time, and closing afterwards keeps it. Going
  // straight from open to closed leaves null, and reopening clears an earlier time.
  const solvedAt = status === 'resolved' ? clock.isoNow() : null
  // A ticket that is closed without an answer doesn't count as resolved.
  const resolvedAt = status === 'resolved' || status === 'closed' ? (ticket.resolvedAt ?? solvedAt) : null
  // Setting the same status again still writes changedAt, but the null summary makes the route
  // return no audit details.
  return {
    changes: { status, resolvedAt, changedAt: clock.isoNow() },
    // A colleague may have set it already.
    summary: status === ticket.status ? null : `Status: ${ticket.status} → ${status}`,
  }
}

/** The queue of all customers' tickets. */
export function ticketRoutes(routes: StaffRoutes, platform: Platform) {
  const tickets = platform.records.of(SUPPORT_TICKETS)

  routes.read('/support-tickets', ({ query }) => findTickets(platform, query))

  routes.change('PATCH', '/support-tickets/:id', { action: 'platform.ticket.update' }, (call) => {
    const ticket = tickets.get(call.param('id'))
    if (!ticket) throw notFound('This ticket does not exist.')
    const { changes, summary } = readChange(platform, call, ticket)
    return {
      data: showToStaff(tickets.update(ticket.id, changes)),
      audit: summary ? { entityType: 'ticket', entityLabel: ticket.reference, summary } : null,
    }
  })
}
