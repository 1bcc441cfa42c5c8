import { isRecord, type AnyRecord } from '@protocol/fields'
import { queryOf, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'
import type { EntityOperations } from '@/lib/api/entityClient'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'

/** What visitors left in lead forms. A lead can be sent and deleted, never changed. */
export const leadsClient: EntityOperations = {
  list: async <T>(_sort?: string, limit?: number) =>
    unwrapList<T>(await apiRequest('GET', `/leads${queryOf({ limit })}`)),
  async filter<T>(query: object = {}, _sort?: string, limit?: number) {
    const conditions = Object.entries(query)
      .filter(([, value]) => value !== undefined && value !== null && !isRecord(value))
      .map(([name, value]) => [name, String(value)])
    return unwrapList<T>(
      await apiRequest('GET', `/leads${queryOf({ ...Object.fromEntries(conditions), limit })}`),
    )
  },
  get: async <T>(id: string) => unwrapRecord<T>(await apiRequest('GET', `/leads/${encodeURIComponent(id)}`)),
  // A visitor's answers go out under the form's own keys. `apiRequest` would add a second spelling.
  create: async <T>(data: object) =>
    unwrapRecord<T>(
      await requestJson<AnyRecord>('/leads/submit', {
        method: 'POST',
        body: data,
        failsOn: 'status',
        fallbackText: text('Lead submit failed: {status}'),
      }),
    ) as T,
  update: () => Promise.reject(new Error('LeadSubmission does not support updates')),
  delete: (id) => apiRequest('DELETE', `/leads/${encodeURIComponent(id)}`),
  subscribe: () => () => {},
}
