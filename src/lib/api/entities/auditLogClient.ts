/*
 * Reads the audit log in pages of 50 unless told otherwise, and rejects changes before anything is
 * sent. `list` and `get` both go through `filter`, so a 404 gives them an empty list and null. The
 * `sort` argument has no effect.
 */
import { queryOf, unwrapList } from '@/lib/api/answers'
import { statusOf } from '@/lib/api/ApiError'
import { apiRequest, sanitizeRequestBody } from '@/lib/api/apiRequest'
import type { EntityOperations } from '@/lib/api/entityClient'

const PAGE_SIZE = 50

const refuse = () => Promise.reject(new Error('AuditLog is read-only in the frontend compatibility layer'))

/** Who changed what, for staff. An installation without the log answers 404, which reads as an empty one. */
export const auditLogClient: EntityOperations = {
  list: <T>(sort?: string, limit?: number, skip?: number) => auditLogClient.filter<T>({}, sort, limit, skip),
  async filter<T>(query: object = {}, _sort?: string, limit = PAGE_SIZE, skip = 0) {
    const conditions = sanitizeRequestBody(query) as object
    try {
      // The conditions are spread last, so one named `limit` or `offset` replaces the paging
      // value.
      return unwrapList<T>(
        await apiRequest('GET', `/admin/audit-logs${queryOf({ limit, offset: skip, ...conditions })}`),
      )
    } catch (error) {
      if (statusOf(error) === 404) return []
      throw error
    }
  },
  get: async <T>(id: string) => (await auditLogClient.filter<T>({ id }, undefined, 1, 0))[0] ?? null,
  create: refuse,
  update: refuse,
  delete: refuse,
  subscribe: () => () => {},
}
