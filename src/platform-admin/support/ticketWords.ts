import type { SupportTicket, TicketStatus } from '@protocol/support'
import { ticketNumberOf } from '@/console/support/tab/SupportTicketRow'
import { text } from '@/lib/language/translate'

/** The statuses as staff call them, in the order of their buttons. */
export const STAFF_TICKET_STATUSES = [
  { id: 'open', label: text('Open{#status}'), tone: 'destructive' },
  { id: 'in_progress', label: text('In progress'), tone: 'warning' },
  { id: 'resolved', label: text('Resolved'), tone: 'success' },
  { id: 'closed', label: text('Closed'), tone: 'secondary' },
] as const satisfies readonly { id: TicketStatus; label: string; tone: string }[]

/** The row of a status. The help desk's "solved" is "resolved"; an unknown word stands for itself. */
export const lookUpStatus = (status: string) =>
  STAFF_TICKET_STATUSES.find(({ id }) => id === (status === 'solved' ? 'resolved' : status)) ??
  ({ id: status, label: status, tone: 'secondary' } as const)

/** Opens a reply in the staff member's mail program. The address is encoded, so that it can add no recipients. */
export function replyLinkOf(ticket: SupportTicket): string | null {
  if (!ticket.requesterEmail) return null
  const recipient = encodeURIComponent(ticket.requesterEmail).replace('%40', '@')
  return `mailto:${recipient}?subject=${encodeURIComponent(`Re: ${ticketNumberOf(ticket)} ${ticket.subject}`)}`
}
