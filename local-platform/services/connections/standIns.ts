import { GO_HIGH_LEVEL_TOKEN_PREFIX, QUENTA_TOKEN_PREFIX } from '@protocol/connections'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { queryOf } from '../../ground/http/fields'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import { notFound } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'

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

/** What a service has been given. One that comes again under the same `subject` replaces the first. */
interface OutsideItem {
  service: OutsideService
  subject: string
  title: string
  detail: string
}

export const OUTSIDE_ITEMS = recordKind<OutsideItem>('outside-item', [['ownerId', 'service', 'subject']])

const TICKET_LIFE_MS = 30 * 60_000
const MOST_SHOWN = 100

/** Pages of outside services get no session of ours: a sealed ticket in their address says whose they are. */
export function outsideAddress({ origin, seals, clock }: Platform, path: string, ownerId: string): string {
  const ticket = seals.seal(`outside ${path}`, { ownerId, untilMs: clock.now() + TICKET_LIFE_MS })
  return `${origin}/api/outside/${path}?ticket=${ticket}`
}

export function needTicketOwner({ seals, clock }: Platform, path: string, request: FastifyRequest): string {
  const ticket = seals.open<{ ownerId: string; untilMs: number }>(
    `outside ${path}`,
    queryOf(request).text('ticket'),
  )
  if (!ticket || ticket.untilMs < clock.now()) throw notFound('This link has expired.')
  return ticket.ownerId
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
        .list({ ownerId, service }, { descending: true, limit: MOST_SHOWN })
      return sendOutsidePage(reply, { ...SERVICES[service], items })
    })
  }
}
