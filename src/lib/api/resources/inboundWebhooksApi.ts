import type { AnyRecord } from '@protocol/fields'
import { apiRequest } from '@/lib/api/apiRequest'

const pathOf = (id: string, action = ''): string => `/inbound-webhooks/${encodeURIComponent(id)}${action}`

/** Webhooks by which other systems register people for events here. */
export const inboundWebhooksApi = {
  list: <Answer = AnyRecord>(): Promise<Answer> => apiRequest<Answer>('GET', '/inbound-webhooks'),
  create: <Answer = AnyRecord>(data: object): Promise<Answer> =>
    apiRequest<Answer>('POST', '/inbound-webhooks', data),
  update: <Answer = AnyRecord>(id: string, data: object): Promise<Answer> =>
    apiRequest<Answer>('PATCH', pathOf(id), data),
  /** The answer carries the new secret, this once. */
  rotateSecret: <Answer = AnyRecord>(id: string): Promise<Answer> =>
    apiRequest<Answer>('POST', pathOf(id, '/rotate-secret')),
  remove: <Answer = AnyRecord>(id: string): Promise<Answer> => apiRequest<Answer>('DELETE', pathOf(id)),
  test: <Answer = AnyRecord>(id: string): Promise<Answer> => apiRequest<Answer>('POST', pathOf(id, '/test')),
} as const
