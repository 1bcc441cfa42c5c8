import { choiceOf, cutText } from '@protocol/fields'
import { type SupportTicket, TICKET_CATEGORIES, TICKET_LENGTHS } from '@protocol/support'
import { mayMailAccount } from '../../accounts/invites/mailLimits'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import type { User } from '../../accounts/users/users'
import type { Fields } from '../../ground/http/fields'
import { letter } from '../../ground/letters'
import { badRequest } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { attachUploads } from './attachments'

interface TicketNote {
  id: string
  note: string
  authorName: string
  createdAt: string
}

/** A ticket belongs to the person who filed it, not to their workspace: `ownerId` is `userId`. */
export interface StoredTicket extends Omit<SupportTicket, 'id' | 'createdAt' | 'updatedAt'> {
  /** The form that it came from, such as "in_call". */
  surface: string
  /** For staff alone. */
  adminNotes: readonly TicketNote[]
  /** The last change that its requester sees; null before the first. */
  changedAt: string | null
}

export const SUPPORT_TICKETS = recordKind<StoredTicket>('support-ticket', ['status'])

const LAST_NUMBER = 'last support ticket'
const FIRST_NUMBER = 1001
const LONGEST_LABEL = 100

export interface NewTicket
  extends
    Pick<StoredTicket, 'category' | 'subject' | 'description'>,
    Partial<Pick<StoredTicket, 'surface' | 'roomSlug' | 'priority'>> {
  /** As the request listed them. */
  attachments?: unknown
}

function readText(body: Fields, name: keyof typeof TICKET_LENGTHS): string {
  const value = body.text(name).trim()
  const { min, max } = TICKET_LENGTHS[name]
  if (value.length >= min && value.length <= max) return value
  throw badRequest(`The ${name} must have between ${min} and ${max} characters.`)
}

/** The ticket that a form's request describes, or a refusal. */
export const readNewTicket = (body: Fields): NewTicket => ({
  category: choiceOf(body.text('category'), TICKET_CATEGORIES, 'other'),
  subject: readText(body, 'subject'),
  description: readText(body, 'description'),
  surface: cutText(body.text('surface'), LONGEST_LABEL),
  roomSlug: cutText(body.text('roomSlug'), LONGEST_LABEL),
  attachments: body.all.attachments,
})

function takeReference({ records }: Platform): string {
  const last = records.fact(LAST_NUMBER)
  const number = last ? Number(last) + 1 : FIRST_NUMBER
  records.setFact(LAST_NUMBER, String(number))
  return `HS-${number}`
}

/** Stores a ticket with its files, without notifying anybody. */
export const storeTicket = (
  platform: Platform,
  user: Stored<User>,
  ticket: NewTicket,
): Stored<StoredTicket> =>
  platform.records.transaction(() =>
    platform.records.of(SUPPORT_TICKETS).create({
      surface: '',
      roomSlug: '',
      priority: 'normal',
      ...ticket,
      attachments: attachUploads(platform, user.id, ticket.attachments),
      reference: takeReference(platform),
      status: 'open',
      resolvedAt: null,
      adminNotes: [],
      changedAt: null,
      userId: user.id,
      ownerId: user.id,
      requesterName: user.name,
      requesterEmail: user.email,
    }),
  )

/** Files a ticket, and confirms it to the requester by mail. */
export function openTicket(platform: Platform, user: Stored<User>, ticket: NewTicket): Stored<StoredTicket> {
  const stored = storeTicket(platform, user, ticket)
  if (mayMailAccount(platform, user.id))
    platform.outbox.send(
      letter({
        to: user.email,
        fromName: homeOf(platform, user.email).name,
        subject: `We have your request ${stored.reference}`,
        lines: ['Our support team will answer at this address.'],
        // The subject is only included if the address is proved. Otherwise people could use this
        // mail to write to strangers.
        facts: hasProvedAddress(user) ? [['Subject', stored.subject]] : [],
      }),
    )
  platform.events.announce('record.created', user.id, { kind: SUPPORT_TICKETS.name, id: stored.id })
  return stored
}

/** What a customer sees of a ticket: never the notes of the staff. */
export const showTicket = (ticket: Stored<StoredTicket>): SupportTicket => ({
  id: ticket.id,
  reference: ticket.reference,
  zendeskTicketId: ticket.zendeskTicketId,
  subject: ticket.subject,
  description: ticket.description,
  category: ticket.category,
  status: ticket.status,
  priority: ticket.priority,
  roomSlug: ticket.roomSlug,
  attachments: ticket.attachments,
  userId: ticket.userId,
  requesterName: ticket.requesterName,
  requesterEmail: ticket.requesterEmail,
  createdAt: ticket.createdAt,
  updatedAt: ticket.changedAt ?? ticket.createdAt,
  resolvedAt: ticket.resolvedAt,
})
