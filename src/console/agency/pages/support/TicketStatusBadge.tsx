/*
 * Shows the status of a support ticket as a badge: the status picks the tone from a fixed map, and
 * the text goes through the translator.
 */
import type { AgencySupportTicket } from '@protocol/partners/agency'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'

const TONES = { open: 'destructive', in_progress: 'warning', resolved: 'success', closed: 'outline' } as const

export function TicketStatusBadge({ ticket }: { ticket: AgencySupportTicket }) {
  const t = useTranslation()
  return (
    <Badge variant={TONES[ticket.status]}>
      {ticket.status === 'open' ? t('Open{#status}') : t(ticket.statusLabel)}
    </Badge>
  )
}
