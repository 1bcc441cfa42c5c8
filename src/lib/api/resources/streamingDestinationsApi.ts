import type { AnyRecord } from '@protocol/fields'
import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { appParams } from '@/lib/settings/appParams'

const request = <Answer>(path: string, options?: JsonRequest): Promise<Answer> =>
  requestJson<Answer>(`/streaming/destinations${path}`, {
    ...options,
    base: appParams.authSessionApiUrl,
    fallbackText: text('Request failed with {status}'),
  })

/** Platforms to which a host streams, with their stream keys. They live on the production API only. */
export const streamingDestinationsApi = {
  list: <Answer = AnyRecord>(): Promise<Answer> => request<Answer>(''),
  create: <Answer = AnyRecord>(data: object): Promise<Answer> =>
    request<Answer>('', { method: 'POST', body: data }),
  update: <Answer = AnyRecord>(id: string, data: object): Promise<Answer> =>
    request<Answer>(`/${encodeURIComponent(id)}`, { method: 'PATCH', body: data }),
  remove: <Answer = AnyRecord>(id: string): Promise<Answer> =>
    request<Answer>(`/${encodeURIComponent(id)}`, { method: 'DELETE' }),
} as const
