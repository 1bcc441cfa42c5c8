import type { FastifyInstance, FastifyRequest } from 'fastify'
import { GO_HIGH_LEVEL_TOKEN_PREFIX, QUENTA_TOKEN_PREFIX } from '@protocol/connections'
import type { Caller } from '../../accounts/users/callers'
import { queryOf } from '../../ground/http/fields'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import { notFound } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { findCaller } from '../../workspace/recordings/files/videoAddress'
import { findIntegratedAccount } from './integrators'

const SERVICES = {
  calendar: { service: 'Google Calendar', title: 'Your calendars', text: 'Scheduled sessions appear here.' },
  crm: {
    service: 'GoHighLevel',
    title: 'Your contacts',
    text: `Leads appear here. To connect, take any Location ID and a token of this form: ${GO_HIGH_LEVEL_TOKEN_PREFIX}00000000-0000-0000-0000-000000000000`,
  },
  quenta: {
    service: 'Quenta',
    title: 'Your workspace',
    text: `What Studio sends appears here. To connect, take any token of this form: ${QUENTA_TOKEN_PREFIX}${'0'.repeat(32)}`,
  },
} as const

type OutsideService = keyof typeof SERVICES

/** Something that a service has received. A new item with the same `subject` replaces it. */
interface OutsideItem {
  service: OutsideService
  subject: string
  title: string
  detail: string
}

export const OUTSIDE_ITEMS = recordKind<OutsideItem>('outside-item', [['ownerId', 'service', 'subject']])

const TICKET_LIFE_MS = 30 * 60_000
const MAX_SHOWN = 100

interface Ticket {
  accountId: string
  /** The sign-in of the person who requested the page. */
  signInId: string
  signInRenewals: number
  untilMs: number
}

/**
 * Pages of outside services don't get our session. A sealed ticket in their address says who has
 * requested them.
 */
export function sealTicket({ seals, clock }: Platform, page: string, { accountId, signIn }: Caller): string {
  const { id: signInId, renewals: signInRenewals = 0 } = signIn
  const ticket: Ticket = { accountId, signInId, signInRenewals, untilMs: clock.now() + TICKET_LIFE_MS }
  return seals.seal(`outside ${page}`, ticket)
}

/**
 * Returns the person who has asked for a page, with their present rights. Refused when their
 * session or workspace has ended.
 */
export function needTicketHolder(platform: Platform, page: string, sent: string): Caller {
  const ticket = platform.seals.open<Ticket>(`outside ${page}`, sent)
  const holder = ticket && ticket.untilMs >= platform.clock.now() && findCaller(platform, ticket.signInId)
  const isSameSession = holder && (holder.signIn.renewals ?? 0) === ticket.signInRenewals
  if (!isSameSession || holder.accountId !== ticket.accountId) throw linkExpired()
  return holder
}

export const linkExpired = () => notFound('This link has expired.')

export const outsideAddress = (platform: Platform, path: string, request: FastifyRequest): string =>
  `${platform.origin}/api/outside/${path}?ticket=${sealTicket(platform, path, platform.callers.need(request))}`

/**
 * The workspace that a page is about. The person who requested it must still manage its
 * integrations.
 */
export function needTicketOwner(platform: Platform, path: string, request: FastifyRequest): string {
  const { user } = needTicketHolder(platform, path, queryOf(request).text('ticket'))
  const ownerId = findIntegratedAccount(platform, user.id)
  if (!ownerId) throw linkExpired()
  return ownerId
}

/** Gives a service something on behalf of a workspace. */
export function handOver({ records }: Platform, ownerId: string, item: OutsideItem) {
  const items = records.of(OUTSIDE_ITEMS)
  const known = items.find({ ownerId, service: item.service, subject: item.subject })
  if (known) items.update(known.id, item)
  else items.create({ ...item, ownerId })
}

/** A page for each service that shows what has arrived there. */
export function standInPages(api: FastifyInstance, platform: Platform) {
  for (const service of Object.keys(SERVICES) as OutsideService[]) {
    api.get(`/outside/${service}`, (request, reply) => {
      const ownerId = needTicketOwner(platform, service, request)
      const items = platform.records
        .of(OUTSIDE_ITEMS)
        .list({ ownerId, service }, { descending: true, limit: MAX_SHOWN })
      return sendOutsidePage(reply, { ...SERVICES[service], items })
    })
  }
}
