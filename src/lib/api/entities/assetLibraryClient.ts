/*
 * Reads and changes a room's assets through `apiRequest`. `get` searches what `list` returns, and
 * `list` is `filter` without conditions, so these reads share one request. Sorting happens here
 * after the answer has come, so with a `limit` it orders that page, not the whole library.
 */
import type { AnyRecord } from '@protocol/fields'
import { queryOf, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { apiRequest, sanitizeRequestBody } from '@/lib/api/apiRequest'
import { sortRecords } from '@/lib/api/entities/sortRecords'
import type { EntityOperations } from '@/lib/api/entityClient'

const ASSETS = '/element/assets'

/** Pictures, sounds and videos that a room keeps for its elements. */
export const assetLibraryClient: EntityOperations = {
  list: <T>(sort?: string, limit?: number, skip?: number) =>
    assetLibraryClient.filter<T>({}, sort, limit, skip),
  async filter<T>(query: object = {}, sort?: string, limit?: number, skip?: number) {
    const conditions = sanitizeRequestBody(query) as object
    const answer = await apiRequest('GET', ASSETS + queryOf({ ...conditions, limit, skip }))
    return sortRecords(unwrapList<T>(answer), sort)
  },
  // Searches the list, asked for without a limit, so an id that is not in it gives null. Ids are
  // compared as strings: a stored 7 is found by "7".
  async get<T>(id: string) {
    const assets = await assetLibraryClient.list<AnyRecord>()
    return (assets.find((asset) => String(asset.id ?? asset._id) === String(id)) as T | undefined) ?? null
  },
  create: async <T>(data: object) => unwrapRecord<T>(await apiRequest('POST', ASSETS, data)) as T,
  update: async <T>(id: string, data: object) =>
    unwrapRecord<T>(await apiRequest('PUT', `${ASSETS}/${encodeURIComponent(id)}`, data)) as T,
  delete: (id) => apiRequest('DELETE', `${ASSETS}/${encodeURIComponent(id)}`),
  subscribe: () => () => {},
}
