import type { AgencySupport } from '@protocol/partners/agency'
import type { TicketStatus } from '@protocol/support'
import { AGENCY_TICKET_CATEGORIES, AGENCY_TICKET_STATUSES } from '@/lib/agency/agencyTickets'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { noneOf, oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { SUPPORT_TICKETS } from '../../workspace/support/tickets'
import { accountIdsOf, type StoredAgency } from './agencies'

const MAX_SHOWN = 500

/** The tickets of the agency and its members, and those that its admins opened in the portal. */
export async function showSupport(platform: Platform, agency: StoredAgency): Promise<AgencySupport> {
  const tickets = platform.records.of(SUPPORT_TICKETS)
  const admins = platform.records
    .of(TEAM_MEMBERS)
    .list({ ownerId: agency.ownerId, role: 'admin', status: 'active' })
  const accountIds = await accountIdsOf(platform, agency)
  const scope = {
    ownerId: oneOf([...accountIds, ...admins.map(({ userId }) => userId)]),
    anyOf: [{ ownerId: oneOf(accountIds) }, { surface: portalSurfaceOf(agency) }],
  }
  const count = (status: TicketStatus) => tickets.count({ ...scope, status })
  return {
    tickets: tickets.list(scope, { descending: true, limit: MAX_SHOWN }).map((ticket) => ({
      id: ticket.id,
      ticketNumber: ticket.zendeskTicketId ?? ticket.reference,
      subject: ticket.subject,
      description: ticket.description,
      requesterName: ticket.requesterName,
      requesterEmail: ticket.requesterEmail,
      categoryLabel: AGENCY_TICKET_CATEGORIES[ticket.category],
      status: ticket.status,
      statusLabel: AGENCY_TICKET_STATUSES[ticket.status],
      priority: ticket.priority,
      createdAt: ticket.createdAt,
    })),
    counts: {
      total: tickets.count(scope),
      open: count('open'),
      inProgress: count('in_progress'),
      // Includes tickets that were answered and then closed, but not those that were closed without
      // an answer.
      resolved: tickets.count({ ...scope, resolvedAt: noneOf([null]) }),
    },
  }
}

/** The mark of tickets that were opened in this agency's portal. */
export const portalSurfaceOf = ({ id }: StoredAgency) => `agency:${id}`
