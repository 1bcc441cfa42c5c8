/*
 * Shows one ticket as a row that opens to its details. The row keeps no state: the parent says
 * whether it is open and is told of each click. The details are rendered only while the row is
 * open, and list the description, a line of facts and the attached files. The ticket's number is
 * worked out by a function of its own, which the form for new tickets uses too, so both name a
 * ticket alike.
 */
import { ChevronDown, Film, ImageIcon } from 'lucide-react'
import type { SupportTicket, TicketStatus } from '@protocol/support'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { getUiLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { formatDay } from '@/lib/time/formats'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { TICKET_CATEGORY_LABELS, TICKET_STATUS_LABELS } from '../ticketForm'

/**
 * The type demands an entry for each known status, so a new one fails to compile until it has a
 * look here.
 */
const STATUS_VARIANTS: Record<TicketStatus, BadgeProps['variant']> = {
  open: 'secondary',
  in_progress: 'warning',
  resolved: 'success',
  closed: 'outline',
}

/** What a person quotes: the help desk's number, else the platform's own. */
export const ticketNumberOf = ({ zendeskTicketId, reference }: SupportTicket): string =>
  zendeskTicketId ? `#${zendeskTicketId}` : reference

function TicketDetails({ ticket }: { ticket: SupportTicket }) {
  const t = useTranslation()
  const { description, category, updatedAt, zendeskTicketId: zendeskId, attachments } = ticket
  // Facts that are missing stand here as empty values and are filtered out before joining, so no
  // separator is left over. A ticket with neither an update time nor a Zendesk number shows its
  // category alone. A category without a label appears under its raw name, and a time that yields
  // no text reads "recently".
  const facts = [
    t('Category: {category}', { category: t(TICKET_CATEGORY_LABELS[category] ?? category) }),
    updatedAt &&
      t('Last updated {value}', { value: formatTimeAgo(updatedAt, getUiLocale()) || t('recently') }),
    zendeskId && t('Zendesk #{zendeskId}', { zendeskId }),
  ]
  // The description keeps the line breaks that were typed, and long words wrap. Where safeLink
  // gives null for a file's address, the href is left out: the name still shows but leads nowhere.
  // The file's own category, renamed to kind because the ticket has one too, merely picks the
  // icon.
  return (
    <div className="flex flex-col gap-3 px-4 pt-2 pb-4">
      <p className="text-sm whitespace-pre-wrap text-foreground/85 wrap-anywhere">
        {description || t('No description provided.')}
      </p>
      <p className="text-xs text-muted-foreground">{facts.filter(Boolean).join(' · ')}</p>
      <div className="flex flex-wrap gap-2 empty:hidden">
        {attachments.map(({ url, fileName, category: kind }) => (
          <a
            key={url}
            href={safeLink(url) ?? undefined}
            target="_blank"
            rel="noopener noreferrer"
            className="focus-ring flex max-w-56 items-center gap-2 rounded-lg border px-2.5 py-1.5 text-xs hover:bg-accent [&>svg]:size-3.5 [&>svg]:shrink-0"
          >
            {kind === 'video' ? <Film aria-hidden /> : <ImageIcon aria-hidden />}
            <span className="truncate">{fileName}</span>
          </a>
        ))}
      </div>
    </div>
  )
}

/**
 * The parent owns the open state, which is how it can keep a single row open at a time.
 */
interface SupportTicketRowProps {
  ticket: SupportTicket
  isExpanded: boolean
  onToggle: () => void
}

export function SupportTicketRow({ ticket, isExpanded, onToggle }: SupportTicketRowProps) {
  const t = useTranslation()
  const { subject, status, createdAt } = ticket
  // A closed row cuts a long subject to one line, so the title attribute holds it in full; an open
  // row wraps it instead. A status without a label is shown under its raw name. The details come
  // after the button, not inside it, because links may not be nested in a button.
  return (
    <li>
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={onToggle}
        className="focus-ring flex w-full items-center gap-3 px-4 py-3 text-left transition-colors hover:bg-accent/40"
      >
        <span className="min-w-0 flex-1">
          <span
            title={subject}
            className={cn('block text-sm font-medium', isExpanded ? 'wrap-anywhere' : 'truncate')}
          >
            {subject}
          </span>
          <span className="block text-xs text-muted-foreground">
            {ticketNumberOf(ticket)} · {formatDay(createdAt)}
          </span>
        </span>
        <Badge variant={STATUS_VARIANTS[status]}>{t(TICKET_STATUS_LABELS[status] ?? status)}</Badge>
        <ChevronDown
          aria-hidden
          className={cn(
            'size-4 shrink-0 text-muted-foreground transition-transform',
            isExpanded && 'rotate-180',
          )}
        />
      </button>
      {isExpanded && <TicketDetails ticket={ticket} />}
    </li>
  )
}
