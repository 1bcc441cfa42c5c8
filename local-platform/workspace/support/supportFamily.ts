/*
 * Serves the customer's requests about support and seeds a few tickets for checks. A new ticket
 * passes through readNewTicket, which refuses bad input, then openTicket, which stores, mails and
 * announces it, and last showTicket, which leaves out the staff's notes. Seeding takes the shorter
 * way through storeTicket, so it neither mails nor announces anything.
 */
import { USERS } from '../../accounts/users/users'
import { bodyOf, queryOf } from '../../ground/http/fields'
import type { Family } from '../../platform'
import { attachmentRoutes } from './attachments'
import { findHelpArticles } from './helpArticles'
import {
  type NewTicket,
  openTicket,
  readNewTicket,
  showTicket,
  type StoredTicket,
  storeTicket,
  SUPPORT_TICKETS,
} from './tickets'

/**
 * The newest tickets are listed first, so beyond 200 it is the oldest that drop out.
 */
const MAX_LISTED = 200

/** Tickets with their later changes, oldest first. */
const SEEDED: readonly (readonly [NewTicket, Partial<StoredTicket>])[] = [
  [
    {
      category: 'billing',
      subject: 'Invoice with our VAT number',
      description: 'Our accountant needs the VAT number on every invoice. Where can we enter it?',
    },
    { status: 'resolved', zendeskTicketId: '48213' },
  ],
  [
    {
      category: 'technical',
      subject: 'A guest heard an echo',
      description:
        'During Monday’s standup one guest heard herself twice. She was on a laptop without a headset.',
      surface: 'in_call',
      roomSlug: 'demo',
    },
    { status: 'in_progress' },
  ],
  [
    {
      category: 'feature',
      subject: 'Keep poll results per session',
      description: 'We would like to compare the answers to the same poll across our weekly webinars.',
    },
    {},
  ],
]

/** The customer's side of support: tickets, their files, and the help articles. */
export const supportFamily: Family = {
  routes(api, platform) {
    const { callers, records } = platform
    attachmentRoutes(api, platform)

    api.post('/support/tickets', (request) => {
      const { user } = callers.need(request)
      return { success: true, data: showTicket(openTicket(platform, user, readNewTicket(bodyOf(request)))) }
    })

    api.get('/support/tickets', (request) => {
      // Tickets are looked up by the person, not by the workspace, so colleagues do not see each
      // other's.
      const ownerId = callers.need(request).user.id
      const tickets = records.of(SUPPORT_TICKETS).list({ ownerId }, { descending: true, limit: MAX_LISTED })
      return { success: true, data: tickets.map(showTicket) }
    })

    api.get('/support/faqs', (request) => ({
      success: true,
      configured: true,
      articles: findHelpArticles(queryOf(request).text('q')),
    }))
  },

  seed(platform, { hostId, isForChecks }) {
    const { records, clock } = platform
    // Without the flag for checks the loop runs over an empty list. With it, the host's account
    // must already exist, as the tickets copy its name and address.
    for (const [ticket, since] of isForChecks ? SEEDED : []) {
      const { id } = storeTicket(platform, records.of(USERS).need(hostId), ticket)
      // A stored ticket starts open and unresolved, so later changes are added afterwards. Of the
      // three, only the invoice ticket is resolved and gets a time; the others keep null.
      const resolvedAt = since.status === 'resolved' ? clock.isoNow() : null
      records.of(SUPPORT_TICKETS).update(id, { ...since, resolvedAt })
    }
  },
}
