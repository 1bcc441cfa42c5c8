/*
 * Lists and changes accounts through the admin routes. The server is asked for a page of users and
 * nothing more; conditions and order are applied here, to the accounts that came back. `filter`
 * therefore builds on `list`.
 */
import type { AnyRecord } from '@protocol/fields'
import { toCamelCase } from '@protocol/recordKeys'
import { queryOf, textField, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'
import { sortRecords } from '@/lib/api/entities/sortRecords'
import type { EntityOperations } from '@/lib/api/entityClient'

const SEARCHED_USERS = 200

/**
 * A user must pass both tests: name and email together contain the searched text in any case, and
 * each defined condition equals the user's field strictly. `full_name` is compared with `name`;
 * other keys are tried in camel case and as written.
 */
function matchesUser(user: AnyRecord, query: AnyRecord): boolean {
  const wanted = Object.entries(query).filter(([, value]) => value !== undefined)
  const searched = textField(query, 'email', 'name', 'full_name').toLowerCase()
  if (!`${textField(user, 'name')} ${textField(user, 'email')}`.toLowerCase().includes(searched)) return false
  return wanted.every(([key, value]) => {
    const sameMeaning = key === 'full_name' ? 'name' : toCamelCase(key)
    return user[sameMeaning] === value || user[key] === value
  })
}

const readUser = <T>(answer: unknown): T => unwrapRecord<T>(answer, ['data', 'user']) as T

/** The accounts of all users, for the staff console. */
export const usersClient: EntityOperations = {
  async list<T>(sort?: string, limit?: number, skip?: number) {
    const answer = await apiRequest('GET', `/admin/users${queryOf({ limit, skip })}`)
    return sortRecords(unwrapList<T>(answer, ['data', 'users']), sort)
  },
  // `limit` counts the accounts fetched, not the matches: if 3 of 200 fetched accounts match, 3
  // come back.
  async filter<T>(query: object = {}, sort?: string, limit = SEARCHED_USERS, skip?: number) {
    const users = await usersClient.list<T>(sort, limit, skip)
    return users.filter((user) => matchesUser(user as AnyRecord, query as AnyRecord))
  },
  get: async <T>(id: string) =>
    readUser<T>(await apiRequest('GET', `/admin/users/${encodeURIComponent(id)}`)),
  create: async <T>(data: object) => readUser<T>(await apiRequest('POST', '/admin/create-user', data)),
  update: async <T>(id: string, data: object) =>
    readUser<T>(await apiRequest('POST', '/admin/update-user', { userId: id, ...data })),
  delete: (id) => apiRequest('POST', '/admin/delete-user', { userId: id }),
  subscribe: () => () => {},
}
