import type { SupportTicket, TicketStatus } from '@protocol/support'
import { ticketNumberOf } from '@/console/support/tab/SupportTicketRow'
import { text } from '@/lib/language/translate'

/** The statuses as staff call them, in the order of their buttons; `plural` stands for all tickets of a status. */
export const STAFF_TICKET_STATUSES = [
  { id: 'open', label: text('Open{#status}'), plural: text('Open{#many}'), tone: 'destructive' },
  { id: 'in_progress', label: text('In progress'), plural: text('In progress'), tone: 'warning' },
  { id: 'resolved', label: text('Resolved'), plural: text('Resolved{#many}'), tone: 'success' },
  { id: 'closed', label: text('Closed'), plural: text('Closed{#many}'), tone: 'secondary' },
] as const satisfies readonly { id: TicketStatus; label: string; plural: string; tone: string }[]

/** The entry for a status. The help desk says "solved" for "resolved". Unknown ones stay. */
export const lookUpStatus = (status: string) =>
  STAFF_TICKET_STATUSES.find(({ id }) => id === (status === 'solved' ? 'resolved' : status)) ??
  ({ id: status, label: status, tone: 'secondary' } as const)

/** Opens a reply in the staff member's mail program. The address is encoded, so that it can add no recipients. */
export function replyLinkOf(ticket: SupportTicket): string | null {
  if (!ticket.requesterEmail) return null
  const recipient = encodeURIComponent(ticket.requesterEmail).replace('%40', '@')
  return `mailto:${recipient}?subject=${encodeURIComponent(`Re: ${ticketNumberOf(ticket)} ${ticket.subject}`)}`
}
