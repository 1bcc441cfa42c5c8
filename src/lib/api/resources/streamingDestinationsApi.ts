import type { AnyRecord } from '@protocol/fields'
import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { createRequestKeys } from '@/lib/api/requestKeys'
import { text } from '@/lib/language/translate'
import { appParams } from '@/lib/settings/appParams'

const request = <Answer>(path: string, options?: JsonRequest): Promise<Answer> =>
  requestJson<Answer>(`/streaming/destinations${path}`, {
    ...options,
    base: appParams.authSessionApiUrl,
    fallbackText: text('Request failed with {status}'),
  })

const newKeys = () => createRequestKeys('stream-destination')
let keys = newKeys()

/** Platforms to which a host streams, with their stream keys. They live on the production API only. */
export const streamingDestinationsApi = {
  list: <Answer = AnyRecord>(): Promise<Answer> => request<Answer>(''),
  /** After a lost answer, the same data makes no second destination. */
  async create<Answer = AnyRecord>(data: object): Promise<Answer> {
    const body = { ...data, requestKey: keys.keyFor(data) }
    const answer = await request<Answer>('', { method: 'POST', body })
    keys.forget(data)
    return answer
  },
  update: <Answer = AnyRecord>(id: string, data: object): Promise<Answer> =>
    request<Answer>(`/${encodeURIComponent(id)}`, { method: 'PATCH', body: data }),
  remove<Answer = AnyRecord>(id: string): Promise<Answer> {
    // The same data then means a new destination.
    keys = newKeys()
    return request<Answer>(`/${encodeURIComponent(id)}`, { method: 'DELETE' })
  },
} as const
