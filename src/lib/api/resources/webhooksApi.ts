import type { AnyRecord } from '@protocol/fields'
import { apiRequest } from '@/lib/api/apiRequest'

const pathOf = (id: string, action = ''): string => `/webhooks/${encodeURIComponent(id)}${action}`

/** Webhooks by which other systems learn what happened here. */
export const webhooksApi = {
  list: <Answer = AnyRecord>(): Promise<Answer> => apiRequest<Answer>('GET', '/webhooks'),
  create: <Answer = AnyRecord>(data: object): Promise<Answer> =>
    apiRequest<Answer>('POST', '/webhooks', data),
  update: <Answer = AnyRecord>(id: string, data: object): Promise<Answer> =>
    apiRequest<Answer>('PATCH', pathOf(id), data),
  reconnect: <Answer = AnyRecord>(id: string, data?: object): Promise<Answer> =>
    apiRequest<Answer>('POST', pathOf(id, '/reconnect'), data),
  /** The answer carries the new secret, this once. */
  rotateSecret: <Answer = AnyRecord>(id: string): Promise<Answer> =>
    apiRequest<Answer>('POST', pathOf(id, '/rotate-secret')),
  remove: <Answer = AnyRecord>(id: string): Promise<Answer> => apiRequest<Answer>('DELETE', pathOf(id)),
  test: <Answer = AnyRecord>(id: string): Promise<Answer> => apiRequest<Answer>('POST', pathOf(id, '/test')),
  deliveries: <Answer = AnyRecord>(id: string): Promise<Answer> =>
    apiRequest<Answer>('GET', pathOf(id, '/deliveries')),
  pausedForms: <Answer = AnyRecord>(): Promise<Answer> => apiRequest<Answer>('GET', '/webhooks/paused-forms'),
  resumeForm: <Answer = AnyRecord>(id: string): Promise<Answer> =>
    apiRequest<Answer>('POST', pathOf('paused-forms', `/${encodeURIComponent(id)}/resume`)),
  supportedEvents: <Answer = AnyRecord>(): Promise<Answer> =>
    apiRequest<Answer>('GET', '/webhooks/_meta/events'),
} as const
