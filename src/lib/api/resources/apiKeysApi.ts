import type { AnyRecord } from '@protocol/fields'
import { apiRequest } from '@/lib/api/apiRequest'

/** Keys by which other programs reach the API. */
export const apiKeysApi = {
  list: <Answer = AnyRecord>(): Promise<Answer> => apiRequest<Answer>('GET', '/api-keys'),
  /** The answer carries the key itself, this once. */
  create: <Answer = AnyRecord>(data: object): Promise<Answer> =>
    apiRequest<Answer>('POST', '/api-keys', data),
  revoke: <Answer = AnyRecord>(id: string): Promise<Answer> =>
    apiRequest<Answer>('DELETE', `/api-keys/${encodeURIComponent(id)}`),
} as const
