/*
 * Draws one support ticket as a list item: a head that is always visible and, when expanded, its
 * content, contact actions, status buttons and staff notes. The row's props are spread unchanged
 * to each part, and each takes what it needs. Apart from the brief copy feedback, state lives with
 * the parent: toggling, typing and changes go up through callbacks, and the results come back as
 * new props. When onChange is missing, the status and note controls are disabled but everything
 * can still be read.
 */
import { Check, ChevronDown, Copy, Film, Image, Mail, UserRound } from 'lucide-react'
import type { FormEvent, ReactNode } from 'react'
import { LONGEST_STAFF_NOTE, type StaffTicket } from '@protocol/staff'
import type { TicketStatus } from '@protocol/support'
import { useCopied } from '@/components/clipboard/useCopied'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Textarea } from '@/components/ui/Textarea'
import { ticketNumberOf } from '@/console/support/tab/SupportTicketRow'
import { TICKET_CATEGORY_LABELS } from '@/console/support/ticketForm'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'
import { AdminActionButton } from '../kit/controls'
import { formatAdminDateTime } from '../kit/formats'
import { lookUpStatus, replyLinkOf, STAFF_TICKET_STATUSES } from './ticketWords'

/**
 * A change carries either a status or a note, never a mix by design of the callers here. The page
 * tells them apart by checking for the note key, so another kind of change must not reuse that
 * name.
 */
export type TicketChange = { status: TicketStatus } | { note: string }

/**
 * The same props go to the row and to all its parts.
 */
interface SupportTicketRowProps {
  ticket: StaffTicket
  /**
   * Decided by the parent, which lets it keep at most one row open.
   */
  isExpanded: boolean
  onToggle: () => void
  /** Missing while another change runs, and for those who may only look. */
  onChange?: (change: TicketChange) => Promise<void>
  onSelectUser: (userId: string) => void
  /** Kept outside the row: a note survives when the row is closed or the ticket leaves the list. */
  note: string
  /**
   * Receives the whole text of the field on each edit, not just what was added. The parent must
   * store it and pass it back as note, since the field is controlled.
   */
  onType: (note: string) => void
}

const Block = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="flex flex-col gap-2">
    <h3 className="text-xs font-medium text-muted-foreground">{title}</h3>
    {children}
  </div>
)

/**
 * The entire head is one button, so a click anywhere on it toggles the row. That is why it is
 * built from spans: block elements such as headings or paragraphs aren't valid inside a button.
 */
function TicketHead({ ticket, isExpanded, onToggle }: SupportTicketRowProps) {
  const t = useTranslation()
  const { subject, category, priority, requesterName, requesterEmail, createdAt } = ticket
  // Supplies both the label and the colour of the badge, so the two can't disagree.
  const status = lookUpStatus(ticket.status)
  // A category without an entry in the label table is shown under its raw name. The subject is cut
  // to one line while closed and shown in full, with its line breaks, when open. In the last line
  // a missing name becomes "Customer", while a missing email is dropped together with its
  // separator.
  return (
    <button
      type="button"
      aria-expanded={isExpanded}
      onClick={onToggle}
      className="focus-ring grid w-full grid-cols-[minmax(0,1fr)_auto] gap-x-3 gap-y-1 rounded-xl p-4 text-left"
    >
      <span className="flex flex-wrap items-center gap-2 text-xs text-muted-foreground">
        <span className="font-mono">{ticketNumberOf(ticket)}</span>
        {priority === 'priority' && <Badge>{t('Priority')}</Badge>}
        {t(TICKET_CATEGORY_LABELS[category] ?? category)}
      </span>
      <span className="flex items-center gap-2">
        <Badge variant={status.tone}>{t(status.label)}</Badge>
        <ChevronDown
          aria-hidden
          className={cn('size-4 text-muted-foreground transition-transform', isExpanded && 'rotate-180')}
        />
      </span>
      <span
        className={cn(
          'col-span-2 font-semibold',
          isExpanded ? 'wrap-anywhere whitespace-pre-wrap' : 'truncate',
        )}
      >
        {subject}
      </span>
      <span className="col-span-2 text-sm wrap-anywhere text-muted-foreground">
        {[requesterName || t('Customer'), requesterEmail, formatAdminDateTime(createdAt)]
          .filter(Boolean)
          .join(' · ')}
      </span>
    </button>
  )
}

/**
 * The read-only part of an open ticket: description, dates and attachments.
 */
function TicketContent({
  ticket: { description, roomSlug, resolvedAt, updatedAt, attachments },
}: SupportTicketRowProps) {
  const t = useTranslation()
  // Entries for a missing room or resolution date are falsy and are filtered out before joining. A
  // ticket with neither shows just "Updated: …", without stray dots.
  const facts = [
    `${t('Updated')}: ${formatAdminDateTime(updatedAt)}`,
    roomSlug && `${t('Room')}: ${roomSlug}`,
    resolvedAt && `${t('Resolved')}: ${formatAdminDateTime(resolvedAt)}`,
  ]
  // Attachment addresses are data from the ticket, so each passes through safeLink before it
  // becomes an href. If that yields nothing, href is left out and aria-disabled is set: the file
  // name still shows, but there is nothing to follow. Using the url as the key assumes that a
  // ticket doesn't list the same address twice.
  return (
    <>
      <div className="flex flex-col gap-2">
        <p className="text-sm leading-relaxed wrap-anywhere whitespace-pre-wrap">
          {description || t('No description provided.')}
        </p>
        <p className="text-xs text-muted-foreground">{facts.filter(Boolean).join(' · ')}</p>
      </div>
      {attachments.length > 0 && (
        <Block title={t('Attachments')}>
          <div className="flex flex-wrap gap-2">
            {attachments.map(({ url, fileName, category }) => (
              <Button key={url} asChild variant="outline" size="sm" className="max-w-64">
                <a
                  href={safeLink(url) ?? undefined}
                  aria-disabled={!safeLink(url)}
                  target="_blank"
                  rel="noopener noreferrer"
                >
                  {category === 'video' ? <Film aria-hidden /> : <Image aria-hidden />}
                  <span className="truncate">{fileName}</span>
                </a>
              </Button>
            ))}
          </div>
        </Block>
      )}
    </>
  )
}

/**
 * Ways to reach the customer. Each depends on what the ticket has, so the block can end up with no
 * buttons.
 */
function ContactActions({ ticket, onSelectUser }: SupportTicketRowProps) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  // Governs the copy button as well as the reply button: without a reply link neither is shown.
  const replyLink = replyLinkOf(ticket)
  async function copyAddress() {
    // The toast waits for the result of copying, so a failed copy is never announced as done.
    if (await copy(ticket.requesterEmail)) toast.success(t('Email address copied.'))
  }
  return (
    <div className="flex flex-wrap gap-2">
      {replyLink && (
        <>
          <Button asChild size="sm">
            <a href={replyLink}>
              <Mail aria-hidden />
              {t('Reply by email')}
            </a>
          </Button>
          <AdminActionButton
            size="sm"
            icon={outcome === 'copied' ? Check : Copy}
            label={outcome === 'copied' ? t('Email address copied.') : t('Copy email address')}
            onClick={() => void copyAddress()}
          />
        </>
      )}
      {ticket.userId && (
        <AdminActionButton
          size="sm"
          icon={UserRound}
          label={t('View customer account')}
          onClick={() => onSelectUser(ticket.userId)}
        />
      )}
    </div>
  )
}

/**
 * Offers every staff status as a button, with the current one pressed. A click only reports the
 * wanted status; the pressed button moves when the reread ticket arrives with its new status.
 */
function StatusButtons({ ticket, onChange }: SupportTicketRowProps) {
  const t = useTranslation()
  // Goes through the same lookup as the badge in the head, so the pressed button and the badge
  // rest on the same entry. The button with this id is disabled, which prevents sending a status
  // the ticket already has.
  const current = lookUpStatus(ticket.status).id
  return (
    <Block title={t('Update status')}>
      <div className="flex flex-wrap gap-1.5">
        {STAFF_TICKET_STATUSES.map(({ id, label }) => (
          <Button
            key={id}
            size="sm"
            variant="outline"
            aria-pressed={id === current}
            className="aria-pressed:border-primary/60 aria-pressed:bg-primary/20 aria-pressed:opacity-100"
            disabled={id === current || !onChange}
            onClick={() => void onChange?.({ status: id })}
          >
            {t(label)}
          </Button>
        ))}
      </div>
    </Block>
  )
}

/**
 * Shows the saved notes in the order the ticket gives them, followed by a form for a new one. The
 * draft is a prop, so closing the row doesn't lose it.
 */
function StaffNotes({ ticket, onChange, note: typed, onType }: SupportTicketRowProps) {
  const t = useTranslation()
  function save(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // Sends the trimmed text, which the parent later compares with the trimmed draft to decide
    // whether to clear it. The field isn't emptied here because the save may still fail. The
    // length limit applies to the untrimmed text, so trimming can only make the note shorter.
    void onChange?.({ note: typed.trim() })
  }
  return (
    <Block title={t('Internal staff notes')}>
      {ticket.adminNotes.map(({ id, note, authorName, createdAt }) => (
        <div key={id} className="rounded-lg bg-muted p-3 text-sm">
          <p className="wrap-anywhere whitespace-pre-wrap">{note}</p>
          <p className="mt-1 text-xs text-muted-foreground">
            {authorName} · {formatAdminDateTime(createdAt)}
          </p>
        </div>
      ))}
      <form className="flex flex-col items-end gap-2" onSubmit={save}>
        <Textarea
          aria-label={t('Internal staff notes')}
          placeholder={t('Add an internal note for the support team...')}
          maxLength={LONGEST_STAFF_NOTE}
          value={typed}
          onChange={({ target }) => onType(target.value)}
        />
        <Button type="submit" size="sm" variant="outline" disabled={!typed.trim() || !onChange}>
          {t('Save note')}
        </Button>
      </form>
    </Block>
  )
}

/** One ticket of the queue. */
export function SupportTicketRow(props: SupportTicketRowProps) {
  // The parts below the head are mounted only while the row is open. Closing it discards their own
  // state, such as the copied mark, so whatever must survive has to come in through props as the
  // draft does.
  return (
    <li
      className={cn(
        'rounded-xl border bg-card transition-colors',
        props.isExpanded ? 'border-highlight/45' : 'hover:border-control',
      )}
    >
      <TicketHead {...props} />
      {props.isExpanded && (
        <div className="grid grid-cols-1 gap-6 border-t p-4 @3xl:grid-cols-[minmax(0,1fr)_21rem]">
          <div className="flex flex-col gap-5">
            <TicketContent {...props} />
            <ContactActions {...props} />
          </div>
          <div className="flex flex-col gap-5">
            <StatusButtons {...props} />
            <StaffNotes {...props} />
          </div>
        </div>
      )}
    </li>
  )
}
